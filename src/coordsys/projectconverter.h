#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"
#include "kit/geodesy/dictionary.h"
#include "kit/geodesy/geoidmodel.h"

#include <atomic>
#include <memory>
#include <variant>

/// A coordinate system with its geoid, for use on any thread. It never changes, with one exception: on an old datum,
/// without a known position or a stored datum shift, the first position inside the system's useful range chooses the
/// datum shift for good.
class ProjectConverter {
public:
    using Opened = std::variant<std::shared_ptr<const ProjectConverter>, Failure>;

    /// Opens the system and the geoid in `names`. `place` helps to choose between several datum shifts if the project
    /// has none yet.
    static Opened open(
        geodesy::Dictionary &dictionary, const ProjectSystem &names, std::optional<geodesy::LatLon> place = {});

    /// Returns the names that the project must store, with the datum shift as soon as one is chosen.
    ProjectSystem names() const;
    const geodesy::CoordinateSystem &system() const { return *m_system.load(); }

    /// Converts a position to the grid. Without a height there is no elevation. With a height, the conversion fails
    /// where the geoid has no value.
    GridPosition toGrid(double latitude, double longitude, double height) const;
    GeodeticPosition toGeodetic(double north, double east, double elevation) const;

    /// Returns the grid length of one unit on the ground, or on the ellipsoid if `height` is undefined. Undefined
    /// outside the system's area, and in a geographic system.
    double scaleAt(double latitude, double longitude, double height) const;

private:
    ProjectConverter(geodesy::Dictionary &dictionary, ProjectSystem names);
    const geodesy::CoordinateSystem &systemAt(geodesy::LatLon position) const;

    geodesy::Dictionary &m_dictionary; // borrowed: the program outlives this object
    ProjectSystem m_names;
    // Kept after a change of m_system, because other threads may still use it.
    std::shared_ptr<const geodesy::CoordinateSystem> m_opened;
    // Opened with the datum shift for the first position.
    mutable std::shared_ptr<const geodesy::CoordinateSystem> m_chosen;
    mutable std::atomic<const geodesy::CoordinateSystem *> m_system;
    mutable std::atomic<bool> m_awaitsPlace = false;
    mutable QMutex m_choosing;
    std::shared_ptr<const geodesy::GeoidModel> m_geoid; // null: no geoid
};
