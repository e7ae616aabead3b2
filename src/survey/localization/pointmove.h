#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/notes/computednote.h"
#include "job/notes/sitemove.h"

#include <QHash>
#include <QStringList>

#include <cmath>
#include <vector>

class CSurveyUtility;
class PointSource;

/// By which points go on from where a move has put them: each may go another one.
struct FurtherWays {
    std::vector<SiteMove> ways = {};
    std::vector<ComputedNote> marks = {}; ///< of each way, those onto which it has led
    QHash<QString, std::size_t> ofPoint = {}; ///< one of these; who has none stays there

    bool isEmpty() const { return ofPoint.isEmpty(); }
    const SiteMove *find(const QString &point) const
    {
        const auto found = ofPoint.constFind(point);
        return found == ofPoint.cend() ? nullptr : &ways[*found];
    }
    ComputedNote marksOf(const QString &point) const
    {
        const auto found = ofPoint.constFind(point);
        return found == ofPoint.cend() ? ComputedNote() : marks[*found];
    }
};

/// A rotation, then a translation, then a scaling. Each acts only when all that it needs is given.
struct PointMove {
    QString pivot = {};
    bool rotatesByAzimuths = false;
    double angle = 0; // degrees, clockwise
    double firstAzimuth = 0; // degrees from north
    double secondAzimuth = 0;
    QStringList oldDirection = {}; ///< the two points that gave the first azimuth; empty where it was typed
    QStringList newDirection = {}; ///< and the second

    QString from = {};
    QString to = {};
    PntXYZ offset{0, 0, 0}; // differences of coordinates; a missing one counts as 0
    double polarAzimuth = 0;
    double polarDistance = 0; // on the ground

    QString base = {};
    PntXYZ basePlace = {}; // where no point lies
    double scale = 1;

    // The points that gave the values of each step, such as those of 12..15.
    QStringList rotationFrom = {}, vectorFrom = {}, scaleFrom = {};
    /// Those of its points that go along though they are not to be moved, where they lie in the plan
    /// (PointMover::ofPlan).
    std::vector<Pnt> alongside = {};
    /// Then on with others that were moved the same way before (PointMover::othersWay).
    FurtherWays further = {};

    double rotation() const;
    // Values were given, whether or not with the points that they need.
    bool hasRotation() const;
    bool hasTranslation() const;
    bool hasScaling() const;

    bool rotates() const { return !pivot.isEmpty() && hasRotation(); }
    bool translatesByPoints() const { return !from.isEmpty() && !to.isEmpty() && from != to; }
    /// Offset and polar part together; the factor turns ground lengths into grid lengths.
    PntXYZ typedVector(double groundToGrid) const;
    bool hasBase() const { return !base.isEmpty() || isDefined(basePlace.x + basePlace.y); }
    bool scales() const { return hasBase() && hasScaling(); }
    bool countsDistance() const { return isDefined(polarAzimuth) && std::abs(polarDistance) > 0; }
    bool isActive() const { return rotates() || hasTranslation() || scales(); }
    std::optional<Pnt> placeOf(const QString &point, const PointSource &project) const;
    /// All points that say where the moved ones come to lie.
    QStringList points() const;
    /// Those among them whose elevations the others have got, too: a plan whose elevations count from a sill is laid
    /// onto it, and raised by what is typed. The points must exist.
    QStringList raisedOnto(const PointSource &project) const;
    SiteMove ofSite(double groundToGrid) const;
    /// What was asked for, as lines for the raw data file.
    QStringList description(const CSurveyUtility &units) const;
};

/// Whether points can be scaled by this factor. One that was mistyped would collapse a site or blow it up.
bool isUsableScale(double scale);

/// The points at their new places. Pivot, from, to and base must exist; those among the moved points count where the
/// steps before have put them. A missing coordinate stays missing.
std::vector<Pnt> movedPoints(
    std::vector<Pnt> points, const PointMove &move, const PointSource &project, double groundToGrid);
