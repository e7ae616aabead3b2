#pragma once

#include "coordsys/projectconverter.h"
#include "coordsys/projectposition.h"
#include "job/replay/rawreplay.h"
#include "units/unitcodes.h"

/// Converts recorded GNSS positions with a given coordinate system, such as the project's.
class ProjectPositionConverter : public PositionConverter {
public:
    explicit ProjectPositionConverter(ProjectPositions positions) : m_positions(std::move(positions)) { }

    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        const ProjectPositions::ProjectPoint point = m_positions.toProject(latitude, longitude, height);
        return point.result == PositionFailed ? std::nullopt : std::optional(point.point);
    }
    GeodeticPosition toWgs84(const PntXYZ &point) override { return m_positions.toWgs84(point); }

protected:
    ProjectPositions m_positions;
};

/// Converts GNSS positions with the coordinate system, geoid and local transformation that the records read so far have
/// named.
class RecordedSystemConverter : public ProjectPositionConverter {
public:
    /// Borrows the dictionary. `datumShift` is that of the project's present system; it serves for records that name
    /// none.
    RecordedSystemConverter(geodesy::Dictionary &dictionary, const QString &datumShift)
        : ProjectPositionConverter(ProjectPositions(nullptr, {}, unit::Metre)),
          m_dictionary(dictionary),
          m_datumShift(datumShift)
    {
    }

    void follow(const JobState &state) override
    {
        const ProjectSystem names{state.coordinateSystem, state.geoid, state.datumShift.value_or(m_datumShift)};
        if (names != m_names) {
            m_names = names;
            std::optional<geodesy::LatLon> place; // if undefined, the search for a datum shift would never end
            if (isDefined(state.position.latitude + state.position.longitude))
                place = {state.position.latitude, state.position.longitude};
            m_converter = open(names, place);
            if (!m_converter && !state.datumShift) // the project's shift may belong to a later system
                m_converter = open({names.systemKey, names.geoidName, {}}, place);
        }
        m_positions = ProjectPositions(
            m_converter, state.station.localization, CSurveyUtility::GetUnitCode(state.units.GetDistanceUnits()));
    }

private:
    std::shared_ptr<const ProjectConverter> open(const ProjectSystem &names, std::optional<geodesy::LatLon> place) const
    {
        const auto opened = ProjectConverter::open(m_dictionary, names, place);
        const auto *converter = std::get_if<std::shared_ptr<const ProjectConverter>>(&opened);
        return converter ? *converter : nullptr;
    }

    geodesy::Dictionary &m_dictionary;
    QString m_datumShift;
    ProjectSystem m_names;
    std::shared_ptr<const ProjectConverter> m_converter;
};
