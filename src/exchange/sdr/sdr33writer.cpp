#include "exchange/sdr/sdr33writer.h"

#include "datamodel/units.h"
#include "exchange/exportfile.h"
#include "exchange/formatroom.h"
#include "exchange/textcodepage.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/jobstate.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "project/projectcoding.h"
#include "text_datamodel.h"
#include "text_exchange.h"

namespace {

constexpr int width = 16;
constexpr int lengthDecimals = 4, angleDecimals = 7, scaleDecimals = 10;
constexpr double sameLength = 0.0005, sameDirection = 0.5 / 3600; // less is the rounding of the records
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
    constexpr int modes[] = {0, 2, 3, 5, 6, 5, 4, 4, 8, 9}; // by the quality; the field has one digit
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
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const ExchangeProgress &progress)
{
    ExchangeOutcome outcome = Sdr33Writer(project.job(), project.points()).Export(project.rawFile(), path, progress);
    const auto length = Units::forLengthUnit(CSurveyUtility::GetUnitCode(project.job().units.GetDistanceUnits()));
    if (outcome.isDone() && length && length->getLinearScale() != 1)
        outcome.remark(CLoadStr(text::SdrWhichFeet).arg(length->getLinearLongDesc()));
    if (outcome.isDone())
        outcome.remark(remarkOnRoom(project, coding, {.notes = false, .lines = false}));
    return outcome;
}

Sdr33Writer::Sdr33Writer(const JobState &job, const PointSource &points)
    : m_job(job),
      m_points(points),
      m_recordedUnits(job.units),
      m_names(fitsWindows1252, width)
{
}

ExchangeOutcome Sdr33Writer::Export(const CTDSRaw &raw, const QString &path, const ExchangeProgress &progress)
{
    constexpr qint64 shortRecord = 45; // few files have shorter ones on average
    ExportFile file(path, 2 * raw.size() / shortRecord, progress);
    auto failure = raw.readRecords([&](qint64, QByteArrayView record, bool) {
        file.step();
        const RawFields fields(record);
        reserveNames(fields, m_names);
        if (QString known; fields.is("RS") && fields.text(1, "PN", known))
            m_known.insert(known, {});
    });
    file << header(m_job);
    int damaged = 0;
    const auto write = [&](qint64, QByteArrayView record, bool isDamaged) {
        damaged += isDamaged;
        if (!isDamaged)
            noteReplaced(RawFields(record), record);
        if (isDamaged)
            m_sights.clear(); // the next point may be another one than their station
        if (const QByteArray line
            = file.step() && !isDamaged && !isOwnComment(record) ? ExportSdr33Record(RawFields(record)) : QByteArray();
            !line.isEmpty())
            file << line << lineEnd;
    };
    if (failure || (failure = raw.readRecords(write)))
        return ExchangeOutcome::failed(*failure);
    file << presentPlaces(present(m_outdated));
    ExchangeOutcome outcome = file.finish();
    if (outcome.isDone())
        outcome.remark(CLoadStr(text::SdrInFile).arg(withThousands(m_shots)));
    if (outcome.isDone())
        outcome.remark(remarkOnPoints(text::SdrPlacedAgain, present(m_placedAgain)));
    if (outcome.isDone())
        outcome.remark(remarkOnPoints(text::SdrMeasuredAgain, present(m_measuredAgain)));
    QStringList deleted = m_deleted.values();
    sortNames(deleted);
    if (outcome.isDone())
        outcome.remark(remarkOnPoints(text::SdrDeletedPoints, deleted));
    if (outcome.isDone() && m_shotsLeftOut)
        outcome.remark(CLoadStr(text::SdrNotInFile).arg(withThousands(m_shotsLeftOut)));
    if (outcome.isDone())
        outcome.remark(m_names.remark());
    if (outcome.isDone() && !m_cutCodes.isEmpty())
        outcome.remark(CLoadStr(text::SdrCodesCut).arg(shortList(m_cutCodes)));
    if (outcome.isDone())
        outcome.remark(m_codes.remark());
    if (outcome.isDone() && damaged)
        outcome.remark(CLoadStr(text::SdrDamagedRecords).arg(damaged));
    return outcome;
}

QByteArray Sdr33Writer::ExportSdr33Record(const RawFields &fields)
{
    if (fields.isComment()) {
        m_isOnWall = fields.comment().startsWith("VS,");
        return "13NM" + windows1252Line(recordText(fields.comment()));
    }
    if (fields.is("SP") || fields.is("AP"))
        return point(fields, "08NM", "PN") + freeStation(fields);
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
    if (fields.is("RS"))
        takeSight(fields);
    m_shotsLeftOut += isLeftOut(fields);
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

QByteArray Sdr33Writer::name(const QString &text) { return right(windows1252Line(m_names.written(text))); }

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
    m_targetHeight = target;
    return "03NM" + length(target);
}

QByteArray Sdr33Writer::units(const RawFields &fields)
{
    if (int direction = 0; fields.number(1, "AD", direction))
        m_recordedUnits.SetDirectionType(direction == SouthAzimuth ? SouthAzimuth : NorthAzimuth);
    if (int angles = 0; fields.number(6, "AU", angles))
        m_recordedUnits.SetAngleUnits(angles == 1 ? unit::Gon : angles == 2 ? unit::Radian : unit::Dms);
    double scale = 1;
    return fields.number(3, "SF", scale) ? "06NM" + right(digits(scale, scaleDecimals)) : QByteArray();
}

QByteArray Sdr33Writer::station(const RawFields &fields)
{
    m_orientation.clear();
    m_sights.clear();
    return m_station = point(fields, "02NM", "OP", length(m_instrumentHeight));
}

/// Only the station's record can tell the instrument height. When that has changed, the station is written again, and
/// its orientation too, which every station record ends.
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
    // The format cannot say that azimuths count from the south.
    const double fromNorth = m_recordedUnits.ApplyDirectionType(recordedAngle(fromStored(azimuth), m_recordedUnits));
    const auto from = m_points.pointRecord(m_points.nameInRecords(station));
    const auto to = m_points.pointRecord(m_points.nameInRecords(target));
    m_isOrientationOutdated
        = from && to ? std::abs(std::remainder(azm(*from, *to) - fromNorth, 360)) > sameDirection : target != u"0";
    return "07NM" + name(station) + name(target) + right(digits(fromNorth, angleDecimals)) + angle(circle);
}

QByteArray Sdr33Writer::point(const RawFields &fields, const char *type, const char (&nameKey)[3],
    const QByteArray &beforeCode, const QByteArray &afterCode)
{
    Pnt read;
    if (!fields.text(1, nameKey, read.name) || !fields.number(2, "N ", read.y) || !fields.number(3, "E ", read.x)
        || !fields.number(4, "EL", read.z) || !fields.description(5, read.code))
        return {};
    if (const auto known = m_known.find(read.name); known != m_known.end())
        *known = read;
    const auto present = m_points.pointRecord(m_points.nameInRecords(read.name));
    m_outdated.remove(read.name);
    noteInFile(read.name, !present || !present->IsNear(read, sameLength));
    return position(type, read, beforeCode) + afterCode;
}

QByteArray Sdr33Writer::position(const char *type, const Pnt &point, const QByteArray &beforeCode)
{
    return type + name(point.name) + coordinate(point.y) + coordinate(point.x) + coordinate(point.z) + beforeCode
        + codeField(point.code);
}

void Sdr33Writer::noteIfDeleted(const QString &point)
{
    if (!m_points.pointRecord(m_points.nameInRecords(point)))
        m_deleted.insert(point);
}

void Sdr33Writer::noteInFile(const QString &point, bool isOutdated)
{
    noteIfDeleted(point);
    if (!isOutdated)
        return;
    m_outdated.insert(point);
    m_placedAgain.insert(point);
}

/// A list, a mean or the surveyor gave a measured point another place, or it was measured anew, or another point has
/// its name by now. The shot of that name still leads to the place before.
void Sdr33Writer::noteReplaced(const RawFields &fields, QByteArrayView record)
{
    const auto told = m_recorded.read(fields, record);
    const auto sighted = told ? m_sighted.constFind(told->name) : m_sighted.cend();
    if (sighted == m_sighted.cend() || (told->beginning == RecordedPoints::SamePoint && told->point == *sighted))
        return;
    const bool isShot = fields.is("SS") || fields.is("TR") || fields.is("OB") || fields.is("SK");
    (isShot ? m_measuredAgain : m_placedAgain).insert(told->name);
    if (!isShot)
        m_measuredAgain.remove(told->name); // the last shot does not count any more, either
}

QStringList Sdr33Writer::present(const QSet<QString> &points) const
{
    QStringList names;
    for (const QString &recorded : points)
        if (m_points.pointRecord(m_points.nameInRecords(recorded)))
            names << recorded;
    sortNames(names);
    return names;
}

/// A set-up keeps the coordinates and the azimuth of its day. An office program that reduces the shots with them knows
/// nothing of a later adjustment or correction.
QByteArray Sdr33Writer::presentPlaces(const QStringList &moved)
{
    QByteArray records;
    for (const QString &recorded : moved) {
        Pnt point = *m_points.pointRecord(m_points.nameInRecords(recorded));
        point.name = recorded;
        if (point.code == CLoadStr(text::NoDescriptionCode))
            point.code.clear();
        records += position("08NM", point) + lineEnd;
    }
    return records.isEmpty() ? records : "13NM" + windows1252Line(CLoadStr(text::SdrPresentPlaces)) + lineEnd + records;
}

/// The format has no record that takes a point back.
QByteArray Sdr33Writer::shot(const RawFields &fields, const char (&angleKey)[3], const char *type)
{
    QString station, target, code;
    double horizontal = 0, zenith = 0, distance = 0;
    if (!fields.text(1, "OP", station) || !fields.text(2, "FP", target) || !fields.number(3, angleKey, horizontal)
        || !fields.number(4, "ZE", zenith) || !fields.number(5, "SD", distance) || !fields.description(6, code))
        return {};
    // The distance to a wall came from two points of it, which may lie elsewhere by now.
    const bool isOnWall = std::exchange(m_isOnWall, false);
    if (!fields.is("SK"))
        noteInFile(target, isOnWall || m_outdated.contains(station) || (m_isOrientationOutdated && !fields.is("OB")));
    m_sighted.insert(target, m_recorded.use(target));
    if (!type)
        type = recordedAngle(zenith, m_recordedUnits) > 180 ? "09F2" : "09F1";
    ++m_shots;
    return stationWithNewHeight() + type + name(station) + name(target) + length(distance) + angle(zenith)
        + angle(horizontal) + codeField(code);
}

void Sdr33Writer::takeSight(const RawFields &fields)
{
    Sight sight{.targetHeight = m_targetHeight};
    if (!fields.text(1, "PN", sight.point) || !fields.number(2, "CR", sight.circle))
        return;
    if (fields.number(3, "ZE", sight.zenith) && fields.number(4, "SD", sight.distance))
        sight.isFaceTwo = recordedAngle(sight.zenith, m_recordedUnits) > 180;
    m_sights.push_back(sight);
}

/// A backsight that was taken over from the free station's sights is in the file with them.
bool Sdr33Writer::isLeftOut(const RawFields &fields) const
{
    QString station, target;
    const bool isBacksight = fields.is("BR") && fields.text(1, "OP", station) && fields.text(2, "BP", target);
    return (isBacksight && !m_freeSights.contains({station, target})) || fields.is("RB") || fields.is("RF");
}

/// The sights that gave the point just written, as observations from it. The first of them orients the circle.
QByteArray Sdr33Writer::freeStation(const RawFields &fields)
{
    const std::vector<Sight> sights = std::exchange(m_sights, {});
    Pnt station;
    if (sights.empty() || !fields.text(1, "PN", station.name) || !fields.number(2, "N ", station.y)
        || !fields.number(3, "E ", station.x) || !fields.number(4, "EL", station.z))
        return {};
    const Sight &first = sights.front();
    const double circle = recordedAngle(first.circle, m_recordedUnits) + (first.isFaceTwo ? 180 : 0);
    m_station = position("02NM", station, length(m_instrumentHeight));
    m_orientation = "07NM" + name(station.name) + name(first.point)
        + right(digits(azm(station, m_known.value(first.point)), angleDecimals))
        + right(digits(std::fmod(circle, 360), angleDecimals));
    QByteArray records = lineEnd + m_station + lineEnd + m_orientation;
    for (const Sight &sight : sights) {
        records += lineEnd + ("03NM" + length(sight.targetHeight)) + lineEnd + (sight.isFaceTwo ? "09F2" : "09F1")
            + name(station.name) + name(sight.point) + length(sight.distance) + angle(sight.zenith)
            + angle(sight.circle) + codeField(m_known.value(sight.point).code);
        // Reduced from here, a known point would lie beside its place. So that stands once more at the end.
        noteIfDeleted(sight.point);
        m_outdated.insert(sight.point);
        m_freeSights.insert({station.name, sight.point});
    }
    m_shots += int(sights.size());
    return records;
}

void Sdr33Writer::takeEpoch(const RawFields &fields)
{
    double north = 0, east = 0, up = 0;
    int quality = 0;
    const bool isRead = fields.number(5, "RH", north) ? fields.number(6, "RV", up) && fields.number(9, "GM", quality)
                                                      : fields.number(5, "RN", north) && fields.number(6, "RE", east)
            && fields.number(7, "RV", up) && fields.number(10, "GM", quality);
    const double metres = m_job.units.ConvertDistance(std::hypot(north, east, up), unit::Display, unit::Metre);
    m_precisionClass = precisionClass(isRead ? metres : undefined);
    m_solutionMode = solutionMode(quality);
}
