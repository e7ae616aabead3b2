#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <cmath>
#include <vector>

class CSurveyUtility;
class PointSource;

/// A rotation, then a translation, then a scaling. Each takes effect only if everything it needs is given.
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
    // Whether values were given, even if the points that they need are missing.
    bool hasRotation() const;
    bool hasTranslation() const;
    bool hasScaling() const;

    bool rotates() const { return !pivot.isEmpty() && hasRotation(); }
    bool translatesByPoints() const { return !from.isEmpty() && !to.isEmpty() && from != to; }
    /// Returns the offset and the polar part together. `groundToGrid` is the factor from ground lengths, such as the
    /// polar distance, to grid lengths.
    PntXYZ typedVector(double groundToGrid) const;
    bool scales() const { return !base.isEmpty() && hasScaling(); }
    bool isActive() const { return rotates() || hasTranslation() || scales(); }
    /// Describes the requested move in lines for the raw data file.
    QStringList description(const CSurveyUtility &units) const;
};

/// Returns whether points may be scaled by this factor. A mistyped one could make a site shrink to nothing or explode.
bool isUsableScale(double scale);

/// Returns the points at their new positions. Pivot, from, to and base must exist. If one of them is among the moved
/// points, it counts where the previous steps have put it. A missing coordinate stays missing.
std::vector<Pnt> movedPoints(
    std::vector<Pnt> points, const PointMove &move, const PointSource &project, double groundToGrid);
