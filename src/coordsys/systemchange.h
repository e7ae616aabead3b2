#pragma once

#include "coordsys/gpsposition.h"
#include "coordsys/projectconverter.h"

/// What the host does before it records a change: opens the system, with the datum shift for the project's place.
/// Nothing is in force yet. A failure without a text is the surveyor's own decision.
ProjectConverter::Opened prepareProjectSystem(
    geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem &names);

/// A datum shift that is settled only now leaves the grid as it is.
bool isSameGrid(const ProjectSystem &present, const ProjectSystem &next);
bool isSameGeoid(const ProjectSystem &one, const ProjectSystem &other);

/// What stays of a local transformation. It was made for positions as the present system gives them, and its heights
/// for those of the present geoid.
LocalTransformation transformationAfterChange(
    const LocalTransformation &fit, const ProjectSystem &present, const ProjectSystem &next);

/// The names with the datum shift for this place, where the system is on an old datum and has none yet. Nothing when
/// the surveyor would have to choose one and does not.
std::optional<ProjectSystem> withDatumShift(
    geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem names, geodesy::LatLon place);
