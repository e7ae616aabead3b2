#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/transformrecords.h"

#include <memory>

class ProjectConverter;

/// Converts between a receiver's positions and project points in one step: by coordinate system, geoid, the project's
/// length unit and the local transformation. A value type, so that each thread can have its own copy without locks.
class ProjectPositions {
public:
    /// Without a converter, which CGPSPosition::Converter() lacks until a system is set, all conversions fail. `unit`
    /// is that of the project's coordinates: unit::Metre, unit::Foot or unit::UsFoot.
    ProjectPositions(
        std::shared_ptr<const ProjectConverter> converter, const LocalTransformation &localization, int unit);

    struct ProjectPoint {
        PositionResult result = PositionFailed;
        PntXYZ point; // easting, northing, elevation in the project's unit
        QString error;
    };
    ProjectPoint toProject(double latitude, double longitude, double height) const;
    GeodeticPosition toWgs84(const PntXYZ &point) const;
    /// Returns whether both compute the same coordinates.
    bool operator==(const ProjectPositions &) const = default;

private:
    std::shared_ptr<const ProjectConverter> m_converter;
    LocalTransformation m_localization;
    int m_unit;
};
