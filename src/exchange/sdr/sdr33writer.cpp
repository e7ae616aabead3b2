#include "exchange/sdr/sdr33writer.h"

#include "exchange/contents.h"
#include "exchange/exportedpoints.h"
#include "exchange/exportfile.h"
#include "exchange/textcodepage.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/recordedunits.h"
#include "job/replay/rawreplay.h"
#include "project/projectcoding.h"
#include "text_exchange.h"

namespace {

constexpr int width = 16;
constexpr int lengthDecimals = 4, angleDecimals = 7, scaleDecimals = 10;
constexpr char lineEnd[] = "\r\n";

QByteArray digits(double value, int decimals)
{
    return isDefined(value) ? QByteArray::number(value, 'f', decimals) : QByteArray();
}

QByteArray right(const QByteArray &text) { return text.rightJustified(width, ' ', true); }
QByteArray left(const QByteArray &text) { return text.leftJustified(width, ' ', true); }
QByteArray length(double value) { return right(digits(fromStored(value), lengthDecimals)); }
QByteArray coordinate(double value) { return left(digits(fromStored(value), lengthDecimals)); }

int precisionClass(double metres)
{
    constexpr double limits[] = {0.025, 0.05, 0.1, 0.25};
    constexpr int unknown = 5;
    return metres > 0 ? 1 + int(std::upper_bound(std::begin(limits), std::end(limits), metres) - std::begin(limits))
                      : unknown;
}

int solutionMode(int quality)
{
    constexpr int modes[] = {0, 2, 3, 5, 6, 5, 4, 4, 8, 9}; // by GNSS quality; the field has only one digit
    return quality >= 0 && quality < int(std::size(modes)) ? modes[quality] : 0;
}

QByteArray header(const JobState &job)
{
    const bool isMetric = CSurveyUtility::GetUnitCode(job.units.GetDistanceUnits()) == unit::Metre;
    const QByteArray now = QLocale::c().toString(job.now(), u"dd-MMM-yy HH:mm").toLatin1();
    constexpr char degrees[] = "1";
    return "00NM" + left("SDR33  V04-04.00") + "    " + left(now) + degrees + (isMetric ? '1' : '2') + "1111" + lineEnd
        + "10NM" + left(windows1252Line(job.projectName)) + "021111" + lineEnd;
}

void reserveNames(const RawFields &fields, DistinctNames &names)
{
    QString name;
    if (fields.text(1, "PN", name) || fields.text(1, "OP", name))
        names.reserve(name);
    if (fields.text(2, "FP", name) || fields.text(2, "BP", name))
        names.reserve(name);
}

} // namespace

ExchangeOutcome ExportSdr33(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const PercentCallback &progress)
{
    ExchangeOutcome outcome = Sdr33Writer(project.job(), project.points()).Export(project.rawFile(), path, progress);
    if (outcome.isDone())
        outcome.addToFirstRemark(leftOutText(project, coding, {.notes = false, .lines = false}));
    return outcome;
}

Sdr33Writer::Sdr33Writer(const JobState &job, CSvPnts &points)
    : m_job(job),
      m_points(points),
      m_recordedUnits(job.units),
      m_names(fitsWindows1252, width)
{
}

ExchangeOutcome Sdr33Writer::Export(const CTDSRaw &raw, const QString &path, const PercentCallback &progress)
{
    // In bytes. The records of most files are longer on average, so the estimate of the steps is high enough.
    constexpr qint64 shortRecord = 45;
    ExportFile file(path, 2 * raw.size() / shortRecord, progress);
    NumberedPoints all;
    auto failure = raw.readRecords([&](qint64, QByteArrayView record, bool) {
        file.step();
        reserveNames(RawFields(record), m_names);
        all.readRecord(record);
    });
    for (const auto &[name, number] : all.asKeyValueRange())
        m_presentNames.insert(number, name);
    for (const CgPoint *point : m_points.collection()->points()) // some were imported without records
        m_names.reserve(point->getName());
    file << header(m_job);
    int damaged = 0;
    const auto write = [&](qint64, QByteArrayView record, bool isDamaged) {
        damaged += isDamaged;
        m_numbers.readRecord(record);
        const bool isWritten = file.step() && !isDamaged && !isOwnComment(record);
        const QByteArray line = isWritten ? ExportSdr33Record(RawFields(record)) : QByteArray();
        if (!line.isEmpty())
            file << line << lineEnd;
    };
    if (failure || (failure = raw.readRecords(write)))
        return ExchangeOutcome::failed(*failure);
    const int points = writePresentPoints(file);
    ExchangeOutcome outcome = file.finish();
    if (!outcome.isDone())
        return outcome;
    outcome.addToFirstRemark(contentsText(m_job, {{text::SdrShots, m_shots}, {text::ExchangePoints, points}}));
    if (m_shotsLeftOut)
        outcome.addToFirstRemark(CLoadStr(text::SdrNotInFile).arg(withThousands(m_shotsLeftOut)));
    outcome.remark(remarkOnElevations(text::ExchangeWithoutElevation, *m_points.collection()));
    outcome.remark(m_names.remark());
    if (!m_cutCodes.isEmpty())
        outcome.remark(CLoadStr(text::SdrCodesCut).arg(shortList(m_cutCodes)));
    outcome.remark(m_codes.remark());
    if (damaged)
        outcome.remark(CLoadStr(text::SdrDamagedRecords).arg(damaged));
    return outcome;
}

/// Writes the present coordinates of all points at the end of the file. The records of a set-up hold those of its day,
/// before later adjustments and corrections. Returns the number of points.
int Sdr33Writer::writePresentPoints(ExportFile &file)
{
    CgPointsQM &points = *m_points.collection();
    const std::vector<int> records = exportedRecords(points);
    file << "13NM" << windows1252Line(CLoadStr(text::SdrPresentPlaces)) << lineEnd;
    for (const int record : records) {
        if (const CgPointQM *point = points.pointOfRecord(record)) {
            Pnt present = point->NewPnt();
            present.code = exportedCode(*point);
            file << position("08NM", present) << lineEnd;
        }
        if (!file.step())
            break;
    }
    return int(records.size());
}

QByteArray Sdr33Writer::ExportSdr33Record(const RawFields &fields)
{
    if (fields.isComment())
        return "13NM" + windows1252Line(recordText(fields.comment()));
    if (fields.is("SP") || fields.is("AP"))
        return point(fields, "08NM", "PN");
    if (fields.is("GS") || fields.is("GK"))
        return point(
            fields, "18RK", "PN", {}, QByteArray::number(m_precisionClass) + QByteArray::number(m_solutionMode));
    if (fields.is("OC"))
        return station(fields);
    if (fields.is("SS") || fields.is("TR"))
        return shot(fields, "AR");
    if (fields.is("OB"))
        return shot(fields, "AZ", "09MC");
    if (fields.is("SK"))
        return shot(fields, "AR", "09SO");
    m_shotsLeftOut += fields.is("RS") || fields.is("BR") || fields.is("RB") || fields.is("RF");
    if (fields.is("BK"))
        return m_orientation = backsight(fields);
    if (fields.is("AH"))
        return antenna(fields);
    if (fields.is("LS"))
        return heights(fields);
    if (fields.is("MO"))
        return units(fields);
    if (fields.is("EP"))
        takeEpoch(fields);
    return {};
}

/// Returns the field with the present name of a point that is named in a record or the project.
QByteArray Sdr33Writer::name(const QString &text)
{
    const QString present = m_presentNames.value(m_numbers.value(text.trimmed()), text);
    return right(windows1252Line(m_names.written(present)));
}

QByteArray Sdr33Writer::codeField(const QString &text)
{
    if (text.size() > width && !m_cutCodes.contains(text))
        m_cutCodes << text;
    return left(m_codes.written(text));
}

QByteArray Sdr33Writer::angle(double recorded) const
{
    return right(digits(recordedAngle(fromStored(recorded), m_recordedUnits), angleDecimals));
}

QByteArray Sdr33Writer::antenna(const RawFields &fields) const
{
    int receiver = 0;
    double height = 0;
    return fields.number(1, "DC", receiver) && fields.number(4, "RA", height) ? "57RK" + length(height) : QByteArray();
}

QByteArray Sdr33Writer::heights(const RawFields &fields)
{
    double instrument = 0, target = 0;
    if (!fields.number(1, "HI", instrument) || !fields.number(2, "HR", target))
        return {};
    m_instrumentHeight = instrument;
    return "03NM" + length(target);
}

QByteArray Sdr33Writer::units(const RawFields &fields)
{
    if (int direction = 0; fields.number(1, "AD", direction))
        m_recordedUnits.SetDirectionType(direction == SouthAzimuth ? SouthAzimuth : NorthAzimuth);
    if (int angles = 0; fields.number(6, "AU", angles))
        m_recordedUnits.SetAngleUnits(angleUnitOfRecord(angles));
    double scale = 1;
    return fields.number(3, "SF", scale) ? "06NM" + right(digits(scale, scaleDecimals)) : QByteArray();
}

QByteArray Sdr33Writer::station(const RawFields &fields)
{
    m_orientation.clear();
    return m_station = point(fields, "02NM", "OP", length(m_instrumentHeight));
}

/// Returns the station record again if the instrument height has changed, because no other record holds this height;
/// otherwise an empty text. The backsight record is repeated, too, because each station record ends the orientation.
QByteArray Sdr33Writer::stationWithNewHeight()
{
    constexpr int heightAt = 4 + 4 * width;
    const QByteArray height = length(m_instrumentHeight);
    if (m_station.isEmpty() || m_station.mid(heightAt, width) == height)
        return {};
    m_station.replace(heightAt, width, height);
    return m_station + lineEnd + (m_orientation.isEmpty() ? QByteArray() : m_orientation + lineEnd);
}

QByteArray Sdr33Writer::backsight(const RawFields &fields)
{
    QString station, target;
    double azimuth = 0, circle = 0;
    if (!fields.text(1, "OP", station) || !fields.text(2, "BP", target) || !fields.number(3, "BS", azimuth)
        || !fields.number(4, "BC", circle))
        return {};
    // The format has no azimuths from the south.
    const double fromNorth = m_recordedUnits.ApplyDirectionType(recordedAngle(fromStored(azimuth), m_recordedUnits));
    return "07NM" + name(station) + name(target) + right(digits(fromNorth, angleDecimals)) + angle(circle);
}

QByteArray Sdr33Writer::point(const RawFields &fields, const char *type, const char (&nameKey)[3],
    const QByteArray &beforeCode, const QByteArray &afterCode)
{
    Pnt read;
    if (!fields.text(1, nameKey, read.name) || !fields.number(2, "N ", read.y) || !fields.number(3, "E ", read.x)
        || !fields.number(4, "EL", read.z) || !fields.description(5, read.code))
        return {};
    return position(type, read, beforeCode) + afterCode;
}

QByteArray Sdr33Writer::position(const char *type, const Pnt &point, const QByteArray &beforeCode)
{
    return type + name(point.name) + coordinate(point.y) + coordinate(point.x) + coordinate(point.z) + beforeCode
        + codeField(point.code);
}

QByteArray Sdr33Writer::shot(const RawFields &fields, const char (&angleKey)[3], const char *type)
{
    QString station, target, code;
    double horizontal = 0, zenith = 0, distance = 0;
    if (!fields.text(1, "OP", station) || !fields.text(2, "FP", target) || !fields.number(3, angleKey, horizontal)
        || !fields.number(4, "ZE", zenith) || !fields.number(5, "SD", distance) || !fields.description(6, code))
        return {};
    if (!type)
        type = recordedAngle(zenith, m_recordedUnits) > 180 ? "09F2" : "09F1";
    ++m_shots;
    return stationWithNewHeight() + type + name(station) + name(target) + length(distance) + angle(zenith)
        + angle(horizontal) + codeField(code);
}

void Sdr33Writer::takeEpoch(const RawFields &fields)
{
    double north = 0, east = 0, up = 0;
    int quality = 0;
    const bool isRead = fields.number(5, "RH", north) ? fields.number(6, "RV", up) && fields.number(9, "GM", quality)
                                                      : fields.number(5, "RN", north) && fields.number(6, "RE", east)
            && fields.number(7, "RV", up) && fields.number(10, "GM", quality);
    const double metres = m_job.units.toMetres(std::hypot(north, east, up));
    m_precisionClass = precisionClass(isRead ? metres : undefined);
    m_solutionMode = solutionMode(quality);
}
