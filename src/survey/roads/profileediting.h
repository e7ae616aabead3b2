#pragma once

#include "document/roads/profalignqm.h"

/// Why a profile cannot be used, and the element to look at, from 0.
struct ProfileFault {
    int index;
    QString text;
};
std::optional<ProfileFault> checkProfile(const ProfAlignQM &profile);

/// A circular vertical curve states both radius and length. After the element of that number was changed, added or
/// taken out, the arcs around it keep their radius and get the length that goes with their new grades.
void updateArcLengthsAround(ProfAlignQM &profile, int index);
