#include "exchange/backgrounds/drawnlines.h"

#include "drawing/runs.h"
#include "exchange/backgrounds/designlines.h"
#include "exchange/dxf/dxfcollectionqm.h"
#include "foundation/geometry/angles.h"
#include "foundation/geometry/rounding.h"
#include "foundation/geometry/segmentdistance.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>

namespace {

double west(const auto &line) { return line.reach.low.x; }

scene::Box around(const std::vector<PntXYZ> &place, double near)
{
    scene::Box box;
    for (const PntXYZ &vertex : place) {
        box.add(scene::Point{vertex.x - near, vertex.y - near, undefined});
        box.add(scene::Point{vertex.x + near, vertex.y + near, undefined});
    }
    return box;
}

/// The name of a line of a design file, without its number.
QString kindOf(const QString &name)
{
    QString kind = name;
    kind.removeIf([](QChar letter) { return letter.isDigit(); });
    return kind.trimmed();
}

bool goesOnAtBothEnds(const std::vector<PntXYZ> &side, const std::vector<PntXYZ> &straight)
{
    return dist(side.front(), straight.front()) >= sameCorner && dist(side.back(), straight.back()) >= sameCorner
        && dist(side.front(), side.back()) > dist(straight.front(), straight.back());
}

} // namespace

void DrawnLines::addDrawings()
{
    std::erase_if(m_layers,
        [](const DXFObjectQM *layer) { return layer->isHiddenByDrawing() && !layer->hasBits(Object::visible); });
    for (std::size_t layer = 0; layer < m_layers.size(); ++layer)
        for (const DrawnPart &part : m_layers[layer]->parts())
            add({part, layer});
    sort();
}

void DrawnLines::addDesign()
{
    for (std::size_t i = 0; i < m_ofDesign.size(); ++i) {
        Line line{{.item = scene::Key(i), .count = m_ofDesign[i].vertices.size()}, 0};
        for (const PathVertex &vertex : m_ofDesign[i].vertices)
            line.reach.add(scenePoint(vertex.point));
        add(line);
    }
    sort();
}

void DrawnLines::add(const Line &line)
{
    if (!line.reach.isEmpty())
        m_byWidth[std::ilogb(std::max(line.reach.high.x - line.reach.low.x, 1.0))].push_back(line);
}

void DrawnLines::sort()
{
    for (auto &[width, lines] : m_byWidth)
        std::ranges::stable_sort(lines, {}, [](const Line &line) { return west(line); });
}

/// The latest drawing's first.
std::vector<DrawnLines::Line> DrawnLines::near(const scene::Box &part, const QString &layer) const
{
    std::vector<Line> found;
    const QString wanted = m_layers.empty() ? kindOf(layer) : layer;
    const auto isOfLayer
        = [&](const Line &line) { return layer.isEmpty() || layerOf(line).compare(wanted, Qt::CaseInsensitive) == 0; };
    for (const auto &[width, lines] : m_byWidth) {
        const double widest = std::ldexp(1, width + 1);
        for (auto line
             = std::ranges::lower_bound(lines, part.low.x - widest, {}, [](const Line &each) { return west(each); });
             line != lines.end() && west(*line) <= part.high.x; ++line) {
            if (line->reach.meets(part) && isOfLayer(*line))
                found.push_back(*line);
        }
    }
    std::ranges::stable_sort(found, std::greater(), &Line::layer);
    return found;
}

QString DrawnLines::layerOf(const Line &line) const
{
    return drawingOf(line) ? drawingOf(line)->getName() : kindOf(m_ofDesign[line.item].vertices.front().point.code);
}

const DrawnCorners &DrawnLines::corners() const
{
    if (m_corners)
        return *m_corners;
    std::vector<DrawnCorners::Layer> layers;
    for (const DXFObjectQM *layer : m_layers)
        layer->addCorners(layers.emplace_back(layer->getName()).corners);
    QHash<QString, std::size_t> kinds;
    for (const Path &line : m_ofDesign) {
        const QString kind = kindOf(line.vertices.front().point.code);
        if (!kinds.contains(kind)) {
            kinds.insert(kind, layers.size());
            layers.push_back({kind, {}});
        }
        for (const PathVertex &vertex : line.vertices)
            layers[kinds[kind]].corners.push_back({.place = vertex.point,
                .form = {line.vertices.size() == 1 ? DrawnForm::SinglePoint : DrawnForm::LineCorner}});
    }
    return m_corners.emplace(layers, m_metre);
}

Path DrawnLines::pathOf(const Line &line) const
{
    return drawingOf(line) ? drawingOf(line)->LineworkFromSelection(line.item) : m_ofDesign[line.item];
}

Path DrawnLines::wholeLine(const Line &line) const
{
    return drawingOf(line) ? drawingOf(line)->wholeLine(line.item) : m_ofDesign[line.item];
}

double DrawnLines::distanceOf(const Line &line, const PntXYZ &place) const
{
    return drawingOf(line) ? drawingOf(line)->distanceTo(line, place) : distanceTo(m_ofDesign[line.item], place);
}

bool DrawnLines::hasBeside(const std::vector<PntXYZ> &piece, double near, const QString &layer) const
{
    std::vector<PntXYZ> places = piece;
    places.push_back({std::midpoint(piece.front().x, piece.back().x), std::midpoint(piece.front().y, piece.back().y)});
    return std::ranges::any_of(this->near(around(piece, near), layer), [&](const Line &line) {
        return std::ranges::any_of(places, [&](const PntXYZ &place) { return distanceOf(line, place) <= near; });
    });
}

bool DrawnLines::hasNextOf(const Path &former, const QString &layer, double near, double farthest) const
{
    const auto &vertices = former.vertices;
    if (vertices.size() == 1 || former.isClosed())
        return std::ranges::all_of(vertices,
            [&](const PathVertex &vertex) { return corners().nearest(vertex.point, near, layer).has_value(); });
    const Pnt &start = vertices.front().point, &end = vertices.back().point;
    return std::ranges::any_of(this->near(around({start}, near), layer), [&](const Line &line) {
        const Path now = wholeLine(line);
        const Pnt &first = now.vertices.front().point, &last = now.vertices.back().point;
        return std::min(std::max(dist(first, start), dist(last, end)), std::max(dist(last, start), dist(first, end)))
            <= near
            && std::ranges::all_of(
                vertices, [&](const PathVertex &vertex) { return ::distanceTo(now, vertex.point) <= farthest; });
    });
}

bool DrawnLines::hasLinesOf(const DrawnLines &former, double near, double farthest) const
{
    constexpr std::size_t some = 100; // most of a larger one stay in their places
    if (former.corners().count() > some || 2 * former.corners().count() < corners().count())
        return false;
    bool isNamed = false; // everybody draws on layer 0
    for (const Line &line : former.m_byWidth | std::views::values | std::views::join) {
        const QString layer = former.layerOf(line);
        if (!hasNextOf(former.wholeLine(line), layer, near, farthest))
            return false;
        isNamed |= layer != u"0";
    }
    return isNamed;
}

std::vector<DrawnLines::NearLine> DrawnLines::passing(const PntXYZ &place, double reach, const QString &layer) const
{
    std::vector<NearLine> found;
    QHash<scene::Key, std::size_t> places; // a long line is in several parts
    for (const Line &line : near(around({place}, reach), layer)) {
        const DXFObjectQM *drawing = drawingOf(line);
        const double distance = distanceOf(line, place);
        if (line.count == 1 || !(distance <= reach))
            continue;
        const auto read = [this, drawing, item = line.item] {
            return drawing ? drawing->LineworkFromSelection(item) : m_ofDesign[item];
        };
        if (const auto known = places.constFind(line.item); known != places.cend()) {
            found[*known].distance = std::min(found[*known].distance, distance);
        } else {
            places.insert(line.item, found.size());
            found.push_back({distance, read});
        }
    }
    return found;
}

std::vector<PntXYZ> DrawnLines::pieceIn(const Line &line, const std::vector<PntXYZ> &piece) const
{
    return drawingOf(line) ? drawingOf(line)->pieceOf(line, piece) : pieceOf(m_ofDesign[line.item], piece);
}

/// Of each drawing that has it, the latest first: the pieces above each other, the lowest first. What is drawn twice
/// counts once.
std::vector<DrawnLines::Stack> DrawnLines::stacksAt(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    const auto height = [](const std::vector<PntXYZ> &each) { return isDefined(each[0].z) ? each[0].z : 0; };
    const auto areAlike = [](double one, double other) { return std::abs(one - other) < sameCorner; };
    std::vector<Stack> stacks;
    QString file;
    for (const Line &line : near(around(piece, sameCorner), layer)) {
        std::vector<PntXYZ> found = pieceIn(line, piece);
        if (found.empty())
            continue;
        const QString its = drawingOf(line) ? drawingOf(line)->getFile() : QString();
        if (stacks.empty() || its != file)
            stacks.emplace_back();
        file = its;
        stacks.back().push_back(std::move(found));
    }
    for (Stack &stack : stacks) {
        std::ranges::stable_sort(stack, {}, height);
        const auto again = std::ranges::unique(stack, areAlike, height);
        stack.erase(again.begin(), again.end());
    }
    return stacks;
}

double DrawnLines::twinOf(const std::vector<PntXYZ> &straight, const QString &layer) const
{
    const double aside = 0.25 * m_metre, apart = 0.02 * m_metre; // of the widest pair, half
    if (straight.size() != 2 || dist(straight.front(), straight.back()) < 4 * aside)
        return undefined;
    const double along = azm(straight.front(), straight.back());
    const auto hasOther = [&](double towards) {
        return std::ranges::all_of(std::array{0.3, 0.7}, [&](double part) {
            const PntXYZ foot{std::lerp(straight.front().x, straight.back().x, part),
                std::lerp(straight.front().y, straight.back().y, part)};
            const PntXYZ place{
                foot.x + aside * std::sin(degToRad(towards)), foot.y + aside * std::cos(degToRad(towards))};
            return std::ranges::any_of(near(around({place}, aside), layer),
                [&](const Line &line) { return distanceOf(line, place) < aside - apart; });
        });
    };
    const double left = normang(along - 90), right = normang(along + 90);
    const bool hasLeft = hasOther(left);
    return hasLeft == hasOther(right) ? undefined : hasLeft ? left : right;
}

bool DrawnLines::isTwinOf(const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const
{
    return isDefined(level.form.inwards) && !DrawnForm{.inwards = twinOf(piece, layer)}.mayFollow(level.form);
}

std::vector<PntXYZ> DrawnLines::onwardFrom(const std::vector<PntXYZ> &straight, const QString &layer) const
{
    const double widestGate = 10 * m_metre;
    std::vector<PntXYZ> ends;
    const auto addBehind = [&](const PntXYZ &from, const PntXYZ &to) {
        const double length = dist(from, to), part = 1 + widestGate / length;
        const PntXYZ ahead{std::lerp(from.x, to.x, part), std::lerp(from.y, to.y, part)};
        std::vector<PntXYZ> next;
        for (const Line &line : near(around({to, ahead}, besideStraight), layer)) {
            auto found = sideBehind(pathOf(line), from, to);
            if (!found.empty() && dist(to, found[0]) < (next.empty() ? widestGate : dist(to, next[0])))
                next = std::move(found);
        }
        if (!next.empty())
            ends.push_back(next.back());
    };
    if (straight.size() == 2 && dist(straight.front(), straight.back()) >= sameCorner) {
        addBehind(straight.back(), straight.front());
        addBehind(straight.front(), straight.back());
    }
    return ends;
}

DrawnLevel DrawnLines::levelOf(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    const DrawnForm form{.inwards = twinOf(piece, layer)};
    for (const Stack &stack : stacksAt(piece, layer)) {
        const auto own = std::ranges::find_if(
            stack, [&](const std::vector<PntXYZ> &each) { return std::abs(each[0].z - piece[0].z) < sameCorner; });
        if (own != stack.end())
            return {int(own - stack.begin()), int(stack.end() - own) - 1, {}, form, onwardFrom(piece, layer)};
    }
    return {.form = form, .onward = onwardFrom(piece, layer)};
}

/// Of several drawings the latest tells: the office may send a revised part alone.
std::vector<PntXYZ> DrawnLines::present(
    const std::vector<PntXYZ> &piece, const QString &layer, const DrawnLevel &level) const
{
    if (isTwinOf(piece, layer, level))
        return {};
    std::vector<PntXYZ> flat;
    for (Stack &stack : stacksAt(piece, layer)) {
        std::vector<PntXYZ> found;
        if (level.isOf(stack.size())) {
            found = std::move(stack[std::size_t(level.below)]);
        } else {
            for (std::vector<PntXYZ> &each : stack)
                takeNearer(found, std::move(each), piece);
            if (level.isOtherFloor(piece.front().z, found.front().z, m_metre))
                continue;
        }
        if (!hasLostHeight(found, piece))
            return found;
        if (flat.empty())
            flat = std::move(found);
    }
    return flat;
}

std::vector<PntXYZ> DrawnLines::lengthened(
    const std::vector<PntXYZ> &straight, const PntXYZ &place, const QString &layer, const DrawnLevel &level) const
{
    if (isTwinOf(straight, layer, level))
        return {};
    std::vector<PntXYZ> nearest;
    std::pair least(HUGE_VAL, HUGE_VAL); // and in height
    const auto takeNearest = [&](const auto &sideOn) {
        for (const Line &line : near(around(straight, roundingOfHundredths), layer)) {
            std::vector<PntXYZ> found = sideOn(line);
            if (found.empty() || (layer.isEmpty() && goesOnAtBothEnds(found, straight)))
                continue;
            const double then = elevationOn(straight, place), now = elevationOn(found, place);
            if (level.isOtherFloor(then, now, m_metre))
                continue;
            const double away = distanceToSegment(place, found.front(), found.back()), rise = std::abs(now - then);
            if (const std::pair cost(away < besideStraight ? 0 : away, isDefined(rise) ? rise : 0); cost < least)
                std::tie(least, nearest) = std::pair(cost, std::move(found));
        }
    };
    takeNearest([&](const Line &line) {
        const DXFObjectQM *drawing = drawingOf(line);
        return drawing ? drawing->lengthened(line, straight) : lengthenedOn(m_ofDesign[line.item], straight);
    });
    if (!nearest.empty() && least.first > 0)
        takeNearest([&](const Line &line) { return mostlyOn(pathOf(line), straight); });
    const auto isBetweenEnds = [&] { // an end goes with its own wall
        return std::max(dist(place, straight.front()), dist(place, straight.back()))
            < dist(straight.front(), straight.back()) - besideStraight;
    };
    if (!nearest.empty() && least.first > 0 && isBetweenEnds()) {
        takeNearest([&](const Line &line) {
            const auto joined = mostlyOn(pathOf(line), straight, level.onward);
            const bool isThere
                = !joined.empty() && distanceToSegment(place, joined.front(), joined.back()) < besideStraight;
            return isThere ? joined : std::vector<PntXYZ>();
        });
    }
    return nearest;
}

Path DrawnLines::lineWith(const std::vector<PntXYZ> &piece, const QString &layer) const
{
    std::vector<PntXYZ> found;
    std::optional<Line> nearest;
    for (const Line &line : near(around(piece, sameCorner), layer))
        if (takeNearer(found, pieceIn(line, piece), piece))
            nearest = line;
    if (!nearest)
        return {};
    const Path line = wholeLine(*nearest);
    const auto areAlike
        = [](const PathVertex &one, const PntXYZ &other) { return dist(one.point, other) < sameCorner; };
    return std::ranges::search(line.vertices, piece, areAlike).empty() ? line.reversed() : line;
}
