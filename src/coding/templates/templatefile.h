#pragma once

#include "coding/path.h"
#include "foundation/failure.h"
#include "kit/scene/scene.h"

#include <QHash>

#include <optional>

class CFigures;
class CSvPnts;
class NDCModel;
class TopoState;

/// A group of points and the lines through them, to be placed again and again (.tpl). It holds copies of the points;
/// lines refer to them by name. Lengths are in the project's unit, without a scale factor. If a file states no unit, as
/// older ones do, its lengths are taken as they are.
class CTemplateFile {
public:
    struct TemplateSelect {
        Pnt point; // with the coordinates of the file
        Pnt placed;
        scene::Key marker = 0;
    };

    void Clear() { *this = {}; }
    /// The first point is the reference point.
    void AddPoint(const Pnt &point);
    /// The vertices of `figure` must name points of the template.
    void AddFigure(const Path &figure);
    const std::vector<TemplateSelect> &points() const { return m_points; }
    const std::vector<Path> &figures() const { return m_figures; }

    /// Replaces the content by that of a file. Lines that cannot be read are left out; `unread` gets their numbers,
    /// from 1. `unitMetres` is the project's length unit in metres.
    [[nodiscard]] std::optional<Failure> Read(const QString &path, QList<int> &unread, double unitMetres = 1);
    QList<int> readText(const QString &text, double unitMetres = 1);
    [[nodiscard]] std::optional<Failure> Write(const QString &path, double unitMetres = 1) const;

    /// Returns the point that is placed on the target, or nullptr in an empty template.
    const Pnt *GetReferencePoint() const { return m_points.empty() ? nullptr : &m_points[m_reference].point; }
    /// Makes the point with this marker the reference point. Returns false and changes nothing if DrawMarkers() drew no
    /// such marker.
    bool SetReferenceByKey(scene::Key marker);
    /// Turns the template clockwise about its reference point, by degrees, and moves that point to `target`. If one of
    /// the two has no elevation, no point gets one.
    void Place(const PntXYZ &target, double rotation);
    /// Returns the first point of this name where it was placed, or nullptr.
    const Pnt *FindPlacedPoint(const QString &name) const;
    void DrawMarkers(NDCModel &model, const CFigures &figures, scene::Key sketch, scene::Colour colour);

    /// Stores the placed points except the reference point under the next free names, and the lines as figures with the
    /// code of the next point: all of it, or nothing. `turnedBy` are the points between which the rotation was taken.
    [[nodiscard]] std::optional<Failure> StoreToJob(const Pnt &target, const QStringList &turnedBy,
        const CSvPnts &points, CFigures &figures, TopoState &topo) const;

private:
    std::vector<TemplateSelect> m_points;
    QHash<QString, std::size_t> m_byName;
    std::vector<Path> m_figures; // with their points as placed
    std::size_t m_reference = 0;
};
