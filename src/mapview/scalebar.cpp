#include "mapview/scalebar.h"

#include <cmath>

ScaleBar scaleBarFor(double target)
{
    if (!(target > 0) || !std::isfinite(target))
        return {};
    const int power = int(std::floor(std::log10(target)));
    double step = 2;
    int decimals = 0;
    if (target < 1) {
        step = std::pow(10.0, power);
        decimals = -power;
    } else if (target >= 100) {
        step = 5 * std::pow(10.0, power - 1);
    } else if (target >= 10) {
        step = 10;
    }
    const double steps = std::ceil(target / step * (1 - 1e-12)); // 0.3 / 0.1 is a little more than 3
    const double length = target < 1 ? steps / std::pow(10.0, -power) : steps * step;
    return {length, length == 1 ? 0 : decimals};
}
