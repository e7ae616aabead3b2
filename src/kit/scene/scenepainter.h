#pragma once
#include "kit/scene/labels.h"
#include "kit/scene/scenetheme.h"
#include "kit/scene/strokes.h"
#include "kit/scene/symbols.h"
#include "kit/scene/visible.h"

namespace scene {

/// Paints part of a scene onto any device: faces below lines below markers below writing. Keep one for each window; it
/// remembers symbols and writing from one picture to the next.
class ScenePainter {
public:
    /// With a part, only that part of the window. What is left out is for another painter, above this one's picture.
    void paint(QPainter &painter, const Scene &scene, Key root, const View &view, const SceneTheme &theme,
        const QRectF &part = {}, Key leftOut = 0);

    /// Line pieces and markers of the last picture.
    std::size_t pieces() const { return m_strokes.pieces(); }
    std::size_t markers() const { return m_markerCount; }
    /// Of the last picture.
    const FaceBuffer &faces() const { return m_faces; }
    /// Where texts stand in it.
    const QList<QRectF> &writing() const { return m_writing; }
    Labels &labels() { return m_labels; }

private:
    void paintPictures(QPainter &painter, const View &view);
    void paintSurfaces(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene);
    void paintPolygons(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene);
    void gatherLines(const View &view, const SceneTheme &theme, const Scene &scene, const QRectF &window);
    void gatherLine(const Run &run, const Item &item, const View &view);
    void paintMarkers(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene, Canvas *canvas);
    void paintTexts(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene);

    /// What the faces of a picture come from: a surface itself never changes.
    struct SeenSurfaces {
        struct Placed {
            Key surface = 0;
            QRgb colour = 0;
            bool operator==(const Placed &) const = default;
        };
        const Scene *scene = nullptr;
        Camera camera;
        QSizeF size;
        double unknownElevation = 0;
        double resolution = 0;
        std::vector<Placed> surfaces;
        bool operator==(const SeenSurfaces &) const = default;
    };

    VisibleRuns m_visible;
    FaceBuffer m_faces;
    SeenSurfaces m_seenSurfaces;
    Strokes m_strokes;
    Symbols m_symbols;
    Labels m_labels;
    QList<QRectF> m_writing;
    QRectF m_area;
    double m_resolution = 1;
    bool m_isRaster = true;
    std::size_t m_markerCount = 0;
    std::vector<bool> m_taken; // pixels that have the present symbol already
};

} // namespace scene
