#pragma once

#include "foundation/geometry/cogorecords.h"

#include <cmath>
#include <optional>

class COrientate;
class CSurveyUtility;
struct RecordedState;

/// The settings with which observations are reduced, apart from the orientation.
struct ReductionRules {
    const CSurveyUtility &units;
    double scale = 1; // grid distance of one ground unit; heights are not scaled
    bool curvature = false; // apply earth curvature and refraction
};
ReductionRules reductionRules(const RecordedState &job);

/// Returns whether a scale factor for one place differs noticeably from the project's, which is the same for all
/// places: by more than 2 mm in 100 m.
inline bool isOtherScale(double here, double scale) { return std::abs(here / scale - 1) > 2e-5; }

/// Returns the sight as face one would read it. A zenith angle above 180 degrees means that it was read on face two.
Shot onFaceOne(const Shot &shot);
/// Returns the angle from the backsight to the shot in degrees, whatever their faces. It is not normalised and may be
/// negative.
double angleFrom(const Shot &backsight, const Shot &shot);

/// A sight reduced to distances on the ground, from the instrument's axis to the target. The scale factor and the
/// heights of instrument and target are not applied.
struct ReducedSight {
    double horizontal = undefined;
    double vertical = undefined;
};
ReducedSight reduceSight(const Shot &shot, const ReductionRules &rules);
/// Returns the height difference between the marks of station and backsight, by the shot to the backsight. A missing
/// distance is taken from the points.
double riseToBacksight(const COrientate &setup, const ReductionRules &rules);
/// Returns `shot` with the zenith angle and slope distance that reduceSight() turns into `wanted`.
Shot shotReducedTo(const ReducedSight &wanted, Shot shot, const ReductionRules &rules);

/// Returns the coordinates of an observed point; angles are in degrees, lengths in the project's unit. Returns nullopt
/// if the orientation is incomplete. Without an elevation of the station, that of the point is undefined.
std::optional<PntXYZ> reduceObservation(const Shot &shot, COrientate &orientation, const ReductionRules &rules);
/// Returns the observation that would give these coordinates, or nullopt if they are undefined or the orientation is
/// incomplete. The sight is level if an elevation is missing.
std::optional<Shot> observationOf(
    const PntXYZ &place, double targetHeight, COrientate &orientation, const ReductionRules &rules);
