#pragma once

#include "coordsys/gpsposition.h"
#include "coordsys/projectconverter.h"

/// Prepares a change of the project's system before the host records it: completes `names` by the datum shift for the
/// project's position, and opens the system without using it yet. A failure without a text means that the surveyor
/// chose no datum shift.
ProjectConverter::Opened prepareProjectSystem(
    geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem &names);

/// Returns whether a change leaves the grid as it is. That is also so if only the datum shift is determined now.
bool isSameGrid(const ProjectSystem &present, const ProjectSystem &next);
bool isSameGeoid(const ProjectSystem &one, const ProjectSystem &other);

/// Returns what remains of a local transformation after a change of system or geoid. It belongs to the grid of the
/// present system, and its heights belong to the present geoid.
LocalTransformation transformationAfterChange(
    const LocalTransformation &fit, const ProjectSystem &present, const ProjectSystem &next);

/// Returns `names` with the datum shift for this position, if the system is on an old datum and has no shift yet.
/// Returns nullopt if the surveyor would have to choose one and does not.
std::optional<ProjectSystem> withDatumShift(
    geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem names, geodesy::LatLon place);
