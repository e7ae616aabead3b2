#pragma once

#include "foundation/undefined.h"
#include "kit/scene/scene.h"
#include "units/unitcodes.h"

#include <QMap>
#include <QStringList>

/// The contents of a DXF file in world coordinates, ready for the scene. Elevations that the file lacks are undefined.
struct DxfDrawing {
    static constexpr int foreground = 7, byLayer = 256; // colour numbers

    struct Layer {
        QString name;
        int colour = foreground;
        bool isShown = true;
    };
    /// A polyline, an arc or a circle through three points, a marker, or the next text of `texts`.
    struct Shape {
        scene::Type type;
        // The shape belongs to the line of the previous one: a polyline with arcs is drawn in several pieces.
        bool continuesPrevious;
        qint16 colour;
        quint32 layer;
        quint32 pointCount; // its points follow those of the previous shape in `points`
    };

    std::vector<Layer> layers;
    std::vector<Shape> shapes;
    std::vector<scene::Point> points;
    QStringList texts;
    int lengthUnit = unit::Display; // stated in the file; unit::Display if there is none
    QMap<int, int> skippedEntities; // number of entities that are not drawn, by the number of the text for their kind
};

/// An entity as read from the file. For arcs, circles, texts and flat polylines, its coordinates are in the plane
/// perpendicular to `extrusion`.
struct DxfEntity {
    struct Vertex {
        scene::Point at;
        // The tangent of a quarter of the angle of the arc to the next vertex; positive counter-clockwise, 0 for a
        // straight segment.
        double bulge = 0;
    };

    quint32 layer = 0;
    int colour = DxfDrawing::byLayer;
    bool isOnPaper = false;
    scene::Point first{0, 0, undefined};
    scene::Point second{0, 0, undefined};
    scene::Point extrusion{0, 0, 1};
    double radius = 0;
    double startAngle = 0; // degrees, counter-clockwise from the x axis
    double endAngle = 0;
    double bulge = 0;
    int flags = 0;
    QString text = {};
};

/// Adds one entity to a drawing, unless it is too small to be seen.
class DxfShapes {
public:
    DxfShapes(DxfDrawing &drawing, const DxfEntity &entity) : m_drawing(drawing), m_entity(entity) { }

    void InsertLine();
    void InsertPoint();
    void InsertText();
    void InsertCircle();
    void InsertArc();
    /// If `isFlat` is true, the vertices are in the entity's plane and may have bulges; otherwise they are in world
    /// coordinates.
    void InsertPolyline(std::span<const DxfEntity::Vertex> vertices, bool isFlat);

private:
    void InsertStraightRun(std::span<const DxfEntity::Vertex> run, bool isFlat);
    void InsertBulgeArc(const DxfEntity::Vertex &from, const scene::Point &to);
    void insertCurve(scene::Type type, const scene::Arc &arc, const std::array<scene::Point, 3> &points);
    void add(scene::Type type, std::span<const scene::Point> points);
    bool isLevel() const;
    scene::Point inWorld(const scene::Point &point) const;

    DxfDrawing &m_drawing;
    const DxfEntity &m_entity;
};
