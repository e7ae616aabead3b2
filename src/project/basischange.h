#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/geometry/transformrecords.h"
#include "project/settings/unitchoice.h"

#include <QStringList>

#include <vector>

/// A change of what the project's coordinates depend on besides observations. What is not given stays.
struct BasisChange {
    std::optional<UnitChoice> units = {}; // with directions, scale factor and earth curvature
    std::optional<ProjectSystem> system = {};
    std::optional<LocalTransformation> fit = {};
    QStringList notes = {}; // comments before the records
    // Whoever opens the system fills these in.
    QString systemGroup = {}; // for the records
    std::vector<structPntPairs> pairs = {}; // all of them, where the grid is another one
};
