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

/// The line beside this one, to its right for a positive offset in coordinate lengths. Neighbouring sides meet where
/// they cross; where they pass each other outside a corner, an arc about it joins their ends. Each vertex keeps the
/// elevation of the one that it comes from.
OffsetFigure offsetFigure(const Path &line, double offset);
