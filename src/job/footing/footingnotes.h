#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/footing/namedpoints.h"
#include "job/notes/computednote.h"
#include "job/notes/stakednote.h"

#include <QSet>
#include <QStringList>

#include <array>
#include <optional>
#include <unordered_map>
#include <unordered_set>

/// Notes while a replay reads which values each record uses. Until it is asked to, it only knows which points the
/// set-up in force was made on.
class FootingNotes {
public:
    using Value = Footing::Value;
    /// What holds until another record of its kind.
    enum Kind { ScaleFactor, Curvature, InstrumentHeight, TargetHeight, Setup, Antenna, Position, Fit, KindCount };
    enum Points {
        OfSetup,
        InUse, ///< only those that rest on something, or on which something rests; a million imported ones cost nothing
        All,
    };

    /// From the first pass on. Which points had their names before that line is kept, too.
    void keep(Points points, qint64 before = 0)
    {
        m_points = points;
        m_lineAfter = before;
    }
    bool isKept() const { return m_points != OfSetup; }
    /// So many names may come.
    void expect(qint64 names) { m_expected = names; }
    /// Where points of these names lay from the beginning is kept, whatever rested on them then.
    void keepPlacesOf(const QSet<QString> &names) { m_replacedPoints = names; }
    /// A backsight or a marked point was replaced, and nobody had asked where it lay. Another reading will know.
    bool lacksPlaces() const { return m_lacksPlaces; }
    /// Everything is read from the beginning.
    void beginPass();
    void begin(qint64 line, bool isInserted);

    void use(std::initializer_list<Kind> kinds);
    void usePoint(const QString &name);
    /// Only its place in plan, such as that of a backsight.
    void useDirectionTo(const QString &name);
    /// What rests on the place in plan of the point that has the name; 0 for none.
    Value planOf(Value point) const;
    /// By point; one for several in turn that lie above each other.
    const std::unordered_map<Value, Value> &plans() const { return m_plans; }
    /// The record gives the value of this kind from now on.
    void give(Kind kind);
    void giveSetup(const QString &station, const QString &backsight);
    /// The azimuth of the set-up in force was taken from this point, and does not follow it.
    void useForAzimuth(const QString &name);
    bool isFixedAzimuth(Value value) const { return m_fixedAzimuths.contains(value); }
    void end(Kind kind) { m_inForce[kind] = 0; }
    /// The next point rests on what the record gives, such as a sight of a free station.
    void giveToNextPoint();
    /// The next point of that name rests on what the record gives.
    void giveToPoint(const QString &name);
    enum BaseUse { Whole, InPlan };
    /// It was computed from this one, or only turned with it. One that moves along gives it only what it was before.
    void useForPoint(const QString &name, const QString &base, BaseUse use = Whole, bool movesAlong = false);
    /// What rests on the point as it was before both moved together; with what rests on its place in plan.
    std::vector<Value> beforeMoves(Value point) const;
    /// The next record of that name gives the point another place in plan. Its elevation is the one that was measured.
    void keepElevation(const QString &name)
    {
        if (isKept())
            m_keptElevation = {name, m_named.use(name)};
    }
    /// From now on such points rest on what gave their elevations. A correction of that takes them along.
    void followKeptElevations();
    /// The next record of that name computes the point, and does not follow all that it rests on.
    void holdPoint(const QString &name)
    {
        if (isKept())
            m_held.insert(name);
    }

    enum Beginning {
        SamePoint, ///< the record tells it anew
        AdjustedPoint, ///< the record tells it at a better place, in force since the point began
        OtherPoint,
        MovedPoint, ///< its old place, moved by hand
    };
    void givePoint(const QString &name, const PntXYZ &place, Beginning beginning);
    /// The record tells nothing new of the point, and what was noted for it is about no later one of its name.
    void passBy(const QString &name) { m_forNamed.remove(name); }
    /// It has another elevation from now on. In plan it lies where it lay, and rests on what it rested on.
    void liftPoint(const QString &name, const PntXYZ &place);
    /// It has had that elevation from the beginning. In plan it lies where it lay.
    void adjustElevation(const QString &name, const PntXYZ &place);
    /// Whose elevation a point has.
    enum ElevationOf : char {
        Itself, ///< or nobody can tell
        Another, ///< only its place in plan was computed
        Design, ///< typed for it since
        OffGround, ///< computed like its place, but between points that are no ground
    };
    /// The next record of that name gives it such a one.
    void expectElevation(const QString &name, ElevationOf whose)
    {
        if (isKept())
            m_coming.insert(name, whose);
    }
    ElevationOf elevationOf(Value point) const;
    /// The point with its earlier elevations, the last one first. What was computed from it then still rests there.
    /// Once a benchmark has told that it has sunk, those before that were right.
    std::vector<Value> beforeLifts(Value point, bool isSinceItSank = false) const;
    /// Since the one before, which was right until then.
    bool hasSunk(Value point) const { return m_sunk.contains(point); }
    /// Others whose name it has got, the last one first. What rests on them was not told anew.
    std::vector<Value> formerOf(Value point) const;
    /// A benchmark or the surveyor has given it the elevation since, and no adjustment another one after that.
    bool isLevelled(Value point) const { return m_levelled.contains(point); }
    /// Records by which stations have their elevations from a recorded sight to a benchmark: a correction of that takes
    /// them along.
    const std::unordered_set<Value> &sightedBenchmarks() const { return m_sightedBenchmarks; }
    /// The value is one of them, or such a station.
    bool isRaisedBySight(Value value) const
    {
        const auto benchmark = m_benchmarks.find(value);
        return m_sightedBenchmarks.contains(benchmark == m_benchmarks.end() ? value : benchmark->second);
    }
    /// Stations that have their elevations from one of these benchmarks, as they were before they moved with the site:
    /// it does not reach back there.
    std::vector<Value> beforeSiteMoves(const std::vector<Value> &benchmarks) const;
    /// What had its own place before a benchmark gave its station the elevation, and rests on these values only through
    /// that: it never saw the benchmark.
    std::vector<Value> knownBeforeBenchmarks(const std::vector<Value> &changed) const;
    /// Stations that stay at their height when these values are only lifted, because a benchmark has given it to them.
    /// What is kept does not follow.
    std::vector<Value> heldByBenchmarks(const std::vector<Value> &lifted, const std::unordered_set<Value> &kept) const;
    /// As far as known.
    bool lieApart(Value one, Value other) const;
    /// The point lies there; its own record may have been passed by before it was in use.
    void notePlace(const QString &name, const PntXYZ &place);
    void removePoint(const QString &name);

    // What was marked on the ground.
    /// Each record, since it may tell of the next stake.
    void gatherForStake(QByteArrayView record);
    /// It is that of this point; without a name it marks none.
    void beginStake(const QString &design);
    /// It stands on a line through this one.
    void useForStake(const QString &ofLine);
    /// It was observed from there.
    void beginStakeFrom(const QString &station) { m_nextStake.station = m_named.use(station); }
    /// The stake was set. Without a name it was only recorded, and is no point.
    void giveStake(const QString &name);
    /// It was set before this file began, and is known already where that file was read, too.
    void giveEarlierStake(const QString &name, const std::optional<SiteMove> &movedBefore);
    struct Stake {
        Value design = 0;
        std::vector<Value> ofLine = {};
        Value peg = 0;
        Value station = 0; ///< of one that is no point, and turns with that
        bool hasRecipe = false; ///< its records tell its design whole: whoever reads them knows how far it stands off
        QByteArray records = {}; ///< one a line
        qint64 line = 0; ///< of the last of them
        std::optional<SiteMove> moved = {}; ///< with the site, since it was set
    };
    const std::vector<Stake> &stakes() const { return m_stakes; }
    /// With the points that have the names of theirs there. An edited point keeps its stake, and an edited stake is
    /// still one. Without `afterMoves`, those whose design has moved in plan since have lost it.
    std::vector<Stake> stakesAmong(const NamedPoints &named, bool afterMoves) const;
    /// Those that were only recorded are known by these places from now on, and need no set-up any more.
    void placeStakes(const QHash<qint64, Pnt> &places);
    /// Its stakes are about the point with its present name, whoever gets the old one.
    bool isRenamed(Value point, const QString &from) const
    {
        const auto last = m_lastNames.find(point);
        return last != m_lastNames.end() && last->second != from;
    }
    /// For a new raw data file: those that are points still, and those that were only recorded.
    std::vector<StakedNote> stakedPoints() const;

    // What was checked.
    struct Check {
        QString point; ///< by its present name
        PntXYZ reported = {}; ///< where it was measured as the report has it; older reports don't tell
        Value measured = 0;
    };
    /// A known point was measured there, by what was corrected since.
    void giveCheck(const Check &check, const PntXYZ &place);
    /// Of each point that is still there, the last one.
    std::vector<Check> checks() const;

    // What joins several sights, which a replay cannot compute anew.
    /// The record is a leg of the traverse to this point. A mean one counts the leg before and the sight back, too.
    void giveLeg(const QString &end, bool isMean);
    /// The next point is a station, whose elevation counts the instrument height of its first set-up.
    void awaitHeights() { m_awaitsHeights = true; }
    /// One that goes on from those before it tells their points again.
    void beginFile(bool tellsAgain) { m_tellsAgain = tellsAgain; }
    /// The station of the next set-up was found from its own sights, with the heights that come with it.
    void awaitLocalStation() { m_awaitsLocalStation = true; }
    void beginAdjustment();
    void useForAdjustment(const QString &closingPoint);
    /// It is computed again whenever a record is corrected.
    void followAdjustment() { m_isFollowed = true; }
    /// The adjusted points come next.
    void giveAdjustment() { m_isAdjusting = true; }
    /// Also of points that no name stands for any more.
    const std::unordered_map<Value, PntXYZ> &places() const { return m_places; }
    /// By each replay, from its observation.
    bool isComputed(Value point) const { return m_computed.contains(point) && !isMean(point); }
    /// Its own record has its place: another one that it rests on does not move it.
    bool hasOwnPlace(Value point) const
    {
        return (m_places.contains(point) || isMean(point)) && !isComputed(point) && !m_adjusted.contains(point);
    }
    /// After the last record, whoever keeps the notes may do without them: a million need much memory.
    void forgetPlaces()
    {
        m_places = {};
        m_computed = {};
    }
    /// The point just given has its place from its observation, unless it is held.
    void markAsComputed(const QString &name);
    /// Neither its observation nor its position gives the place that it has.
    bool isMovedByHand(const QString &name) const { return m_moved.contains(m_named.find(name)); }
    /// Its own record has its place, whatever kind that is.
    bool isMean(Value point) const { return m_means.contains(point); }
    /// The point just given has its place from a receiver.
    void markAsMeasured(const QString &name);
    void readNote(const ReplayNote &note);

    const Footing &footing() const { return m_footing; }
    const NamedPoints &named() const { return m_named; }
    const NamedPoints &namedBefore() const { return m_before ? *m_before : m_named; }
    /// Points that others were moved with since then, and that had to stay, such as the one about which all were
    /// turned.
    std::vector<Value> pivots() const;
    Value inForce(Kind kind) const { return m_inForce[kind]; }
    /// The present points of these fates, in the order of the records.
    QStringList names(const Footing::Fates &fates, std::initializer_list<Footing::Fate> which) const;
    /// Of the present points, those that each was measured or computed from at first hand, and whether by lengths on
    /// the ground.
    std::vector<ComputedNote> bases() const;
    /// Removes those of the points that were measured or computed from other present ones.
    void removeBased(QStringList &points) const;
    /// Points that were measured by a receiver, and that no name stands for any more.
    std::vector<Value> formerMeasured() const;
    struct Standing {
        Value station = 0;
        Value backsight = 0; ///< 0 when an azimuth was given
        QString stationName = {}; ///< as it was then
        qint64 line = 0;
    };
    /// The last one is always known.
    const std::vector<Standing> &setups() const { return m_setups; }
    /// Its station and its backsight.
    std::array<Value, 2> pointsOfSetup() const
    {
        const Standing last = m_setups.empty() ? Standing() : m_setups.back();
        return {last.station, last.backsight};
    }
    /// By how much a set-up turns the circle: the same for another azimuth between the same points.
    void noteTurn(double degrees) { m_turns[m_inForce[Setup]] = degrees; }
    std::optional<double> turnOf(Value setup) const;

private:
    Value here(int which = 0) const { return Footing::valueAt(m_line, which, m_isInserted); }
    Value usePlanOf(const QString &name);
    /// With what rests on points that were lifted since, and lie where they lay.
    Footing withLifted(const std::function<bool(Value)> &isPresent) const;
    void useFound(const QString &name);
    Value levelledFrom(Value point) const;
    bool closesLevel(Value station, Value benchmark) const;
    void useAdjustment(Value point, Beginning beginning);
    void notePresent(Value point, const PntXYZ &place);
    void noteSiteMove(const ReplayNote &note);
    void partMarks(Value now, const ReplayNote &note);
    /// What turned a point with the site while it was the first of these, or one on the way to the last.
    void followSite(std::optional<SiteMove> &moved, Value first, Value last) const;
    Footing::Fate fateOf(Value point, const Footing::Fates &fates) const;
    struct Successor {
        Value point = 0;
        bool isOther = false; // else the same one, edited
        bool hasMoved = false; // in plan, or nobody can tell
    };
    /// The name of the one stands for the other from now on.
    void passOn(Value before, const Successor &now);

    Points m_points = OfSetup;
    Footing m_footing;
    NamedPoints m_named;
    std::array<Value, KindCount> m_inForce = {};
    std::vector<Value> m_scaleFactors; // also former ones
    std::vector<Value> m_forNext;
    std::unordered_map<Value, PntXYZ> m_places; // of points in use, as far as known
    std::unordered_set<Value> m_computed;
    std::unordered_map<Value, Value> m_plans; // one for several points in turn that lie above each other
    std::unordered_map<Value, Value> m_beforeMoves; // by what has moved along
    std::unordered_map<Value, Value> m_beforeLift;
    std::unordered_set<Value> m_sunk; // stations that a benchmark has lifted from then on
    bool m_isGivenSince = false; // the next elevation, in place of what a benchmark gave
    std::unordered_map<Value, Value> m_benchmarks; // the last record of one, by the station that it raised
    std::unordered_map<Value, Value> m_levelledFrom; // stations, each with the point that gave it its elevation
    std::unordered_set<Value> m_sightedBenchmarks;
    std::unordered_set<Value> m_levelled;
    std::unordered_map<Value, Value> m_legs; // the observations of points, apart from their places
    std::unordered_set<Value> m_means;
    std::unordered_set<Value> m_moved;
    std::unordered_set<Value> m_fixedAzimuths;
    QHash<QString, ElevationOf> m_coming; // elevations, from the next record on
    ElevationOf m_elevation = Itself; // that the record gives
    std::pair<QString, Value> m_keptElevation; // by the next record of that name
    std::vector<std::pair<Value, Value>> m_keptElevations; // of these points, by what they were before
    QSet<QString> m_held; // by the next record
    bool m_isHeld = false;
    std::unordered_map<Value, ElevationOf> m_elevations; // that are not the point's own
    std::unordered_map<Value, double> m_turns;
    std::vector<Value> m_measured;
    std::vector<Standing> m_setups;
    QHash<QString, std::vector<Value>> m_forNamed;
    std::vector<Stake> m_stakes;
    std::vector<Check> m_checks;
    QSet<QByteArray> m_knownStakes;
    Stake m_nextStake;
    std::unordered_map<Value, Successor> m_successors;
    std::unordered_set<Value> m_marked; // by stakes on their lines
    std::unordered_map<Value, QString> m_lastNames; // of points that were renamed or deleted
    std::unordered_map<Value, Value> m_replaced; // by the point that has the name since
    struct SiteMoves {
        std::optional<SiteMove> all = {}, beforeLast = {};
    };
    std::unordered_map<Value, SiteMoves> m_siteMoves; // that points of the stakes were turned by
    std::vector<std::pair<QString, Value>> m_movedLast; // in the steps since the names before were kept
    QByteArray m_job, m_units; // the last record of each
    qint64 m_line = 0;
    bool m_isInserted = false;
    Value m_leg = 0; // of the record
    bool m_isMeanLeg = false;
    bool m_awaitsHeights = false;
    bool m_tellsAgain = false;
    bool m_awaitsLocalStation = false;
    Value m_raised = 0; // by the heights of the next set-up, if that is on this point
    Value m_adjustment = 0;
    std::vector<Value> m_adjustments;
    bool m_isAdjusting = false, m_isFollowed = false;
    std::unordered_set<Value> m_adjusted; // by adjustments that are computed again, as free stations and moves are
    QString m_movedWithSite; // the next point, whose place is where the move takes it
    qint64 m_lineAfter = 0;
    qint64 m_expected = 0;
    QSet<QString> m_replacedPoints; // backsights and marked ones, known from an earlier reading, too
    bool m_lacksPlaces = false;
    std::optional<NamedPoints> m_before;
};
