#include "kit/scene/canvas.h"

#include <QPaintEngine>

#include <cmath>

namespace scene {

std::optional<Canvas> Canvas::of(QPainter &painter, const QRectF &window)
{
    if (painter.paintEngine()->type() != QPaintEngine::Raster || painter.device()->devType() != QInternal::Image)
        return std::nullopt;
    const auto *image = static_cast<const QImage *>(painter.device());
    const QTransform t = painter.deviceTransform();
    const double scale = image->devicePixelRatio();
    if (image->format() != QImage::Format_ARGB32_Premultiplied || t.m12() != 0 || t.m21() != 0 || t.m11() != scale
        || t.m22() != scale)
        return std::nullopt;
    Canvas canvas;
    // Not bits(), which would detach the image from its painter.
    canvas.m_pixels = reinterpret_cast<QRgb *>(const_cast<uchar *>(image->constBits()));
    canvas.m_stride = image->bytesPerLine() / 4;
    canvas.m_scale = scale;
    canvas.m_dx = t.dx();
    canvas.m_dy = t.dy();
    canvas.m_left = std::max(0, int(std::floor(t.dx() + window.left() * scale)));
    canvas.m_top = std::max(0, int(std::floor(t.dy() + window.top() * scale)));
    canvas.m_right = std::min(image->width(), int(std::ceil(t.dx() + window.right() * scale)));
    canvas.m_bottom = std::min(image->height(), int(std::ceil(t.dy() + window.bottom() * scale)));
    return canvas;
}

void Canvas::line(const QPointF &from, const QPointF &to, QRgb colour)
{
    const float x0 = float(from.x() * m_scale + m_dx), y0 = float(from.y() * m_scale + m_dy);
    const float x1 = float(to.x() * m_scale + m_dx), y1 = float(to.y() * m_scale + m_dy);
    const float dx = x1 - x0, dy = y1 - y0;
    const int steps = int(std::max(std::abs(dx), std::abs(dy))) + 1;
    const float stepX = dx / float(steps), stepY = dy / float(steps);
    float x = x0, y = y0;
    for (int i = 0; i <= steps; ++i, x += stepX, y += stepY) {
        const int px = int(x),
                  py = int(y); // values between -1 and 0 become 0, which does no harm at the edge
        if (px >= m_left && px < m_right && py >= m_top && py < m_bottom)
            m_pixels[py * m_stride + px] = colour;
    }
}

void Canvas::symbol(const QPointF &middle, const QImage &image)
{
    const int left = int(std::floor(middle.x() * m_scale + m_dx - image.width() / 2.0 + 0.5));
    const int top = int(std::floor(middle.y() * m_scale + m_dy - image.height() / 2.0 + 0.5));
    const int fromX = std::max(m_left, left), toX = std::min(m_right, left + image.width());
    const int fromY = std::max(m_top, top), toY = std::min(m_bottom, top + image.height());
    const auto *source = reinterpret_cast<const QRgb *>(image.constBits());
    const std::ptrdiff_t sourceStride = image.bytesPerLine() / 4;
    for (int y = fromY; y < toY; ++y) {
        QRgb *to = m_pixels + y * m_stride;
        const QRgb *from = source + (y - top) * sourceStride - left;
        for (int x = fromX; x < toX; ++x) {
            const quint32 s = from[x], alpha = s >> 24;
            if (alpha == 0)
                continue;
            if (alpha == 255) {
                to[x] = s;
                continue;
            }
            // Two channels at a time, as 0x00RR00BB and 0x00AA00GG.
            const quint32 d = to[x], rest = 255 - alpha;
            quint32 rb = (d & 0xFF00FF) * rest, ag = ((d >> 8) & 0xFF00FF) * rest;
            rb = ((rb + ((rb >> 8) & 0xFF00FF) + 0x800080) >> 8) & 0xFF00FF;
            ag = (ag + ((ag >> 8) & 0xFF00FF) + 0x800080) & 0xFF00FF00;
            to[x] = s + (rb | ag);
        }
    }
}

} // namespace scene
