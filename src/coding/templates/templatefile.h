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

/// A group of points with the lines through them, to be placed again and again (.tpl). It holds copies; its vertices
/// stand for its points by their names. Lengths are taken without scale. Of a file that tells no unit, as older ones
/// do, they are taken as they are.
class CTemplateFile {
public:
    struct TemplateSelect {
        Pnt point; // as in the file
        Pnt placed;
        scene::Key marker = 0;
    };

    void Clear() { *this = {}; }
    /// The first one is the reference.
    void AddPoint(const Pnt &point);
    /// Its vertices name points of the template.
    void AddFigure(const Path &figure);
    const std::vector<TemplateSelect> &points() const { return m_points; }
    const std::vector<Path> &figures() const { return m_figures; }

    /// Replaces the contents. Lines that cannot be read are left out; `unread` gets their numbers, from 1. The
    /// project's unit of length is so many metres long.
    [[nodiscard]] std::optional<Failure> Read(const QString &path, QList<int> &unread, double unitMetres = 1);
    QList<int> readText(const QString &text, double unitMetres = 1);
    [[nodiscard]] std::optional<Failure> Write(const QString &path, double unitMetres = 1) const;

    /// The point that comes to lie on the target; null in an empty template.
    const Pnt *GetReferencePoint() const { return m_points.empty() ? nullptr : &m_points[m_reference].point; }
    /// False, and nothing changes, when DrawMarkers made no such marker.
    bool SetReferenceByKey(scene::Key marker);
    /// Turns the template clockwise about its reference point, and shifts that onto the target. Where one of the two
    /// has no elevation, no point gets one.
    void Place(const PntXYZ &target, double rotation);
    /// The first of that name; null when there is none.
    const Pnt *FindPlacedPoint(const QString &name) const;
    void DrawMarkers(NDCModel &model, const CFigures &figures, scene::Key sketch, scene::Colour colour);

    /// The placed points but the reference become points with the next names, and the lines become figures with the
    /// code of the next point: all of it, or nothing. `turnedBy` are the points between which the rotation was taken.
    [[nodiscard]] std::optional<Failure> StoreToJob(const Pnt &target, const QStringList &turnedBy,
        const CSvPnts &points, CFigures &figures, TopoState &topo) const;

private:
    std::vector<TemplateSelect> m_points;
    QHash<QString, std::size_t> m_byName;
    std::vector<Path> m_figures; // as placed
    std::size_t m_reference = 0;
};
