#include "foundation/geometry/lengthunits.h"

#include <atomic>

// Set on the surveyor's thread, read by the instrument threads as well.
static std::atomic<int> currentUnit = 0;

void crds_setUnits(int unit) { currentUnit = unit; }

int crds_distUnits() { return currentUnit; }

void crds_cvtToCurrentUnits(int fromUnit, double *value)
{
    // Fixed factors, so that converted files agree to the last digit with those of earlier versions.
    static constexpr double factors[3][3] = {
        {1, 0.999998, 0.3048},
        {1.0000020000040002, 1, 0.30480060960121924},
        {3.280839895013123, 3.2808333333333333, 1},
    };
    const int toUnit = currentUnit;
    if (fromUnit >= 0 && fromUnit <= 2 && toUnit >= 0 && toUnit <= 2)
        *value *= factors[fromUnit][toUnit];
}
