#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <cmath>
#include <vector>

class CSurveyUtility;
class PointSource;

/// A rotation, then a translation, then a scaling. Each acts only when all that it needs is given.
struct PointMove {
    QString pivot = {};
    bool rotatesByAzimuths = false;
    double angle = 0; // degrees, clockwise
    double firstAzimuth = 0; // degrees from north
    double secondAzimuth = 0;

    QString from = {};
    QString to = {};
    PntXYZ offset{0, 0, 0}; // differences of coordinates; a missing one counts as 0
    double polarAzimuth = 0;
    double polarDistance = 0; // on the ground

    QString base = {};
    double scale = 1;

    double rotation() const;
    // Values were given, whether or not with the points that they need.
    bool hasRotation() const;
    bool hasTranslation() const;
    bool hasScaling() const;

    bool rotates() const { return !pivot.isEmpty() && hasRotation(); }
    bool translatesByPoints() const { return !from.isEmpty() && !to.isEmpty() && from != to; }
    /// Offset and polar part together; the factor turns ground lengths into grid lengths.
    PntXYZ typedVector(double groundToGrid) const;
    bool scales() const { return !base.isEmpty() && hasScaling(); }
    bool isActive() const { return rotates() || hasTranslation() || scales(); }
    /// What was asked for, as lines for the raw data file.
    QStringList description(const CSurveyUtility &units) const;
};

/// Whether points can be scaled by this factor. One that was mistyped would collapse a site or blow it up.
bool isUsableScale(double scale);

/// The points at their new places. Pivot, from, to and base must exist; those among the moved points count where the
/// steps before have put them. A missing coordinate stays missing.
std::vector<Pnt> movedPoints(
    std::vector<Pnt> points, const PointMove &move, const PointSource &project, double groundToGrid);
