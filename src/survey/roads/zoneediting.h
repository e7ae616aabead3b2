#pragma once

#include "document/roads/grademodelqm.h"

// Road templates as the surveyor changes them. Sides are -1 left and 1 right; stations are internal ones.

/// With an empty set of zones for each side.
std::unique_ptr<GradeSurfaceQM> newTemplate(const QString &name, const QString &roadName);

/// A set for both sides counts for each of them. Null when that side has none.
ZonesQM *zonesOfSide(const GradeSurfaceQM &roadTemplate, int side);
ZonesQM &ensureZonesOfSide(GradeSurfaceQM &roadTemplate, int side);

/// Outside the others, from one station to another, level and without a width.
Zone *appendZone(Zones &zones, const QString &name, double from, double to);
void copyZones(const Zones &from, Zones &to);
void swapPriorities(Zone &first, Zone &second);
bool zoneContainsStation(const Zone &zone, double station);

/// What a zone or one of its vertical elements says at one end: a slope in percent, or a vertical distance.
struct VerticalValue {
    double value = 0;
    int type = EnumZoneVertType::slope;

    template <class T> static VerticalValue atStart(const T &zone)
    {
        const int type = zone.getStartVertType() ? zone.getStartVertType() : zone.getEndVertType();
        return {zone.hasValue_StartVertValue() ? zone.getStartVertValue() : zone.getEndVertValue(),
            type ? type : int(EnumZoneVertType::slope)};
    }
    template <class T> static VerticalValue atEnd(const T &zone)
    {
        const VerticalValue start = atStart(zone);
        if (!zone.hasValue_EndVertValue())
            return start;
        return {zone.getEndVertValue(), zone.getEndVertType() ? zone.getEndVertType() : start.type};
    }
    template <class T> static void set(T &zone, const VerticalValue &start, const VerticalValue &end)
    {
        zone.setStartVertValue(start.value);
        zone.setStartVertType(start.type);
        zone.setEndVertValue(end.value);
        zone.setEndVertType(end.type);
    }

    /// This value as a slope, or as a rise over that width. Without a width the slope is 0.
    VerticalValue as(int wanted, double width) const;
    double slope(double width) const { return as(EnumZoneVertType::slope, width).value; }
    double rise(double width) const { return as(EnumZoneVertType::vertDistance, width).value; }
};

/// Files often name no zones; the priority tells those apart.
QString zoneLabel(const Zone &zone);
