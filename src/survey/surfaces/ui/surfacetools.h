#pragma once

class ProjectSurfaces;
struct Workbench;

void installSurfaceTools(Workbench &bench);

/// Returns nullptr while no project is open.
ProjectSurfaces *surfacesOf(Workbench &bench);
/// Opens the list of the project's surfaces, with the buttons for everything else about them.
void ShowSurfaceManager(Workbench &bench);
/// Lets the surveyor choose the surface that ProjectSurfaces::selected() returns. Returns false if cancelled.
bool chooseSurface(Workbench &bench);
