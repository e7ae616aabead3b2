#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"

class CGPSPosition;
class CQuillmarkDoc;

/// Changes the project's local transformation so that it puts the base's position on the known point, with the scale of
/// lengths on the ground. A previous rotation and tilt stay. Other point pairs were measured from another base: they
/// stay in the list, but are no longer used.
[[nodiscard]] std::optional<Failure> tieBaseToPoint(
    CQuillmarkDoc &project, const CGPSPosition &positions, const QString &point, const GeodeticPosition &base);
