#pragma once

#include "coding/path.h"

#include <QStringList>

#include <optional>
#include <vector>

struct JobState;
struct nv_surface;
struct SurfaceStats;
struct TinRemarks;
struct Triangulation;
struct Volumes;

/// What the surveyor wants a volume of.
struct VolumeQuestion {
    QString top = {};
    QString second = {}; // empty: the plane at the elevation
    double elevation = 0;
    std::optional<Path> boundary = {}; // its corners; without one, the whole surface
    /// Where all corners are points of the surface: of those outside nothing counts, and the sides are edges of the
    /// ground.
    bool usesInsideAlone = false;
    /// The ground is as high as its typed corners. Else the surveyor is asked where that matters.
    bool hasGroundCorners = false;
    /// In place of a second surface or an elevation: the boundary is the foot of a heap, and below the heap the ground
    /// runs straight from corner to corner.
    bool isToFoot = false;
    bool isUnbounded = false; // its boundary is only kept for the next time

    /// As the project keeps it over a restart: a tapped boundary is long work. An elevation belongs to the heights of
    /// its day, and a line of a drawing may be gone.
    static VolumeQuestion fromText(const QString &text);
    QString text() const;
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
    void pointRenamed(const QString &oldName, const QString &newName);

private:
    Path m_corners;
    std::vector<Path> m_before; // the corners before each tap
    bool m_beginsAnew = true;
};

// The texts about surfaces, line by line. Areas and volumes are on the ground, as everywhere in the program.

QStringList remarksOn(const TinRemarks &remarks);
/// Within the boundary, if there is one. Empty when no triangle was too long.
QString remarkOnLongTriangles(const Triangulation &surface, const std::vector<PntXYZ> &boundary, const JobState &job);
/// Where the surface only bridges a bay of its outline.
double bridgesArea(const nv_surface &surface);
QString remarkOnBridges(double area, const JobState &job);
/// Of a volume that has so much of it inside such lines, with their corners.
QString remarkOnGoneRound(const Volumes &inside, const QStringList &corners, const Volumes &rest, const JobState &job);
/// Of a volume that may be wrong by so much, as the ground may or may not have changed there.
QString remarkOnUnsure(int wording, double volume, const QString &parts, const JobState &job);
/// In one line, such as "12.3 m³ cut, 4.5 m³ fill". Volumes that have the same text are shown as the same.
QString cutAndFill(const Volumes &volumes, const JobState &job);
QStringList statisticsLines(const QString &name, const SurfaceStats &stats, const JobState &job);

/// Empty where that is less than a hundredth of the sloped area.
QString remarkOnUpright(const Triangulation &surface, double slopeArea, const JobState &job);

/// By how much a design reaches beyond the measured ground, or that beyond what was saved of it earlier. Empty where
/// that is about nothing.
QString remarkOnRest(const Triangulation &surface, bool isMeasured, const Volumes &volumes, const JobState &job);
/// `boundary` is empty for the whole surface.
QStringList volumeLines(
    const VolumeQuestion &question, const std::vector<PntXYZ> &boundary, const Volumes &volumes, const JobState &job);
