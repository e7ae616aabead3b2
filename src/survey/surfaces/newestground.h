#pragma once

#include "survey/surfaces/formerground.h"
#include "survey/surfaces/groundsheet.h"

/// One that was measured anew, where the ground has moved away from what was measured before.
struct ChangedArea {
    qint64 second = 0; // at which that began
    std::vector<std::size_t> points = {};
    std::vector<std::array<std::size_t, 2>> pieces = {};
    /// Of the points, those where not even a bank, ditch or kerb between the former points explains the new ones.
    std::size_t sure = 0;
};

/// The ground where at each place only what was measured last counts.
struct NewestGround {
    struct Former {
        std::size_t number; // of a point
        double above; // what was measured there later
    };
    std::vector<Former> points; // they don't count
    std::vector<std::array<std::size_t, 2>> pieces; // of lines between other points: they lie off it, too
    /// Where the other points don't tell it.
    std::vector<Corners> triangles;
    std::vector<ChangedArea> changes; // of these points and pieces those that are not only off rough ground
};

/// `metre` is one in the unit of the places.
NewestGround newestGround(const std::vector<DatedGround> &points, const GroundLines &lines, double metre,
    const SurfaceSettings &settings = {}, const KeepGoing &keepGoing = {});
