#include "survey/roads/zoneediting.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int priorityStep = 1000;
constexpr double rounding = 0.0001;

} // namespace

std::unique_ptr<GradeSurfaceQM> newTemplate(const QString &name, const QString &roadName)
{
    auto made = std::make_unique<GradeSurfaceQM>();
    made->setName(name);
    made->setAlignmentRef(roadName);
    made->setSurfaceType(EnumZoneSurfaceType::finalSurface);
    for (const int side : {-1, 1})
        ensureZonesOfSide(*made, side);
    return made;
}

ZonesQM *zonesOfSide(const GradeSurfaceQM &roadTemplate, int side)
{
    for (ZonesQM *zones : roadTemplate.zoneSets())
        if (std::ranges::count(zones->sides(), side))
            return zones;
    return nullptr;
}

ZonesQM &ensureZonesOfSide(GradeSurfaceQM &roadTemplate, int side)
{
    if (ZonesQM *zones = zonesOfSide(roadTemplate, side))
        return *zones;
    ZonesQM *zones = roadTemplate.zoneSets().append(std::make_unique<ZonesQM>());
    zones->setSide(side < 0 ? EnumSideofRoadType::left : EnumSideofRoadType::right);
    return *zones;
}

Zone *appendZone(Zones &zones, const QString &name, double from, double to)
{
    const std::vector<Zone *> others = zones.zonesByPriority();
    Zone *zone = zones.zone().append(std::make_unique<Zone>());
    zone->setName(name);
    zone->setPriority((others.empty() ? 0 : std::max(others.back()->getPriority(), 0)) + priorityStep);
    zone->setCategory(EnumZoneCategoryType::parseString(QStringLiteral("road surface")));
    zone->setStaStart(from);
    zone->setStaEnd(to);
    zone->setStartWidth(0);
    zone->setEndWidth(0);
    VerticalValue::set(*zone, {}, {});
    return zone;
}

void copyZones(const Zones &from, Zones &to)
{
    if (&from == &to)
        return;
    to.zone().clear();
    for (const Zone *zone : from.zone())
        to.zone().append(std::make_unique<Zone>())->Copy(*zone);
}

void swapPriorities(Zone &first, Zone &second)
{
    const int priority = first.getPriority();
    first.setPriority(second.getPriority());
    second.setPriority(priority);
}

bool zoneContainsStation(const Zone &zone, double station)
{
    return station >= zone.getStaStart() - rounding && !(station > zone.getStaEnd() + rounding);
}

VerticalValue VerticalValue::as(int wanted, double width) const
{
    if (wanted == type)
        return *this;
    if (wanted == EnumZoneVertType::vertDistance)
        return {value * width / 100, wanted};
    return {width > 0 ? value / width * 100 : 0, wanted};
}

QString zoneLabel(const Zone &zone)
{
    return zone.getName().isEmpty() ? QString::number(zone.getPriority()) : zone.getName();
}
