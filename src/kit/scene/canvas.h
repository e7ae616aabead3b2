#pragma once
#include <QImage>
#include <QPainter>

#include <optional>

namespace scene {

/// The pixels of the image on which a painter draws. Used for thin lines and symbols, which a map draws by the hundred
/// thousand. Positions are in the painter's coordinates.
class Canvas {
public:
    /// Returns nullopt if the painter does not draw on a premultiplied 32-bit image, or if it rotates or scales.
    static std::optional<Canvas> of(QPainter &painter, const QRectF &window);
    void line(const QPointF &from, const QPointF &to, QRgb colour);
    /// Draws the image with its middle at this point. The image must be premultiplied.
    void symbol(const QPointF &middle, const QImage &image);

private:
    QRgb *m_pixels = nullptr;
    std::ptrdiff_t m_stride = 0;
    int m_left = 0, m_top = 0, m_right = 0, m_bottom = 0; // the window in device pixels; right and bottom are exclusive
    double m_scale = 1, m_dx = 0, m_dy = 0;
};

} // namespace scene
