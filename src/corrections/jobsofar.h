#pragma once

#include "corrections/levels.h"
#include "corrections/resection.h"
#include "job/notes/sitemove.h"
#include "job/replay/rawreplay.h"
#include "job/replay/replaypoints.h"

#include <QStringList>

#include <QSet>

#include <map>

class CTDSRaw;
struct ComputedNote;

/// A point that was measured by GNSS, and has not been put elsewhere since, lies in plan where its position is.
constexpr double asMeasuredMetres = 0.03;

/// The heights in force.
struct Heights {
    double instrument = undefined;
    double target = undefined;
    double pole
        = undefined; ///< the last one that a point of this set-up was measured with, before another prism or none
    double formerPole = undefined; ///< before that one, which served a single shot
    double lastPole = undefined; ///< of the last shot, also from another set-up or without a prism
    double backsight = undefined; ///< at which the set-up in force saw it
    QString antenna = {}; ///< the rover's, as recorded
    QString usedAntenna = {}; ///< the last one that something was measured with
};

/// What a record of heights is for, as the records behind it tell.
struct HeightsFor {
    enum Kind { Points, Sights, Setup };
    Kind kind = Points;
    QString setup = {}, sight = {}; ///< the two records of a set-up; of a position, the first is that of its point
    bool isUnused = false; ///< others come before anything is measured
    QString benchmark = {}; ///< the point whose elevation a sight tells; empty where it was typed
};

/// A job as far as its records are read: the replay, and what only followers of a correction ask for.
class JobSoFar {
public:
    /// The raw data file only says how the project reads its records. Both are borrowed.
    JobSoFar(const CTDSRaw &raw, PositionConverter *positions, ReplayMode mode = ReplayMode::RecomputeAll);

    /// For whoever only asks which records belong together.
    JobSoFar();

    /// Positions are carried to where these bases stand. What this fit of the site has placed stays. Borrowed. `byFit`:
    /// only the fit has moved them, and it moves what was measured from others, too.
    void standOn(const BaseSites &bases, const std::optional<LocalTransformation> &settled, bool byFit)
    {
        m_bases = &bases;
        m_settledFit = settled;
        m_areMovedByFit = byFit;
    }

    void beginPass();
    bool needsSecondPass() const { return m_replay.needsSecondPass(); }
    /// What rests on adjusted points from the beginning has adjusted others: only the next pass has them there.
    bool isAdjustedAnew() const { return m_replay.points().isAdjustedAnew() || m_levels.isAnew(); }
    void read(const QString &record);
    /// Nothing rests on this shot, and its point is not computed.
    void passBy(const QString &shot);
    /// Where it leads from the set-up in force. Its readings begin at that field.
    std::optional<PntXYZ> placeOfShot(const QString &shot, int circleField = 3) const;
    /// Stakes so far that are no points, in the order of their records; undefined where nobody knows.
    const std::vector<PntXYZ> &stakes() const { return m_stakes; }
    /// Above the next one, and without a line of its own.
    void readInserted(const QString &record);

    const JobState &state() const { return m_replay.state(); }
    /// By the name that a record would give it there.
    QString nameIn(const QString &recorded) const { return m_replay.points().nameInRecords(recorded.trimmed()); }
    std::optional<PntXYZ> place(const QString &point) const;
    /// Where a station lies in the end, whose set-up somebody has put there before it was measured. Only another pass
    /// knows that.
    std::optional<PntXYZ> laterPlace(const QString &station) const;
    bool awaitsStations() const { return !m_awaited.isEmpty(); }
    /// The records have put the point there already, and not only the project.
    bool isRecordedAt(const QString &point, const PntXYZ &told) const;
    /// The records that gave it, in whichever file.
    ReplayPoints::Lines linesOf(const QString &point) const;
    bool isNoted(ReplayNote::Kind kind, const QString &point) const;
    /// Its next record has an elevation that was given to it, whatever was measured.
    bool isGivenSince(const QString &point) const
    {
        return m_note && m_note->name == point.trimmed() && m_note->isGivenSince();
    }

    const Heights &heights() const { return m_heights; }
    /// The record of heights that instrument and target have.
    const QString &heightsRecord() const { return m_heightsRecord; }
    /// This sight begins a free station, and older files did not write its heights where they equalled those before.
    bool sharesHeights(const QString &sight) const;
    /// The next set-up repeats one that the instrument has not left. The only one who takes two for one.
    bool hasStayed(const QString &heights, const HeightsFor &next) const;
    /// These heights tell those in force again: the instrument has not moved since.
    bool keepsHeights(const QString &heights, const HeightsFor &next) const;
    /// It is the one of the set-up in force, which is told again: by a new raw data file, and with a station that has
    /// got another elevation.
    bool isBacksightAgain(const QString &sight) const;
    /// A new raw data file tells the point again that the ones before it gave.
    bool isOfFormerFile(const QString &point) const;
    /// Somebody has gone back to one of them since that file began, and typed over the point there.
    bool isOvertaken(const QString &point) const;
    /// Where it lay until then.
    std::optional<PntXYZ> placeBefore(const QString &point) const { return m_typedOver.value(nameIn(point)).before; }
    /// It does if they gave one of that name.
    bool isFirstInFile(const QString &point) const;
    /// The notes by which it tells the traverse again.
    const std::vector<QByteArray> &formerTraverse() const { return m_formerTraverse; }
    /// The records of the next set-up repeat the one before.
    bool isSameSetup() const { return m_isSameSetup; }
    /// The next heights are those of the last pole, wherever that was.
    bool isSameTarget() const { return m_isSameTarget; }
    /// Another day has begun, and nobody has told the antenna's height on it: the next record may only be like the
    /// last.
    bool awaitsAntennaOfDay() const { return m_awaitsAntennaOfDay; }
    /// Somebody has put the next heights there by hand.
    bool isPutByHand() const { return m_isPutByHand; }
    /// The leg to the station is told again with the mean of the ways there and back, and the set-up from which it was
    /// measured, too. The instrument does not stand there any more.
    bool isMeanLeg() const { return m_isMeanLeg; }
    /// What that record tells by the places of its ends and the sight back: from the instrument's axis to the prism.
    ReducedSight meanLeg(const QString &record) const;
    /// The sights back, which come later than these records: a former pass has read them.
    const std::vector<double> &risesBack() const { return m_risesBack; }
    const QString &occupied() const { return m_occupied; } ///< by the last OC, as recorded; empty after its set-up
    const QStringList &setup() const { return m_setup; } ///< the fields of the last BK
    /// The direction between these points, as a set-up records it; undefined where one is unknown.
    double azimuth(const QString &from, const QString &to) const;

    /// The next record of the point gives it another place in plan, and only tells its elevation again.
    bool keepsElevation(const QString &point) const { return !m_keptElevation.isEmpty() && m_keptElevation == point; }

    /// The next point is a free station.
    bool hasSights() const { return !m_sights.empty(); }
    QStringList sightedPoints() const;
    /// From which the free station was found that is being set up.
    const std::vector<ResectionObs> &sightsOfStation() const { return m_sightsOfStation; }
    /// Those among them that are sights to the backsight of this set-up, on either face.
    std::vector<std::size_t> sightsToBacksight(const QString &setup) const;
    /// The next record of the point puts it where this takes it.
    struct Moving {
        SiteMove move;
        QHash<QString, PntXYZ> onto; ///< the points that say where, as they lay before it
    };
    std::optional<Moving> moving(const QString &point) const;
    /// On face 1, of the set-up in force; nothing where it stands on no free station.
    const std::optional<Shot> &sightToBacksight() const { return m_sightToBacksight; }
    /// By these sights, with the present places of their points. Nothing where they do not fix it.
    std::optional<CResection> freeStation() const;
    /// From there the line arrives at the start of the next azimuth shot, whose direction was turned from it; empty for
    /// one that was typed.
    const QString &arrivesFrom() const { return m_arrivesFrom; }
    /// The station's elevation by the sight to a benchmark that was recorded last, for the next record.
    double benchmark() const { return m_benchmark; }
    /// As the point lay when it was sighted next: what that gives its station does not come back to it.
    double elevationOfBenchmark(const QString &point) const;
    /// The next record undoes a move of the site.
    void putBackNext() { m_isPuttingBack = true; }
    /// The next record is that sight. The benchmark has no name where its elevation was typed.
    void sightBenchmark(const QString &station, const QString &benchmark, double told);
    void followLevels(const JobSoFar &former) { m_levels.follow(former.m_levels); }
    /// The last record only tells where a sight, or a point above, has put its point; empty for another one.
    const QString &foundPoint() const { return m_found; }
    /// It was a sight that has put its point there.
    bool isFoundBySight() const { return m_isSight && !m_found.isEmpty(); }
    /// By the position that is to give the next point.
    std::optional<PntXYZ> measured() const { return placeOf(m_position); }
    /// To be called before that one is asked for, once the record that gives the point is next.
    void findBase();
    bool movesBasesAlone() const { return m_bases && !m_areMovedByFit; }
    /// As they were said to stand so far, by these records alone.
    const BaseSites &bases() const { return m_replay.soFar().bases; }
    /// By the coordinate system and the site's fit in force there.
    std::optional<PntXYZ> placeOf(const GeodeticPosition &mark) const;
    GeodeticPosition onEarth(const PntXYZ &place) const;
    /// The fit in force has taken up the error of its bases.
    bool hasSettledFit() const { return m_settledFit == state().station.localization; }
    /// By the one that the point was measured with; in plan where it lies, if that was given to it since.
    std::optional<PntXYZ> measured(const QString &point) const;
    std::optional<GnssPosition> position(const QString &point) const;
    /// It has got another place in plan since, and still the elevation that was measured.
    bool followsInHeight(const QString &point) const
    {
        return m_replay.soFar().positionsInHeight.contains(nameIn(point));
    }
    /// The last position, in the order of the records, that a pair of the local transformation was measured with.
    struct OfPair {
        std::size_t position = 0;
        bool isByLaterWord = false; ///< of its base, along with which the pair was carried
    };
    std::optional<OfPair> positionOfPair(PntXYZ source) const;
    /// As a pair has it.
    std::optional<PntXYZ> sourceAt(const OfPair &pair) const;
    /// Pairs can be told by what was learned of their bases later. Only another pass knows that.
    bool carriesPairs() const { return bases().isAnyCorrected() && !state().localizationPoints.empty(); }
    bool isAsMeasured(const QString &point) const;
    /// How the sight to the backsight fits that was just read, in words; empty behind other records.
    const std::vector<std::pair<QString, QString>> &fit() const;
    /// In degrees.
    double angleIn(const QString &record, int field) const;

private:
    struct Sight {
        QString station, backsight;
        Shot shot;
        double instrumentHeight = undefined;
        QString day;
    };
    Sight sightIn(const QString &record, double instrumentHeight, double targetHeight) const;
    bool isAlike(const Sight &one, const Sight &other) const;
    std::optional<PntXYZ> placeOf(const GnssPosition &recorded) const;
    std::optional<PntXYZ> placeAt(const GnssPosition &position) const;
    void noteBase(const BaseTie &base);
    void beginCrew();
    void readComment(const QString &record);
    void noteLevel(const QString &record);
    Levels::Place placeOfLevel(const QString &point) const;
    void noteBases(const ComputedNote &computed);
    void noteAverage(const QStringList &bases);
    void readRecord(const QString &record);
    void readSight(const QString &record);
    void readSetup(const QString &record);
    void noteGiven(const QString &record);
    void usePole();
    void readMeanLeg(const QString &record);
    void noteRiseBack();

    PositionConverter *m_positions;
    const BaseSites *m_bases = nullptr;
    bool m_areMovedByFit = false;
    std::optional<LocalTransformation> m_settledFit;
    RawReplay m_replay;
    Heights m_heights;
    QString m_heightsRecord;
    bool m_areHeightsNew = false; // nothing was recorded since
    std::optional<ReplayNote> m_note, m_nextNote;
    ReplayNote m_siteMove; // of the next point
    mutable SiteMoveReader m_siteMoves;
    QHash<QString, PntXYZ> m_computedFrom; // of the points computed next, one step behind the other
    bool m_areBasesNew = true; // the next ones
    Levels m_levels;
    bool m_isPuttingBack = false; // where it was before the site was moved, the next point
    QString m_occupied;
    QStringList m_setup;
    QString m_day;
    std::vector<Sight> m_backsights; // from where the instrument stands
    bool m_isLaterFile = false;
    bool m_tellsAgain = false; // what the files before it knew; the first session comes behind that
    bool m_isBehindBanner = false; // of the program, with which a session begins
    QSet<QString> m_given; // since it began
    std::vector<QByteArray> m_formerTraverse;
    QHash<QString, ReplayPoints::Lines> m_formerLines; // of points that it has only told again
    bool m_isStep = false; // somebody has changed the next point
    QHash<QString, std::vector<std::optional<ReplayPoints::Lines>>> m_linesBefore; // each step
    bool m_isSameSetup = false; // the next one
    bool m_isStanding = false; // since the set-up before
    bool m_isMeanLeg = false;
    double m_liftOfLeg = 0; // of its prism above its instrument
    std::size_t m_meanLegs = 0;
    bool m_awaitsSightBack = false;
    std::vector<double> m_risesBack; // of all mean legs, from the end to the start
    bool m_isPutByHand = false, m_isSameTarget = false;
    int m_shotsWithPole = 0;
    int m_passedBy = 0;
    QString m_antennaBefore; // the last position
    bool m_awaitsAntennaOfDay = false;
    QString m_freeStation; // that was just found
    std::vector<ResectionObs> m_sights, m_sightsOfStation;
    std::optional<Shot> m_sightToBacksight;
    ResectionObs m_use; // of the next sight
    QString m_nextFound, m_found;
    QString m_arrivesFrom;
    QString m_keptElevation; // of this point
    bool m_isSight = false;
    double m_benchmark = undefined;
    GnssPosition m_position;
    std::vector<PntXYZ> m_stakes;
    QString m_session; // when it began
    struct TypedOver {
        QString session = {}; // the last one
        std::optional<PntXYZ> before = {};
    };
    QHash<QString, TypedOver> m_typedOver; // by the point's name
    struct Measured { // there may be a million
        double latitude, longitude, height;
        BaseTie base = {};
    };
    std::vector<Measured> m_positionsSoFar;
    BaseSites m_basesLater; // by all records, once a pass has read them
    QSet<QString> m_awaited; // stations that are told elsewhere than they lie so far
    QHash<QString, PntXYZ> m_laterPlaces; // of those in the pass before
    bool m_awaitsBase = false; // the last of them
    bool m_isAtBacksight = false;
    mutable std::vector<std::pair<QString, QString>> m_fit;
};
