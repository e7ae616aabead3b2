#pragma once

#include <QString>

struct Workbench;

/// Installs the choice of the project's coordinate system, the geodetic calculator, and the import and export of
/// user-defined systems.
void installCoordSysTools(Workbench &bench);

/// Lets the surveyor choose the project's coordinate system, after telling him the reason. Returns true if he accepted
/// a system.
bool ChooseCoordinateSystem(Workbench &bench, const QString &reason = {});
/// Reports user-defined coordinate systems that are missing, and offers to restore them from the backup. Called when
/// the program starts.
void checkOwnSystems(Workbench &bench);
