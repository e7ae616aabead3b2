#include "coordsys/projectposition.h"

#include "coordsys/localtransformation.h"
#include "coordsys/projectconverter.h"
#include "foundation/text.h"
#include "text_coordsys.h"
#include "units/unitcodes.h"

ProjectPositions::ProjectPositions(
    std::shared_ptr<const ProjectConverter> converter, const LocalTransformation &localization, int unit)
    : m_converter(std::move(converter)),
      m_localization(localization),
      m_unit(unit)
{
}

ProjectPositions::ProjectPoint ProjectPositions::toProject(double latitude, double longitude, double height) const
{
    if (!m_converter)
        return {PositionFailed, {}, CLoadStr(text::ProjectHasNoSystem)};
    const GridPosition grid = m_converter->toGrid(latitude, longitude, height);
    if (grid.result == PositionFailed)
        return {PositionFailed, {}, grid.error};
    const auto inProjectUnit = [this](double metres) { return unit::convertDistance(metres, unit::Metre, m_unit); };
    return {grid.result,
        TransformPoint(
            m_localization, {inProjectUnit(grid.east), inProjectUnit(grid.north), inProjectUnit(grid.elevation)}),
        {}};
}

GeodeticPosition ProjectPositions::toWgs84(const PntXYZ &point) const
{
    const auto grid = TransformPointBack(m_localization, point);
    if (!m_converter || !grid)
        return {.error = CLoadStr(m_converter ? text::ScaleNotUsable : text::ProjectHasNoSystem)};
    const auto inMetres = [this](double length) { return unit::convertDistance(length, m_unit, unit::Metre); };
    return m_converter->toGeodetic(inMetres(grid->y), inMetres(grid->x), inMetres(grid->z));
}
