#pragma once

#include "mapview/maphost.h"

/// What belongs together on the map: the points, and whatever lies near them or near what was found so far. A drawing
/// in other coordinates, or a point whose northing and easting were exchanged, would make a dot of all the rest.
struct WholeProject {
    scene::Box extents;
    scene::Key leftOut = 0; // the farthest item that does not belong to them
    double away = 0; // how far that lies
};

/// Of what is shown below a segment. The host knows the points. A metre has so many of the project's units.
WholeProject findWholeProject(const scene::Scene &scene, scene::Key segment, const MapHost &host, double metre);
