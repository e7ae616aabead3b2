#pragma once

#include "foundation/undefined.h"

#include <QString>

/// The result of a conversion.
enum PositionResult : int {
    PositionConverted = 1,
    PositionOutsideRange = 2, // converted, but outside the area that the coordinate system is made for
    PositionFailed = 4 // no coordinates; the error says why
};

/// The names by which a project stores its coordinate system.
struct ProjectSystem {
    QString systemKey;
    QString geoidName; // a geoid file of the mapping folder, or one of the texts for "no geoid"
    // The project's shift between WGS 84 and an old datum, or the definition of a user-defined system; otherwise empty.
    QString datumShift;

    bool operator==(const ProjectSystem &) const = default;
};

/// Grid coordinates in metres; in a geographic system, latitude and longitude in degrees.
struct GridPosition {
    PositionResult result = PositionFailed;
    double north = undefined;
    double east = undefined;
    double elevation = undefined;
    QString error;
};

/// A position on WGS 84, in degrees and in metres above its ellipsoid.
struct GeodeticPosition {
    PositionResult result = PositionFailed;
    double latitude = undefined;
    double longitude = undefined;
    double height = undefined;
    QString error;
};

/// Returns whether the name means "no geoid", so that elevations are heights above the ellipsoid.
bool isNoGeoid(const QString &geoidName);
/// Returns the name to store for an entry in a list of geoids. The entries for "no geoid" are stored in English, so
/// that a project opens in any language. A file's name has semicolons for commas, as in the records.
QString storedGeoidName(const QString &shownName);
/// Returns the path of the geoid file that has this stored name, whether it exists or not.
QString geoidPath(const QString &folder, const QString &storedName);
QString shownGeoidName(const QString &storedName);
