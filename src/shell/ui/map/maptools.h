#pragma once

#include <QStringList>

struct Workbench;

/// Installs the 3D bar, and the export of the map as a drawing.
void installMapTools(Workbench &bench);

/// Marks points of the project and brings them into view, until the surveyor goes back.
void showPointsOnMap(Workbench &bench, const QStringList &names);
