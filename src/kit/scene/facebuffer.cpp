#include "kit/scene/facebuffer.h"

#include "kit/table/parallelfor.h"

#include <cmath>

namespace scene {

void FaceBuffer::start(const View &view, double resolution)
{
    m_isEmpty = true;
    m_resolution = resolution;
    m_width = int(std::ceil(view.size().width() * resolution));
    m_height = int(std::ceil(view.size().height() * resolution));
}

void FaceBuffer::draw(const Net &net, const View &view, QRgb colour)
{
    if (m_isEmpty) {
        if (m_image.width() != m_width || m_image.height() != m_height)
            m_image = QImage(m_width, m_height, QImage::Format_ARGB32_Premultiplied);
        m_image.fill(0);
        m_image.setDevicePixelRatio(m_resolution);
        m_near.assign(std::size_t(m_width) * m_height, -std::numeric_limits<float>::infinity());
        m_isEmpty = false;
    }
    m_pixels = reinterpret_cast<QRgb *>(m_image.bits()); // rows of 32-bit pixels follow each other without a gap
    m_corners.resize(net.points.size());
    m_cells.resize(net.points.size());
    parallelFor(net.points.size(), [&](std::size_t i) { placeCorner(i, net.points[i], view); });
    // Each core paints some of the rows, so that the triangles are painted in the same order in every row.
    constexpr std::size_t trianglesOfItem = 50;
    const std::size_t items = net.triangles.size() / trianglesOfItem + 1;
    parallelForRanges(items, [&](std::size_t, std::size_t begin, std::size_t end) {
        drawRows(net, colour, int(begin * std::size_t(m_height) / items), int(end * std::size_t(m_height) / items));
    });
}

void FaceBuffer::placeCorner(std::size_t corner, const Point &at, const View &view)
{
    constexpr float nowhere = std::numeric_limits<float>::quiet_NaN();
    const View::Seen s = view.seen(at);
    Corner &c = m_corners[corner];
    if (!view.isInFrontOfCamera(s)) {
        c.x = nowhere;
        m_cells[corner] = {};
        return;
    }
    const QPointF p = view.toPixel(s);
    c = {float(p.x() * m_resolution), float(p.y() * m_resolution), float(view.nearness(s)), float(s.right), float(s.up),
        float(s.beyond)};
    m_cells[corner]
        = {int(std::clamp(c.x, 0.0f, float(m_width)) + 0.5f), int(std::clamp(c.y, 0.0f, float(m_height)) + 0.5f)};
}

void FaceBuffer::drawRows(const Net &net, QRgb colour, int top, int bottom)
{
    // The light comes from the upper left in front of the drawing, so that slopes are visible in plan, as on a shaded
    // map.
    constexpr float lightRight = -0.45f, lightUp = 0.45f, lightBeyond = -0.77f;
    const bool isColoured = !net.colours.empty();
    for (std::size_t i = 0; i < net.triangles.size(); ++i) {
        const auto &triangle = net.triangles[i];
        // The pixels whose centres are between the sides of the triangle. Most triangles of a large surface have none.
        const Cell &one = m_cells[triangle[0]], &other = m_cells[triangle[1]], &third = m_cells[triangle[2]];
        const Pixels pixels{std::min({one.x, other.x, third.x}), std::max({one.x, other.x, third.x}) - 1,
            std::max(std::min({one.y, other.y, third.y}), top),
            std::min(std::max({one.y, other.y, third.y}), bottom) - 1};
        if (pixels.left > pixels.right || pixels.top > pixels.bottom)
            continue;
        const Corner &a = m_corners[triangle[0]], &b = m_corners[triangle[1]], &c = m_corners[triangle[2]];
        if (!(a.x + b.x + c.x == a.x + b.x + c.x))
            continue;
        const float br = b.right - a.right, bu = b.up - a.up, bb = b.beyond - a.beyond;
        const float cr = c.right - a.right, cu = c.up - a.up, cb = c.beyond - a.beyond;
        const float nr = bu * cb - bb * cu, nu = bb * cr - br * cb, nb = br * cu - bu * cr;
        const float size = std::sqrt(nr * nr + nu * nu + nb * nb);
        if (!(size > 0))
            continue;
        const float towardsEye = nb > 0 ? -1.0f : 1.0f; // both sides of a face are lit
        const float cosine = (nr * lightRight + nu * lightUp + nb * lightBeyond) * towardsEye / size;
        const float light = 0.45f + 0.7f * std::max(0.0f, cosine);
        const QRgb own = isColoured && net.colours[i] ? net.colours[i] : colour;
        const auto lit = [light](int channel) { return std::min(255, int(float(channel) * light)); };
        fill(a, b, c, pixels, qRgb(lit(qRed(own)), lit(qGreen(own)), lit(qBlue(own))));
    }
}

void FaceBuffer::fill(const Corner &a, const Corner &b, const Corner &c, const Pixels &area, QRgb colour)
{
    const float twice = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (twice == 0)
        return;
    const float scale = 1 / twice;
    // The weights of the corners at a pixel, and their change from one pixel to the next.
    const float bx = (c.y - a.y) * scale, by = -(c.x - a.x) * scale;
    const float cx = -(b.y - a.y) * scale, cy = (b.x - a.x) * scale;
    const float nearX = bx * (b.near - a.near) + cx * (c.near - a.near);
    constexpr float rim = -1e-5f; // so that neighbouring triangles leave no gap
    for (int y = area.top; y <= area.bottom; ++y) {
        const float dx = float(area.left) + 0.5f - a.x, dy = float(y) + 0.5f - a.y;
        float shareB = dx * bx + dy * by, shareC = dx * cx + dy * cy;
        float near = a.near + shareB * (b.near - a.near) + shareC * (c.near - a.near);
        QRgb *row = m_pixels + std::size_t(y) * m_width;
        float *nearRow = m_near.data() + std::size_t(y) * m_width;
        for (int x = area.left; x <= area.right; ++x, shareB += bx, shareC += cx, near += nearX) {
            if (shareB >= rim && shareC >= rim && shareB + shareC <= 1 - rim && near >= nearRow[x]) {
                nearRow[x] = near;
                row[x] = colour;
            }
        }
    }
}

bool FaceBuffer::hides(const QPointF &pixel, double nearness, const View &view) const
{
    if (m_isEmpty)
        return false;
    const int x = int(std::floor(pixel.x() * m_resolution)), y = int(std::floor(pixel.y() * m_resolution));
    if (x < 0 || y < 0 || x >= m_width || y >= m_height)
        return false;
    // Objects on the surface itself must not flicker.
    return m_near[std::size_t(y) * m_width + x] > nearness + view.nearnessOfPixels(10, nearness);
}

} // namespace scene
