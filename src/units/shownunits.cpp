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
    case unit::UsFoot: // a typed "ft" is the international foot, 4 ft off in two million
        return QStringLiteral("ftUS");
    default:
        return {};
    }
}

QString withSpacedUnits(QString text)
{
    // Only after decimals: a name may well end in 5m.
    static const QRegularExpression pattern(QStringLiteral(
        "(\\.\\d+) ?((?:mm|m²|m³|m|ha|SqFt|Acre|CubeFt\\((?:Intl|US)\\))(?![\\p{L}\\p{N}²³(])|gon|rad)"));
    static const QHash<QString, QString> shownNames{{QStringLiteral("SqFt"), QStringLiteral("ft²")},
        {QStringLiteral("Acre"), QStringLiteral("acres")}, {QStringLiteral("CubeFt(Intl)"), QStringLiteral("ft³")},
        {QStringLiteral("CubeFt(US)"), QStringLiteral("ft³")}};
    constexpr QChar thinSpace(0x202f); // at which no line breaks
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
