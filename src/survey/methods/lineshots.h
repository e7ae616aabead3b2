#pragma once

#include "job/reduction.h"

#include <QString>

#include <array>

/// The shots of a line method, which outlast its page while the next one is measured.
struct LineShots {
    struct Slot {
        std::optional<Shot> shot;
        double instrumentHeight = 0;
        double azimuth = undefined;
    };
    /// With the scale factor of now, which may have changed since the shot. Undefined without one.
    PntXYZ placeOf(int slot, const ReductionRules &rules) const;

    std::array<Slot, 4> all;
    PntXYZ station; // of the shots; its set-up may have been dropped since
    int current = 0;

    // What one method or another asks besides
    QString thirdPoint;
    std::array<double, 3> offsets{};
    std::array<bool, 3> isPositive{true, true, true};
};
