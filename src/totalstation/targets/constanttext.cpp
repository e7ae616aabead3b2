#include "totalstation/targets/constanttext.h"

#include <QRegularExpression>

std::optional<double> readPrismConstant(const QString &text)
{
    static const QRegularExpression form(QStringLiteral("^([+-]?(?:[0-9]+\\.?[0-9]*|\\.[0-9]+))(?:mm)?$"));
    const QRegularExpressionMatch match = form.match(text.trimmed().toLower());
    return match.hasMatch() ? std::optional(match.captured(1).toDouble()) : std::nullopt;
}
