#include "units/shownunits.h"

#include "units/unitcodes.h"

#include <QRegularExpression>

QString lengthUnitName(int distanceUnit)
{
    switch (distanceUnit) {
    case unit::Metre:
        return QStringLiteral("m");
    case unit::Foot:
        return QStringLiteral("ft");
    case unit::UsFoot: // not "ft", which means the international foot when typed: 4 ft less in two million
        return QStringLiteral("ftUS");
    default:
        return {};
    }
}

QString withSpacedUnits(QString text)
{
    // Only numbers with decimals are changed, because a name may end in 5m.
    static const QRegularExpression pattern(QStringLiteral(
        "(\\.\\d+) ?((?:mm|m²|m³|m|ha|SqFt|Acre|CubeFt\\((?:Intl|US)\\))(?![\\p{L}\\p{N}²³(])|gon|rad)"));
    static const QHash<QString, QString> shownNames{{QStringLiteral("SqFt"), QStringLiteral("ft²")},
        {QStringLiteral("Acre"), QStringLiteral("acres")}, {QStringLiteral("CubeFt(Intl)"), QStringLiteral("ft³")},
        {QStringLiteral("CubeFt(US)"), QStringLiteral("ft³")}};
    constexpr QChar thinSpace(0x202f); // a non-breaking one
    if (!text.contains(u'.'))
        return text;
    qsizetype from = 0;
    for (auto match = pattern.match(text); match.hasMatch(); match = pattern.match(text, from)) {
        const QString unit = match.captured(2), shown = thinSpace + shownNames.value(unit, unit);
        text.replace(match.capturedEnd(1), match.capturedEnd(2) - match.capturedEnd(1), shown);
        from = match.capturedEnd(1) + shown.size();
    }
    return text;
}
