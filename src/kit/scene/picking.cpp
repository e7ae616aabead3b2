#include "kit/scene/picking.h"

#include "kit/scene/strokes.h"

#include <algorithm>
#include <cmath>

namespace scene {

namespace {

struct Piece {
    QPointF from, to;
};

/// Returns where on the piece the place nearest to `at` is, from 0 at its start to 1 at its end.
double nearestShare(const Piece &piece, const QPointF &at)
{
    const QPointF way = piece.to - piece.from, off = at - piece.from;
    const double size = QPointF::dotProduct(way, way);
    return size > 0 ? std::clamp(QPointF::dotProduct(off, way) / size, 0.0, 1.0) : 0;
}

bool isInside(const std::vector<QPointF> &area, const QPointF &at)
{
    bool inside = false;
    for (std::size_t i = 0, j = area.size() - 1; i < area.size(); j = i++)
        if ((area[i].y() > at.y()) != (area[j].y() > at.y())
            && at.x()
                < (area[j].x() - area[i].x()) * (at.y() - area[i].y()) / (area[j].y() - area[i].y()) + area[i].x())
            inside = !inside;
    return inside;
}

/// Computes where an item is in the window, to find its distance from a pixel or whether it touches an area.
class Prober {
public:
    explicit Prober(const View &view) : m_view(view) { }

    /// Calls `each(piece, from, to)` for each piece of a line, with its pixels and its end points.
    template <class Each> void pieces(const Run &run, const Item &item, Each each) const
    {
        const auto points = run.segment->pointsOf(item);
        const auto piece = [&](const Point &a, const Point &b) {
            View::Seen from = m_view.seen(a), to = m_view.seen(b);
            if (m_view.clipToVisibleSide(from, to))
                each(Piece{m_view.toPixel(from), m_view.toPixel(to)}, a, b);
        };
        if (item.type == Type::Arc || item.type == Type::Circle || item.type == Type::Disc) {
            auto arc = Arc::through(points[0], points[1], points[2]);
            if (!arc)
                return;
            if (item.type != Type::Arc)
                arc->sweepRadians = 6.283185307179586;
            // No chord is more than about half a pixel off the arc.
            constexpr double fewest = 20, most = 2000; // chords in a radian
            const double pixels = arc->radius * m_view.pixelsPerUnit();
            const int steps
                = std::max(8, int(std::abs(arc->sweepRadians) * std::clamp(std::sqrt(pixels) / 2, fewest, most)));
            for (int i = 0; i < steps; ++i)
                piece(arc->at(double(i) / steps), arc->at(double(i + 1) / steps));
            return;
        }
        for (std::size_t i = 1; i < points.size(); ++i)
            piece(points[i - 1], points[i]);
        if ((item.type == Type::Polygon || item.type == Type::Picture) && points.size() > 2)
            piece(points.back(), points.front());
    }

    /// Returns the place on a face at this pixel; nullopt if the pixel is beside the face.
    std::optional<Point> placeOn(const Run &run, const Item &item, const QPointF &at) const
    {
        if (item.type == Type::Surface)
            return placeOnSurface(run.segment->extras->nets[item.extra], at);
        std::vector<QPointF> area;
        pieces(run, item, [&](const Piece &piece, const Point &, const Point &) { area.push_back(piece.from); });
        if (area.size() <= 2 || !isInside(area, at))
            return std::nullopt;
        const double level = m_view.elevationOf(run.segment->pointsOf(item).front().z);
        return m_view.toElevation(at, level).value_or(m_view.toWorld(at));
    }

private:
    /// Projects each corner once, however many triangles meet there.
    std::optional<Point> placeOnSurface(const Net &net, const QPointF &at) const
    {
        struct Corner {
            QPointF off;
            double growth, nearness;
        };
        std::vector<Corner> corners;
        corners.reserve(net.points.size());
        for (const Point &p : net.points) {
            const View::Seen seen = m_view.seen(p);
            corners.push_back({(m_view.isInFrontOfCamera(seen) ? m_view.toPixel(seen) : QPointF(NAN, NAN)) - at,
                m_view.growth(seen), m_view.nearness(seen)});
        }
        const auto side
            = [](const Corner &a, const Corner &b) { return a.off.x() * b.off.y() - a.off.y() * b.off.x(); };
        std::optional<Point> place;
        double nearest = 0;
        for (const auto &triangle : net.triangles) {
            const Corner &a = corners[triangle[0]], &b = corners[triangle[1]], &c = corners[triangle[2]];
            const double ab = side(a, b), bc = side(b, c), ca = side(c, a), all = ab + bc + ca;
            if (!((ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0)) || all == 0)
                continue;
            const double nearness = (a.nearness * bc + b.nearness * ca + c.nearness * ab) / all;
            if (place && nearness <= nearest)
                continue;
            nearest = nearness;
            // In perspective, a corner that looks larger needs a larger weight.
            const double ofA = bc * a.growth, ofB = ca * b.growth, ofC = ab * c.growth;
            place = (net.points[triangle[0]] * ofA + net.points[triangle[1]] * ofB + net.points[triangle[2]] * ofC)
                * (1 / (ofA + ofB + ofC));
        }
        return place;
    }

    const View &m_view;
};

bool touches(const Piece &piece, const QRectF &area)
{
    const auto inside = [&](const QPointF &p) {
        return p.x() >= area.left() && p.x() <= area.right() && p.y() >= area.top() && p.y() <= area.bottom();
    };
    if (inside(piece.from) || inside(piece.to))
        return true;
    double enter = 0, leave = 1;
    const QPointF way = piece.to - piece.from;
    const double steps[] = {-way.x(), way.x(), -way.y(), way.y()};
    const double rooms[] = {piece.from.x() - area.left(), area.right() - piece.from.x(), piece.from.y() - area.top(),
        area.bottom() - piece.from.y()};
    for (int i = 0; i < 4; ++i) {
        if (steps[i] == 0 && rooms[i] < 0)
            return false;
        if (steps[i] < 0)
            enter = std::max(enter, rooms[i] / steps[i]);
        if (steps[i] > 0)
            leave = std::min(leave, rooms[i] / steps[i]);
    }
    return enter <= leave;
}

} // namespace

std::vector<Hit> pick(
    const Scene &scene, Key root, const View &view, const QPointF &at, double radius, bool onlySelectable)
{
    std::vector<Hit> hits;
    VisibleRuns visible;
    const QRectF area(at.x() - radius, at.y() - radius, 2 * radius, 2 * radius);
    visible.collect(scene, root, view, area);
    const Prober prober(view);
    for (const Run &run : visible.runs) {
        const Kinds wanted = run.look.visible & (onlySelectable ? run.look.selectable : Everything);
        if (!(wanted & run.segment->kinds))
            continue;
        visible.items(run, view, area, [&](const Item &item) {
            const Kind kind = kindOf(item.type);
            if (item.type == Type::Include || !(wanted & kind))
                return;
            Hit hit{item.key, kind, {}, radius + 1};
            if (kind == Markers || kind == Texts) {
                const Point &own = run.segment->points[item.first];
                const View::Seen s = view.seen(own);
                if (!view.shows(s))
                    return;
                const QPointF off = view.toPixel(s) - at;
                hit.pixels = std::sqrt(QPointF::dotProduct(off, off));
                hit.at = own;
            } else {
                prober.pieces(run, item, [&](const Piece &piece, const Point &from, const Point &to) {
                    const double share = nearestShare(piece, at);
                    const QPointF off = piece.from + (piece.to - piece.from) * share - at;
                    const double pixels = std::sqrt(QPointF::dotProduct(off, off));
                    if (pixels < hit.pixels) {
                        hit.pixels = pixels;
                        hit.at = from + (to - from) * share;
                    }
                });
                if (hit.pixels <= radius && !view.shows(view.seen(hit.at)))
                    return;
                if (kind == Faces && hit.pixels > radius)
                    if (const auto place = prober.placeOn(run, item, at)) {
                        hit.pixels = 0;
                        hit.at = *place;
                    }
            }
            if (hit.pixels <= radius)
                hits.push_back(hit);
        });
    }
    const auto rank = [](Kind kind) { return kind == Markers ? 0 : kind == Texts ? 1 : kind == Lines ? 2 : 3; };
    // If lines lie on each other, the finger selects the upper one.
    const auto firstLine
        = std::stable_partition(hits.begin(), hits.end(), [](const Hit &hit) { return hit.kind != Lines; });
    std::reverse(firstLine, hits.end());
    std::stable_sort(hits.begin(), hits.end(), [&](const Hit &a, const Hit &b) {
        return rank(a.kind) != rank(b.kind) ? rank(a.kind) < rank(b.kind) : a.pixels < b.pixels;
    });
    return hits;
}

std::vector<Hit> pickArea(const Scene &scene, Key root, const View &view, const QRectF &area, Kinds kinds,
    std::size_t limit, bool onlySelectable)
{
    std::vector<Hit> hits;
    VisibleRuns visible;
    visible.collect(scene, root, view, area);
    const Prober prober(view);
    for (const Run &run : visible.runs) {
        const Kinds wanted = run.look.visible & kinds & (onlySelectable ? run.look.selectable : Everything);
        if (!(wanted & run.segment->kinds) || hits.size() >= limit)
            continue;
        visible.items(run, view, area, [&](const Item &item) {
            const Kind kind = kindOf(item.type);
            if (item.type == Type::Include || !(wanted & kind))
                return true;
            bool isIn = false;
            Point at;
            if (kind == Markers || kind == Texts) {
                at = run.segment->points[item.first];
                const View::Seen s = view.seen(at);
                const QPointF p = view.toPixel(s);
                isIn = touches({p, p}, area) && view.shows(s);
            } else {
                prober.pieces(run, item, [&](const Piece &piece, const Point &from, const Point &) {
                    if (!isIn && touches(piece, area))
                        isIn = true, at = from;
                });
                isIn = isIn || (kind == Faces && prober.placeOn(run, item, area.center()));
            }
            if (isIn)
                hits.push_back({item.key, kind, at, 0});
            return hits.size() < limit;
        });
    }
    return hits;
}

bool certainlyHasAtLeast(
    const Scene &scene, Key root, const View &view, const QRectF &area, Kinds kinds, std::size_t count)
{
    VisibleRuns visible;
    visible.collect(scene, root, view, area);
    std::size_t found = 0;
    for (const Run &run : visible.runs) {
        const Segment &segment = *run.segment;
        if (!view.isPlan() || (segment.kinds & ~(run.look.visible & kinds)))
            continue;
        if (run.isWithin) {
            found += visible.estimate(run, view, area);
        } else if (const Segment::Index *index = segment.placeIndex()) {
            const auto isWithin = [&](const Box &box) { return view.liesWithin(box, area); };
            const std::size_t within = Segment::group * std::size_t(std::ranges::count_if(index->groups, isWithin)),
                              // Upper limit of the counted items that are deleted or outside.
                lost = Segment::group + segment.deadItems + index->grown.size();
            found += within > lost ? within - lost : 0;
        }
    }
    return found >= count;
}

} // namespace scene
