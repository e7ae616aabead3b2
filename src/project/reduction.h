#pragma once

#include "foundation/failure.h"

#include <functional>

class CQuillmarkDoc;
class UnitChoice;
struct Consequences;
struct PntXYZ;

/// A scale factor or an earth curvature may have been wrong from the start. Where the surveyor wants it, who hears
/// first what that does, it is corrected in the records, and all that was reduced with it follows.
[[nodiscard]] std::optional<Failure> correctReduction(
    CQuillmarkDoc &project, const UnitChoice &right, const std::function<bool(const Consequences &found)> &isWanted);

/// The surveyor took the scale factor of the place, and the site has been fitted anew since. Answers the one that he
/// would have taken by the present fit, or kept where the distances to his backsights prove that. Undefined where his
/// own did not come from a fit. `scaleAt` tells that of a place.
double scaleByPresentFit(CQuillmarkDoc &project, const std::function<double(const PntXYZ &place)> &scaleAt);
