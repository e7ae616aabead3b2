#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/profile/g2profile.h"

inline constexpr double hertzInMegahertz = 1e6;

/// Returns the greatest whole dBm that doesn't exceed the power.
int wholeDbm(int milliwatts);

/// Options of radios, as lists without a current entry.
namespace radiolists {

G2RadioChoices of(std::initializer_list<std::pair<int, const char *>> entries);
/// Returns the numbers from `first` to `last`. Their texts show the number plus `shift`.
G2RadioChoices numbers(int first, int last, int shift = 0);
G2RadioChoices sohProtocols();
G2RadioChoices pacificCrestBandwidths(); // hertz
/// Returns the usual steps from the least to the greatest power, in milliwatts.
G2RadioChoices powersBetween(int least, int greatest);

} // namespace radiolists
