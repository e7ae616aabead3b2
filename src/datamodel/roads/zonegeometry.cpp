// Widths and slopes of road templates.
#include "datamodel/roads/grademodel.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double rounding = 0.0001;

/// From the start value to the end value; without an end value it stays.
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

    /// A slope in percent from a length, or a length from a slope.
    double as(int wanted, double width) const
    {
        if (wanted == type)
            return value;
        if (wanted == EnumZoneVertType::vertDistance)
            return value * width / 100;
        return width > 0 ? value / width * 100 : 0;
    }
};

/// What is left out at one end is as at the other; without a type the values are slopes.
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

/// The station, brought into the zone when only a rounding keeps it out. A zone without an end runs on.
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

std::vector<Zones::Edge> Zones::edgesAt(Station station) const
{
    std::vector<Edge> edges;
    double offset = 0, height = 0;
    for (Zone *each : zonesByPriority()) {
        const double width = station ? each->getWidthAtSta(*station) : each->getStartWidth();
        const double rise = station ? each->getRiseAtSta(*station)
                                    : verticalOf(*each).first.as(EnumZoneVertType::vertDistance, width);
        edges.push_back({each, offset, offset + width, {height, height + rise}});
        offset += width;
        height += rise;
    }
    return edges;
}

double Zones::getZoneOffset(const Zone &zone, Station station) const
{
    for (const Edge &edge : edgesAt(station))
        if (edge.zone == &zone)
            return edge.outerOffset;
    return undefined;
}

Zones::VertOffset Zones::getZoneVertOffset(const Zone &zone, Station station) const
{
    for (const Edge &edge : edgesAt(station))
        if (edge.zone == &zone)
            return edge.vertical;
    return {undefined, undefined};
}
