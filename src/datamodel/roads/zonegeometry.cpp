// Widths and slopes of road templates.
#include "datamodel/roads/grademodel.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace {

constexpr double rounding = 0.0001;

/// Interpolates between the start value and the end value. Without an end value, the start value counts throughout.
double between(double station, double start, double end, double startValue, double endValue)
{
    const double length = end - start;
    return length > 0 && isDefined(endValue) ? startValue + (station - start) / length * (endValue - startValue)
                                             : startValue;
}

template <class T> bool covers(const T &range, double station)
{
    return range.getStaStart() <= station && station <= range.getStaEnd();
}

struct Vertical {
    double value;
    int type;

    /// Returns the value in the form `wanted`. A slope in percent and a height difference are converted with the zone's
    /// width.
    double as(int wanted, double width) const
    {
        if (wanted == type)
            return value;
        if (wanted == EnumZoneVertType::vertDistance)
            return value * width / 100;
        return width > 0 ? value / width * 100 : 0;
    }
};

/// Returns the vertical values at the start and the end. What is missing at one end is as at the other; without a type,
/// the values are slopes.
template <class T> std::pair<Vertical, Vertical> verticalOf(const T &zone)
{
    int startType = zone.getStartVertType(), endType = zone.getEndVertType();
    startType = startType ? startType : endType ? endType : int(EnumZoneVertType::slope);
    endType = endType ? endType : startType;
    Vertical start{zone.getStartVertValue(), startType}, end{zone.getEndVertValue(), endType};
    if (!isDefined(start.value))
        start = end;
    else if (!isDefined(end.value))
        end = start;
    return {start, end};
}

} // namespace

/// Returns `station`, moved into the zone if only rounding puts it outside, or nullopt if it lies outside. A zone
/// without an end station has no end.
std::optional<double> Zone::within(double station) const
{
    const double start = getStaStart(), end = hasValue_StaEnd() ? getStaEnd() : HUGE_VAL;
    if (!(station >= start - rounding) || !(station <= end + rounding))
        return std::nullopt;
    return std::clamp(station, start, std::max(start, end));
}

double Zone::getWidthAtSta(double station) const
{
    const auto sta = within(station);
    if (!sta)
        return 0;
    double width = between(*sta, getStaStart(), getStaEnd(), getStartWidth(), getEndWidth());
    for (const ZoneWidth *change : zonewidth())
        if (covers(*change, *sta))
            width = between(
                *sta, change->getStaStart(), change->getStaEnd(), change->getStartWidth(), change->getEndWidth());
    return width;
}

std::optional<Zone::CutFill> Zone::getCutFillAtSta(double station) const
{
    if (const auto sta = within(station))
        for (const ZoneCutFill *slopes : zonecutfill())
            if (covers(*slopes, *sta))
                return CutFill{slopes->getCutSlope(), slopes->getFillSlope()};
    return std::nullopt;
}

double Zone::getRiseAtSta(double station) const
{
    const auto sta = within(station);
    if (!sta)
        return 0;
    const double width = getWidthAtSta(*sta);
    const auto riseOf = [&](const auto &zone) {
        const auto [start, end] = verticalOf(zone);
        return between(*sta, zone.getStaStart(), zone.getStaEnd(), start.as(EnumZoneVertType::vertDistance, width),
            end.as(EnumZoneVertType::vertDistance, width));
    };
    for (const ZoneSlope *change : zoneslope())
        if (covers(*change, *sta))
            return riseOf(*change);
    return riseOf(*this);
}

double Zone::getSlopeAtSta(double station) const
{
    const double width = getWidthAtSta(station);
    return width > 0 ? getRiseAtSta(station) / width * 100 : 0;
}

std::optional<Zone::VertValue> Zone::getVertValueAtSta(double station) const
{
    const auto sta = within(station);
    if (!sta)
        return std::nullopt;
    const auto [start, end] = verticalOf(*this);
    const int type = start.type;
    const auto widthAt = [this](double place) { return getWidthAtSta(place); };
    double value = between(*sta, getStaStart(), getStaEnd(), start.value, end.as(type, widthAt(getStaEnd())));
    for (const ZoneSlope *change : zoneslope())
        if (covers(*change, *sta)) {
            const auto [first, last] = verticalOf(*change);
            value = between(*sta, change->getStaStart(), change->getStaEnd(),
                first.as(type, widthAt(change->getStaStart())), last.as(type, widthAt(change->getStaEnd())));
        }
    return VertValue{value, type};
}

std::vector<Zone *> Zones::zonesByPriority() const
{
    std::vector<Zone *> zones;
    for (Zone *each : zone())
        if (each->getPriority() != 0)
            zones.push_back(each);
    std::stable_sort(
        zones.begin(), zones.end(), [](const Zone *a, const Zone *b) { return a->getPriority() < b->getPriority(); });
    return zones;
}

/// Returns which zones count at a station. Where some zones end and others start, their widths must not add up, so
/// those that end are left out; or if `seenFrom` ends there, those that start.
static std::function<bool(const Zone &)> countingAt(
    const std::vector<Zone *> &zones, Zones::Station station, const Zone *seenFrom)
{
    const auto isHere = [station](double place) { return station && std::abs(place - *station) <= rounding; };
    const auto begins = [isHere](const Zone &zone) { return isHere(zone.getStaStart()) && !isHere(zone.getStaEnd()); };
    const auto ends = [isHere](const Zone &zone) { return isHere(zone.getStaEnd()) && !isHere(zone.getStaStart()); };
    const bool isJoint = std::ranges::any_of(zones, [&](const Zone *each) { return begins(*each); })
        && std::ranges::any_of(zones, [&](const Zone *each) { return ends(*each); });
    if (!isJoint)
        return [](const Zone &) { return true; };
    if (seenFrom && ends(*seenFrom))
        return [begins](const Zone &zone) { return !begins(zone); };
    return [ends](const Zone &zone) { return !ends(zone); };
}

static std::vector<Zones::Edge> edgesOf(const Zones &set, Zones::Station station, const Zone *seenFrom)
{
    std::vector<Zones::Edge> edges;
    double offset = 0, height = 0;
    const std::vector<Zone *> zones = set.zonesByPriority();
    const auto counts = countingAt(zones, station, seenFrom);
    for (Zone *each : zones) {
        double width = 0, rise = 0;
        if (!station) {
            width = each->getStartWidth();
            rise = verticalOf(*each).first.as(EnumZoneVertType::vertDistance, width);
        } else if (counts(*each)) {
            width = each->getWidthAtSta(*station);
            rise = each->getRiseAtSta(*station);
        }
        edges.push_back({each, offset, offset + width, {height, height + rise}});
        offset += width;
        height += rise;
    }
    return edges;
}

std::vector<Zones::Edge> Zones::edgesAt(Station station) const
{
    std::vector<Edge> edges = edgesOf(*this, station, nullptr);
    const auto counts = countingAt(zonesByPriority(), station, nullptr);
    std::erase_if(edges,
        [&](const Edge &edge) { return station && !(counts(*edge.zone) && edge.zone->getVertValueAtSta(*station)); });
    return edges;
}

double Zones::getZoneOffset(const Zone &zone, Station station) const
{
    for (const Edge &edge : edgesOf(*this, station, &zone))
        if (edge.zone == &zone)
            return edge.outerOffset;
    return undefined;
}

Zones::VertOffset Zones::getZoneVertOffset(const Zone &zone, Station station) const
{
    for (const Edge &edge : edgesOf(*this, station, &zone))
        if (edge.zone == &zone)
            return edge.vertical;
    return {undefined, undefined};
}
