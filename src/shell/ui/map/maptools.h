#pragma once

#include <QStringList>

struct Workbench;

/// The 3D bar, and the map as a drawing for paper.
void installMapTools(Workbench &bench);

/// Brings these points of the project into view and marks them, until the surveyor goes back.
void showPointsOnMap(Workbench &bench, const QStringList &names);
