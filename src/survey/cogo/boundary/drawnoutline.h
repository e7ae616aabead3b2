#pragma once

#include "coding/path.h"

#include <functional>
#include <span>

/// What an outline has of the drawings and the design on the map. A revised file may take it away.
class DrawnOutline {
public:
    /// A point, a straight by its two ends, or an arc by three vertices.
    using Piece = std::vector<PntXYZ>;
    /// Gives each piece as the map has it now; empty where it has none.
    using Find = std::function<std::vector<Piece>(std::span<const Piece>)>;

    /// Of the outline as it is now. What it had before stays noted, also where the map has it no longer.
    void note(const Path &outline, const Find &find);
    bool isRevised(const Find &find) const;

private:
    std::vector<Piece> m_pieces;
};
