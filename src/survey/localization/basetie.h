#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/failure.h"

class CGPSPosition;
class CQuillmarkDoc;
class JobQuestions;

/// Makes the project's local transformation one that puts a base's position on a known point. One that is in force is
/// only shifted there. Else the surveyor is asked for what lengths his control has, those of the coordinate system's
/// grid or those on the ground. Other pairs were measured from another base: they stay in the list, switched off.
[[nodiscard]] std::optional<Failure> tieBaseToPoint(CQuillmarkDoc &project, const CGPSPosition &positions,
    JobQuestions &questions, const QString &point, const GeodeticPosition &base);
