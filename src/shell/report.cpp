#include "shell/report.h"

#include "units/surveyutility.h"

QString coordinatesText(const CSurveyUtility &units, const PntXYZ &place)
{
    QStringList parts;
    for (const int which : {0, 1, 2}) {
        if (const QString value = units.FormatCoordinate(place, which); !value.isEmpty())
            parts << units.GetCoordinateLabel(which, CSurveyUtility::OneLetter) + u' ' + value;
    }
    return parts.join(QStringLiteral("  "));
}

QString directionText(const CSurveyUtility &units, double azimuth)
{
    return units.FormatAngle(units.ApplyDirectionType(azimuth), true);
}

Report &Report::line(const QString &text)
{
    m_lines << text;
    return *this;
}

Report &Report::value(const QString &label, const QString &text)
{
    return text.isEmpty() ? *this : line(label + QStringLiteral(": ") + text);
}

Report &Report::distance(const QString &label, double length) { return value(label, m_units.FormatDistance(length)); }

Report &Report::station(const QString &label, double station)
{
    return value(label, m_units.FormatDistance(station, true));
}

Report &Report::area(const QString &label, double squareUnits)
{
    return value(label, m_units.FormatArea(squareUnits, m_units.GetAreaUnitFor()));
}

Report &Report::direction(const QString &label, double azimuth)
{
    return value(label, directionText(m_units, azimuth));
}

Report &Report::angle(const QString &label, double degrees) { return value(label, m_units.FormatAngle(degrees)); }

Report &Report::point(const QString &label, const Pnt &point)
{
    line((label + QStringLiteral(": ") + point.name).trimmed());
    return line(QStringLiteral("  ") + coordinatesText(m_units, point));
}
