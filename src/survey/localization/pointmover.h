#pragma once

#include "foundation/failure.h"
#include "survey/localization/pointmove.h"

#include <QObject>

#include <vector>

class CQuillmarkDoc;
class MovedWays;
struct PointNews;
class RawRecords;

/// Rotates, shifts and scales points of the open project as one step, and takes the last such step back. It ends with
/// the project.
class PointMover {
public:
    explicit PointMover(CQuillmarkDoc &project);

    struct Outcome {
        std::optional<Failure> failure = {}; // then nothing has changed
        int count = 0;
        QStringList left = {}; // not put back, because they were moved, renamed or deleted since
    };

    /// The project's points that a typed list such as "1-20, 35" names.
    [[nodiscard]] std::optional<Failure> findPoints(const QString &list, QStringList &names) const;
    /// A length on the ground that the move brings onto the map, or takes from there into a plan of its own
    /// coordinates.
    struct CarriedLength {
        double length = 0;
        PntXYZ onMap = {}; ///< about there
        /// Of a plan, the point that stays in its place whatever the scale is, and the one farthest from it; none of a
        /// distance by which points are shifted.
        Pnt from = {}, to = {};
        bool isTakenBack = false; ///< into the plan
        bool isMeasured = false; ///< with the project's scale factor, on a site that had no place on the map
        double scaledSince = 1; ///< what was measured, such as on its way into a plan
    };
    std::optional<CarriedLength> carriedLength(const PointMove &move, const QStringList &names) const;
    /// Only a part of a plan may be laid onto the site, such as what the office has revised. It goes the way of the
    /// whole, also where the points by which that is told stay in the plan, or have gone to the site before.
    PointMove ofPlan(const PointMove &move, const QStringList &names) const;
    /// Who lays revised points onto the site may name the whole plan again.
    struct Gone {
        QStringList before = {}; ///< by the same values; none where there are no such ones
        QStringList come = {}; ///< since, to the plan; none where all of a new list have gone along
    };
    Gone goneBefore(const PointMove &move, const QStringList &names) const;
    /// What points of a plan, or of the site as it lay before, that were typed or imported later share with the others.
    struct OthersWay {
        QStringList points = {}; ///< that were moved the same way; none where there are no such ones
        FurtherWays further = {}; ///< by which they have been moved on since, or lie beside
        bool isLikely = true; ///< that these points go along
        QStringList correctedMarks = {}; ///< the others were moved onto other coordinates of these; else they went on
        double length = 0; ///< of that way, here
        bool isGone = false; ///< the points lie beside the others already, which this move has brought there
    };
    OthersWay othersWay(const PointMove &move, const QStringList &names) const;
    /// A plan has lengths on the ground. Without the project's scale factor they would be others on the map, and those
    /// of the map others in the plan.
    struct PlanLengths {
        double now = 0, moved = 0; ///< the length, as it is on the ground or in the plan
        PointMove scaled = {}; ///< with the factor
    };
    /// What was measured on the site until now counts with the factor that the project had.
    std::optional<PlanLengths> lengthsOfPlan(
        const PointMove &move, const CarriedLength &carried, double factorBefore) const;
    /// A move that is not active writes nothing, and the one before it can still be undone.
    Outcome ApplyToPoints(const PointMove &move, const QStringList &names);

    bool canUndo() const { return !m_before.empty(); }
    /// Where records were corrected or stations adjusted since, the points return to where these put them now.
    Outcome undo();

private:
    OthersWay wayOn(
        const PointMove &move, const std::vector<Pnt> &before, const QStringList &names, const MovedWays &ways) const;
    void noteMarks(RawRecords &records, const FurtherWays &further, const QStringList &moved) const;
    bool takesAlong(const PointMove &move, const Pnt &first) const;
    Pnt pinnedBy(const PointMove &move, const std::vector<Pnt> &places, bool isTakenBack) const;
    SiteMove ofSite(const PointMove &move, const std::vector<Pnt> &before, const std::vector<Pnt> &after) const;
    [[nodiscard]] std::optional<Failure> whyNot(const PointMove &move) const;
    void followCorrections(const std::vector<PointNews> &news);
    [[nodiscard]] std::optional<Failure> correctBefore();

    CQuillmarkDoc &m_project;
    std::vector<Pnt> m_before;
    std::vector<Pnt> m_after;
    QObject m_listener;
};
