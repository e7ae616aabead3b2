#include "coordsys/geodeticcalculator.h"

#include "coordsys/geocoordsys.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "units/unitcodes.h"

GeodeticCalculator::GeodeticCalculator(
    CGPSPosition &positions, CSurveyUtility &utility, const CalculatorSystems &systems)
    : m_positions(positions),
      m_utility(utility)
{
    setSystems(systems);
}

GeodeticCalculator::~GeodeticCalculator() { m_positions.CloseGeoidFiles(); }

bool GeodeticCalculator::isReady() const
{
    const geodesy::Dictionary &dictionary = m_positions.dictionary();
    return dictionary.find(m_systems.system1) && dictionary.find(m_systems.system2) && !m_systems.geoid1.isEmpty()
        && !m_systems.geoid2.isEmpty();
}

void GeodeticCalculator::setSystems(const CalculatorSystems &systems)
{
    m_systems = systems;
    m_points[First] = m_points[Second] = {};
    m_isGeographic[First] = m_positions.IsGeographicSystem(systems.system1);
    m_isGeographic[Second] = m_positions.IsGeographicSystem(systems.system2);
    m_positions.OpenGeoidFiles(systems.geoid1, systems.geoid2);
}

QString GeodeticCalculator::text(Side side, Coordinate coordinate) const
{
    const Point &point = m_points[side];
    if (m_isGeographic[side] && coordinate != Height)
        return coordinate == FirstCoordinate ? m_utility.FormatAngle(point.north, false, unit::Degrees, unit::Latitude)
                                             : m_utility.FormatAngle(point.east, false, unit::Degrees, unit::Longitude);
    if (coordinate == Height)
        return m_utility.FormatDistance(point.height, false, unit::Metre);
    return m_utility.FormatCoordinate({point.east, point.north}, coordinate, unit::Metre);
}

QString GeodeticCalculator::label(Side side, Coordinate coordinate) const
{
    if (m_isGeographic[side] && coordinate != Height)
        return CLoadStr(coordinate == FirstCoordinate ? text::LatitudeLabel : text::LongitudeLabel);
    return m_utility.GetCoordinateLabel(coordinate, CSurveyUtility::ShortLabel);
}

bool GeodeticCalculator::setText(Side side, Coordinate coordinate, const QString &typed)
{
    if (typed == text(side, coordinate))
        return true; // keeps the digits that are not shown
    const bool isAngle = m_isGeographic[side] && coordinate != Height;
    const int angle = coordinate == FirstCoordinate ? unit::Latitude : unit::Longitude;
    const auto value = typed.trimmed().isEmpty() ? std::optional(undefined)
        : isAngle ? m_utility.RecallDirection(typed, angle, unit::Degrees, false, nullptr, true, true, true)
                  : m_utility.RecallDistance(typed, unit::Display, unit::Metre, false);
    if (!value)
        return false;
    Point &point = m_points[side];
    if (coordinate == Height)
        point.height = *value;
    else if (isAngle)
        (coordinate == FirstCoordinate ? point.north : point.east) = *value;
    else if (coordinate == FirstCoordinate)
        m_utility.SetFirstCoordinate(*value, point.north, point.east);
    else
        m_utility.SetSecondCoordinate(*value, point.north, point.east);
    return true;
}

bool GeodeticCalculator::hasPosition(Side side) const
{
    return isDefined(m_points[side].north) && isDefined(m_points[side].east);
}

GeodeticCalculator::Outcome GeodeticCalculator::convertFrom(Side side)
{
    if (!hasPosition(side))
        return {};
    Point &first = m_points[First];
    Point &second = m_points[Second];
    switch (m_positions.ConvertBetweenSystems(m_systems.system1, &first.north, &first.east, &first.height,
        m_systems.system2, &second.north, &second.east, &second.height, side == First ? 1 : 0)) {
    case PositionConverted:
        return {true, {}};
    case PositionOutsideRange:
        return {true, CLoadStr(text::OutsideUsefulRange).arg(key(side == First ? Second : First))};
    default:
        return {false, m_positions.LastError()};
    }
}

QString GeodeticCalculator::information(Side side) const
{
    const QString lines = CGeoCoordSys(m_positions.dictionary(), key(side)).GetDescriptionLines();
    const Point &point = m_points[side];
    double convergence = 0;
    double scale = 0;
    if (m_positions.ComputeConvergence(key(side), point.north, point.east, &convergence) != PositionConverted
        || m_positions.ComputeScaleFactor(key(side), point.north, point.east, &scale) != PositionConverted)
        return lines;
    return CLoadStr(text::ScaleAndConvergence)
        .arg(lines, QString::number(scale, 'f', 9), m_utility.FormatAngle(convergence, false, unit::Degrees));
}
