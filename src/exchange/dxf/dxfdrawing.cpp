#include "exchange/dxf/dxfdrawing.h"

#include "foundation/geometry/chords.h"
#include "foundation/geometry/cogocalc.h"

using scene::Point;
using scene::Type;

namespace {

constexpr double shortestLine = 0.01;
constexpr double smallestRadius = 0.0001;
constexpr double smallestSweep = 0.05; // degrees

double zeroIfUndefined(double elevation) { return isDefined(elevation) ? elevation : 0; }

/// Replaces control codes such as %%d by their signs.
QString withSigns(QString text)
{
    const std::pair<const char *, QStringView> signs[]
        = {{"%%d", u"°"}, {"%%c", u"Ø"}, {"%%p", u"±"}, {"%%o", u""}, {"%%u", u""}};
    for (const auto &[code, sign] : signs)
        text.replace(QLatin1String(code), sign.toString(), Qt::CaseInsensitive);
    return text;
}

scene::Arc arcAbout(const DxfEntity &entity, double start, double sweep)
{
    return {entity.first, entity.radius, degToRad(start), degToRad(sweep), entity.first.z, entity.first.z};
}

} // namespace

void DxfShapes::add(Type type, std::span<const Point> points)
{
    m_drawing.shapes.push_back({type, false, qint16(m_entity.colour), m_entity.layer, quint32(points.size())});
    m_drawing.points.insert(m_drawing.points.end(), points.begin(), points.end());
}

bool DxfShapes::isLevel() const
{
    const Point normal = normalised(m_entity.extrusion);
    return std::hypot(normal.x, normal.y) < 1e-12;
}

/// Converts a point from the entity's plane to world coordinates by the "arbitrary axis algorithm" of the DXF format. A
/// mirrored entity has the extrusion 0, 0, -1.
Point DxfShapes::inWorld(const Point &point) const
{
    const Point normal = normalised(m_entity.extrusion);
    if (isLevel())
        return normal.z > 0 ? point : Point{-point.x, point.y, -point.z};
    constexpr double nearlyUpright = 1.0 / 64;
    const bool isNearlyUpright = std::abs(normal.x) < nearlyUpright && std::abs(normal.y) < nearlyUpright;
    const Point x = normalised(cross(isNearlyUpright ? Point{0, 1, 0} : Point{0, 0, 1}, normal));
    return x * point.x + cross(normal, x) * point.y + normal * zeroIfUndefined(point.z);
}

void DxfShapes::InsertLine()
{
    const Point ends[] = {m_entity.first, m_entity.second};
    const Point along = ends[1] - ends[0];
    if (length(Point{along.x, along.y, zeroIfUndefined(along.z)}) >= shortestLine)
        add(Type::Polyline, ends);
}

void DxfShapes::InsertPoint() { add(Type::Marker, {&m_entity.first, 1}); }

void DxfShapes::InsertText()
{
    const Point place = inWorld(m_entity.first);
    add(Type::Text, {&place, 1});
    m_drawing.texts << (m_entity.text.isEmpty() ? QStringLiteral("?") : withSigns(m_entity.text));
}

/// Adds an arc or a circle. If its plane is inclined, it is no circle on the map and becomes a polyline with a vertex
/// at least every degree.
void DxfShapes::insertCurve(Type type, const scene::Arc &arc, const std::array<Point, 3> &points)
{
    if (isLevel())
        return add(type, std::array{inWorld(points[0]), inWorld(points[1]), inWorld(points[2])});
    const double turn = std::abs(arc.sweepRadians);
    const int pieces = std::max(int(turn / degToRad(1)) + 1, chordsOf(arc.radius * turn, turn));
    std::vector<Point> line;
    for (int i = 0; i <= pieces; ++i)
        line.push_back(inWorld(arc.at(double(i) / pieces)));
    add(Type::Polyline, line);
}

void DxfShapes::InsertCircle()
{
    if (m_entity.radius < smallestRadius)
        return;
    const scene::Arc circle = arcAbout(m_entity, 0, 360);
    insertCurve(Type::Circle, circle, {circle.at(0), circle.at(0.25), circle.at(0.5)});
}

void DxfShapes::InsertArc()
{
    const double difference = m_entity.endAngle - m_entity.startAngle;
    if (std::abs(difference) < smallestSweep || m_entity.radius < smallestRadius)
        return;
    const double sweep = difference - 360 * std::floor(difference / 360);
    // The three points of an arc cannot represent a full turn.
    if (sweep < 1e-6 || sweep > 360 - 1e-6)
        return InsertCircle();
    const scene::Arc arc = arcAbout(m_entity, m_entity.startAngle, sweep);
    insertCurve(Type::Arc, arc, {arc.at(0), arc.at(0.5), arc.at(1)});
}

void DxfShapes::InsertStraightRun(std::span<const DxfEntity::Vertex> run, bool isFlat)
{
    if (run.size() < 2)
        return;
    std::vector<Point> line;
    for (const DxfEntity::Vertex &vertex : run)
        line.push_back(isFlat ? inWorld(vertex.at) : vertex.at);
    add(Type::Polyline, line);
}

void DxfShapes::InsertBulgeArc(const DxfEntity::Vertex &from, const Point &to)
{
    const Point chord = to - from.at;
    const Point middle = from.at + chord * 0.5 + Point{chord.y, -chord.x, 0} * (from.bulge / 2);
    if (const auto arc = scene::Arc::through(from.at, middle, to))
        insertCurve(Type::Arc, *arc, {from.at, middle, to});
    else
        add(Type::Polyline, std::array{inWorld(from.at), inWorld(to)});
}

void DxfShapes::InsertPolyline(std::span<const DxfEntity::Vertex> vertices, bool isFlat)
{
    const std::size_t before = m_drawing.shapes.size();
    std::size_t runStart = 0;
    for (std::size_t i = 0; isFlat && i + 1 < vertices.size(); ++i) {
        if (vertices[i].bulge == 0)
            continue;
        InsertStraightRun(vertices.subspan(runStart, i + 1 - runStart), isFlat);
        InsertBulgeArc(vertices[i], vertices[i + 1].at);
        runStart = i + 1;
    }
    InsertStraightRun(vertices.subspan(runStart), isFlat);
    for (std::size_t i = before + 1; i < m_drawing.shapes.size(); ++i)
        m_drawing.shapes[i].continuesPrevious = true;
}
