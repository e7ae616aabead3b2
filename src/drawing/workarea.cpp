#include "drawing/ndcmodel.h"
#include "drawing/runs.h"
#include "foundation/geometry/cogocalc.h"

#include <map>

// What the active tool shows on the map: markers, construction lines and sketches.

using scene::Colour;

namespace {

struct MarkLook {
    const char *symbol;
    double size;
};

MarkLook lookOf(Mark mark)
{
    switch (mark) {
    case Mark::Start:
        return {"(*)", 2};
    case Mark::Further:
        return {"(.)", 2};
    case Mark::End:
        return {"[.]", 2};
    case Mark::Observed:
        return {"<.>", 2};
    case Mark::Place:
        return {"(x)", 3};
    case Mark::Station:
        return {"/.\\", 3};
    case Mark::GrowingEnd:
        return {"(*)", 3};
    case Mark::ArcCentre:
        return {"(+)", 2};
    case Mark::ArcPoint:
        return {"<.>", 1};
    case Mark::CurvePoint:
        return {"()", 1};
    case Mark::Corner:
        return {"(*)", 0.5}; // small, so that the line between them shows
    }
    return {};
}

/// Returns the mark for the number of a picture. Each mark has two numbers, one for small screens and one for large
/// ones.
Mark markOf(int picture)
{
    static const std::map<int, Mark> marks{{521, Mark::Start}, {3175, Mark::Start}, {1445, Mark::End},
        {3177, Mark::End}, {1448, Mark::Observed}, {3178, Mark::Observed}, {2742, Mark::Place}, {3186, Mark::Place},
        {2866, Mark::Station}, {2867, Mark::Station}, {346, Mark::GrowingEnd}, {3174, Mark::GrowingEnd},
        {1978, Mark::ArcCentre}, {3182, Mark::ArcCentre}, {1972, Mark::ArcPoint}, {3180, Mark::ArcPoint},
        {1975, Mark::CurvePoint}, {3181, Mark::CurvePoint}, {1969, Mark::Corner}, {3179, Mark::Corner}};
    const auto found = marks.find(picture);
    return found == marks.end() ? Mark::Further : found->second;
}

constexpr int markerCategories = 14;

} // namespace

NDCModel::Key NDCModel::MarkPosition(
    Key segment, const PntXYZ &place, Mark mark, const QString &name, const QString &title)
{
    if (!m_scene.exists(segment) || !crds_xyDefined(place))
        return 0;
    const Key marks = m_scene.segment(segment, QStringLiteral("marks%1").arg(int(mark)));
    const MarkLook look = lookOf(mark);
    scene::Attributes &attributes = m_scene.attributes(marks);
    attributes.markerSymbol = scene::markerSymbol(QString(look.symbol));
    attributes.markerSize = look.size;
    attributes.colour(scene::Markers, Colour::Accent);
    if (!name.isEmpty())
        InsertText(marks, place, "    " + name);
    if (!title.isEmpty()) {
        const Key titles = m_scene.segment(marks, "title");
        m_scene.attributes(titles).alignment = scene::alignment(u"<^");
        InsertText(titles, place, "  " + title);
    }
    return InsertMarker(marks, place);
}

void NDCModel::InsertPointMarker(const Pnt &point, int picture, int category, bool showName, const QString &title)
{
    if (category < 0 || category >= markerCategories)
        return;
    const Key markers = m_scene.segment(m_workareaKey, {"markers", QString::number(category)});
    MarkPosition(markers, point, markOf(picture), showName ? point.name : QString(), title);
    m_scene.bringToFront(markers);
}

void NDCModel::ClearMarkers(int category)
{
    const Key markers = m_scene.find(m_workareaKey, "markers");
    m_scene.clear(category < 0 ? markers : m_scene.find(markers, QString::number(category)));
}

static void applyType(scene::Attributes &attributes, int type)
{
    attributes.linePattern = type == 1 ? scene::LinePattern::Dashed
        : type == 2                    ? scene::LinePattern::Dotted
                                       : scene::LinePattern::Solid;
    attributes.lineWeight = type == 8 ? 2 : 1;
}

// Each line gets a segment of its own, so that a later line does not change the look of earlier ones.
NDCModel::Key NDCModel::constructionSegment(Colour colour, int type, int group)
{
    const Key lines = m_scene.segment(m_workareaKey, "constructionlines");
    const Key segment = m_scene.segment(group == 0 ? lines : m_scene.segment(lines, QString::number(group)));
    scene::Attributes &attributes = m_scene.attributes(segment);
    attributes.colour(scene::Geometry, colour);
    applyType(attributes, type);
    return segment;
}

NDCModel::Key NDCModel::InsertConstructionLine(const PntXYZ &from, const PntXYZ &to, Colour colour, int type, int group)
{
    if (!crds_xyDefined(from) || !crds_xyDefined(to))
        return 0;
    return m_scene.insertLine(constructionSegment(colour, type, group), scenePoint(from), scenePoint(to));
}

NDCModel::Key NDCModel::InsertConstructionArc(
    const PntXYZ &start, const PntXYZ &centre, const PntXYZ &end, bool isLongWay, Colour colour, int type, int group)
{
    return InsertConstructionArcThrough(start, middleOfArc(start, centre, end, isLongWay), end, colour, type, group);
}

NDCModel::Key NDCModel::InsertConstructionArcThrough(
    const PntXYZ &start, const PntXYZ &middle, const PntXYZ &end, Colour colour, int type, int group)
{
    if (!crds_xyDefined(start) || !crds_xyDefined(middle) || !crds_xyDefined(end))
        return 0;
    return InsertCurveArc(constructionSegment(colour, type, group), start, middle, end);
}

void NDCModel::ClearConstructionLines(int group)
{
    const Key lines = m_scene.find(m_workareaKey, "constructionlines");
    m_scene.clear(group == 0 ? lines : m_scene.find(lines, QString::number(group)));
}

NDCModel::Key NDCModel::InsertStyledLine(Key segment, const PntXYZ &from, const PntXYZ &to, Colour colour, int type)
{
    if (!m_scene.exists(segment) || !crds_xyDefined(from) || !crds_xyDefined(to))
        return 0;
    const Key item = m_scene.segment(segment);
    scene::Attributes &attributes = m_scene.attributes(item);
    attributes.colour(scene::Geometry, colour);
    applyType(attributes, type);
    return m_scene.insertLine(item, scenePoint(from), scenePoint(to));
}

// Sketches

NDCModel::Key NDCModel::OpenSketch(const QString &name)
{
    const Key sketch = m_scene.segment(m_workareaKey, {"sketch", name});
    m_scene.clear(sketch);
    return sketch;
}

void NDCModel::DeleteSketch(const QString &name)
{
    const Key sketches = m_scene.find(m_workareaKey, "sketch");
    if (name == "*")
        m_scene.clear(sketches);
    else
        m_scene.remove(m_scene.find(sketches, name));
}

NDCModel::Key NDCModel::CreateLineStyleSegment(Key segment, const SketchLine &look)
{
    return sketchItem(segment, look, look.hasArrow ? scene::Arrow::AtEnd : scene::Arrow::None);
}

void NDCModel::SetTemplateSelectability(Key segment, bool markers, bool lines)
{
    scene::Attributes &attributes = m_scene.attributes(segment);
    attributes.setSelectable(scene::Everything, false);
    attributes.setSelectable(scene::Markers, markers);
    attributes.setSelectable(scene::Lines, lines);
}

NDCModel::Key NDCModel::sketchItem(Key sketch, const SketchLine &look, scene::Arrow arrow)
{
    const Key item = m_scene.segment(sketch);
    if (!item)
        return 0;
    scene::Attributes &attributes = m_scene.attributes(item);
    attributes.colour(scene::Geometry, look.colour);
    attributes.linePattern = look.pattern;
    attributes.lineWeight = look.weight;
    attributes.arrow = arrow;
    return item;
}

NDCModel::Key NDCModel::InsertSketchLine(Key sketch, const PntXYZ &from, const PntXYZ &to, const SketchLine &look)
{
    if (!crds_xyDefined(from) || !crds_xyDefined(to))
        return 0;
    const Key item = CreateLineStyleSegment(sketch, look);
    m_scene.insertLine(item, scenePoint(from), scenePoint(to));
    return item;
}

NDCModel::Key NDCModel::InsertLineWithArrows(
    Key sketch, const PntXYZ &from, const PntXYZ &to, const PntXYZ &middle, const SketchLine &look)
{
    if (!crds_xyDefined(from) || !crds_xyDefined(to))
        return 0;
    if (!crds_xyDefined(middle) || !isBent(from, middle, to))
        return InsertSketchLine(sketch, from, to, look);
    const Key item = CreateLineStyleSegment(sketch, look);
    InsertCurveArc(item, from, middle, to);
    return item;
}

NDCModel::Key NDCModel::InsertCurveArrow(Key sketch, const PntXYZ &first, const PntXYZ &second, const PntXYZ &vertex,
    bool isCounterClockwise, const SketchLine &look)
{
    const double radius = dist(vertex, first);
    if (!crds_xyDefined(second) || !(radius > 0))
        return 0;
    const double from = azm(vertex, first), to = azm(vertex, second);
    const double sweep = isCounterClockwise ? -normang(from - to) : normang(to - from);
    PntXYZ middle = traversed(vertex, from + sweep / 2, radius);
    middle.z = (first.z + second.z) / 2;
    const Key item = CreateLineStyleSegment(sketch, look);
    InsertCurveArc(item, first, middle, second);
    return item;
}

NDCModel::Key NDCModel::InsertStakeFace(
    Key sketch, const PntXYZ &centre, double radius, const SketchLine &edge, const std::optional<Colour> &fill)
{
    if (!crds_xyDefined(centre) || !(radius > 0))
        return 0;
    const Key item = sketchItem(sketch, edge, scene::Arrow::None);
    if (fill)
        m_scene.attributes(item).colour(scene::Faces, *fill);
    m_scene.insertCircle(item, {centre.x, centre.y + radius, centre.z}, {centre.x + radius, centre.y, centre.z},
        {centre.x, centre.y - radius, centre.z}, fill.has_value());
    return item;
}

NDCModel::Key NDCModel::InsertSketchMarker(Key sketch, const PntXYZ &place, Colour colour, const QString &symbol,
    double size, double contrastWidth, Colour contrast)
{
    if (!m_scene.exists(sketch) || !crds_xyDefined(place))
        return 0;
    const Key item = m_scene.segment(sketch);
    m_scene.attributes(item).markerSymbol = scene::markerSymbol(symbol);
    const auto insert = [&](double markerSize, Colour markerColour) {
        const Key part = m_scene.segment(item);
        m_scene.attributes(part).markerSize = markerSize;
        m_scene.attributes(part).colour(scene::Geometry, markerColour);
        return InsertMarker(part, place);
    };
    const Key marker = insert(size, colour);
    if (contrastWidth > 0)
        insert(size - contrastWidth, contrast);
    return marker;
}
