#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/transformrecords.h"

#include <memory>

class ProjectConverter;

/// All steps between a receiver's position and a project point: coordinate system and geoid, the project's length unit,
/// the local transformation. A value: a worker thread takes a copy and needs no lock.
class ProjectPositions {
public:
    /// Without a converter (CGPSPosition::Converter() before a system is set) every answer is a failure. The unit is
    /// that of the project's coordinates: unit::Metre, unit::Foot or unit::UsFoot.
    ProjectPositions(
        std::shared_ptr<const ProjectConverter> converter, const LocalTransformation &localization, int unit);

    struct ProjectPoint {
        PositionResult result = PositionFailed;
        PntXYZ point; // easting, northing, elevation in the project's unit
        QString error;
    };
    ProjectPoint toProject(double latitude, double longitude, double height) const;
    GeodeticPosition toWgs84(const PntXYZ &point) const;
    /// Both give the same coordinates.
    bool operator==(const ProjectPositions &) const = default;

private:
    std::shared_ptr<const ProjectConverter> m_converter;
    LocalTransformation m_localization;
    int m_unit;
};
