#pragma once

#include "foundation/geometry/cogorecords.h"

#include <cmath>
#include <optional>

class COrientate;
class CSurveyUtility;
struct RecordedState;

/// What an observation is reduced with besides its orientation.
struct ReductionRules {
    const CSurveyUtility &units;
    double scale = 1; // grid distance of one ground unit; heights are not scaled
    bool curvature = false; // apply earth curvature and refraction
};
ReductionRules reductionRules(const RecordedState &job);

/// Whether that of a place is another one. A project has one for all its places, so 2 mm in 100 m are none.
inline bool isOtherScale(double here, double scale) { return std::abs(here / scale - 1) > 2e-5; }

/// The sight as the first face would read it. A zenith angle above 180 degrees was read on the second.
Shot onFaceOne(const Shot &shot);
/// By which the telescope was turned from the backsight, degrees; in whichever faces.
double angleFrom(const Shot &backsight, const Shot &shot);

/// From the instrument's axis to the target, on the ground: no scale, no heights of instrument and target.
struct ReducedSight {
    double horizontal = undefined;
    double vertical = undefined;
};
ReducedSight reduceSight(const Shot &shot, const ReductionRules &rules);
/// The shot that is reduced to these; all else is as in the given one.
Shot shotReducedTo(const ReducedSight &wanted, Shot shot, const ReductionRules &rules);

/// The coordinates of an observed point: angles in degrees, lengths in the project's unit. Nothing when the
/// orientation is incomplete; no elevation when the station has none.
std::optional<PntXYZ> reduceObservation(const Shot &shot, COrientate &orientation, const ReductionRules &rules);
/// The observation that would give these coordinates. Level where an elevation is missing.
std::optional<Shot> observationOf(
    const PntXYZ &place, double targetHeight, COrientate &orientation, const ReductionRules &rules);
