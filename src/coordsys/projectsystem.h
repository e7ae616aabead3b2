#pragma once

#include "foundation/undefined.h"

#include <QString>

/// What came of a conversion.
enum PositionResult : int {
    PositionConverted = 1,
    PositionOutsideRange = 2, // converted, but outside the area that the coordinate system is made for
    PositionFailed = 4 // there are no numbers; the error says why
};

/// The names under which a project keeps its coordinate system.
struct ProjectSystem {
    QString systemKey;
    QString geoidName; // a geoid file of the mapping folder, or one of the texts for "no geoid"
    QString datumShift; // the shift between WGS 84 and an old datum that the project began with; empty for most systems

    bool operator==(const ProjectSystem &) const = default;
};

/// Grid coordinates in metres (degrees in a geographic system).
struct GridPosition {
    PositionResult result = PositionFailed;
    double north = undefined;
    double east = undefined;
    double elevation = undefined;
    QString error;
};

/// Degrees on WGS 84 and metres above its ellipsoid.
struct GeodeticPosition {
    PositionResult result = PositionFailed;
    double latitude = undefined;
    double longitude = undefined;
    double height = undefined;
    QString error;
};

/// Whether the name stands for "no geoid": elevations are then heights above the ellipsoid.
bool isNoGeoid(const QString &geoidName);
/// The name to store for an entry of a list of geoids: those for "no geoid" are stored in English, so that a project
/// opens in any language.
QString storedGeoidName(const QString &shownName);
QString shownGeoidName(const QString &storedName);
