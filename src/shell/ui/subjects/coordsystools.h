#pragma once

#include "job/reduction.h"

#include <QString>

struct PntXYZ;
struct Workbench;

/// The choice of the project's coordinate system, the geodetic calculator, and the surveyor's own systems.
void installCoordSysTools(Workbench &bench);

/// True when the project has a coordinate system afterwards.
bool ChooseCoordinateSystem(Workbench &bench, const QString &reason = {});
/// Where lengths on the ground first meet the map, the surveyor chooses whether the project counts with the scale
/// factor of the place. Later only if the distances to known points prove that it is the right one.
void offerScale(Workbench &bench, const PntXYZ &place, ScaleEvidence distances = ScaleEvidence::None);
/// As it was named to the surveyor, who has chosen it.
void useScale(Workbench &bench, double scale);
/// At the start.
void checkOwnSystems(Workbench &bench);
