#pragma once

#include "document/roads/grademodelqm.h"

// Functions that edit road templates. Side -1 is left and 1 is right; stations are internal stations.

/// Returns a template with an empty set of zones for each side.
std::unique_ptr<GradeSurfaceQM> newTemplate(const QString &name, const QString &roadName);

/// Returns the zones of one side, or nullptr if it has none. A set for both sides belongs to either.
ZonesQM *zonesOfSide(const GradeSurfaceQM &roadTemplate, int side);
ZonesQM &ensureZonesOfSide(GradeSurfaceQM &roadTemplate, int side);

/// Adds a level zone without a width outside the others, from one station to another.
Zone *appendZone(Zones &zones, const QString &name, double from, double to);
void copyZones(const Zones &from, Zones &to);
void swapPriorities(Zone &first, Zone &second);
bool zoneContainsStation(const Zone &zone, double station);

/// The vertical value of a zone, or of one of its elements, at one end: a slope in percent or a vertical distance.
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

    /// Returns this value as a slope, or as a rise over `width`. Without a width, the slope is 0.
    VerticalValue as(int wanted, double width) const;
    double slope(double width) const { return as(EnumZoneVertType::slope, width).value; }
    double rise(double width) const { return as(EnumZoneVertType::vertDistance, width).value; }
};

/// Returns the name of the zone or, since files often have no names, its priority.
QString zoneLabel(const Zone &zone);
