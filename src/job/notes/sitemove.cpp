#include "job/notes/sitemove.h"

#include <QStringList>

#include <cmath>

QString SiteMove::text() const
{
    const auto number = [](double value) { return QString::number(value, 'g', 12); };
    return QStringList{number(turn), number(scale), number(rise)}.join(u',');
}

std::optional<SiteMove> SiteMove::fromText(const QString &text)
{
    const QStringList fields = text.split(u',');
    if (fields.size() != 3)
        return std::nullopt;
    bool areNumbers = true;
    const auto number = [&](int field) {
        bool isNumber = false;
        const double value = fields[field].toDouble(&isNumber);
        areNumbers = areNumbers && isNumber && std::isfinite(value);
        return value;
    };
    const SiteMove move{number(0), number(1), number(2)};
    return areNumbers && move.scale > 0 ? std::optional(move) : std::nullopt;
}
