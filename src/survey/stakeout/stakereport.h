#pragma once

#include "foundation/failure.h"
#include "foundation/undefined.h"
#include "job/points/ellipsoidalheight.h"
#include "survey/stakeout/recordedstake.h"

#include <QDate>
#include <QHash>
#include <QSet>

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

class PositionConverter;
struct LastStake;
struct LineStation;
struct StakedGround;
struct StakeTarget;

enum class StakeReportType { Points = 1, Stations = 2, PointsAndStations = 3, Slopes = 12, Deltas = 16 };

/// What the project makes of a stake's recipe by now.
struct PresentDesign {
    std::shared_ptr<StakeTarget> target = {};
    bool isGone = false; ///< it has no such road or line any more
    QStringList linePoints = {}; ///< of the project, all that its line runs through
    QString source = {}; ///< the profile, say, where the road goes by another one by now
    /// As its own elevation has it, where one was typed.
    std::shared_ptr<StakeTarget> asDesigned = {};
};

/// What stakes follow when something is corrected after them.
struct StakeSources {
    /// As the records name the coordinate systems; without it, stakes that were only recorded do not follow a later
    /// local transformation.
    std::shared_ptr<PositionConverter> positions = {};
    /// Of a surface by its name, undefined where it has none; without it, a stake that has moved on a surface has no
    /// design elevation any more.
    std::function<double(const QString &surface, double easting, double northing)> elevationAt = {};
    /// The project's, which makes stations along its own lines longer or shorter. Without it, that of the stake counts.
    double scale = undefined;
    /// Whether the project still has a surface, switched on or not. Without it, each is there.
    std::function<bool(const QString &surface)> hasSurface = {};
    /// Whether a surface is of the design or kept in a file. What was staked on it follows a new one of its name.
    std::function<bool(const QString &surface)> isOfDesign = {};
    /// Whether the ground at a place is another one than that which lay between these points at that time.
    std::function<bool(const StakedGround &ground, const PntXYZ &place)> isNewGround = {};
    /// What the surface that these points were in has at a place, where it is now made of others; else nothing.
    std::function<std::optional<double>(const StakedGround &ground, const PntXYZ &place)> earlierGround = {};
    /// Whether a point is in the surface of the project's points, once the surveyor has made one.
    std::function<bool(const QString &point)> isChosenAsGround = {};
    /// So far the points from which a surface was saved to its file lie higher at a place by now.
    std::function<double(const QString &surface, const PntXYZ &place)> riseSinceSaved = {};
    /// Of several places that have the station, the one nearest to where the design lay counts. Without it, stakes keep
    /// the design that they were set for.
    std::function<PresentDesign(const QString &recipe, const PntXYZ &former)> designOf = {};
    /// Of a station on a line of the project, whose ends the records tell. Without a target, and without this, only the
    /// points of the segment count.
    std::function<PresentDesign(
        const LineStation &place, const QStringList &segment, const QStringList &ends, double scale)>
        designOnLine = {};
    /// The recipe of a point that was moved from one place to another, and there lies on a corner of the present design
    /// or as far beside one of its lines, as it did by this recipe; or else only near them. Empty where it does not.
    std::function<QString(const QString &recipe, const PntXYZ &former, const PntXYZ &now, bool isNear)> recipeAgain
        = {};
    /// How near to its design a stake has been seen that seemed farther off when it was set; undefined for others. The
    /// records only have what it seemed, and the place that all corrections together lead to.
    std::function<double(const LastStake &stake)> leastMiss = {};
    /// The last design that the project had of a stake, by LastStake::set, where that is another one than it was set
    /// for. Without it, the first one counts once the project has none any more.
    std::function<std::optional<DesignMove>(const QString &set)> lastMove = {};
    /// Whether a road had come to the elevation that was typed for a stake: from then on its own counts. By the stake's
    /// name, or else by what it marks.
    std::function<bool(const QString &stake)> hasMetDesign = {};
};

/// A comma-separated file with one row for each stake of the raw data file that counts, at the place that its point has
/// by now. Differences are design minus staked. What is not known stays empty, since 0.000 would read as "on grade".
[[nodiscard]] std::optional<Failure> WriteStakeReport(CSvPnts &points, StakeReportType type,
    const CSurveyUtility &units, const QString &path, const StakeSources &project = {});

/// The rows that each of them would have, and the stakes that have theirs in another raw data file.
[[nodiscard]] std::optional<Failure> countStakes(CSvPnts &points, const CSurveyUtility &units,
    const StakeSources &project, std::map<StakeReportType, int> &counts, int *elsewhere = nullptr);

/// Of its rows, those whose cut or fill is between heights of both kinds.
HeightKinds mixedHeights(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, StakeReportType type);

/// Design points with rows for several elevations, as they were typed: of a footing and a floor, or one corrected the
/// other.
QStringList stakedAtSeveralElevations(CSvPnts &points, const CSurveyUtility &units, const StakeSources &project);

/// The last stake of a design point, or of a place beside it, for each height there; or one beside a road, on a line,
/// on a surface or at an elevation.
struct LastStake {
    QString name; ///< empty where it was only recorded
    double offBy = undefined; ///< in the plan, by now; undefined where it has no place to miss
    QDate day; ///< on which the project was opened for it
    QString set = {}; ///< RecordedStake::set
    QString design = {}; ///< its point; empty for none
    double offByThen = undefined; ///< when it was set, or when it was seen nearer since
    double seemedOffBy = undefined; ///< when it was set
    double leftBy = undefined; ///< so far its design lies elsewhere beside it since; undefined for slope stakes
    double leftAsideBy = undefined; ///< of that, square to its line; undefined where it marks no station
    double lineRise = undefined; ///< from its station to where it stands
    double fill = undefined; ///< by now; below 0 to be cut
    double towards = undefined; ///< azimuth from it to its design, as the site lay when it was set
    double raisedBy = undefined; ///< since its cut or fill was marked first
    double toldRaisedBy = 0; ///< the same when that was told last, and for which it may have been marked anew since
    bool standsAsSet = false; ///< beside its design, even if both lie elsewhere now
    QStringList linePoints = {}; ///< that it stands on a line through
    std::optional<PntXYZ> besideStraight = {}; ///< its design, where that is beside a straight between two of these
    bool followsLine = false; ///< it is compared with that line as its points lie by now
    bool isRedesigned = false; ///< its road has been changed since
    /// That has this elevation where the stake stands by now.
    std::optional<SurfacePlace> onSurface = {};
    double riseSinceSaved = 0; ///< of the points from which that surface was saved, where it is more than a centimetre
    bool isOnGround = false; ///< that surface is the one of the project's points
    QStringList groundPoints = {}; ///< of these, between which it was staked
    bool isDesignGone = false; ///< the project has no such road or line any more
    bool isDesignDeleted
        = false; ///< the surveyor has deleted its point, and it is compared with the last place of that
    std::optional<DesignMove> designMoved = {}; ///< nothing while the project lacks its design
    bool isStillByLine = false; ///< only the stations of its line have moved along that
    bool isCheckBesideLine = false; ///< such as the other side of a wall: it was never to stand on the line
    double station = undefined; ///< beside a line or a road
    QString wording = {}; ///< of what it was staked to, such as a surface
    double typedAndRevised = undefined; ///< what it is compared with, where one was typed beside its design's elevation
                                        ///< and that is another one by now
    double ownAboveSurface = undefined; ///< so far its design point lies above the surface that gave its elevation
    double typedAbove = 0; ///< the design; 0 where it has come to the typed one
    bool isEarlier = false; ///< its row is in the cut sheet of the raw data file before
    double runPerRise = 0; ///< of a slope stake: so far its place moves when it turns out to lie higher by 1
    QString marked = {}; ///< its design point and the side of it, or the recipe of its place; empty for another one
    QString aside = {}; ///< in words, how far beside its design point it was to stand
    bool isOneOfSeveral = false; ///< its design point has others there, each at another height
    int laterMarks = 0; ///< for which its point was staked as well, such as the other height on one lath

    /// It was better when it was set: a correction has shown that it stands off.
    bool isOff(double tolerance) const;
    /// Its cut or fill is another than the one that was marked first, or anew. Who leaves it where it is goes by that,
    /// unless its line is much higher or lower there.
    bool isOffInHeight(double tolerance) const;
    double raisedSinceTold() const { return raisedBy - toldRaisedBy; }
    /// In plan, since it was set.
    double worsenedBy() const;
    /// It is off only along its line, if at all: nobody sets a drain's peg again for that, but digs by its mark. Where
    /// the line rises much until there, the cut sheet is not right for it either.
    bool marksLineStill(double tolerance) const;
};
/// In the order of the records.
[[nodiscard]] std::optional<Failure> readLastStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<LastStake> &last);
/// The points that they mark, or that their lines run through.
QSet<QString> designsOf(const std::vector<LastStake> &stakes);
/// The points that make the ground at their places.
QSet<QString> groundOf(const std::vector<LastStake> &stakes);
/// Those of design points, by the names that these have. Of several beside one point, the one that this has left
/// farthest, or else the last.
[[nodiscard]] std::optional<Failure> readStakedPoints(
    CSvPnts &points, const CSurveyUtility &units, QHash<QString, LastStake> &last, const StakeSources &project = {});
