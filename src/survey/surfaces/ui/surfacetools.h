#pragma once

class ProjectSurfaces;
struct Workbench;

void installSurfaceTools(Workbench &bench);

/// Null while no project is open.
ProjectSurfaces *surfacesOf(Workbench &bench);
/// The list of the project's surfaces, from which everything else about them is reached.
void ShowSurfaceManager(Workbench &bench);
/// Lets the surveyor choose the surface that ProjectSurfaces::selected returns. False: cancelled.
bool chooseSurface(Workbench &bench);
