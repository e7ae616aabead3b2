#pragma once

#include "coding/path.h"

struct OffsetFigure {
    enum Problem {
        None,
        NoLength,
        ArcTooTight, // the offset reaches the centre of an arc
        SideTurnsRound // a side would run backwards, or no longer meets the next
    };
    Problem problem = None;
    Path path = {}; // only the centres of its arcs have names
};

/// Returns the line that runs parallel to `line`. `offset` is in coordinate units and positive to the right.
/// Neighbouring sides meet where they cross; if they pass each other on the outside of a corner, an arc about it
/// connects their ends. Each vertex keeps the elevation of its original.
OffsetFigure offsetFigure(const Path &line, double offset);
