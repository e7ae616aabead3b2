#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"

class CGPSPosition;
class CQuillmarkDoc;

/// Makes the project's local transformation one that puts a base's position on a known point, with the lengths on the
/// ground. One that is in force stays turned and tilted as it is. Other pairs were measured from another base: they
/// stay in the list, switched off.
[[nodiscard]] std::optional<Failure> tieBaseToPoint(
    CQuillmarkDoc &project, const CGPSPosition &positions, const QString &point, const GeodeticPosition &base);
