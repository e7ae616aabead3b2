#pragma once
#include "kit/scene/camera.h"
#include "kit/scene/scene.h"

#include <QImage>

namespace scene {

/// Paints surfaces of triangles, with nearer ones in front of the others, and tells afterwards what they hide.
class FaceBuffer {
public:
    /// `resolution` is the number of device pixels for each pixel of the view.
    void start(const View &view, double resolution);
    /// Paints a surface with light from above the viewer's left shoulder.
    void draw(const Net &net, const View &view, QRgb colour);
    bool isEmpty() const { return m_isEmpty; }
    const QImage &image() const { return m_image; }
    /// Returns whether a face is clearly in front of this place in the window.
    bool hides(const QPointF &pixel, double nearness, const View &view) const;

private:
    struct Corner {
        float x, y, near;
        float right, up, beyond;
    };
    /// The numbers of pixel centres to the left of a corner and above it.
    struct Cell {
        int x = 0, y = 0;
    };
    struct Pixels {
        int left, right, top, bottom;
    };
    void placeCorner(std::size_t corner, const Point &at, const View &view);
    /// Paints the rows from `top` up to the one before `bottom`.
    void drawRows(const Net &net, QRgb colour, int top, int bottom);
    void fill(const Corner &a, const Corner &b, const Corner &c, const Pixels &area, QRgb colour);

    QImage m_image;
    QRgb *m_pixels = nullptr;
    std::vector<float> m_near;
    std::vector<Corner> m_corners;
    std::vector<Cell> m_cells; // by corner
    double m_resolution = 1;
    int m_width = 0, m_height = 0;
    bool m_isEmpty = true;
};

} // namespace scene
