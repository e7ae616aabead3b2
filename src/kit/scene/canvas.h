#pragma once
#include <QImage>
#include <QPainter>

#include <optional>

namespace scene {

/// The pixels below a painter, for the two things that a map draws by the hundred thousand: thin lines and symbols.
/// Positions are those of the painter.
class Canvas {
public:
    /// nullopt when the painter draws no image, or turns or stretches it.
    static std::optional<Canvas> of(QPainter &painter, const QRectF &window);
    void line(const QPointF &from, const QPointF &to, QRgb colour);
    /// With its middle at the point. The image must be premultiplied.
    void symbol(const QPointF &middle, const QImage &image);

private:
    QRgb *m_pixels = nullptr;
    std::ptrdiff_t m_stride = 0;
    int m_left = 0, m_top = 0, m_right = 0, m_bottom = 0; // of the window, in device pixels; right and bottom outside
    double m_scale = 1, m_dx = 0, m_dy = 0;
};

} // namespace scene
