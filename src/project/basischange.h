#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/transformrecords.h"
#include "project/settings/unitchoice.h"

#include <QStringList>

#include <vector>

struct JobState;

/// A change of the project's units, coordinate system or local transformation, on which all coordinates depend.
/// Whatever has no value here stays as it is.
struct BasisChange {
    std::optional<UnitChoice> units = {}; // with directions, scale factor and earth curvature
    std::optional<ProjectSystem> system = {};
    std::optional<LocalTransformation> fit = {};
    QStringList notes = {}; // comments to be written above the records
    // Filled in by the part of the project that opens the coordinate system.
    QString systemGroup = {}; // group of the coordinate system, for its record
    std::vector<structPntPairs> pairs = {}; // all point pairs, in the new grid; empty if the grid stays the same

    /// Puts the system and the local transformation in force, but not the units.
    void applyTo(JobState &job) const;
};
