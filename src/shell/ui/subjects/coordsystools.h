#pragma once

#include <QString>

struct Workbench;

/// The choice of the project's coordinate system, the geodetic calculator, and the surveyor's own systems.
void installCoordSysTools(Workbench &bench);

/// True when the project has a coordinate system afterwards.
bool ChooseCoordinateSystem(Workbench &bench, const QString &reason = {});
/// At the start.
void checkOwnSystems(Workbench &bench);
