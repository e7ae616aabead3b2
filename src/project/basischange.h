#pragma once

#include "coordsys/projectconverter.h"
#include "foundation/geometry/cogorecords.h"
#include "project/settings/unitchoice.h"

#include <QStringList>

/// A change of what the project's coordinates depend on besides observations. What is not given stays.
struct BasisChange {
    std::optional<UnitChoice> units = {}; // with directions, scale factor and earth curvature
    std::optional<ProjectSystem> system = {};
    std::optional<TscStat::Localization> fit = {};
    QStringList notes = {}; // comments before the records
    QString systemGroup = {}; // for the records; whoever opens the system fills it in
};
