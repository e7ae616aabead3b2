#pragma once

#include "exchange/distinctnames.h"
#include "exchange/outcome.h"
#include "exchange/textcodepage.h"
#include "foundation/geometry/cogorecords.h"
#include "job/replay/recordedpoints.h"
#include "units/surveyutility.h"

class CQuillmarkDoc;
class CTDSRaw;
class PointSource;
class ProjectCoding;
class RawFields;
struct JobState;

/// Writes the project's raw data file.
ExchangeOutcome ExportSdr33(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const ExchangeProgress &progress = {});

/// Turns the raw data file into SDR33 records, whose fields are 16 columns wide. Angles are always decimal degrees;
/// what is missing stays blank. Points whose records no longer lead to their present place get their coordinates at
/// the end. One object writes one file, and changes nothing in the job.
class Sdr33Writer {
public:
    /// Borrowed.
    Sdr33Writer(const JobState &job, const PointSource &points);

    ExchangeOutcome Export(const CTDSRaw &raw, const QString &path, const ExchangeProgress &progress = {});

private:
    /// Each returns its record without the line end; nothing when the raw record has none or lacks a field.
    QByteArray ExportSdr33Record(const RawFields &fields);
    QByteArray antenna(const RawFields &fields) const;
    QByteArray heights(const RawFields &fields);
    QByteArray units(const RawFields &fields);
    QByteArray station(const RawFields &fields);
    QByteArray backsight(const RawFields &fields);
    QByteArray point(const RawFields &fields, const char *type, const char (&nameKey)[3],
        const QByteArray &beforeCode = {}, const QByteArray &afterCode = {});
    /// Without a type, the face gives it.
    QByteArray shot(const RawFields &fields, const char (&angleKey)[3], const char *type = nullptr);
    QByteArray stationWithNewHeight();
    void takeSight(const RawFields &fields);
    QByteArray freeStation(const RawFields &fields);
    bool isLeftOut(const RawFields &fields) const;
    void takeEpoch(const RawFields &fields);

    void noteIfDeleted(const QString &point);
    /// Where the point is written now, or from where, may be another place than its present one.
    void noteInFile(const QString &point, bool isOutdated);
    void noteReplaced(const RawFields &fields, QByteArrayView record);
    /// Those of them that are still there.
    QStringList present(const QSet<QString> &points) const;
    QByteArray presentPlaces(const QStringList &moved);

    QByteArray position(const char *type, const Pnt &point, const QByteArray &beforeCode = {});
    QByteArray name(const QString &text);
    QByteArray codeField(const QString &text);
    QByteArray angle(double recorded) const;

    /// Of a known point, from a station that is not known yet.
    struct Sight {
        QString point;
        double circle = undefined, zenith = undefined, distance = undefined, targetHeight = undefined;
        bool isFaceTwo = false;
    };

    const JobState &m_job;
    const PointSource &m_points;
    CSurveyUtility m_recordedUnits;
    DistinctNames m_names;
    Windows1252Texts m_codes;
    QStringList m_cutCodes;
    QByteArray m_station, m_orientation; // the records in force
    RecordedPoints m_recorded;
    QHash<QString, RecordedPoints::Value> m_sighted; // to which point the last shot of each name went
    QSet<QString> m_deleted; // points in the file that the project has no more
    QSet<QString> m_outdated; // the records so far do not give these points as they are now
    QSet<QString> m_placedAgain; // nor did an earlier record, of which the file still has the old coordinates
    QSet<QString> m_measuredAgain; // of which the file still has the replaced shot
    bool m_isOrientationOutdated = false;
    bool m_isOnWall = false; // the next shot
    std::vector<Sight> m_sights;
    QSet<std::pair<QString, QString>> m_freeSights; // those written: station and known point
    QHash<QString, Pnt> m_known; // where the points that such sights go to lay when they were sighted
    double m_instrumentHeight = undefined, m_targetHeight = undefined;
    int m_shots = 0, m_shotsLeftOut = 0;
    int m_precisionClass = 0;
    int m_solutionMode = 0;
};
