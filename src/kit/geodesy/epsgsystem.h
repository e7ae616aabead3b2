#pragma once

#include "kit/geodesy/coordinatesystem.h"

#include <QStringList>
#include <vector>

namespace geodesy {

/// The name under which a project keeps that no shift was known for its place.
inline constexpr QLatin1String noDatumShift("none");

/// Several datum shifts are known between WGS 84 and most old datums. A project keeps the name of the one that it
/// began with, or its coordinates would move.
struct DatumShiftChoice {
    QString name; // this one and no other
    std::optional<LatLon> place; // without a name: the best one here, else the best one for the whole system
    bool isKnownEverywhere = true; // false where every known shift is meant for a small part of the system
};

/// The definition of a predefined system from its EPSG code. Nothing when the code or the named shift is unknown.
std::optional<SystemDefinition> epsgDefinition(int code, const DatumShiftChoice &choice = {});

/// The best shift at the place. Areas are known as rectangles only, so near a border the best shifts of the other
/// countries follow it: only the surveyor knows on which side he stands.
std::vector<DatumShift> datumShiftsAt(int code, LatLon place);

/// The datum and the ellipsoid by their names in the EPSG register.
struct EpsgNames {
    QString datum;
    QString ellipsoid;
};
EpsgNames epsgNames(int code);

} // namespace geodesy
