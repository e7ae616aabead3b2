#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"

class CGPSPosition;
class CQuillmarkDoc;

/// Makes the project's local transformation the one that puts a base's position on a known point and gives ground
/// lengths there. Other pairs were measured from another base: they stay in the list, switched off.
[[nodiscard]] std::optional<Failure> tieBaseToPoint(
    CQuillmarkDoc &project, const CGPSPosition &positions, const QString &point, const GeodeticPosition &base);
