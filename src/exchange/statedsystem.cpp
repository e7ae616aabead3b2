#include "exchange/statedsystem.h"

#include "exchange/companionfile.h"
#include "foundation/files/smallfile.h"

#include <QFile>
#include <QRegularExpression>

/// It stands at the beginning of the file, before the design.
static QByteArray systemInLandXml(const QString &path)
{
    constexpr qint64 mostBefore = 100'000;
    static const QRegularExpression element(QStringLiteral(R"(<CoordinateSystem\b[^>]*>)")),
        number(QStringLiteral(R"(\bepsgCode\s*=\s*["']\s*(?:EPSG:)?(\d+)\s*["'])"));
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QString system = element.match(QString::fromUtf8(file.read(mostBefore))).captured();
    const QString code = number.match(system).captured(1);
    return code.isEmpty() ? QByteArray() : "EPSG:" + code.toLatin1();
}

QByteArray statedSystem(const QString &path)
{
    if (path.endsWith(QLatin1String(".xml"), Qt::CaseInsensitive))
        return systemInLandXml(path);
    const QString projection = companionFile(path, QStringLiteral("prj"));
    return projection.isEmpty() ? QByteArray() : readSmallFile(projection).value_or(QByteArray());
}
