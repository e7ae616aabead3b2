#include "exchange/dxf/dxfcollectionqm.h"

#include "drawing/ndcmodel.h"
#include "exchange/dxf/dxfreader.h"
#include "exchange/dxf/ndcdxf.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/text.h"
#include "text_exchange.h"

#include <QFileInfo>

#include <algorithm>

namespace {

constexpr int fromDrawing = 2; // for Pnt::flags

/// Returns the map colour for a DXF colour number. White and black become the foreground colour, which is visible on a
/// light and on a dark map.
scene::Colour colourOf(int number)
{
    constexpr int white = 255;
    const bool isOwn = number > 0 && number < white && number != DxfDrawing::foreground;
    return isOwn ? scene::Colour(number) : scene::Colour::Foreground;
}

} // namespace

void DXFObjectQM::getHUDInfo(QString &info) const
{
    info = CLoadStr(text::DxfInfoDrawing) + CLoadStr(text::DxfInfoLayer) + getName() + QStringLiteral("\r\n");
}

void DXFObjectQM::CacheUnload()
{
    scene()->remove(segmentKey());
    setSegmentKey(0);
    clearBits(drawn | complete);
}

Pnt DXFObjectQM::pointAt(const scene::Point &place) const
{
    Pnt point(surveyPoint(place));
    point.name = CLoadStr(text::DxfPointName);
    if (getName() != NDCDxf::layerWithoutCode)
        point.code = getName();
    point.flags = fromDrawing;
    return point;
}

std::optional<Pnt> DXFObjectQM::PointFromMarker(scene::Key item) const
{
    return scene()->type(item) == scene::Type::Marker ? std::optional(pointAt(scene()->points(item)[0])) : std::nullopt;
}

static scene::Point centreOf(std::span<const scene::Point> circle) { return (circle[0] + circle[2]) * 0.5; }

/// Returns the two halves of a circle as arcs through three points. The scene stores three points of a circle, a
/// quarter turn apart.
static std::array<scene::Point, 5> halvesOf(std::span<const scene::Point> circle)
{
    return {circle[0], circle[1], circle[2], centreOf(circle) * 2 - circle[1], circle[0]};
}

std::optional<Pnt> DXFObjectQM::pointFromVertex(scene::Key item, const PntXYZ &near) const
{
    const scene::Type type = scene()->type(item);
    if (type == scene::Type::Circle)
        return pointAt(centreOf(scene()->points(item)));
    if (type != scene::Type::Polyline && type != scene::Type::Arc)
        return std::nullopt;
    const auto points = scene()->points(item);
    const std::array ends{points.front(), points.back()};
    const std::span<const scene::Point> vertices = type == scene::Type::Arc ? std::span(ends) : points;
    return pointAt(std::ranges::min(vertices, {}, [&](const auto &vertex) { return dist(surveyPoint(vertex), near); }));
}

Path DXFObjectQM::LineworkFromSelection(scene::Key item) const
{
    const scene::Type type = scene()->type(item);
    Path linework;
    linework.vertices.reserve(scene()->points(item).size());
    const auto add = [&](const scene::Point &vertex) {
        const bool isOnArc = type != scene::Type::Polyline && linework.vertices.size() % 2 == 1;
        linework.vertices.push_back({pointAt(vertex), isOnArc ? ArcThrough : Straight});
        linework.vertices.back().point.name.clear();
    };
    if (type == scene::Type::Polyline || type == scene::Type::Arc)
        std::ranges::for_each(scene()->points(item), add);
    else if (type == scene::Type::Circle)
        std::ranges::for_each(halvesOf(scene()->points(item)), add);
    return linework;
}

void DXFObjectQM::addPiece(scene::Key before, scene::Key piece)
{
    if (m_pieces.empty() || m_pieces.back().back() != before) {
        m_lines.insert(before, m_pieces.size());
        m_pieces.push_back({before});
    }
    m_lines.insert(piece, m_pieces.size() - 1);
    m_pieces.back().push_back(piece);
}

std::vector<scene::Key> DXFObjectQM::piecesWith(scene::Key item) const
{
    const auto line = m_lines.constFind(item);
    return line == m_lines.cend() ? std::vector{item} : m_pieces[*line];
}

Path DXFObjectQM::joined(std::span<const scene::Key> pieces) const
{
    Path line;
    for (const scene::Key key : pieces) {
        const Path piece = LineworkFromSelection(key);
        if (!line.isEmpty())
            line.vertices.pop_back();
        line.vertices.insert(line.vertices.end(), piece.vertices.begin(), piece.vertices.end());
    }
    return line;
}

Path DXFObjectQM::wholeLine(scene::Key item) const { return joined(piecesWith(item)); }

/// Returns the distance to the nearest segment and the index of the vertex at which it starts.
static std::pair<double, std::size_t> nearestSegment(std::span<const scene::Point> vertices, const PntXYZ &place)
{
    std::pair nearest(HUGE_VAL, std::size_t(0));
    for (std::size_t i = 0; i + 1 < vertices.size(); ++i) {
        const double away = distanceToSegment(place, surveyPoint(vertices[i]), surveyPoint(vertices[i + 1]));
        if (away < nearest.first)
            nearest = {away, i};
    }
    return nearest;
}

std::size_t DXFObjectQM::segmentNear(scene::Key item, const PntXYZ &near) const
{
    std::size_t start = 0;
    for (const scene::Key piece : piecesWith(item)) {
        if (piece == item)
            break;
        start += scene()->points(piece).size() - 1;
    }
    const auto points = scene()->points(item);
    if (scene()->type(item) == scene::Type::Circle) {
        const auto ofHalf = halvesOf(points);
        return dist(surveyPoint(ofHalf[1]), near) <= dist(surveyPoint(ofHalf[3]), near) ? 0 : 2;
    }
    return start + (scene()->type(item) == scene::Type::Polyline ? nearestSegment(points, near).second : 0);
}

DXFCollectionQM::DXFCollectionQM(Object *document) : CollectionOf(document)
{
    CreateNDCSegment(QStringLiteral("DXF layers"));
    if (scene::Scene *drawing = scene())
        drawing->attributes(segmentKey()).setSelectable(scene::Texts, false);
}

DXFObjectQM *DXFCollectionQM::AddLayer(const QString &name, const QString &file)
{
    DXFObjectQM *layer = append(std::make_unique<DXFObjectQM>(this));
    layer->setName(name);
    layer->setFile(file);
    layer->CreateNDCSegment(name);
    layer->raiseBits(edges | complete | drawn);
    return layer;
}

ExchangeOutcome DXFCollectionQM::ImportDxf(
    const QString &path, const PercentCallback &progress, const std::function<double(const DxfDrawing &)> &factorOf)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return ExchangeOutcome::failed(CLoadStr(text::DxfNotOpened).arg(path));
    DxfReader reader(file, progress);
    const ExchangeOutcome outcome = reader.read(QFileInfo(path).fileName());
    if (outcome.isDone()) {
        reader.convert(factorOf(reader.drawing()));
        removeFile(path);
        draw(reader.drawing(), path);
    }
    return outcome;
}

void DXFCollectionQM::draw(const DxfDrawing &drawing, const QString &file)
{
    scene::Scene &map = *scene();
    std::vector<DXFObjectQM *> layers;
    for (const DxfDrawing::Layer &read : drawing.layers) {
        DXFObjectQM *layer = AddLayer(read.name, file);
        map.attributes(layer->segmentKey()).colour(scene::Everything, colourOf(read.colour));
        map.attributes(layer->segmentKey()).lineWeight = 2;
        read.isShown ? layer->setVisible() : layer->resetVisible();
        layers.push_back(layer);
    }
    // All entities of a layer that have the same colour of their own share a segment.
    QHash<std::pair<scene::Key, int>, scene::Key> coloured;
    const auto segmentOf = [&](const DxfDrawing::Shape &shape) {
        const scene::Key layer = layers[shape.layer]->segmentKey();
        if (shape.colour >= DxfDrawing::byLayer || shape.type == scene::Type::Text)
            return layer;
        scene::Key &segment = coloured[{layer, shape.colour}];
        if (!segment)
            map.attributes(segment = map.segment(layer)).colour(scene::Geometry, colourOf(shape.colour));
        return segment;
    };
    const scene::Point *points = drawing.points.data();
    scene::Key item = 0;
    auto text = drawing.texts.begin();
    for (const DxfDrawing::Shape &shape : drawing.shapes) {
        const scene::Key segment = segmentOf(shape), before = item;
        if (shape.type == scene::Type::Polyline)
            item = map.insertPolyline(segment, {points, shape.pointCount});
        else if (shape.type == scene::Type::Arc)
            item = map.insertArc(segment, points[0], points[1], points[2]);
        else if (shape.type == scene::Type::Circle)
            map.insertCircle(segment, points[0], points[1], points[2]);
        else if (shape.type == scene::Type::Text)
            map.insertText(segment, points[0], *text++);
        else
            map.insertMarker(segment, points[0]);
        if (shape.continuesPrevious)
            layers[shape.layer]->addPiece(before, item);
        points += shape.pointCount;
    }
}

std::vector<DXFObjectQM *> DXFCollectionQM::layersOf(const QString &file) const
{
    std::vector<DXFObjectQM *> layers = list().list();
    std::erase_if(layers, [&](const DXFObjectQM *layer) { return layer->getFile() != file; });
    return layers;
}

void DXFCollectionQM::SetTextVisible(const QString &file, bool isOn)
{
    for (DXFObjectQM *layer : layersOf(file)) {
        isOn ? layer->raiseBits(text) : layer->clearBits(text);
        layer->UpdateVisibility();
    }
}

void DXFCollectionQM::setShown(scene::Key layer, bool isShown)
{
    if (const auto object = reinterpret_cast<Object *>(std::uintptr_t(scene()->directOwner(layer))))
        isShown ? object->setVisible() : object->resetVisible();
}

void DXFCollectionQM::removeFile(const QString &file)
{
    for (DXFObjectQM *layer : layersOf(file)) {
        layer->CacheUnload();
        takeChild(layer);
    }
}
