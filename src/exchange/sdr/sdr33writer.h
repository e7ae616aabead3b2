#pragma once

#include "exchange/distinctnames.h"
#include "exchange/outcome.h"
#include "exchange/textcodepage.h"
#include "foundation/geometry/cogorecords.h"
#include "job/raw/valuesbypoint.h"
#include "units/surveyutility.h"

class CQuillmarkDoc;
class CSvPnts;
class CTDSRaw;
class ExportFile;
class ProjectCoding;
class RawFields;
struct JobState;

/// Exports the project's raw data file in the SDR33 format.
ExchangeOutcome ExportSdr33(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const PercentCallback &progress = {});

/// Numbers the points in the order of their first records. Each reading of the same records gives the same numbers.
struct NumberedPoints : ValuesByPoint<int> {
    void readRecord(QByteArrayView record)
    {
        if (read(record) == ReplayNote::Replace)
            insert(name, ++count);
    }
    int count = 0;
};

/// Converts the raw data file to SDR33 records, whose fields are 16 columns wide. Angles are in decimal degrees, and
/// missing values stay blank. The present coordinates of all points follow at the end. Use one object for one file; it
/// changes nothing in the job.
class Sdr33Writer {
public:
    /// Borrows both; they must outlive this object.
    Sdr33Writer(const JobState &job, CSvPnts &points);

    ExchangeOutcome Export(const CTDSRaw &raw, const QString &path, const PercentCallback &progress = {});

private:
    /// Each of these functions returns a record without its line end, or an empty text if SDR33 has no such record or
    /// the raw record lacks a field.
    QByteArray ExportSdr33Record(const RawFields &fields);
    QByteArray antenna(const RawFields &fields) const;
    QByteArray heights(const RawFields &fields);
    QByteArray units(const RawFields &fields);
    QByteArray station(const RawFields &fields);
    QByteArray backsight(const RawFields &fields);
    QByteArray point(const RawFields &fields, const char *type, const char (&nameKey)[3],
        const QByteArray &beforeCode = {}, const QByteArray &afterCode = {});
    /// If `type` is nullptr, the zenith angle decides between a shot in face 1 and in face 2.
    QByteArray shot(const RawFields &fields, const char (&angleKey)[3], const char *type = nullptr);
    QByteArray stationWithNewHeight();
    void takeEpoch(const RawFields &fields);

    /// Returns the number of points written.
    int writePresentPoints(ExportFile &file);
    QByteArray position(const char *type, const Pnt &point, const QByteArray &beforeCode = {});
    QByteArray name(const QString &text);
    QByteArray codeField(const QString &text);
    QByteArray angle(double recorded) const;

    const JobState &m_job;
    CSvPnts &m_points;
    CSurveyUtility m_recordedUnits;
    NumberedPoints m_numbers; // of the records up to the present one
    QHash<int, QString> m_presentNames; // by the numbers of the points, which may have been renamed since
    DistinctNames m_names;
    Windows1252Texts m_codes;
    QStringList m_cutCodes;
    QByteArray m_station, m_orientation; // the records of the present station and its backsight; empty if there is none
    double m_instrumentHeight = undefined;
    int m_shots = 0, m_shotsLeftOut = 0;
    int m_precisionClass = 0;
    int m_solutionMode = 0;
};
