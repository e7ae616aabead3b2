#pragma once

#include "foundation/geometry/cogorecords.h"

#include <vector>

/// Finds the places around another one in plan.
class NearestPlaces {
public:
    explicit NearestPlaces(std::vector<PntXYZ> places);

    struct Near {
        double away;
        PntXYZ place;
    };
    /// The nearest first, without the place itself.
    std::vector<Near> to(const PntXYZ &place, std::size_t enough) const;

private:
    std::vector<PntXYZ> m_places; // from west to east
};
