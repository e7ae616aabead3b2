#include "exchange/backgrounds/drawncorners.h"

#include "foundation/geometry/cogocalc.h"
#include "foundation/geometry/rounding.h"

#include <algorithm>
#include <cmath>

static double eastOf(const auto &corner) { return corner.place.x; }

DrawnCorners::DrawnCorners(const std::vector<Layer> &layers, double metre) : m_metre(metre)
{
    std::size_t count = 0;
    for (const Layer &layer : layers)
        count += layer.corners.size();
    m_corners.reserve(count);
    for (int part = 0; const auto &[name, corners] : layers) {
        int layer = numberOf(name);
        if (layer < 0) {
            layer = int(m_layers.size());
            m_layers << name;
        }
        for (const Corner &corner : corners)
            m_corners.push_back({corner.place, corner.isOnStraight, layer, part, corner.form});
        ++part;
    }
    std::ranges::sort(m_corners, {}, [](const Corner &corner) { return eastOf(corner); });
}

int DrawnCorners::numberOf(const QString &layer) const
{
    const auto found = std::ranges::find_if(
        m_layers, [&](const QString &each) { return each.compare(layer, Qt::CaseInsensitive) == 0; });
    return found == m_layers.end() ? -1 : int(found - m_layers.begin());
}

std::span<const DrawnCorners::Corner> DrawnCorners::between(double west, double east) const
{
    const auto toEast = [](const Corner &corner) { return eastOf(corner); };
    const auto first = std::ranges::lower_bound(m_corners, west, {}, toEast);
    return {first, std::ranges::upper_bound(first, m_corners.end(), east, {}, toEast)};
}

/// Those of its layer in its drawing above and below it, the lowest first. What is drawn twice counts once.
std::vector<const DrawnCorners::Corner *> DrawnCorners::stackWith(const Corner &corner) const
{
    const auto height = [](const Corner *each) { return isDefined(each->place.z) ? each->place.z : 0; };
    std::vector<const Corner *> stack;
    for (const Corner &each : between(eastOf(corner) - sameCorner, eastOf(corner) + sameCorner))
        if (each.part == corner.part && (each.form.marks & corner.form.marks) != 0
            && dist(each.place, corner.place) < sameCorner)
            stack.push_back(&each);
    std::ranges::stable_sort(stack, {}, height);
    const auto areAlike = [](double one, double other) { return std::abs(one - other) < sameCorner; };
    const auto again = std::ranges::unique(stack, areAlike, height);
    stack.erase(again.begin(), again.end());
    return stack;
}

std::optional<DrawnCorner> DrawnCorners::at(const PntXYZ &place, const QString &layer, const DrawnLevel &level) const
{
    const int wanted = layer.isEmpty() ? -1 : numberOf(layer);
    if (!layer.isEmpty() && wanted < 0)
        return std::nullopt;
    const Corner *found = nullptr;
    bool isOfSeveral = false, isOnStraight = true;
    DrawnForm form;
    for (const Corner &corner : between(place.x - sameCorner, place.x + sameCorner)) {
        if (dist(corner.place, place) >= sameCorner || (wanted >= 0 && corner.layer != wanted)
            || !corner.form.mayFollow(level.form))
            continue;
        isOnStraight &= corner.isOnStraight;
        const double higher = found ? std::abs(corner.place.z - place.z) - std::abs(found->place.z - place.z) : -1;
        const bool isAsHigh = !(std::abs(higher) >= sameCorner);
        isOfSeveral = isAsHigh ? isOfSeveral || corner.layer != found->layer : isOfSeveral && higher > 0;
        form.add(corner.form);
        if (higher < 0)
            found = &corner;
    }
    if (!found)
        return std::nullopt;
    form.keepOf(level.form);
    if (isOfSeveral)
        return DrawnCorner{found->place, {}, isOnStraight, {.form = form}};
    const std::vector<const Corner *> stack = stackWith(*found);
    if (level.isOf(stack.size()))
        found = stack[std::size_t(level.below)];
    else if (level.isOtherFloor(place.z, found->place.z, m_metre))
        return std::nullopt;
    const auto below = std::ranges::count_if(
        stack, [&](const Corner *each) { return each->place.z <= found->place.z - sameCorner; });
    return DrawnCorner{
        found->place, m_layers[found->layer], isOnStraight, {int(below), int(std::ssize(stack) - below) - 1, {}, form}};
}

std::optional<DrawnCorner> DrawnCorners::givenAs(
    const PntXYZ &point, const QString &code, const DrawnLevel &level) const
{
    constexpr double farthest = 0.01;
    const PntXYZ *nearest = nullptr;
    for (const auto &[corner, isOnStraight, layer, part, form] : between(point.x - farthest, point.x + farthest)) {
        if (dist(corner, point) < (nearest ? dist(*nearest, point) : std::max(roundingOf(point), roundingOf(corner))))
            nearest = &corner;
    }
    if (!nearest)
        return std::nullopt;
    const PntXYZ there{nearest->x, nearest->y, point.z};
    const auto ofCode = code.isEmpty() ? std::nullopt : at(there, code, level);
    return ofCode ? ofCode : at(there, {}, level);
}

const DrawnCorners::Corner *DrawnCorners::findNear(const PntXYZ &place, double reach, const QString &layer) const
{
    const int wanted = layer.isEmpty() ? -1 : numberOf(layer);
    const Corner *found = nullptr;
    for (const Corner &corner : between(place.x - reach, place.x + reach)) {
        const bool isMeant = layer.isEmpty() || corner.layer == wanted;
        if (isMeant && dist(corner.place, place) <= (found ? dist(found->place, place) : reach))
            found = &corner;
    }
    return found;
}

std::optional<DrawnCorner> DrawnCorners::nearest(const PntXYZ &place, double reach, const QString &layer) const
{
    const Corner *found = findNear(place, reach, layer);
    return found ? at(found->place, layer) : std::nullopt;
}

double DrawnCorners::shareNear(const DrawnCorners &others, double reach) const
{
    constexpr std::size_t mostTried = 500;
    const std::size_t step = m_corners.size() / mostTried + 1;
    int tried = 0, near = 0;
    for (std::size_t i = 0; i < m_corners.size(); i += step, ++tried)
        near += others.findNear(m_corners[i].place, reach) != nullptr;
    return tried == 0 ? 0 : double(near) / tried;
}

/// The corners by their eastings.
static DrawingSize sizeOf(std::span<const DrawnCorners::Corner> corners)
{
    if (corners.empty())
        return {};
    std::vector<double> eastings, northings, heights;
    for (const auto &[corner, isOnStraight, layer, part, form] : corners) {
        eastings.push_back(corner.x);
        northings.push_back(corner.y);
        heights.push_back(isDefined(corner.z) ? corner.z : 0);
    }
    std::ranges::sort(northings);
    std::ranges::sort(heights);
    const auto at = [](const std::vector<double> &sorted, double share) { // between two, where there are only some
        const double place = share * double(sorted.size() - 1);
        const auto before = std::size_t(place);
        return std::lerp(sorted[before], sorted[std::min(before + 1, sorted.size() - 1)], place - double(before));
    };
    const auto innerHalf = [&at](const std::vector<double> &sorted) { return at(sorted, 0.75) - at(sorted, 0.25); };
    return {{at(eastings, 0.5), at(northings, 0.5), at(heights, 0.5)},
        std::hypot(innerHalf(eastings), innerHalf(northings)), int(corners.size())};
}

DrawingSize DrawnCorners::size() const { return sizeOf(m_corners); }

std::vector<DrawingSize> DrawnCorners::layerSizes() const
{
    std::vector<std::vector<Corner>> layers(std::size_t(m_layers.size()));
    for (const Corner &corner : m_corners)
        layers[std::size_t(corner.layer)].push_back(corner);
    std::vector<DrawingSize> sizes;
    std::ranges::transform(layers, std::back_inserter(sizes), sizeOf);
    return sizes;
}

std::size_t DrawnCorners::countOnLayersOf(const DrawnCorners &other, double little, double farthest) const
{
    constexpr double alikeInNumber = 0.25, alikeInSize = 0.1;
    constexpr std::size_t some = 100; // most of a larger one stay in their places
    if (other.m_corners.size() > some)
        return 0;
    const std::vector<DrawingSize> sizes = layerSizes(), before = other.layerSizes();
    std::size_t shared = 0;
    bool isNamed = false; // everybody draws on layer 0
    for (std::size_t i = 0; i < before.size(); ++i) {
        const QString &name = other.m_layers[qsizetype(i)];
        const int layer = numberOf(name);
        const DrawingSize &was = before[i], is = layer < 0 ? DrawingSize() : sizes[std::size_t(layer)];
        if (was.corners == 0) // it has only texts
            continue;
        if (is.corners == 0 || std::abs(is.corners - was.corners) > std::max(1.0, alikeInNumber * was.corners)
            || std::abs(is.across - was.across) > std::max(little, alikeInSize * was.across)
            || dist(is.middle, was.middle) > farthest)
            return 0;
        shared += std::size_t(is.corners);
        isNamed |= name != u"0";
    }
    return isNamed ? shared : 0;
}
