#pragma once
#include "kit/scene/labels.h"
#include "kit/scene/scenetheme.h"
#include "kit/scene/strokes.h"
#include "kit/scene/symbols.h"
#include "kit/scene/visible.h"

#include <functional>

namespace scene {

/// Paints part of a scene on any device: faces below lines, lines below markers, markers below texts. Keep one object
/// for each window, because it caches symbols, texts and faces for the next picture.
class ScenePainter {
public:
    /// Receives the areas of the texts before they are painted. Returns areas that must stay free: texts there are left
    /// out.
    using PlaceNames = std::function<QList<QRectF>(const QList<QRectF> &texts)>;
    /// If `part` is given, paints only this part of the window. Leaves out the segment `leftOut`, which another painter
    /// can paint on top.
    void paint(QPainter &painter, const Scene &scene, Key root, const View &view, const SceneTheme &theme,
        const QRectF &part = {}, Key leftOut = 0, const PlaceNames &placeNames = {});

    /// Returns the number of line pieces in the last picture, markers() that of its markers.
    std::size_t pieces() const { return m_strokes.pieces(); }
    std::size_t markers() const { return m_markerCount; }
    /// Returns the faces of the last picture.
    const FaceBuffer &faces() const { return m_faces; }
    /// Returns the areas of the texts in the last picture, and of those that were left out for names.
    const QList<QRectF> &textAreas() const { return m_textAreas; }
    Labels &labels() { return m_labels; }

private:
    void paintPictures(QPainter &painter, const View &view);
    void paintSurfaces(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene);
    void paintPolygons(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene);
    void gatherLines(const View &view, const SceneTheme &theme, const Scene &scene, const QRectF &window);
    void gatherLine(const Run &run, const Item &item, const View &view);
    void paintMarkers(QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene, Canvas *canvas);
    void paintTexts(
        QPainter &painter, const View &view, const SceneTheme &theme, const Scene &scene, const PlaceNames &placeNames);

    /// Everything that determines the picture of the faces. If it is the same, the last picture is used again.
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
    QList<QRectF> m_textAreas;
    QRectF m_area;
    double m_resolution = 1;
    bool m_isRaster = true;
    std::size_t m_markerCount = 0;
    std::vector<bool> m_taken; // by pixel: whether the present symbol has been drawn there
};

} // namespace scene
