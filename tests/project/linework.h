#pragma once

#include "coding/figures.h"

#include <set>
#include <string>

/// Line work as a set of segments, whatever figures they belong to: "7-8" is straight, "7-(8-9" an arc through 8, and
/// "7-(8" an arc that has no end yet.
using LineWork = std::multiset<std::string>;

struct LineVertex {
    std::string point;
    int kind = 0;
};

inline void addSegments(LineWork &lines, const std::vector<LineVertex> &chain)
{
    for (std::size_t i = 0; i + 1 < chain.size(); ++i) {
        std::string segment = chain[i].point + (isArcKind(chain[i + 1].kind) ? "-(" : "-") + chain[i + 1].point;
        if (isArcKind(chain[i + 1].kind) && i + 2 < chain.size())
            segment += '-' + chain[++i + 1].point;
        lines.insert(segment);
    }
}

inline LineWork lineWorkOf(const CFigures &figures)
{
    LineWork lines;
    for (const auto &figure : figures.figures()) {
        std::vector<LineVertex> chain;
        for (const PathVertex &vertex : figure->vertices)
            chain.push_back({vertex.point.name.toStdString(), vertex.kind});
        addSegments(lines, chain);
    }
    return lines;
}
