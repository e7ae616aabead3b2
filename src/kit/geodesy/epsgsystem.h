#pragma once

#include "kit/geodesy/coordinatesystem.h"

#include <QStringList>
#include <vector>

namespace geodesy {

/// The name that a project stores if no datum shift was known for its place.
inline constexpr QLatin1String noDatumShift("none");

/// Chooses one of the datum shifts between WGS 84 and an old datum; most old datums have several. A project stores the
/// name of its first one, because another one would move its coordinates.
struct DatumShiftChoice {
    QString name; // exactly this shift; empty to choose by place
    std::optional<LatLon> place; // the best shift here or, if there is none, the best one for the whole system
    bool isKnownEverywhere = true; // false if each known shift covers only a small part of the system
};

/// Returns the definition of a predefined system; nullopt if the code or the named shift is unknown.
std::optional<SystemDefinition> epsgDefinition(int code, const DatumShiftChoice &choice = {});

/// Returns the best shift at this place. Near a border, the best shifts of the other countries follow, because areas
/// are only known as rectangles and only the surveyor knows on which side he is.
std::vector<DatumShift> datumShiftsAt(int code, LatLon place);

/// The names of the datum and the ellipsoid in the EPSG register.
struct EpsgNames {
    QString datum;
    QString ellipsoid;
};
EpsgNames epsgNames(int code);

} // namespace geodesy
