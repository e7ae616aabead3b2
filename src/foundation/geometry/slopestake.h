#pragma once

#include "foundation/geometry/cogocalc.h"

#include <optional>
#include <vector>

/// Finds the catch point, where the side slope of a road, which starts at a hinge point, meets the ground. The ground
/// is taken as the straight line through the last position, with the slope of the last metres walked across the road.
/// Two positions close together would not do: their few centimetres of roughness would grow to metres.
class SlopeStaking {
public:
    /// `metre` is the length of a metre in the project's unit. Positions less than a quarter of a metre apart count as
    /// one.
    explicit SlopeStaking(double metre = 1.0) : m_metre(metre) { }

    /// Starts staking, or moves the hinge. `azimuth` points outwards from the hinge; slopes are rise over run. Does
    /// nothing if `side` is 0.
    void slopestk_activate(
        int side, const PntXYZ &hinge, double azimuth, double cutSlope, double fillSlope, double scale = 1.0);
    /// Adds a measured position and computes the catch point. Returns false if there is none. A position close to the
    /// last one is ignored.
    bool slopestk_pnt(const PntXYZ &position);
    /// Forgets the positions, because the heights of the next ones cannot be compared with theirs. Keeps the slope of
    /// the ground.
    void discardPositions() { m_walk.clear(); }
    /// Returns the catch point with the elevation of the slope; nullopt if there is none.
    std::optional<PntXYZ> slopestk_getCalcdCatchPnt() const;
    bool slopestk_getUsingCutSlope() const { return m_usesCut; }
    /// Returns the height of the slope above the position: positive means fill. Undefined if there is no catch point.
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
    std::vector<PntXYZ> m_walk; // positions of the last walk across the road; the newest is at the end
    double m_groundSlope = 0; // rise over run, outwards
    PntXYZ m_catch;
    bool m_usesCut = false;
};
