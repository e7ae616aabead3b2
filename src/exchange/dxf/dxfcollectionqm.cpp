#include "exchange/dxf/dxfcollectionqm.h"

#include "drawing/ndcmodel.h"
#include "exchange/backgrounds/designlines.h"
#include "exchange/dxf/dxfreader.h"
#include "exchange/dxf/ndcdxf.h"
#include "foundation/geometry/rounding.h"
#include "foundation/geometry/segmentdistance.h"
#include "foundation/text.h"
#include "text_exchange.h"

#include <QFileInfo>

#include <algorithm>
#include <ranges>

namespace {

constexpr int fromDrawing = 2; // Pnt::flags

/// Black and white are the map's foreground, whichever colour its ground has.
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

/// The scene knows a circle by three places, a quarter apart. These are its two halves.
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
    if (m_pieces.empty() || m_pieces.back().back() != before)
        m_pieces.push_back({before});
    m_pieces.back().push_back(piece);
}

std::vector<scene::Key> DXFObjectQM::piecesWith(scene::Key item) const
{
    const auto line
        = std::ranges::find_if(m_pieces, [&](const auto &pieces) { return std::ranges::count(pieces, item) > 0; });
    return line == m_pieces.end() ? std::vector{item} : *line;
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

std::vector<Path> DXFObjectQM::closedLinesAbout(const PntXYZ &place) const
{
    std::vector<Path> lines;
    const auto takeAbout = [&](std::span<const scene::Key> pieces) {
        scene::Box reach;
        for (const scene::Key piece : pieces)
            reach.add(scene()->extents(piece));
        if (!(reach.low.x <= place.x && place.x <= reach.high.x && reach.low.y <= place.y && place.y <= reach.high.y))
            return;
        if (const Path line = joined(pieces); line.isClosed())
            lines.push_back(line);
    };
    if (!hasBits(visible))
        return lines;
    std::ranges::for_each(m_pieces, takeAbout);
    for (const scene::Key item : items())
        takeAbout({&item, 1});
    return lines;
}

std::vector<Path> DXFObjectQM::linesIn(const scene::Box &part) const
{
    std::vector<Path> lines;
    if (!hasBits(visible))
        return lines;
    for (const auto &[item, reach] : reaches()) {
        if (reach.meets(part))
            if (Path line = LineworkFromSelection(item); !line.isEmpty())
                lines.push_back(std::move(line));
    }
    return lines;
}

std::vector<std::pair<scene::Key, scene::Box>> DXFObjectQM::reaches() const
{
    std::vector<std::pair<scene::Key, scene::Box>> reaches;
    for (const scene::Key item : items())
        reaches.emplace_back(item, scene()->extents(item));
    return reaches;
}

std::vector<scene::Key> DXFObjectQM::items() const
{
    std::vector<scene::Key> segments = scene()->children(segmentKey()), items;
    segments.push_back(segmentKey());
    for (const scene::Key segment : segments)
        std::ranges::copy(scene()->items(segment), std::back_inserter(items));
    return items;
}

/// A plan without heights may lie over the design that has them.
static bool hasLostHeight(const std::vector<PntXYZ> &now, const std::vector<PntXYZ> &before)
{
    const auto hasHeight = [](const PntXYZ &place) { return isDefined(place.z) && place.z != 0; };
    return !std::ranges::equal(
        now, before, [&](const PntXYZ &one, const PntXYZ &other) { return hasHeight(one) || !hasHeight(other); });
}

/// Of lines that lie above each other, such as the top and the foot of a wall, the one that has moved least is meant.
/// True when that is the other one.
static bool takeNearer(std::vector<PntXYZ> &found, std::vector<PntXYZ> other, const std::vector<PntXYZ> &before)
{
    const auto apart = [&before](const std::vector<PntXYZ> &now) {
        double most = 0;
        for (std::size_t i = 0; i < now.size(); ++i)
            most = std::max(most, isDefined(before[i].z) ? std::abs(now[i].z - before[i].z) : 0);
        return std::pair(hasLostHeight(now, before), most);
    };
    if (other.empty() || (!found.empty() && !(apart(other) < apart(found))))
        return false;
    found = std::move(other);
    return true;
}

/// The piece with the heights that it has there; empty when these are other vertices.
static std::vector<PntXYZ> pieceAmong(std::span<const scene::Point> vertices, const std::vector<PntXYZ> &piece)
{
    const auto areAlike
        = [](const scene::Point &one, const PntXYZ &other) { return dist(surveyPoint(one), other) < sameCorner; };
    std::vector<PntXYZ> found;
    for (std::size_t first = 0; first + piece.size() <= vertices.size(); ++first) {
        const auto part = vertices.subspan(first, piece.size());
        std::vector<PntXYZ> there;
        if (std::ranges::equal(part, piece, areAlike))
            std::ranges::transform(part, std::back_inserter(there), surveyPoint);
        else if (std::ranges::equal(part | std::views::reverse, piece, areAlike))
            std::ranges::transform(part | std::views::reverse, std::back_inserter(there), surveyPoint);
        takeNearer(found, std::move(there), piece);
    }
    return found;
}

void DXFObjectQM::findPieces(std::span<const std::vector<PntXYZ>> wanted, std::span<std::vector<PntXYZ>> found) const
{
    constexpr std::size_t straight = 2;
    scene::Box reach;
    for (const PntXYZ &vertex : wanted | std::views::join)
        reach.add(scenePoint(vertex));
    const auto isInReach = [&reach](const scene::Point &vertex) {
        return reach.low.x - sameCorner < vertex.x && vertex.x < reach.high.x + sameCorner
            && reach.low.y - sameCorner < vertex.y && vertex.y < reach.high.y + sameCorner;
    };
    for (const scene::Key item : items()) {
        const scene::Type type = scene()->type(item);
        const bool isCircle = type == scene::Type::Circle;
        const std::span<const scene::Point> vertices = scene()->points(item);
        if ((type != scene::Type::Polyline && type != scene::Type::Arc && type != scene::Type::Marker && !isCircle)
            || (!isCircle && std::ranges::none_of(vertices, isInReach)))
            continue;
        for (std::size_t i = 0; i < wanted.size(); ++i) {
            const std::size_t count = wanted[i].size();
            const bool mayBe = count < straight || (type == scene::Type::Polyline) == (count == straight);
            if (!mayBe)
                continue;
            takeNearer(found[i],
                !isCircle        ? pieceAmong(vertices, wanted[i])
                    : count == 1 ? pieceAmong(std::array{centreOf(vertices)}, wanted[i])
                                 : pieceAmong(halvesOf(vertices), wanted[i]),
                wanted[i]);
        }
    }
}

Path DXFObjectQM::lineWith(const std::vector<PntXYZ> &piece) const
{
    std::vector<PntXYZ> found;
    Path line;
    for (const scene::Key item : items()) {
        const auto points = scene()->points(item);
        const bool isCircle = scene()->type(item) == scene::Type::Circle;
        if (takeNearer(found, isCircle ? pieceAmong(halvesOf(points), piece) : pieceAmong(points, piece), piece))
            line = wholeLine(item);
    }
    const auto areAlike
        = [](const PathVertex &one, const PntXYZ &other) { return dist(one.point, other) < sameCorner; };
    return std::ranges::search(line.vertices, piece, areAlike).empty() ? line.reversed() : line;
}

std::vector<PntXYZ> DXFObjectQM::lengthened(const std::vector<PntXYZ> &straight) const
{
    const auto isEnd = [&straight](const scene::Point &vertex) {
        return std::ranges::any_of(
            straight, [place = surveyPoint(vertex)](const PntXYZ &end) { return dist(place, end) < sameCorner; });
    };
    for (const scene::Key item : items()) {
        if (scene()->type(item) != scene::Type::Polyline || std::ranges::none_of(scene()->points(item), isEnd))
            continue;
        if (auto found = lengthenedOn(LineworkFromSelection(item), straight); !found.empty())
            return found;
    }
    return {};
}

void DXFObjectQM::addCorners(std::vector<PntXYZ> &corners) const
{
    for (const scene::Key item : items()) {
        const scene::Type type = scene()->type(item);
        if (type == scene::Type::Polyline || type == scene::Type::Arc || type == scene::Type::Marker)
            std::ranges::transform(scene()->points(item), std::back_inserter(corners), surveyPoint);
        else if (type == scene::Type::Circle)
            corners.push_back(surveyPoint(centreOf(scene()->points(item))));
    }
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
    std::size_t nearest = 0;
    double least = HUGE_VAL;
    for (std::size_t i = 0; scene()->type(item) == scene::Type::Polyline && i + 1 < points.size(); ++i) {
        const double away = distanceToSegment(near, surveyPoint(points[i]), surveyPoint(points[i + 1]));
        if (away < least) {
            least = away;
            nearest = i;
        }
    }
    return start + nearest;
}

DXFCollectionQM::DXFCollectionQM(Object *document) : CollectionOf(document)
{
    CreateNDCSegment(QStringLiteral("DXF layers"));
    if (scene::Scene *drawing = scene())
        drawing->attributes(segmentKey()).letSelect(scene::Texts, false);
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

ExchangeOutcome DXFCollectionQM::ImportDxf(const QString &path, const ExchangeProgress &progress,
    const std::function<double(const DxfDrawing &)> &factorOf, const FileAxes &axes)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return ExchangeOutcome::failed(CLoadStr(text::DxfNotOpened).arg(path));
    DxfReader reader(file, progress);
    const ExchangeOutcome outcome = reader.read(QFileInfo(path).fileName());
    if (outcome.isDone()) {
        reader.convert(factorOf(reader.drawing()), axes);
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
    // All entities of a layer that have one colour of their own share a segment.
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
        if (shape.goesOn)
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

std::vector<Path> DXFCollectionQM::closedLinesAbout(const PntXYZ &place) const
{
    std::vector<Path> lines;
    for (const DXFObjectQM *layer : list().list())
        std::ranges::move(layer->closedLinesAbout(place), std::back_inserter(lines));
    return lines;
}

std::vector<DXFObjectQM *> DXFCollectionQM::layersNear(const std::vector<PntXYZ> &line, const QString &name) const
{
    constexpr double beside = 5;
    scene::Box around;
    for (const PntXYZ &vertex : line) {
        around.add(scenePoint({vertex.x - beside, vertex.y - beside}));
        around.add(scenePoint({vertex.x + beside, vertex.y + beside}));
    }
    const auto isNear = [&around](const auto &item) { return item.second.meets(around); };
    std::vector<DXFObjectQM *> layers = name.isEmpty() ? std::vector<DXFObjectQM *>() : list().list();
    std::erase_if(layers, [&](const DXFObjectQM *layer) {
        return layer->getName() != name || std::ranges::none_of(layer->reaches(), isNear);
    });
    return layers;
}

std::vector<DXFObjectQM *> DXFCollectionQM::layersFor(const std::vector<PntXYZ> &line, const QString &name) const
{
    std::vector<DXFObjectQM *> own = layersNear(line, name);
    return own.empty() ? list().list() : own;
}

/// Of several drawings the latest tells: the office may send a revised part alone.
void DXFCollectionQM::findPieces(
    std::span<const std::vector<PntXYZ>> wanted, std::span<std::vector<PntXYZ>> found, const QString &layer) const
{
    std::vector<std::vector<PntXYZ>> flat(wanted.size()), ofDrawing(wanted.size());
    const std::vector<DXFObjectQM *> layers = wanted.empty() ? list().list() : layersFor(wanted.front(), layer);
    for (std::size_t i = layers.size(); i-- > 0;) {
        layers[i]->findPieces(wanted, ofDrawing);
        if (i > 0 && layers[i - 1]->getFile() == layers[i]->getFile())
            continue;
        for (std::size_t piece = 0; piece < wanted.size(); ++piece) {
            std::vector<PntXYZ> there = std::exchange(ofDrawing[piece], {});
            std::vector<PntXYZ> &known = hasLostHeight(there, wanted[piece]) ? flat[piece] : found[piece];
            if (known.empty())
                known = std::move(there);
        }
    }
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        if (found[i].empty())
            found[i] = std::move(flat[i]);
    }
}

Path DXFCollectionQM::lineWith(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    const auto isAtHeight = [&piece](const PathVertex &vertex) {
        return vertex.point.z == piece.front().z && dist(vertex.point, piece.front()) < sameCorner;
    };
    Path found;
    for (const DXFObjectQM *each : layersFor(piece, layer) | std::views::reverse) {
        Path line = each->lineWith(piece);
        if (std::ranges::any_of(line.vertices, isAtHeight))
            return line;
        if (!line.isEmpty())
            found = std::move(line);
    }
    return found;
}

std::vector<PntXYZ> DXFCollectionQM::lengthened(const std::vector<PntXYZ> &straight, const QString &layer) const
{
    for (const DXFObjectQM *each : layersFor(straight, layer))
        if (auto found = each->lengthened(straight); !found.empty())
            return found;
    return {};
}

std::vector<PntXYZ> DXFCollectionQM::corners() const
{
    std::vector<PntXYZ> corners;
    for (const DXFObjectQM *layer : list().list())
        layer->addCorners(corners);
    return corners;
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
    if (const auto object = reinterpret_cast<Object *>(std::uintptr_t(scene()->ownOwner(layer))))
        isShown ? object->setVisible() : object->resetVisible();
}

void DXFCollectionQM::removeFile(const QString &file)
{
    for (DXFObjectQM *layer : layersOf(file)) {
        layer->CacheUnload();
        takeChild(layer);
    }
}
