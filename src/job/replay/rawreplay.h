#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/progress.h"
#include "job/jobstate.h"
#include "job/notes/depthnote.h"
#include "job/notes/sightnote.h"
#include "job/notes/undonesteps.h"
#include "job/orientate.h"
#include "job/raw/rawfields.h"
#include "job/replay/gnssbases.h"
#include "job/replay/replaymode.h"
#include "job/resection.h"

#include <QHash>
#include <QSet>
#include <QString>
#include <QStringList>

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

class RawWriter;
class ReplayPoints;
struct ComputedNote;
struct ReductionRules;

/// Turns GNSS positions into coordinates of the project, and back.
class PositionConverter {
public:
    virtual ~PositionConverter() = default;
    /// The next conversions are for records that were written in this state. Of interest only to a converter that takes
    /// coordinate system and local transformation from them.
    virtual void follow(const JobState &) { }
    /// Degrees, and metres above the ellipsoid; the answer is in the project's unit, local transformation included.
    virtual std::optional<PntXYZ> toProject(double latitude, double longitude, double height) = 0;
    virtual GeodeticPosition toWgs84(const PntXYZ &) { return {}; }
};

/// A point as the records give it.
struct ReplayedPoint {
    /// How firmly a point stands against later records of the same name.
    enum Origin : std::int8_t { Stored = 0, Added = 2, Computed = 3 };
    Pnt record;
    int role = 0;
    Origin origin = Stored;
    std::optional<GnssPosition> position = std::nullopt; ///< of the point itself, also when it was measured by offset
    int dtmAttribute = 0;
    int surveyKind = 0;
    int zone = 0;
};

/// Where the record of a stake leads, whether it is a point or was only recorded. No later move of the site is in it.
struct ReplayedStake {
    qint64 line = 0;
    PntXYZ place = {}; ///< undefined without an orientation
    std::optional<GnssPosition> position = std::nullopt;
};

struct ReplayResult {
    JobState state;
    RawFileState memory = {};
    qint64 lines = 0;
    std::vector<DamagedRecord> damaged = {};
    /// To add or to put in place of the project's; never one to delete. A deque gives its memory back piece by piece.
    std::deque<ReplayedPoint> points = {};
    QHash<QString, PntXYZ> deletedPlaces = {}; ///< with the decimals that the other records of these points lack
    std::vector<ReplayedStake> stakes = {}; ///< when asked for
    /// Of points that an adjustment or a calculation has moved since they were measured: where their observation has
    /// them.
    QHash<QString, PntXYZ> observed = {};
    /// The points that others were computed from, which do not follow them.
    QHash<QString, QStringList> computedFrom = {};
    GnssBases bases = {};
    QHash<QString, GnssPosition> positions = {}; ///< of the points that were last measured by GNSS
    /// Of those beside the pole, whose positions only a coordinate system would tell.
    QHash<QString, PositionBase> basesOfOffsets = {};
    bool lostCoordinateSystem = false; ///< the last record that names it is spoiled
    QStringList withoutPosition = {}; ///< GNSS points that could not be reprocessed
    QHash<QString, PositionBase> basesOfPairs = {}; ///< what those of the local transformation were measured from
    /// A few, the last one last, of those that no record has deleted since; their places as far as the mode tells them.
    std::vector<Pnt> newestPoints = {};
};

/// Degrees from an angle as records carry it in the project's angle unit.
double recordedAngle(double recorded, const CSurveyUtility &units);

/// Reads the records of a raw data file from first to last. The project is only asked, never changed: the caller
/// takes over what it wants of the result.
class RawReplay {
public:
    /// The progress hears how much of a large job's points is finished.
    RawReplay(const PointSource &project, const JobState &state, ReplayMode mode,
        PositionConverter *positions = nullptr, Progress *progress = nullptr);
    ~RawReplay();

    void beginPass();
    /// In its place, where the records to come are the newest: they go on from the state that the replay was given.
    void continueFromEnd(const RawFileState &memory);
    /// The result is to tell of stakes, too.
    void keepStakes() { m_keepsStakes = true; }
    /// The records to come are the last ones. The points that they give get their places in any mode.
    void nearEnd() { m_isNearEnd = true; }
    /// The next record. One that cannot be understood is remembered and has no effect.
    void read(QByteArrayView line);
    void skipDamagedRecord(QByteArrayView damaged);
    /// Coordinates that were added later may move the stations of earlier observations: read everything again.
    bool needsAnotherPass() const;
    /// With `use` the points go there one by one: together, a million of them need as much memory as the project.
    using PointUse = std::function<void(const ReplayedPoint &point)>;
    ReplayResult finish(const PointUse &use = {});
    /// The job as the records read so far tell it.
    const JobState &state() const { return m_state; }
    const ReplayPoints &points() const { return *m_points; }

private:
    using Fields = const RawFields &;

    bool interpret(Fields fields);
    void readComment(QByteArrayView line);
    void readWall(Fields fields);
    void readComputed(const ComputedNote &note);
    void readUseOfSight(QByteArrayView comment);
    void readSight(Fields fields);
    void readBenchmark(Fields fields);
    void followSights(Pnt &station) const;
    void followBenchmark(Pnt &station) const;
    void remember(QByteArrayView line);
    QString nameOf(QByteArrayView recorded) const;
    QString codeOf(QByteArrayView recorded);
    /// The next name goes on from it.
    QString takeLastName(QByteArrayView recorded);
    bool recomputes() const { return m_mode == ReplayMode::RecomputeMissing || m_mode == ReplayMode::RecomputeAll; }

    bool readUnits(Fields fields);
    void setLengthUnit(int recorded);
    void setAngleUnit(int recorded);
    bool readCoordinateSystem(Fields fields);
    bool readPosition(Fields fields);
    void readBase(Fields fields, GnssPosition &position);
    void readAntenna(Fields fields);
    void readBaseline(Fields fields);
    PositionBase findBase();
    std::optional<GeodeticPosition> receivedBasePosition() const;
    void carryPositions();
    void notePair(const QString &name, bool isToldAgain);
    bool readNote(QByteArrayView line);
    bool readPlace(Fields fields, const char (&nameKey)[3], Pnt &point);
    bool readPoint(Fields fields);
    bool readStakedPoint(Fields fields);
    void keepStake(Fields fields);
    bool readOccupiedPoint(Fields fields);
    bool readDeleted(Fields fields);
    bool readBacksight(Fields fields);
    bool readBacksightShot(Fields fields);
    bool readHeights(Fields fields);
    bool readPlanAdjustment(Fields fields);
    bool readHeightAdjustment(Fields fields);
    bool readControlPoint(Fields fields);
    bool readReferencePoint(Fields fields);
    bool readSideshot(Fields fields);
    bool readTraverse(Fields fields);
    bool readAzimuthShot(Fields fields);
    bool readOffset(Fields fields);
    PntXYZ offsetFrom(const PntXYZ &occupied) const;
    std::optional<GnssPosition> positionOfPoint();
    std::optional<PntXYZ> placeOf(const GnssPosition &position) const;

    struct Observed {
        QByteArrayView from;
        Shot shot;
        Pnt point;
    };
    bool readShot(Fields fields, const char (&angleKey)[3], Observed &observed);
    bool isNoted(ReplayNote::Kind kind, const QString &name) const;
    bool keepsPoint(const Pnt &point);
    bool takesElevationOnly(const Pnt &point);
    void followElevation(Pnt &adjusted);
    void storePoint(ReplayedPoint point);
    void storeObserved(const Observed &observed, int role);
    void rename(const QString &oldName, const QString &newName);
    void endPoint(const QString &name);
    /// By its position, and its place so far; it has a name while it exists. Nothing where it stays.
    using CurrentPlace = std::function<std::optional<PntXYZ>(const GnssPosition &measured, const Pnt &point)>;
    void placeMeasured(const CurrentPlace &placeNow);
    void reprocess();
    void followBases(int corrected);
    void rememberNewest(const Pnt &point);
    void finishPoints(const PointUse &use, Progress::Part *finishing);
    void moveUnlessFitted(Pnt &point, const PntXYZ &place) const;
    void setUp(QByteArrayView occupied, QByteArrayView backsight);
    void reduce(Observed &observed);
    void reachWall(Shot &sight, const PntXYZ &station, const ReductionRules &rules);
    void followSight(ReplayedPoint &point);
    void followPointAbove(ReplayedPoint &point);
    void invalidateSetup(Fields fields, qsizetype size, bool wasUnclear);
    void continueTraverse(const Observed &observed);
    void undoLeg(const QString &end);
    void restartTraverse();
    void forgetTraverse();
    double angle(double recorded) const { return recordedAngle(recorded, m_state.units); }

    const PointSource &m_project;
    ReplayMode m_mode;
    PositionConverter *m_positions;
    Progress *m_progress;
    std::unique_ptr<ReplayPoints> m_points;
    const JobState m_start;
    ReplayResult m_result;
    JobState &m_state;
    int m_pass = -1;
    bool m_isNearEnd = false, m_keepsStakes = false;
    bool m_placesAll = false; // that GNSS has measured, for their records to come
    std::optional<ReplayNote> m_note; // about the record being read
    std::optional<ReplayNote> m_nextNote;
    std::vector<ResectionObs> m_sights; // of the next point, a free station
    ResectionObs m_use; // of the next sight
    /// By the sight above to one whose elevation is known.
    struct Benchmark {
        QString station;
        double elevation = 0;
        double rise = 0; // from the station's mark
    };
    std::optional<Benchmark> m_benchmark;
    QString m_benchmarkPoint; // the point under it
    QSet<QString> m_computedNext; // by their next records
    QString m_adjustedLast; // by the record before
    std::optional<SightNote> m_sight; // of the next point
    std::optional<DepthNote> m_depth; // of the next point
    std::optional<std::pair<QString, QString>> m_wall; // two points of the one that the next shot meets
    QHash<QByteArray, QString> m_codes; // read last
    bool m_isMeanLeg = false; // the next leg
    QString m_meanLeg; // its end, until the sight back from there
    bool m_hasPosition = false; // for the next GNSS point
    std::optional<BaseNote> m_baseNote; // for the next BP
    PositionBase m_positionBase; // of the next position
    struct Antenna {
        double measured = 0; // metres
        double toPhaseCentre = 0;
    };
    Antenna m_baseAntenna, m_roverAntenna;
    QByteArray m_reference; // of the next GNSS point as its statistics tell it, when the records know a base
    std::pair<QByteArray, int> m_lastReference; // and the base that it was
    std::optional<PntXYZ> m_baseline; // of the next GNSS point, metres
    bool m_lacksSetup = false; // its record was passed over
    bool m_isAfterUnclear = false; // nobody can say what the last record was
    struct Offset {
        double azimuth = 0; // degrees
        double distance = 0; // horizontal
        double rise = 0;
    };
    std::optional<Offset> m_offset; // from the last position to the next GNSS point
    struct EndedPoint {
        GnssPosition position;
        PntXYZ place;
    };
    std::vector<LocalTransformation> m_fits; // that have placed GNSS points
    std::map<qint64, EndedPoint> m_endedPoints; // points that were deleted or replaced, by their first lines
    struct Leg {
        QString end;
        TscStat::Traverse before; // the traverse without it
        std::vector<TraverseStation> stationsBefore;
    };
    std::vector<Leg> m_legs; // the last ones
    UndoneSteps<QHash<QString, GnssPosition>> m_formerPositions;
};
