#pragma once

#include "foundation/geometry/cogorecords.h"
#include "kit/scene/camera.h"

#include <optional>

// Functions that compute cameras. `aspect` is the width of the window divided by its height.

/// The directions from which the map is seen.
enum ViewMode { FreeView = 1, TopView, BottomView, FromSouth, FromNorth, FromEast, FromWest, Isometric };

/// Returns a camera that shows the whole box with a margin, from the same direction. A very small box gets much room
/// around it, and a single point comes to the middle at the present scale. If the box is empty, returns `camera`.
scene::Camera fitted(const scene::Camera &camera, const scene::Box &box, double aspect);

/// Returns a camera that fills the window with the box, for looking at a single object. If the box is empty, returns
/// `camera`.
scene::Camera zoomedTo(const scene::Camera &camera, const scene::Box &box, bool fromAbove);

/// Returns a camera straight above the point, at the present scale.
scene::Camera centredOn(const scene::Camera &camera, const PntXYZ &point);

/// Returns a camera that shows both points. `margin` is a share of their distance, and `topAzimuth` is the azimuth that
/// points up on the screen, in degrees. If the points are less than 0.01 apart, returns a camera above the first one.
scene::Camera showingBoth(const scene::Camera &camera, const PntXYZ &first, const PntXYZ &second, double margin,
    double aspect, double topAzimuth);

scene::Camera seenFrom(const scene::Camera &camera, ViewMode mode);

/// Returns a camera that looks in the same direction and shows all corners of the box.
scene::Camera showingAll(const scene::Camera &camera, const scene::Box &box, double aspect);

/// Returns the view that somebody who stands at `p3` has of a wall between `p1` and `p2`.
scene::Camera facing(const PntXYZ &p1, const PntXYZ &p2, const PntXYZ &p3, double height);

/// Returns a camera with the same picture, but with its target as far away as `place`, so that the camera turns about
/// what it shows.
scene::Camera aimedAt(const scene::Camera &camera, const scene::Point &place);

/// Returns a perspective camera. It is so far away that nothing in the box gets behind it while it turns about any part
/// of the box.
scene::Camera inPerspective(const scene::Camera &camera, const scene::Box &content);

/// Returns a view from above of the rectangle, widened by `factor` times its size on each side. If `isStretched` is
/// true, the view fills the window without keeping its proportions.
scene::Camera boxed(double x1, double x2, double y1, double y2, double factor, bool isStretched);

/// A scale bar of a round length.
struct ScaleBar {
    double length = 0;
    int decimals = 0; // of the label
};

/// Returns a scale bar that is at least as long as `target`; an empty one if `target` is not a positive number.
ScaleBar scaleBarFor(double target);
