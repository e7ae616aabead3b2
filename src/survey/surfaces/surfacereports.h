#pragma once

#include "coding/path.h"

#include <QStringList>

#include <optional>
#include <vector>

struct JobState;
struct SurfaceStats;
struct TinRemarks;
struct Volumes;

/// What the surveyor wants to know the volume of.
struct VolumeQuestion {
    QString top = {};
    QString second = {}; // empty: a level plane at `elevation`
    double elevation = 0;
    /// Computes a heap down to its foot instead of to a surface or an elevation. The boundary is the foot, and the
    /// ground below the heap runs straight from corner to corner.
    bool isToFoot = false;
    bool isBounded = false; // else the whole surface counts
    Path boundary = {}; // the corners of the boundary
};

/// The corners of an area, as the surveyor taps them on the map.
class TappedBoundary {
public:
    explicit TappedBoundary(Path present = {}) : m_corners(std::move(present)) { }

    /// Adds a corner. The first one may be tapped again to close the boundary. The first point starts a new boundary,
    /// and so does a point after a line.
    void takePoint(const Pnt &point);
    /// Replaces all corners by those of a line.
    void takeLine(const Path &line);
    bool canRemove() const { return !m_before.empty() || !m_corners.vertices.empty(); }
    /// Undoes the last tap. After all taps are undone, removes the corners one by one. The next point is added to what
    /// is left.
    void remove();
    const Path &corners() const { return m_corners; }

private:
    Path m_corners;
    std::vector<Path> m_before; // the corners before each tap
    bool m_startsNewBoundary = true;
};

// Texts about surfaces, as lines. Areas and volumes are ground values, as everywhere in the program.

QStringList remarksOn(const TinRemarks &remarks);
QString longTrianglesLine(const TinRemarks &remarks, const JobState &job);
QStringList statisticsLines(const QString &name, const SurfaceStats &stats, const JobState &job);
/// `boundary` must be empty if the whole surface counts.
QStringList volumeLines(
    const VolumeQuestion &question, const std::vector<PntXYZ> &boundary, const Volumes &volumes, const JobState &job);
/// Returns the scale factor that was used for areas and volumes, and that of the place unless `ofPlace` is undefined.
QString scaleLine(const JobState &job, double ofPlace);
