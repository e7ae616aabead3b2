#include "kit/scene/strokes.h"

#include <algorithm>
#include <cmath>

namespace scene {

void Strokes::start(const View &view, const QRectF &window, const FaceBuffer *faces)
{
    m_view = &view;
    m_faces = faces;
    m_window = window.adjusted(-8, -8, 8, 8);
    m_pens.clear();
    m_points.clear();
    m_strokes.clear();
    m_arrows.clear();
}

void Strokes::use(const Pen &pen)
{
    if (m_pens.empty() || !(m_pens.back() == pen))
        m_pens.push_back(pen);
    m_isPatterned = pen.pattern != LinePattern::Solid;
}

void Strokes::moveTo(const View::Seen &s)
{
    m_seen = s;
    m_last = {m_view->toPixel(s), m_faces ? m_view->nearness(s) : 0};
    m_first = m_end = m_last.at;
    m_hasSkipped = m_isLine = false;
    m_way = 0;
    m_vertices = 1;
}

void Strokes::lineTo(const View::Seen &s)
{
    View::Seen from = m_seen, to = s;
    m_seen = s;
    if (m_view->isPerspective()) {
        const bool wasBefore = m_view->isInFrontOfCamera(from);
        if (!m_view->clipToVisibleSide(from, to))
            return;
        if (!wasBefore)
            m_last = {m_view->toPixel(from), m_faces ? m_view->nearness(from) : 0}, m_hasSkipped = false;
    }
    const Place next{m_view->toPixel(to), m_faces ? m_view->nearness(to) : 0};
    if (++m_vertices == 2)
        m_second = next.at;
    m_beforeEnd = m_end;
    m_end = next.at;
    const double dx = next.at.x() - m_last.at.x(), dy = next.at.y() - m_last.at.y();
    if (std::abs(dx) < 0.5 && std::abs(dy) < 0.5) {
        m_skipped = next;
        m_hasSkipped = true;
        return;
    }
    pieceTo(next);
}

void Strokes::pieceTo(const Place &to)
{
    cut(m_last, to);
    if (m_isPatterned)
        m_way += std::hypot(to.at.x() - m_last.at.x(), to.at.y() - m_last.at.y());
    m_last = to;
    m_hasSkipped = false;
}

void Strokes::end()
{
    if (m_hasSkipped && !m_isLine && m_vertices > 1)
        m_skipped.at += QPointF(0.5, 0); // a line too short for a pixel still shows as a dot
    if (m_hasSkipped)
        pieceTo(m_skipped);
    if (m_pens.back().arrow != Arrow::None && m_vertices > 1)
        addArrow();
}

/// Cuts a line to a rectangle with the algorithm of Liang and Barsky.
void Strokes::cut(Place from, Place to)
{
    const double left = m_window.left(), right = m_window.right(), top = m_window.top(), bottom = m_window.bottom();
    const double ax = from.at.x(), ay = from.at.y(), bx = to.at.x(), by = to.at.y();
    if ((ax < left && bx < left) || (ax > right && bx > right) || (ay < top && by < top)
        || (ay > bottom && by > bottom))
        return;
    const auto isIn = [&](double x, double y) { return x >= left && x <= right && y >= top && y <= bottom; };
    if (!m_faces && !m_isPatterned && isIn(ax, ay) && isIn(bx, by)) {
        add(from.at, to.at);
        return;
    }
    const double dx = to.at.x() - from.at.x(), dy = to.at.y() - from.at.y();
    double enter = 0, leave = 1;
    const auto side = [&](double step, double room) {
        if (step == 0)
            return room >= 0;
        const double share = room / step;
        if (step < 0)
            enter = std::max(enter, share);
        else
            leave = std::min(leave, share);
        return enter <= leave;
    };
    if (!side(-dx, from.at.x() - m_window.left()) || !side(dx, m_window.right() - from.at.x())
        || !side(-dy, from.at.y() - m_window.top()) || !side(dy, m_window.bottom() - from.at.y()))
        return;
    if (!std::isfinite(dx) || !std::isfinite(dy))
        return;
    const double dNear = to.near - from.near, wayBefore = m_way;
    const Place start = from;
    if (leave < 1)
        to = {start.at + QPointF(dx, dy) * leave, start.near + dNear * leave};
    if (enter > 0) {
        from = {start.at + QPointF(dx, dy) * enter, start.near + dNear * enter};
        m_way += std::hypot(dx, dy) * enter;
    }
    // If an end is very far away, rounding errors could put the line millions of pixels outside of the window, and all
    // of them would be dashed.
    for (Place *end : {&from, &to})
        end->at = {std::clamp(end->at.x(), left, right), std::clamp(end->at.y(), top, bottom)};
    if (m_faces)
        hide(from, to);
    else
        dash(from.at, to.at);
    m_way = wayBefore;
}

void Strokes::hide(const Place &from, const Place &to)
{
    const QPointF way = to.at - from.at;
    const double size = std::hypot(way.x(), way.y()), wayBefore = m_way;
    const int steps = std::max(1, int(size / 4));
    int shownFrom = -1;
    for (int i = 0; i <= steps; ++i) {
        const double share = (i + 0.5) / steps;
        const bool shows
            = i < steps && !m_faces->hides(from.at + way * share, from.near + (to.near - from.near) * share, *m_view);
        if (shows && shownFrom < 0)
            shownFrom = i;
        if (!shows && shownFrom >= 0) {
            m_way = wayBefore + size * shownFrom / steps;
            dash(from.at + way * (double(shownFrom) / steps), from.at + way * (double(i) / steps));
            shownFrom = -1;
        }
    }
    m_way = wayBefore;
}

void Strokes::dash(const QPointF &from, const QPointF &to)
{
    const Pen &pen = m_pens.back();
    if (pen.pattern == LinePattern::Solid) {
        add(from, to);
        return;
    }
    // The lengths of dashes and gaps in pixels.
    const double w = std::max(1.0f, pen.width);
    const std::array<double, 4> parts = pen.pattern == LinePattern::Dashed ? std::array{8 + w, 4 + w, 8 + w, 4 + w}
        : pen.pattern == LinePattern::Dotted                               ? std::array{w, 2 + 2 * w, w, 2 + 2 * w}
                                                                           : std::array{9 + w, 3 + w, w, 3 + w};
    const double period = parts[0] + parts[1] + parts[2] + parts[3];
    const QPointF way = to - from;
    const double size = std::hypot(way.x(), way.y());
    double phase = std::fmod(m_way, period), at = 0;
    int part = 0;
    while (phase >= parts[part])
        phase -= parts[part], part = (part + 1) % 4;
    while (at < size) {
        const double next = std::min(size, at + parts[part] - phase);
        if (part % 2 == 0)
            add(from + way * (at / size), from + way * (next / size));
        at = next;
        phase = 0;
        part = (part + 1) % 4;
    }
}

void Strokes::add(const QPointF &from, const QPointF &to)
{
    const auto pen = std::uint32_t(m_pens.size() - 1);
    m_isLine = true;
    if (!m_strokes.empty() && m_strokes.back().pen == pen && m_points.back() == from) {
        m_points.push_back(to);
        ++m_strokes.back().count;
        return;
    }
    m_strokes.push_back({std::uint32_t(m_points.size()), 2, pen});
    m_points.push_back(from);
    m_points.push_back(to);
}

void Strokes::addArrow()
{
    const Pen &pen = m_pens.back();
    const bool atEnd = pen.arrow == Arrow::AtEnd;
    const QPointF tip = atEnd ? m_end : m_first, from = atEnd ? m_beforeEnd : m_second;
    const double dx = tip.x() - from.x(), dy = tip.y() - from.y(), size = std::hypot(dx, dy);
    if (!(size > 0 && std::isfinite(size)) || !QRectF(QPointF(0, 0), m_view->size()).contains(tip))
        return;
    const QPointF along(dx / size, dy / size), across(-along.y(), along.x());
    const double grown = 1 + 0.25 * (pen.width - 1);
    const QPointF foot = tip - along * 12 * grown;
    m_arrows.push_back({{tip, foot + across * 4 * grown, foot - across * 4 * grown}, pen.colour});
}

void Strokes::paint(QPainter &painter, bool isSmooth, Canvas *canvas)
{
    painter.save();
    painter.setBrush(Qt::NoBrush);
    std::size_t i = 0;
    while (i < m_strokes.size()) {
        const std::uint32_t pen = m_strokes[i].pen;
        // If there are too many lines for smooth ones, a wide line is drawn as thin lines side by side.
        constexpr float widestRough = 2.5F;
        const int rows = std::max(1, int(std::lround(m_pens[pen].width)));
        const bool isThin = m_pens[pen].width <= widestRough;
        const bool smooth = isSmooth || !isThin;
        if (!smooth && canvas && qAlpha(m_pens[pen].colour) == 255) {
            for (; i < m_strokes.size() && m_strokes[i].pen == pen; ++i) {
                const QPointF *points = m_points.data() + m_strokes[i].first;
                for (std::uint32_t j = 1; j < m_strokes[i].count; ++j) {
                    const QPointF way = points[j] - points[j - 1];
                    const QPointF beside = std::abs(way.x()) > std::abs(way.y()) ? QPointF(0, 1) : QPointF(1, 0);
                    for (int row = 0; row < rows; ++row)
                        canvas->line(points[j - 1] + row * beside, points[j] + row * beside, m_pens[pen].colour);
                }
            }
            continue;
        }
        painter.setRenderHint(QPainter::Antialiasing, smooth);
        painter.setPen(rows == 1 && !smooth ? QPen(QColor::fromRgba(m_pens[pen].colour), 0)
                                            : QPen(QColor::fromRgba(m_pens[pen].colour), m_pens[pen].width,
                                                Qt::SolidLine, Qt::FlatCap, Qt::RoundJoin));
        while (i < m_strokes.size() && m_strokes[i].pen == pen) {
            // Lines of a single piece are next to each other in memory and are painted together.
            std::size_t last = i;
            while (last < m_strokes.size() && m_strokes[last].pen == pen && m_strokes[last].count == 2)
                ++last;
            if (last > i) {
                painter.drawLines(m_points.data() + m_strokes[i].first, int(last - i));
                i = last;
            } else {
                painter.drawPolyline(m_points.data() + m_strokes[i].first, int(m_strokes[i].count));
                ++i;
            }
        }
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    for (const auto &[corners, colour] : m_arrows) {
        painter.setBrush(QColor::fromRgba(colour));
        painter.drawPolygon(corners.data(), 3);
    }
    painter.restore();
}

} // namespace scene
