#pragma once

#include "survey/surfaces/nearestplaces.h"

/// The measured ground, or without any that of all known points, to see which of these are none of it.
class MeasuredGround {
public:
    /// `metre` is one in the unit of the places.
    MeasuredGround(std::vector<PntXYZ> measured, std::vector<PntXYZ> known, double metre);

    /// No ground is so steep between the place and most of the nearest points. Where nothing was measured, these may
    /// stand on the wall of a pit or on a heap as well, and have to be so all.
    bool isFarFrom(const PntXYZ &place) const;
    /// Where ground was measured all around a place, it lies on it, above or below; else nobody can tell. Nor can
    /// anybody where more points are known than measured: then these may be the walls, and the others the ground.
    enum Stand { Unknown, On, Off };
    Stand standOf(const PntXYZ &place) const;

private:
    double m_metre;
    bool m_isMeasured, m_isMostlyMeasured;
    NearestPlaces m_places;
};
