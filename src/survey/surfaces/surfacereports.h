#pragma once

#include "coding/path.h"

#include <QStringList>

#include <optional>
#include <vector>

struct JobState;
struct SurfaceStats;
struct TinRemarks;
struct Volumes;

/// What the surveyor wants a volume of.
struct VolumeQuestion {
    QString top = {};
    QString second = {}; // empty: the plane at the elevation
    double elevation = 0;
    /// In place of a second surface or an elevation: the boundary is the foot of a heap, and below the heap the ground
    /// runs straight from corner to corner.
    bool isToFoot = false;
    bool isBounded = false; // else the whole surface counts
    Path boundary = {}; // its corners
};

/// The corners of an area, as they are tapped on the map.
class TappedBoundary {
public:
    explicit TappedBoundary(Path present = {}) : m_corners(std::move(present)) { }

    /// The first point begins anew, and so does one after a line. A corner that is tapped again goes.
    void takePoint(const Pnt &point);
    /// Its corners take the place of all others.
    void takeLine(const Path &line);
    bool canRemove() const { return !m_before.empty() || !m_corners.vertices.empty(); }
    /// Takes the last tap back, and after the first one corner by corner. The next point goes on from there.
    void remove();
    const Path &corners() const { return m_corners; }

private:
    Path m_corners;
    std::vector<Path> m_before; // the corners before each tap
    bool m_startsNewBoundary = true;
};

// The texts about surfaces, line by line. Areas and volumes are on the ground, as everywhere in the program.

QStringList remarksOn(const TinRemarks &remarks);
QString longTrianglesLine(const TinRemarks &remarks, const JobState &job);
QStringList statisticsLines(const QString &name, const SurfaceStats &stats, const JobState &job);
/// `boundary` is empty for the whole surface.
QStringList volumeLines(
    const VolumeQuestion &question, const std::vector<PntXYZ> &boundary, const Volumes &volumes, const JobState &job);
/// The scale factor that areas and volumes were computed with, beside that of the place, where a system has one.
QString scaleLine(const JobState &job, double ofPlace);
