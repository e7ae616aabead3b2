#pragma once

#include "coding/path.h"

class DrawnDesign;

/// What an outline has of the drawings and the design on the map. A revised file may take it away.
class DrawnOutline {
public:
    /// Of the outline as it is now. What it had before stays noted, also where the map has it no longer.
    void note(const Path &outline, const DrawnDesign &drawn);
    bool isRevised(const DrawnDesign &drawn) const;

private:
    struct Piece {
        std::vector<PntXYZ> vertices; // a point, a straight by its two ends, or an arc by three
        QString layer;
    };
    static std::vector<Piece> piecesOf(const Path &outline);

    std::vector<Piece> m_pieces;
};
