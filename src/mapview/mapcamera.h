#pragma once

#include "foundation/geometry/cogorecords.h"
#include "kit/scene/camera.h"

#include <optional>

// Where the camera goes. An aspect is the window's width divided by its height.

/// The directions from which the map is seen.
enum ViewMode { FreeView = 1, TopView, BottomView, FromSouth, FromNorth, FromEast, FromWest, Isometric };

/// The whole box in view with a margin, seen from the same direction. Very small boxes get room around them; a single
/// point comes to the middle at the present scale; without any extents nothing changes.
scene::Camera fitted(const scene::Camera &camera, const scene::Box &box, double aspect);

/// The box filling the window, as when one object is looked at.
scene::Camera zoomedTo(const scene::Camera &camera, const scene::Box &box, bool fromAbove);

/// Straight above a point, at the present scale.
scene::Camera centredOn(const scene::Camera &camera, const PntXYZ &point);

/// Both points in view, whichever way the map is turned: `topAzimuth` is the azimuth that points up on the screen.
scene::Camera showingBoth(const scene::Camera &camera, const PntXYZ &first, const PntXYZ &second, double margin,
    double aspect, double topAzimuth);

scene::Camera seenFrom(const scene::Camera &camera, ViewMode mode);

/// Looks the same way, with all corners of the box in view.
scene::Camera showingAll(const scene::Camera &camera, const scene::Box &box, double aspect);

/// As a surveyor at P3 sees a wall between P1 and P2.
scene::Camera facing(const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, double height);

/// Shows the same picture, with the target as far away as the place, so that the camera turns about what it looks at.
scene::Camera aimedAt(const scene::Camera &camera, const scene::Point &place);

/// The near looks larger than the far, from so far away that nothing in the box gets behind the eye while the camera
/// turns about any of it.
scene::Camera inPerspective(const scene::Camera &camera, const scene::Box &content);

/// The rectangle in the middle of the window, widened by the factor on each side.
scene::Camera boxed(double x1, double x2, double y1, double y2, double factor, bool isStretched);

/// A bar of round length.
struct ScaleBar {
    double length = 0;
    int decimals = 0; // that its label needs
};

/// The bar for a place that would hold this length; an empty one when there is no such length.
ScaleBar scaleBarFor(double target);
