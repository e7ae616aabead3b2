#pragma once

#include "job/notes/replaynote.h"
#include "job/raw/gnsspointrecord.h"
#include "job/raw/rawfilestate.h"

#include <QString>

struct JobState;
struct LocalTransformation;
struct TscStat;
struct structPntPairs;

/// Formats all records of the raw data file. Office programs read the file, so the formats are fixed. Lengths are in
/// the project's unit and angles in degrees, unless noted otherwise.
class RawWriter {
public:
    virtual ~RawWriter() = default;

    void WriteComment(const QString &text);
    void WriteNote(const ReplayNote &note) { WriteRecord(note.line()); }
    void WriteLine(const QString &text) { WriteComment(text); }
    void WriteJob(bool newFile);
    void WriteUnits(int directionType, int distanceUnit, int angleUnit, double scaleFactor, bool earthCurvature);

    /// Writes a set-up: the station, and its orientation by a backsight point or by `backsightAzimuth` alone. With
    /// `backsightOnly`, writes only the record with the azimuth (BK).
    void WriteSetup(const Pnt &occupied, const std::optional<Pnt> &backsight, double backsightAzimuth,
        const Shot &backsightShot, bool backsightOnly = false);
    /// Writes the current set-up again, if there is one.
    void WriteSetupCheck();
    /// Notes that the next set-up repeats the last one. Call this only if the instrument is known not to have moved:
    /// its height may be the same on another day.
    void WriteSameSetup() { WriteNote({ReplayNote::SameSetup}); }
    /// Records that the set-up has ended. Call this with every change that clears the orientation, except when its
    /// points are deleted.
    void WriteSetupEnd() { WriteNote({ReplayNote::EndSetup}); }
    /// Writes the heights if one of them changed by 0.0001 or more, or if `force` is set.
    void WriteHeights(double instrumentHeight, double targetHeight, bool force = false);

    void WriteStorePoint(const Pnt &point);
    void WriteStorePointOf(const Pnt &point) { WriteStorePoint(point); }
    void WriteAddPoint(const Pnt &point);
    void WriteDeletePoint(const QString &name);

    void WriteSideshot(const Pnt &occupied, const Pnt &foresight, const Shot &shot);
    void WriteTraverse(const Pnt &occupied, const Pnt &foresight, const Shot &shot, bool writeHeights);
    void WriteAzimuthShot(const Pnt &occupied, const Pnt &foresight, const Shot &azimuthShot);
    void WriteResectionObs(const QString &name, const Shot &shot);
    void WriteRoundBacksight(const Pnt &occupied, const std::optional<Pnt> &backsight, const Shot &shot);
    void WriteRoundForesight(const Pnt &occupied, const Pnt &foresight, const Shot &shot);
    void WriteRemoteElevation(const Pnt &occupied, const Shot &shot, double elevation);

    /// Writes the results of a stake-out or an offset method. `station.method` chooses the records; for other methods,
    /// there are none.
    void WriteStakeRecords(const TscStat &station);
    void WriteStakeShot(const Pnt &occupied, const std::optional<Pnt> &staked, const Shot &shot);
    void WriteOffsetShot(const Shot &shot);
    void WriteVertAngleOffset(double zenith);
    void WriteRightAngleOffset(double angle);
    void WriteHorizDistOffset(double distance);
    void WriteLeftRightOffset(double offset);
    void WriteElevationOffset(double offset);
    void WriteCutFill(const TscStat &station, bool withStation);
    void WriteDesignPoint(const Pnt &design);
    void WriteStakeDelta(const TscStat &station);
    void WriteSlopeStake(const TscStat &station);
    void WriteSlopeStakeOffset(const TscStat &station);
    void WriteOffsetElevation(double station, double elevation);

    /// Writes all records of a stored or staked GNSS point; the point itself comes last.
    void WriteGnssStatistics(const Pnt &point, double trueAntennaHeight, const GnssPointRecord &record);
    /// Writes a GNSS measurement without its point, as needed for a point pair of the local transformation.
    void WriteGnssOccupation(const Pnt &named, double trueAntennaHeight, const GnssPointRecord &record);
    /// Makes the next GNSS point repeat its tolerances, even if they have not changed.
    void repeatToleranceNotes() { m_memory.toleranceNotes.clear(); }
    void WriteGnssBase(const std::optional<Pnt> &point, double trueAntennaHeight, double measuredAntennaHeight,
        double latitude, double longitude, double height, const std::optional<AntennaNote> &antenna = std::nullopt);
    void WriteAntenna(double trueHeight, double measuredHeight, bool rover, const std::optional<AntennaNote> &antenna);
    void WriteEpoch(const GnssPointRecord &record);
    /// Writes a GNSS position that is known, but was not just measured: an EP record, and a note with its base.
    void WritePosition(const GnssPosition &position);
    void WriteBaseline(const Pnt &point, const GnssPointRecord &record);
    void WriteCovariance(const GnssPointRecord &record);
    void WriteGnssOffset(const QString &name, const GnssPointRecord::Offset &offset);
    void WriteGnssPoint(const Pnt &point);
    void WriteGnssStakePoint(const Pnt &point);
    void WriteBasePosition(const std::optional<Pnt> &point, double latitude, double longitude, double height);

    void WriteCoordSys(const QString &group, const QString &name);
    void WriteTransform2D(const LocalTransformation &parameters);
    void WriteVerticalAdjust(const LocalTransformation &parameters, const QString &geoid);
    void WriteControlPoint(const structPntPairs &pair);
    void WriteReferencePoint(const structPntPairs &pair);

    /// Writes a comment with the prism offset and its source, if the offset has changed.
    void WriteInstrumentNote();

    /// Formats an angle in degrees for a record, in the project's angle unit: packed degrees, minutes and seconds
    /// (D.MMSS), gons or radians. `decimals` counts those of the seconds.
    QString FormatAngle(double angle, int decimals = -1) const;
    /// Converts metres to the project's length unit.
    double fromMetres(double length) const;

protected:
    explicit RawWriter(const JobState &job, const RawFileState &memory) : m_memory(memory), m_job(job) { }

    virtual void WriteRecord(const QString &line) = 0;
    /// Writes a line of printable ASCII, which needs no encoding. Most records of points are such lines.
    virtual void WriteAscii(const QByteArray &line) { WriteRecord(QString::fromLatin1(line)); }

    RawFileState m_memory;
    const JobState &m_job;

private:
    void stamp();
    void heightsOf(const Shot &shot);
    void shotRecord(const char *code, const Pnt &occupied, const Pnt &foresight, const Shot &shot);
    void roundRecord(
        const char *code, const Pnt &occupied, const char *key, const std::optional<Pnt> &sighted, const Shot &shot);
    void pointRecord(const char *code, const Pnt &point, int decimals = 4);
    void realTimeNote(const GnssPointRecord &record);
};

/// Returns a name or description as records hold it: with ';' for ',', which would begin the next field.
QString asRecordText(const QString &text);
