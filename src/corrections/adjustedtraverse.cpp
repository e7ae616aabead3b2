#include "corrections/adjustedtraverse.h"

#include "corrections/closurereport.h"
#include "corrections/correction.h"
#include "corrections/editedrecords.h"
#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/text.h"
#include "job/notes/recordwords.h"
#include "job/notes/reprocessednote.h"
#include "job/notes/traversenotes.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "text_control.h"
#include "text_job.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <algorithm>

namespace {

// "--Adjusted,PNEND,OPLAST STATION,SNCLOSING STATION,BPCLOSING POINT,AZAZIMUTH,CK0,AK0" with the kinds of closing and
// adjustment.
const QString noteBegin = QStringLiteral("--Adjusted,PN");
enum NoteField { EndField = 1, LastStationField, StationField, BacksightField, AzimuthField, ClosingField, KindField };

/// In the raw data file, with the lines of its points.
struct Recorded {
    TraverseAdjustment adjustment;
    QString station, backsight; // that it closed on
    qsizetype line = 0;
    std::vector<qsizetype> points = {};
};

std::optional<Recorded> readNote(const QStringList &lines, qsizetype line)
{
    const QString &note = lines[line];
    if (!note.startsWith(noteBegin))
        return std::nullopt;
    const int closing = fieldOf(note, ClosingField).toInt(), kind = fieldOf(note, KindField).toInt();
    if (note.count(u',') != KindField || closing < 0 || closing > TraverseClosing::OnAzimuth || kind < 0
        || kind > TraverseAdjustment::Elevations)
        return std::nullopt;
    bool isNumber = false;
    const double azimuth = fieldOf(note, AzimuthField).toDouble(&isNumber);
    Recorded found{
        .adjustment = {.kind = TraverseAdjustment::Kind(kind),
            .closing = {.kind = TraverseClosing::Kind(closing), .typedAzimuth = isNumber ? azimuth : undefined},
            .traverse = {fieldOf(note, LastStationField), fieldOf(note, EndField)}},
        .station = fieldOf(note, StationField),
        .backsight = fieldOf(note, BacksightField),
        .line = line};
    const QString edited = editedComment({});
    for (++line; line < lines.size() && (isRemark(lines[line]) || isRecord(lines[line], "AP")); ++line) {
        const bool isOther = lines[line].startsWith(u"--") && !lines[line].startsWith(edited);
        if (isOther && !found.points.empty()) // an AP behind it has another reason
            break;
        if (isRecord(lines[line], "AP"))
            found.points.push_back(line);
    }
    return found;
}

void takePresentNames(Recorded &recorded, const QStringList &lines)
{
    QStringList &traverse = recorded.adjustment.traverse;
    for (QString *name : {&traverse.first(), &traverse.last(), &recorded.station, &recorded.backsight})
        *name = nameSince(lines, recorded.line, *name);
}

/// The note above an adjusted point whose elevation a benchmark has given; empty for others.
QString benchmarkNoteAbove(const QStringList &lines, qsizetype point)
{
    while (point > 0 && isRemark(lines[point - 1])) {
        const QString &remark = lines[--point];
        const auto note = remark.startsWith(u"--QM:") ? ReplayNote::read(remark.toUtf8()) : std::nullopt;
        if (note)
            return note->kind == ReplayNote::Benchmark ? remark : QString();
    }
    return {};
}

/// What an adjustment gives by the records that there are.
struct AdjustedThen {
    Traverse measured;
    QStringList closure;
    std::vector<Pnt> points;
};

/// The points as they were when the next record was written, with what was corrected since.
class PointsThen : public PointSource {
public:
    PointsThen(const CTDSRaw &raw, const QStringList &lines, const decltype(RecordChange::inserted) &inserted,
        PositionConverter *positions);

    std::optional<Pnt> pointRecord(const QString &name) const override
    {
        const auto point = m_points.constFind(name);
        return point == m_points.cend() ? std::nullopt : std::optional(point->record);
    }
    Traverse traverse(const Recorded &recorded) const
    {
        return {legs(recorded), closing(recorded), isEndAdjusted(recorded)};
    }
    /// A benchmark that was measured on one of its points since is no misclosure: the point and those behind it go
    /// along, and the corrections stay those of the measurements.
    AdjustedThen adjusted(const Recorded &recorded) const;

private:
    struct Point {
        Pnt record;
        bool isAdjusted = false;
    };
    TraverseClosing closing(const Recorded &recorded) const;
    std::vector<Pnt> legs(const Recorded &recorded) const;
    QHash<QString, double> raisedSince(const Recorded &recorded, QStringList &linesWithout) const;
    Traverse levelledBy(const QStringList &lines, const Recorded &recorded) const;
    bool isEndAdjusted(const Recorded &recorded) const
    {
        return m_points.value(recorded.adjustment.traverse.last()).isAdjusted;
    }

    const CTDSRaw &m_raw;
    const QStringList m_lines;
    const decltype(RecordChange::inserted) m_inserted;
    PositionConverter *const m_positions;
    CSurveyUtility m_units;
    double m_scale = 1;
    QHash<QString, Point> m_points;
    Sights m_sights;
};

PointsThen::PointsThen(const CTDSRaw &raw, const QStringList &lines, const decltype(RecordChange::inserted) &inserted,
    PositionConverter *positions)
    : m_raw(raw),
      m_lines(lines),
      m_inserted(inserted),
      m_positions(positions)
{
    Progress::Part reading(raw.progress());
    RawReplay replay = raw.newReplay(ReplayMode::RecomputeAll, positions);
    replay.keepSights();
    replay.readAll(lines, inserted, reading);
    const ReplayResult result = replay.finish([this](const ReplayedPoint &point) {
        m_points.insert(point.record.name, {point.record, point.role == EnumSurveyRoleType::calculated});
    });
    m_sights = result.sights;
    m_units = result.state.units;
    m_scale = result.state.scale.cogoCalc_getScaleFactor();
}

TraverseClosing PointsThen::closing(const Recorded &recorded) const
{
    TraverseClosing closing = recorded.adjustment.closing;
    closing.station = pointRecord(recorded.station);
    closing.backsight = pointRecord(recorded.backsight);
    return closing;
}

std::vector<Pnt> PointsThen::legs(const Recorded &recorded) const
{
    const QString &end = recorded.adjustment.traverse.last(), &lastStation = recorded.adjustment.traverse.first();
    Sights sights = m_sights;
    if (const auto last = sights.find(end); last != sights.end() && last->station != lastStation)
        last->occupied = std::exchange(last->station, lastStation);
    return pointsOf(traverseTo(end, sights), sights, *this);
}

/// The elevations that benchmarks have given its points.
QHash<QString, double> PointsThen::raisedSince(const Recorded &recorded, QStringList &linesWithout) const
{
    QStringList traverse;
    for (const Pnt &point : legs(recorded))
        traverse << point.name;
    QHash<QString, double> raised;
    for (qsizetype line = recorded.line; line < m_lines.size(); ++line) {
        const QString &record = m_lines[line];
        if (!isRecord(record, "AP") || benchmarkNoteAbove(m_lines, line).isEmpty())
            continue;
        const QString name = nameSince(m_lines, line, fieldOf(record, 1));
        if (traverse.indexOf(name) < 1) // its start is known, and it closes otherwise from there
            continue;
        raised[name] = numberIn(record, elevationField);
        linesWithout[line] = QStringLiteral("--");
    }
    return raised;
}

/// With the elevations that these records give. Those of adjustments in plan only tell them again.
Traverse PointsThen::levelledBy(const QStringList &lines, const Recorded &recorded) const
{
    QStringList measured = lines;
    for (qsizetype line = 0; line < recorded.line; ++line) {
        const auto former = readNote(lines, line);
        if (!former || former->adjustment.kind == TraverseAdjustment::Elevations)
            continue;
        for (const qsizetype point : former->points)
            measured[point] = QStringLiteral("--");
    }
    std::vector<Pnt> points = legs(recorded);
    const std::vector<Pnt> levels = PointsThen(m_raw, measured, m_inserted, m_positions).legs(recorded);
    for (std::size_t point = 0; point < std::min(points.size(), levels.size()); ++point)
        points[point].z = isDefined(levels[point].z) ? levels[point].z : points[point].z; // only a benchmark gives it
    return {points, closing(recorded), isEndAdjusted(recorded)};
}

AdjustedThen PointsThen::adjusted(const Recorded &recorded) const
{
    QStringList lines = m_lines;
    const QHash<QString, double> raised = raisedSince(recorded, lines);
    const Traverse measured = raised.isEmpty() ? traverse(recorded) : levelledBy(lines, recorded);
    std::vector<Pnt> adjusted = recorded.adjustment.adjust(measured);
    double lift = 0;
    for (Pnt &point : adjusted) {
        lift = raised.contains(point.name) ? raised[point.name] - point.z : lift;
        point.z += lift;
    }
    return {measured, ClosureReport(measured, m_units, m_scale).lines(closing(recorded)), adjusted};
}

/// Whether the file has the points as they were adjusted from this traverse.
bool isAsRecorded(const std::vector<Pnt> &adjusted, const QStringList &lines, const std::vector<qsizetype> &points,
    bool isInPlan = false)
{
    constexpr double rounding = 0.005; // of all the sights that led there
    const auto isSame = [&](const Pnt &point, qsizetype line) {
        PntXYZ recorded = recordedPlace(lines[line]);
        recorded.z = isInPlan ? point.z : recorded.z;
        return point.IsNear(recorded, rounding);
    };
    return !points.empty() && std::ranges::equal(adjusted, points, isSame);
}

/// Where the closure begins that the surveyor saw before he adjusted.
qsizetype beginOfClosure(const QStringList &lines, qsizetype adjustment)
{
    const QString title = QStringLiteral("--") + recordWords::traverseClosure;
    qsizetype begin = adjustment;
    while (begin > 0 && isRemark(lines[begin]) && lines[begin] != title)
        --begin;
    return lines[begin] == title ? begin : adjustment;
}

/// The comment that begins so, among those from this line on, ends so now.
void followRemark(QStringList &lines, qsizetype from, const QString &begin, const QString &end)
{
    const QString remark = QStringLiteral("--") + begin;
    for (; from < lines.size() && isRemark(lines[from]); ++from) {
        if (lines[from].startsWith(remark))
            lines[from] = remark + end;
    }
}

void followPlace(QString &record, const PntXYZ &before, const PntXYZ &now)
{
    constexpr int decimals = 4;
    QStringList fields = record.split(u',');
    for (const auto &[field, was, is] :
        {std::tuple(northField, before.y, now.y), {eastField, before.x, now.x}, {elevationField, before.z, now.z}}) {
        const double moved = numberIn(record, field) + is - was;
        const bool isNew = isDefined(is) && !isDefined(moved); // such as an elevation that nobody knew
        if (isNew || std::abs(is - was) > recordedPrecision)
            fields[field] = fields[field].left(2) + QString::number(isNew ? is : moved, 'f', decimals);
    }
    record = fields.join(u',');
}

void followClosure(QStringList &lines, qsizetype adjustment, const QStringList &before, const QStringList &now)
{
    const qsizetype title = beginOfClosure(lines, adjustment);
    for (qsizetype line = 0; line < std::min(before.size(), now.size()); ++line) {
        const qsizetype label = now[line].indexOf(u':') + 1;
        if (now[line] != before[line])
            followRemark(lines, title, now[line].first(label), now[line].sliced(label));
    }
}

/// Something above the line is another one.
bool isReached(const RecordChange &change, qsizetype line)
{
    return (!change.inserted.empty() && change.inserted.front().first <= line)
        || !std::equal(change.before.begin(), change.before.begin() + line, change.after.begin());
}

} // namespace

int TraverseAdjustment::text() const
{
    constexpr int texts[] = {text::TravAnglesNote, text::TravCoordinatesNote, text::TravElevationsNote};
    return texts[kind];
}

std::vector<Pnt> TraverseAdjustment::adjust(const Traverse &measured) const
{
    return kind == Angles     ? measured.adjustedByAngles()
        : kind == Coordinates ? measured.adjustedByCompassRule()
                              : measured.adjustedElevations();
}

double TraverseAdjustment::misclosure(const Traverse &measured) const
{
    const PntXYZ &known = measured.known(), &computed = measured.computed();
    return kind == Angles     ? measured.angularMisclosure()
        : kind == Coordinates ? std::hypot(computed.x - known.x, computed.y - known.y)
                              : measured.verticalMisclosure();
}

QString TraverseAdjustment::textOf(double misclosure, const CSurveyUtility &units) const
{
    constexpr int labels[] = {text::TravAngular, text::TravLinear, text::TravVertical};
    const QString value = kind == Angles ? units.FormatAngle(misclosure) : units.FormatDistance(misclosure);
    return CLoadStr(labels[kind]) + QStringLiteral(": ") + withSpacedUnits(value);
}

void TraverseAdjustment::write(RawRecords &records, const std::vector<Pnt> &adjusted) const
{
    const auto nameOf = [](const std::optional<Pnt> &point) { return inRecord(point.value_or(Pnt()).name); };
    const QString azimuth
        = isDefined(closing.typedAzimuth) ? QString::number(closing.typedAzimuth, 'g', 17) : QString();
    records.putLine(QString(noteBegin + inRecord(traverse.last()) + ",OP" + inRecord(traverse[traverse.size() - 2])
        + ",SN" + nameOf(closing.station) + ",BP" + nameOf(closing.backsight) + ",AZ" + azimuth + ",CK"
        + QString::number(closing.kind) + ",AK" + QString::number(kind))
                        .toUtf8());
    constexpr QLatin1StringView words[]
        = {recordWords::anglesAdjusted, recordWords::coordinatesAdjusted, recordWords::elevationsAdjusted};
    records.WriteLine(words[kind]);
    for (const Pnt &point : adjusted)
        records.WriteAddPoint(point);
}

QStringList remarksOn(const std::vector<AdjustedAgain> &traverses, const CSurveyUtility &units)
{
    QMap<QString, QStringList> told;
    for (const auto &[adjustment, before, now] : traverses) {
        const QString is = adjustment.textOf(now, units), was = adjustment.textOf(before, units);
        QStringList &misclosures = told[adjustment.traverse.last()];
        if (is != was)
            misclosures << CLoadStr(text::TravMisclosureNow).arg(is, was.section(QStringLiteral(": "), 1));
    }
    QStringList parts;
    for (const auto &[end, misclosures] : told.asKeyValueRange())
        parts << (QStringList(CLoadStr(text::TravAdjustedAgain).arg(end)) + misclosures).join(u'\n');
    return parts;
}

bool isAdjustment(const QString &line) { return line.startsWith(noteBegin); }

/// Where measured points lie since their base was corrected, the site fitted anew, or a benchmark measured from them:
/// there from the start.
static QStringList placesSince(const QStringList &lines, qsizetype line)
{
    QStringList places, adjusted;
    for (; line < lines.size(); ++line) {
        const QString benchmark = isRecord(lines[line], "AP") ? benchmarkNoteAbove(lines, line) : QString();
        if (!benchmark.isEmpty())
            places << benchmark << lines[line];
        else if (isRecord(lines[line], "AP"))
            adjusted << lines[line];
        else if (lines[line].startsWith(QLatin1String(reprocessedNote)))
            places << std::exchange(adjusted, {});
        else if (!isRemark(lines[line]))
            adjusted.clear();
    }
    return places;
}

bool movesMeasuredPoints(const QStringList &records) { return !placesSince(records, 0).isEmpty(); }

std::map<qsizetype, QString> raisedOtherwise(const RecordChange &change)
{
    std::map<qsizetype, QString> raised;
    bool isAdjusted = false;
    for (qsizetype line = 0; line < change.before.size(); ++line) {
        const QString &record = change.before[line];
        isAdjusted = isAdjusted || isAdjustment(record);
        if (isAdjusted && isRecord(record, "AP")
            && fieldOf(change.after[line], elevationField) != fieldOf(record, elevationField)
            && !benchmarkNoteAbove(change.before, line).isEmpty())
            raised.emplace(line, change.after[line]);
    }
    return raised;
}

std::optional<AdjustedAgain> followAdjustment(const CTDSRaw &raw, RecordChange &change, qsizetype line,
    const QStringList &coming, const std::map<qsizetype, QString> &raised, PositionConverter *positions)
{
    const auto recorded = readNote(change.after, line);
    const auto isUntouched = [&](qsizetype point) { return change.before[point] == change.after[point]; };
    const auto firstRaised = raised.upper_bound(line);
    if (!recorded || !std::ranges::all_of(recorded->points, isUntouched)
        || (coming.isEmpty() && firstRaised == raised.end() && !isReached(change, line)))
        return std::nullopt;
    const TraverseAdjustment &adjustment = recorded->adjustment;
    const AdjustedThen before
        = PointsThen(raw, change.before.first(line) + placesSince(change.before, line), {}, positions)
              .adjusted(*recorded);
    const bool isInPlan = adjustment.kind != TraverseAdjustment::Elevations;
    if (!isAsRecorded(before.points, change.before, recorded->points, isInPlan)) // older files leave elevations behind
        return std::nullopt;
    decltype(RecordChange::inserted) inserted = change.inserted;
    std::erase_if(inserted, [line](const auto &record) { return record.first > line; });
    QStringList later = change.before;
    for (auto record = firstRaised; record != raised.end(); ++record)
        later[record->first] = record->second;
    const QStringList lines = change.after.first(line) + placesSince(later, line) + placesSince(coming, 0);
    const AdjustedThen now = PointsThen(raw, lines, inserted, positions).adjusted(*recorded);
    if (now.points.size() != before.points.size())
        return std::nullopt;
    followClosure(change.after, line, before.closure, now.closure);
    for (std::size_t point = 0; point < now.points.size(); ++point) {
        followPlace(change.after[recorded->points[point]], before.points[point], now.points[point]);
        change.adjusted.insert(recorded->points[point]);
    }
    if (std::ranges::all_of(recorded->points, isUntouched))
        return std::nullopt;
    Recorded present = *recorded;
    takePresentNames(present, change.before);
    return AdjustedAgain{
        present.adjustment, adjustment.misclosure(before.measured), adjustment.misclosure(now.measured)};
}
