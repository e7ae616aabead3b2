#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>
#include <vector>

/// Finds where the side slope of a road, running out from a hinge point, meets the ground: the catch point. The ground
/// is the straight line through the last position, with the slope that the last metres of the walk have across the
/// road: two positions close together would carry a few centimetres of roughness on by metres.
class SlopeStaking {
public:
    /// `metre` is one metre in the project's length unit: positions a quarter of it apart count as one.
    explicit SlopeStaking(double metre = 1.0) : m_metre(metre) { }

    /// Starts or moves the stake. `azimuth` leads outwards from the hinge; slopes are rise over run. Nothing happens
    /// for side 0.
    void slopestk_activate(
        int side, const PntXYZ &hinge, double azimuth, double cutSlope, double fillSlope, double scale = 1.0);
    /// Takes a measured position; true when a catch point is known afterwards.
    bool slopestk_pnt(const PntXYZ &position);
    /// Heights of the next positions cannot be compared with those before. The ground keeps its slope.
    void discardPositions() { m_walk.clear(); }
    /// With the elevation of the slope there.
    std::optional<PntXYZ> slopestk_getCalcdCatchPnt() const;
    bool slopestk_getUsingCutSlope() const { return m_usesCut; }
    /// How far the slope lies above the position: positive is fill.
    double slopestk_getCutFillToSlope(const PntXYZ &position) const;
    void slopestk_done() { *this = SlopeStaking(m_metre); }

private:
    void followGround(const PntXYZ &position);
    bool computeCatch(const PntXYZ &position);
    double distanceOut(const PntXYZ &position) const;

    double m_metre;
    bool m_isActive = false;
    PntXYZ m_hinge;
    double m_azimuth = 0;
    double m_cutSlope = 0;
    double m_fillSlope = 0;
    double m_scale = 1;
    std::vector<PntXYZ> m_walk; // straight across the road, the last position at its end
    double m_groundSlope = 0; // rise over run, outwards
    PntXYZ m_catch;
    bool m_usesCut = false;
};
