#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/stationstate.h"
#include "foundation/undefined.h"
#include "survey/stakeout/pointplace.h"
#include "survey/stakeout/stakedplace.h"

#include <QDate>
#include <QStringList>

#include <optional>
#include <vector>

class CSurveyUtility;
class CSvPnts;
struct StakeSources;

/// Of a stake's road, line or surface since it was set.
struct DesignMove {
    double east = 0, north = 0, up = 0;
    double offset = 0; ///< by which it stands farther to the right of its line
};

/// A stake of the raw data file, as its corrections leave it.
struct RecordedStake : TscStat::Stake {
    enum Kind { PointStake = 1, StationStake = 2, SlopeStake = 4, SlopeStakeWithHub = 8 };

    bool isEarlier = false; // it was set before this file began, and has its row in the file before
    std::optional<StakedPlace> besideLine; // older records do not have it
    std::optional<SurfacePlace> onSurface; // not in older records
    bool isToSurface = false; // not to the elevation of its point
    QString recordedAs; // its name then, or else its sight: another raw data file may have it, too
    QDate day; // on which the project was opened for it
    QString set; // then, at which place, and how far from that; each raw data file tells it alike
    struct {
        double northDifference, eastDifference, elevationDifference, gradeDifference, missesCatch = undefined;
    } told = {}; // when it was set
    PntXYZ designThen; // in plan
    QStringList linePoints; // of the project, that its line runs through beside it
    QStringList lineEnds; // of the project, where its records tell them
    QStringList groundPoints; // of the project, between which it was staked on the ground that they make
    QStringList presentLine; // all points of the line between these, as it runs by now
    QString recipe; // of its design
    QString designSource; // where its road has another one by now
    std::optional<PointPlace> besidePoint; // of the project, whose name the design has
    std::optional<PointPlace> overPoint; // whose elevation it marks at any place, or what was typed over that
    bool hasMetDesign = false; // what was typed for that point has become its own elevation (PointPlace::isMetBy)
    /// An elevation was typed beside that of its design, which has another one by now: so far it is compared with one
    /// above that, and 0 where that has come to the typed one.
    std::optional<double> typedAbove;
    std::optional<Pnt> deletedDesign; // where that point lay last, or the one that gave its elevation
    bool hasReplacedDesign = false; // stored under its name: only the records still have the design
    double scale = 1; // of the ground, when it was set
    bool followsLine = false; // it is compared with the line as its points lie now, or with what gave its offset
    bool isRedesigned = false;
    bool isOnEarlierGround = false; // its surface is made of other points now
    bool isDesignGone = false; // the project has no such road or line any more, and it is compared with the last one
    bool isDesignThere = false; // the road, line or surface that it was set for
    std::optional<DesignMove> designMoved; // nothing while the project lacks it
    /// Of its points, one is in the project no more, and no other has its name; or their surface ends beside it by now.
    bool isDesignDeleted = false;
    struct PlaceByLine {
        double station;
        PntXYZ design;
        double offset = undefined; ///< at which it stands beside that
    };
    std::optional<PlaceByLine> stillByLine; // which runs there as before; only its stations have moved along
    double lineRise = undefined; // from its station to where it stands
    std::optional<PntXYZ> beyondEnd; // of its line, which has become shorter: its place there
    bool isToLine = false; // it marks a line as a whole, at whichever station it stands
    double missesCatch = undefined; // the slope stake; its hub misses its own place behind it as far
    bool isMovedByHand = false; // and no record tells how
    double turnedBy = 0; // with the site since it was set

    /// Another station has come to its place, more than a metre along its line, and it marks that one now.
    bool hasOtherStation(double centimetre) const;
    /// In the plan, from where it should stand.
    double miss() const;
    double missThen() const; // when it was set
    /// How much farther its design lies from it than when it was set, or on another side.
    double leftBy() const;
    /// Its place may have been corrected since, and was nearer then than it seemed.
    double leastMissThen() const;

    QString mark() const { return recipe.isEmpty() ? QString() : recipe + linePoints.join(u','); }
    // What it marks, to tell whether another one was set for the same (countedstakes.h).
    bool isPoint = false; // of the project, still
    bool isGone = false; // its point was deleted, or another stake has taken its place
    qint32 designPoint = 0; // the same number for all stakes of one, whatever was corrected between them; 0 for none
    PntXYZ wanted; // its place by now; of a slope stake the hinge
    double usualElevation = undefined; // there, where another one was typed
    QString wanting; // the line or road, and how far beside its edge
    std::optional<std::size_t> hubOf = {}; // the slope stake that it belongs to, by its place among all stakes
};

inline constexpr double stakeRounding = 0.0015; // design and differences have three decimals
double centimetreIn(const CSurveyUtility &units);
/// A centimetre of a cut or fill. Records have its elevations to a tenth of a millimetre.
double leastMarked(const CSurveyUtility &units);
/// A centimetre in plan, and what records round.
double leastAside(const CSurveyUtility &units);
/// A point that the office has moved in plan: whoever revises anchor bolts by 9 mm means it.
double leastRevised(const CSurveyUtility &units);
/// All of the records, each where it stands by now. Whoever tells of stakes asks for those that count.
[[nodiscard]] std::optional<Failure> readStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<RecordedStake> &stakes);
