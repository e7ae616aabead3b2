#pragma once

#include "exchange/distinctnames.h"
#include "exchange/outcome.h"
#include "exchange/textcodepage.h"
#include "foundation/geometry/cogorecords.h"
#include "units/surveyutility.h"

class CQuillmarkDoc;
class CSvPnts;
class CTDSRaw;
class ExportFile;
class ProjectCoding;
class RawFields;
struct JobState;

/// Writes the project's raw data file.
ExchangeOutcome ExportSdr33(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const ExchangeProgress &progress = {});

/// Turns the raw data file into SDR33 records, whose fields are 16 columns wide. Angles are always decimal degrees;
/// what is missing stays blank. The coordinates that all points have now stand at the end. One object writes one file,
/// and changes nothing in the job.
class Sdr33Writer {
public:
    /// Borrowed.
    Sdr33Writer(const JobState &job, CSvPnts &points);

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
    void takeEpoch(const RawFields &fields);

    /// How many.
    int writePresentPoints(ExportFile &file);
    QByteArray position(const char *type, const Pnt &point, const QByteArray &beforeCode = {});
    QByteArray name(const QString &text);
    QByteArray codeField(const QString &text);
    QByteArray angle(double recorded) const;

    const JobState &m_job;
    CSvPnts &m_points;
    CSurveyUtility m_recordedUnits;
    DistinctNames m_names;
    Windows1252Texts m_codes;
    QStringList m_cutCodes;
    QByteArray m_station, m_orientation; // the records in force
    double m_instrumentHeight = undefined;
    int m_shots = 0, m_shotsLeftOut = 0;
    int m_precisionClass = 0;
    int m_solutionMode = 0;
};
