#pragma once

#include "job/reduction.h"

#include <QString>

#include <array>

/// The shots of a line method. They are kept apart from its page, which closes while the next one is measured.
struct LineShots {
    struct Slot {
        std::optional<Shot> shot;
        double instrumentHeight = 0;
        double azimuth = undefined;
    };
    /// Returns the measured point of a slot, or an undefined one if the slot is empty. Computes it with the present
    /// scale factor, which may have changed since the shot.
    PntXYZ placeOf(int slot, const ReductionRules &rules) const;

    std::array<Slot, 4> all;
    PntXYZ station; // from which the shots were measured; its set-up may have ended since
    int current = 0;

    // Further entries, each used by only some of the methods.
    QString thirdPoint;
    std::array<double, 3> offsets{};
    std::array<bool, 3> isPositive{true, true, true};
};
