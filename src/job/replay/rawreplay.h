#pragma once

#include "coordsys/projectsystem.h"
#include "foundation/progress.h"
#include "job/jobstate.h"
#include "job/notes/depthnote.h"
#include "job/notes/sightnote.h"
#include "job/notes/storednote.h"
#include "job/notes/undonesteps.h"
#include "job/orientate.h"
#include "job/raw/rawfields.h"
#include "job/replay/gnssbases.h"
#include "job/replay/replaymode.h"
#include "job/resection.h"

#include <QHash>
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
struct ReductionRules;

/// Converts GNSS positions to coordinates of the project, and back.
class PositionConverter {
public:
    virtual ~PositionConverter() = default;
    /// Announces that the next positions were recorded in this state of the job. Needed only by converters that take
    /// coordinate system and local transformation from the records.
    virtual void follow(const JobState &) { }
    /// Converts degrees, and metres above the ellipsoid, to project coordinates in the project's unit, including the
    /// local transformation. Returns nullopt if that is not possible.
    virtual std::optional<PntXYZ> toProject(double latitude, double longitude, double height) = 0;
    virtual GeodeticPosition toWgs84(const PntXYZ &) { return {}; }
};

/// A point as computed from the records.
struct ReplayedPoint {
    /// How the point's place was recorded: with coordinates, by an adjustment (AP), or by an observation. This decides
    /// whether later records of the same name count; see ReplayPoints::store().
    enum Origin : std::int8_t { Stored = 0, Added = 2, Computed = 3 };
    Pnt record;
    int role = 0;
    Origin origin = Stored;
    std::optional<GnssPosition> position = std::nullopt; ///< of the point itself, also when it was measured by offset
    int dtmAttribute = 0;
    int surveyKind = 0;
    int zone = 0;
};

/// The place of a stake by its own record, whether or not the stake became a point of the project. Adjustments of that
/// point are not included.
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
    /// Points to add to the project, or to replace there; never points to delete. A deque can free its memory piece by
    /// piece.
    std::deque<ReplayedPoint> points = {};
    QHash<QString, StoredNote> deleted = {}; ///< the states of points whose deletion was removed from the records
    std::vector<ReplayedStake> stakes = {};
    /// The places that observations give to points which an adjustment or a calculation has moved since.
    QHash<QString, PntXYZ> observed = {};
    GnssBases bases = {};
    QHash<QString, GnssPosition> positions = {}; ///< only of points whose last measurement was by GNSS
    /// The bases of GNSS points beside the pole, whose own positions are unknown without a coordinate system.
    QHash<QString, PositionBase> basesOfOffsets = {};
    bool lostCoordinateSystem = false; ///< the last record that names the system is damaged
    QStringList withoutPosition = {}; ///< GNSS points that could not be reprocessed
    QHash<QString, PositionBase> basesOfPairs = {}; ///< from which the pairs of the local transformation were measured
    /// The last few points that were recorded and not deleted since, the newest one at the end. Their places may be
    /// undefined, depending on the mode.
    std::vector<Pnt> newestPoints = {};

    /// Returns whether the measured coordinates of this point's pair are those of a base that stands on the point.
    bool isPairOfBase(const QString &point) const
    {
        const PositionBase base = basesOfPairs.value(point);
        return base.isMark && base.baseRecord >= 0 && bases.now(base.baseRecord).point == point;
    }
};

/// Converts an angle from a record to degrees. Depending on the project's angle unit, records have gons, radians or
/// packed degrees (D.MMSS).
double recordedAngle(double recorded, const CSurveyUtility &units);

/// What a replay remembers of the records that it has read. Each pass begins with nothing.
struct ReplayPass {
    std::optional<ReplayNote> m_note; // about the record being read
    std::optional<ReplayNote> m_nextNote;
    std::vector<ResectionObs> m_sights; // to known points, from the free station that comes next
    ResectionObs m_use; // how the next of these sights is used
    /// A benchmark that was sighted to find the elevation of the station.
    struct Benchmark {
        QString station;
        double elevation = 0;
        double rise = 0; // from the station's mark to the benchmark
    };
    std::optional<Benchmark> m_benchmark;
    QString m_benchmarkPoint; // the name of the benchmark, if it is a point
    QString m_adjustedLast; // the point that the last record adjusted
    std::optional<SightNote> m_sight; // of the next point
    std::optional<DepthNote> m_depth; // of the next point
    std::optional<std::pair<QString, QString>> m_wall; // two points of the wall that the next shot meets
    QHash<QByteArray, QString> m_codes; // cache of the codes read last
    bool m_isMeanNext = false; // the next leg is the mean of both directions
    std::optional<Pnt> m_meanLeg; // the end of that leg by the shot there, until the sight back
    QString m_givenPair; // its measured coordinates come next; without this, they are only converted or corrected
    bool m_hasPosition = false; // for the next GNSS point
    std::optional<BaseNote> m_baseNote; // for the next BP
    PositionBase m_positionBase; // of the next position
    struct Antenna {
        double measured = 0; // metres
        double toPhaseCentre = 0;
    };
    Antenna m_baseAntenna, m_roverAntenna;
    QByteArray m_reference; // the base in the statistics of the next GNSS point; empty while the records have no base
    std::pair<QByteArray, int> m_lastReference; // the last of these, and the number of its base
    std::optional<PntXYZ> m_baseline; // of the next GNSS point, metres
    bool m_lacksSetup = false; // the set-up record could not be read
    bool m_isAfterUnclear = false; // the last record was unreadable and may have been of any kind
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
    std::vector<LocalTransformation> m_fits; // local transformations that have converted GNSS points
    std::map<qint64, EndedPoint> m_endedPoints; // GNSS points that were deleted or replaced, by their first lines
    struct Leg {
        QString end;
        TscStat::Traverse before; // the traverse before this leg
        std::vector<TraverseStation> stationsBefore;
    };
    std::vector<Leg> m_legs; // the last legs, which may be deleted again
    UndoneSteps<QHash<QString, GnssPosition>> m_formerPositions;
    bool m_isNearEnd = false;
    bool m_placesAll = false; // a trial replay moves all GNSS points; see reprocessedAll
};

/// Reads the records of a raw data file from first to last, and computes points and the job's state from them. It only
/// reads from the project; the caller decides what to do with the result.
class RawReplay : private ReplayPass {
public:
    /// Borrows the project, the converter and the progress. The progress covers the work between passes and in
    /// finish().
    RawReplay(const PointSource &project, const JobState &state, ReplayMode mode,
        PositionConverter *positions = nullptr, Progress *progress = nullptr);
    ~RawReplay();

    void beginPass();
    /// Begins a pass that reads only the newest records and continues from the state given to the constructor. Use it
    /// in place of beginPass().
    void continueFromEnd(const RawFileState &memory);
    /// Announces the last records of the file. Their points get places in any mode, for ReplayResult::newestPoints.
    void nearEnd() { m_isNearEnd = true; }
    /// Reads the next record. One that cannot be understood is listed in the result; a set-up or heights that it may
    /// have held then count as unknown.
    void read(QByteArrayView line);
    void skipDamagedRecord(QByteArrayView damaged);
    /// Returns whether the records must be read once more: adjusted places, for example, also move what was observed
    /// before.
    bool needsAnotherPass() const;
    using PointUse = std::function<void(const ReplayedPoint &point)>;
    /// Ends the replay and returns its result. With `use`, the points go there one by one and not into the result,
    /// where a million of them need as much memory as the project.
    ReplayResult finish(const PointUse &use = {});
    /// Returns the job's state by the records read so far.
    const JobState &state() const { return m_state; }
    const ReplayPoints &points() const { return *m_points; }

private:
    using Fields = const RawFields &;

    bool interpret(Fields fields);
    void readComment(QByteArrayView line);
    void readWall(Fields fields);
    void readUseOfSight(QByteArrayView comment);
    void readSight(Fields fields);
    void readBenchmark(Fields fields);
    void followSights(Pnt &station) const;
    void followBenchmark(Pnt &station) const;
    void followMean();
    void remember(QByteArrayView line);
    QString nameOf(QByteArrayView recorded) const;
    QString codeOf(QByteArrayView recorded);
    /// Returns the point's name, and remembers it for the name of the next new point.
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
    void notePair(const QString &name, bool isRepeated);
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
    /// Returns the present place of a point by its GNSS position, or nullopt if it stays. `point` has the former place,
    /// and a name only if the point still exists.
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
};
