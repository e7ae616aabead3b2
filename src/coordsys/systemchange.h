#pragma once

#include "coordsys/gpsposition.h"
#include "coordsys/projectconverter.h"

/// Changes the open project's coordinate system, geoid or datum shift, and tells when GNSS positions become too coarse
/// for surveying. A failure without a text was the surveyor's own decision.
[[nodiscard]] std::optional<Failure> changeProjectSystem(
    CGPSPosition &positions, CoordSysHost &host, const ProjectSystem &names);

/// What the host does before it records a change: asks whether points that were measured already may differ from those
/// to come, settles the datum shift where the project's place is known, and opens the system. Nothing is in force yet.
ProjectConverter::Opened prepareProjectSystem(
    geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem &names);

/// What stays of a local transformation. It was made for positions as the present system gives them, and its heights
/// for those of the present geoid.
LocalTransformation fitAfterChange(
    const LocalTransformation &fit, const ProjectSystem &present, const ProjectSystem &next);

/// The names with the datum shift for this place, where the system is on an old datum and has none yet. Asks where
/// those of several countries fit; nothing when the surveyor does not choose.
std::optional<ProjectSystem> withDatumShift(
    geodesy::Dictionary &dictionary, CoordSysHost &host, ProjectSystem names, geodesy::LatLon place);
