#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"
#include "kit/geodesy/dictionary.h"
#include "kit/geodesy/geoidmodel.h"

#include <atomic>
#include <memory>
#include <variant>

/// One coordinate system with its geoid, for any thread. It never changes, but for one thing: in an old datum without a
/// place or a stored shift, the first position inside the system's useful range chooses the datum shift, for good.
class ProjectConverter {
public:
    using Opened = std::variant<std::shared_ptr<const ProjectConverter>, Failure>;

    /// The place helps to choose between several datum shifts when the project has none yet.
    static Opened open(
        geodesy::Dictionary &dictionary, const ProjectSystem &names, std::optional<geodesy::LatLon> place = {});

    /// With the name of the datum shift as soon as one is chosen. The project must keep it.
    ProjectSystem names() const;
    const geodesy::CoordinateSystem &system() const { return *m_system.load(); }

    /// Without a height there is no elevation. With a height but without a separation from the geoid there is no
    /// result.
    GridPosition toGrid(double latitude, double longitude, double height) const;
    GeodeticPosition toGeodetic(double north, double east, double elevation) const;

    /// The grid length of one unit on the ground; without a height of one at the ellipsoid. Undefined outside the
    /// system's area, and where it is in degrees.
    double scaleAt(double latitude, double longitude, double height) const;

private:
    ProjectConverter(geodesy::Dictionary &dictionary, ProjectSystem names);
    const geodesy::CoordinateSystem &systemAt(geodesy::LatLon position) const;

    geodesy::Dictionary &m_dictionary; // borrowed: the program outlives this object
    ProjectSystem m_names;
    std::shared_ptr<const geodesy::CoordinateSystem> m_opened; // stays: other threads may still compute with it
    mutable std::shared_ptr<const geodesy::CoordinateSystem> m_chosen; // by the first position
    mutable std::atomic<const geodesy::CoordinateSystem *> m_system;
    mutable std::atomic<bool> m_awaitsPlace = false;
    mutable QMutex m_choosing;
    std::shared_ptr<const geodesy::GeoidModel> m_geoid; // null: no geoid
};
