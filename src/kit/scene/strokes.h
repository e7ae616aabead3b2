#pragma once
#include "kit/scene/canvas.h"
#include "kit/scene/facebuffer.h"

#include <QPainter>

#include <vector>

namespace scene {

/// Collects the lines of a picture, cut to the window and divided by their pattern, and then paints them all at once.
class Strokes {
public:
    struct Pen {
        QRgb colour = 0;
        float width = 1;
        LinePattern pattern = LinePattern::Solid;
        Arrow arrow = Arrow::None;
        bool operator==(const Pen &) const = default;
    };

    /// If `faces` is given, leaves out what is behind them.
    void start(const View &view, const QRectF &window, const FaceBuffer *faces);
    void start(const View &view) { start(view, QRectF(QPointF(0, 0), view.size()), nullptr); }
    void use(const Pen &pen);
    void moveTo(const View::Seen &s);
    void lineTo(const View::Seen &s);
    void end();
    std::size_t pieces() const { return m_points.size() - m_strokes.size(); }
    void paint(QPainter &painter, bool isSmooth, Canvas *canvas);

private:
    struct Stroke {
        std::uint32_t first, count, pen;
    };
    struct Place {
        QPointF at;
        double near;
    };
    void pieceTo(const Place &to);
    void cut(Place from, Place to);
    void hide(const Place &from, const Place &to);
    void dash(const QPointF &from, const QPointF &to);
    void add(const QPointF &from, const QPointF &to);
    void addArrow();

    const View *m_view = nullptr;
    const FaceBuffer *m_faces = nullptr;
    QRectF m_window;
    std::vector<Pen> m_pens;
    std::vector<QPointF> m_points;
    std::vector<Stroke> m_strokes;
    std::vector<std::pair<std::array<QPointF, 3>, QRgb>> m_arrows;

    View::Seen m_seen{};
    Place m_last{}; // the last vertex that was drawn to
    Place m_skipped{}; // a later vertex that was too close to be drawn
    bool m_hasSkipped = false;
    bool m_isLine = false; // something was drawn since moveTo
    bool m_isPatterned = false;
    double m_way = 0; // length of the line so far, for its pattern
    QPointF m_first, m_second, m_beforeEnd, m_end;
    int m_vertices = 0;
};

/// Calls `vertex(Seen)` for points along an arc. They are dense enough for a round arc, and fewer out of sight.
template <class Vertex> void flatten(const Arc &arc, const View &view, Vertex vertex)
{
    struct End {
        double share;
        View::Seen seen;
        QPointF at;
    };
    const QRectF window(QPointF(0, 0), view.size());
    const auto place = [&](double share) {
        const View::Seen s = view.seen(arc.at(share));
        return End{share, s, view.isInFrontOfCamera(s) ? view.toPixel(s) : QPointF()};
    };
    const auto split = [&](auto &self, const End &from, const End &to, int depth) -> void {
        const End middle = place((from.share + to.share) / 2);
        const QPointF chord = (from.at + to.at) / 2, off = middle.at - chord;
        const double reach = std::hypot(to.at.x() - from.at.x(), to.at.y() - from.at.y()) * 0.6 + 2;
        const bool isOut = chord.x() + reach < window.left() || chord.x() - reach > window.right()
            || chord.y() + reach < window.top() || chord.y() - reach > window.bottom();
        const bool isSure = view.isInFrontOfCamera(from.seen) && view.isInFrontOfCamera(to.seen);
        if (depth == 0 || (isSure && isOut) || !(off.x() * off.x() + off.y() * off.y() >= 0.04)) {
            vertex(to.seen);
            return;
        }
        self(self, from, middle, depth - 1);
        self(self, middle, to, depth - 1);
    };
    const int parts = std::max(2, int(std::ceil(std::abs(arc.sweepRadians) / 1.6)));
    End last = place(0);
    vertex(last.seen);
    for (int i = 1; i <= parts; ++i) {
        const End next = place(double(i) / parts);
        split(split, last, next, view.isPerspective() ? 8 : 24);
        last = next;
    }
}

} // namespace scene
