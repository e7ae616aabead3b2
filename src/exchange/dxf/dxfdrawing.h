#pragma once

#include "foundation/undefined.h"
#include "kit/scene/scene.h"
#include "units/unitcodes.h"

#include <QMap>
#include <QStringList>

/// What a DXF file shows, in world coordinates and ready for the scene. An elevation that the file leaves out is
/// missing.
struct DxfDrawing {
    static constexpr int foreground = 7, byLayer = 256; // colour numbers

    struct Layer {
        QString name;
        int colour = foreground;
        bool isShown = true;
    };
    /// A polyline, an arc or a circle through three points, a marker, or the next of the texts.
    struct Shape {
        scene::Type type;
        bool continuesPrevious; // the line of the shape before: a polyline with arcs is drawn in pieces
        qint16 colour;
        quint32 layer;
        quint32 pointCount; // its points follow those of the shape before
    };

    std::vector<Layer> layers;
    std::vector<Shape> shapes;
    std::vector<scene::Point> points;
    QStringList texts;
    int lengthUnit = unit::Display; // that the file states; Display for none
    QMap<int, int> skippedEntities; // how many entities of each kind are not drawn; the kinds are numbers of texts
};

/// An entity as its groups give it. Arcs, circles, texts and flat polylines count in the plane square to `extrusion`.
struct DxfEntity {
    struct Vertex {
        scene::Point at;
        double bulge = 0; // the tangent of a quarter of the arc to the next vertex; positive counter-clockwise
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
    /// A flat one lies in the entity's plane and may have bulges; any other is in world coordinates.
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
