#include "coordinateimport.h"

#include "rawreplay.h"
#include "text.h"
#include "text_job.h"
#include "text_job_ui.h"

#include <QScopedValueRollback>

#include <unordered_set>

namespace {

constexpr std::size_t mostProblems = 1000;
constexpr std::size_t rowsShown = 5;
constexpr qint64 linesBetweenNews = 10000;
// What the point table has room for, in bytes.
constexpr qsizetype longestCode = 104;
constexpr qsizetype longestNote = 96;

double timeOfDay(const QDateTime &now)
{
    const QTime time = now.time();
    return time.hour() * 10000 + time.minute() * 100 + time.second();
}

bool isTooLong(const QString &text, qsizetype bytes) { return text.size() * 3 > bytes && text.toUtf8().size() > bytes; }

} // namespace

CoordinateLayout CoordinateImport::likelyLayout() const
{
    CoordinateLayout layout = m_file.likelyLayout();
    layout.isNorthingFirst = m_job.units.coordinateOrder == 1;
    return layout;
}

/// Lines that name no place but a GNSS position get the place from there. False: that was not possible.
bool CoordinateImport::convert(CoordinateLine &line) const
{
    if (crds_xyDefined(line.point) || !line.hasPosition() || !m_positions)
        return true;
    const double metres = m_job.units.ConvertDistance(line.position.height, unit::Display, unit::Metre);
    const auto place = m_positions->toProject(line.position.latitude, line.position.longitude, metres);
    if (place)
        static_cast<PntXYZ &>(line.point) = *place;
    return place.has_value();
}

QString CoordinateImport::problemOf(const CoordinateLine &line, bool isExisting, const ImportOptions &options) const
{
    if (!line.problem.isEmpty())
        return line.problem;
    const Pnt &point = line.point;
    if (isExisting)
        return options.replaces ? QString() : CLoadStr(text::CoordinateLineNameTaken).arg(point.name);
    if (const auto failure = m_points.CheckPointName(point.name))
        return failure->text;
    if (isTooLong(point.code, longestCode))
        return CLoadStr(text::PointTextTooLong).arg(point.code.left(40)).arg(longestCode);
    if (isTooLong(point.note, longestNote))
        return CLoadStr(text::PointTextTooLong).arg(point.note.left(40)).arg(longestNote);
    return {};
}

ImportPlan CoordinateImport::plan(const ImportOptions &options, const Progress &progress)
{
    ImportPlan plan;
    std::unordered_set<std::size_t> names; // by their hash: this is a forecast, the store compares the names themselves
    CoordinateLine line;
    m_file.begin(options.layout);
    for (qint64 count = 1; m_file.next(line); ++count) {
        if (count % linesBetweenNews == 0 && progress && !progress(m_file.progress())) {
            plan.isCancelled = true;
            break;
        }
        const bool isRepeated = line.problem.isEmpty() && !names.insert(qHash(line.point.name)).second;
        const bool isExisting = line.problem.isEmpty() && m_points.PointExists(line.point.name);
        plan.repeated += isRepeated;
        plan.existing += isExisting && !isRepeated;
        QString problem = problemOf(line, isExisting, options);
        if (problem.isEmpty() && isRepeated && !options.replaces)
            problem = CLoadStr(text::CoordinateLineNameRepeated).arg(line.point.name);
        if (problem.isEmpty() && !convert(line))
            problem = CLoadStr(text::CoordinateLineNotConverted).arg(line.point.name);
        if (problem.isEmpty()) {
            if (plan.points++ < qint64(rowsShown))
                plan.firstPoints.push_back(line.point);
            continue;
        }
        ++plan.refused;
        if (plan.problems.size() < mostProblems)
            plan.problems.push_back({line.number, problem});
    }
    return plan;
}

PointToStore CoordinateImport::pointOf(const CoordinateLine &line, const ImportOptions &options) const
{
    PointToStore point{.record = line.point, .replace = options.replaces, .updateSurface = false, .role = options.role,
        .dtmAttribute = EnumDTMAttributeType::determinebyfeature, .addToRecent = false};
    if (line.hasPosition())
        point.position = line.position;
    return point;
}

void CoordinateImport::writeRecords(const CoordinateLine &line, bool isExisting, RawRecords &records) const
{
    if (line.hasPosition()) {
        const auto metres = [this](double length) { return m_job.units.ConvertDistance(length, unit::Display, unit::Metre); };
        GnssPointRecord epoch;
        epoch.time = timeOfDay(m_job.now());
        epoch.latitude = line.position.latitude;
        epoch.longitude = line.position.longitude;
        epoch.height = metres(line.position.height);
        epoch.northDeviation = metres(line.position.northDeviation);
        epoch.eastDeviation = metres(line.position.eastDeviation);
        epoch.verticalDeviation = metres(line.position.verticalDeviation);
        epoch.quality = 1;
        records.WriteEpoch(epoch);
        records.WriteGnssPoint(line.point);
    } else if (isExisting) {
        records.WriteAddPoint(line.point); // stands against what the older records compute
    } else {
        records.WriteStorePoint(line.point);
    }
}

std::optional<Failure> CoordinateImport::run(const ImportOptions &options, Result &result, qint64 upToLine, const Progress &progress)
{
    // One stamp for all of them.
    const bool hasStamp = m_job.timeStamp;
    const QScopedValueRollback stamp(m_job.timeStamp, false);
    qint64 count = 0;
    const auto next = [&](PointToStore &point, RawRecords &records) {
        if (count == 0 && options.writesRecords) {
            records.WriteLine(QStringLiteral("Import Coordinate File: ") + m_file.path());
            if (hasStamp)
                records.WriteJob(false);
        }
        for (CoordinateLine line; m_file.next(line);) {
            if (++count % linesBetweenNews == 0 && progress && !progress(m_file.progress())) {
                result.isCancelled = true;
                return false;
            }
            if (upToLine && line.number >= upToLine)
                return false;
            const bool isExisting = m_points.PointExists(line.point.name);
            if (!problemOf(line, isExisting, options).isEmpty() || !convert(line))
                continue;
            if (options.writesRecords)
                writeRecords(line, isExisting, records);
            point = pointOf(line, options);
            result.lastName = point.record.name;
            ++result.stored;
            return true;
        }
        return false;
    };
    m_file.begin(options.layout);
    const auto failure = m_points.StorePoints(next);
    if (failure)
        result.stored = 0;
    return failure;
}
