#pragma once

#include "foundation/failure.h"

#include <functional>

class CQuillmarkDoc;
class UnitChoice;
struct Consequences;

/// A scale factor or an earth curvature may have been wrong from the start. Where the surveyor wants it, who hears
/// first what that does, it is corrected in the records, and all that was reduced with it follows.
[[nodiscard]] std::optional<Failure> correctReduction(
    CQuillmarkDoc &project, const UnitChoice &right, const std::function<bool(const Consequences &found)> &isWanted);
