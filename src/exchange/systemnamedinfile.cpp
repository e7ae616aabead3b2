#include "exchange/systemnamedinfile.h"

#include "exchange/companionfile.h"
#include "foundation/text.h"
#include "text_exchange.h"

#include <QFile>
#include <QRegularExpression>

QString systemNamedInFile(const QString &path)
{
    constexpr qint64 maxBytes = 100'000; // bytes; LandXML states the system before the design
    const bool isDesign = path.endsWith(QLatin1String(".xml"), Qt::CaseInsensitive);
    QFile file(isDesign ? path : companionFile(path, QStringLiteral("prj")));
    if (file.fileName().isEmpty() || !file.open(QIODevice::ReadOnly))
        return {};
    static const QRegularExpression element(QStringLiteral(R"(<CoordinateSystem\b[^>]*>)")),
        inXml(QStringLiteral(R"(\b(?:name|desc|epsgCode)\s*=\s*["']([^"']+)["'])")),
        inProjection(QStringLiteral(R"x(^\s*\w+\["([^"]+)")x"));
    const QString words = QString::fromUtf8(file.read(maxBytes));
    const QString name
        = isDesign ? inXml.match(element.match(words).captured()).captured(1) : inProjection.match(words).captured(1);
    return name.isEmpty() ? name : CLoadStr(text::FileNamesSystem).arg(name);
}
