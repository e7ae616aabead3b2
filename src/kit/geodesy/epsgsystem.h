#pragma once

#include "kit/geodesy/coordinatesystem.h"

#include <QStringList>

namespace geodesy {

/// Several datum shifts are known between WGS 84 and most old datums. A project keeps the name of the one that it
/// began with, or its coordinates would move.
struct DatumShiftChoice {
    QString name; // this one and no other
    std::optional<LatLon> place; // without a name: the best one here, else the best one for the whole system
    bool isKnownEverywhere = true; // false where every known shift is meant for a small part of the system
};

/// The definition of a predefined system from its EPSG code. Nothing when the code or the named shift is unknown.
std::optional<SystemDefinition> epsgDefinition(int code, const DatumShiftChoice &choice = {});

/// The datum and the ellipsoid by their names in the EPSG register.
struct EpsgNames {
    QString datum;
    QString ellipsoid;
};
EpsgNames epsgNames(int code);

} // namespace geodesy
