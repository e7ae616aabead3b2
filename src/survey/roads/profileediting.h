#pragma once

#include "document/roads/profalignqm.h"

/// Why a profile can't be used, and the element at fault, counted from 0.
struct ProfileFault {
    int index;
    QString text;
};
std::optional<ProfileFault> checkProfile(const ProfAlignQM &profile);

/// Updates the lengths of circular vertical curves around an element that was changed, added or removed. Such a curve
/// has both a radius and a length: it keeps its radius, and gets the length that fits its new grades.
void updateArcLengthsAround(ProfAlignQM &profile, int index);
