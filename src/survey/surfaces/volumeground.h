#pragma once

#include "surface/surfacemodule.h"
#include "survey/surfaces/surfaceqm.h"

struct VolumeQuestion;

/// A surface that is there for one answer only.
class PassingSurface {
public:
    PassingSurface(SurfaceModule &module, nv_surface surface);
    PassingSurface(const PassingSurface &) = delete;
    ~PassingSurface();
    const QString &name() const { return m_name; }

private:
    SurfaceModule &m_module;
    QString m_name;
};

/// Its volumes are then those with these triangles in place of what is there.
void layOver(nv_surface &ground, const std::vector<std::array<PntXYZ, 3>> &triangles);

/// What a volume counts as ground. Each of these may make it another number than the one that the surveyor expects.
struct GroundCounted {
    bool isInsideAlone = false; ///< of points outside the boundary nothing
    bool hasLinesOnBoundary = true; ///< whose heights are edges of the ground, and those of its typed corners
    QString withoutBridges = {}; ///< the surface of which nothing counts between points far apart at its edge
    SurfaceSettings settings = {};
    std::vector<Pnt> typedCorners = {};
    bool hasCornersOff = false; ///< above or below the ground that was measured around them
    OtherGround otherwise = {}; ///< of the project's points
    QString otherFile = {}; ///< whose points are counted otherwise, too
    OtherGround ofFile = {};
};

/// The two surfaces of a volume. Where they are not counted as they are shown, others stand in for them.
class VolumeGround {
public:
    /// All borrowed. Null: no second surface, but an elevation.
    VolumeGround(SurfaceModule &module, const SurfaceQM &top, const SurfaceQM *second,
        const std::vector<PntXYZ> &boundary, const GroundCounted &counted);

    SurfaceModule::VolumesOrFailure volumes(double elevation) const { return volumes(elevation, m_boundary); }
    /// Of the same surfaces, inside another boundary.
    SurfaceModule::VolumesOrFailure volumes(double elevation, const std::vector<PntXYZ> &boundary) const;
    /// What stands in for the top or the second surface.
    std::shared_ptr<const Triangulation> triangulation(bool ofSecond) const;
    const nv_surface *surface(bool ofSecond) const;

private:
    Ground groundOf(const SurfaceQM &surface, const GroundCounted &counted) const;
    QString nameFor(const SurfaceQM &surface, const GroundCounted &counted);

    SurfaceModule &m_module;
    const std::vector<PntXYZ> &m_boundary;
    std::vector<std::unique_ptr<PassingSurface>> m_passing;
    QString m_top, m_second;
};

/// An empty boundary is that of the surfaces.
SurfaceModule::VolumesOrFailure volumesInside(SurfaceModule &module, const QString &top, const QString &second,
    double elevation, const std::vector<PntXYZ> &boundary);
