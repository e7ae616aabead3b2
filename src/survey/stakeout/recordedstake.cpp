#include "survey/stakeout/recordedstake.h"

#include "datamodel/xml/enumerations.h"
#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "job/notes/replaynote.h"
#include "job/notes/reprocessednote.h"
#include "job/notes/sitemove.h"
#include "job/notes/stakednote.h"
#include "job/notes/storednote.h"
#include "job/points/pointstore.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"
#include "job/replay/recordedpoints.h"
#include "job/replay/stakedplaces.h"
#include "survey/stakeout/stakefollowing.h"
#include "survey/stakeout/stakereader.h"
#include "survey/stakeout/stakereport.h"

#include <set>
#include <span>
#include <unordered_map>

using enum RecordedStake::Kind;

namespace {

/// The stakes of the records. One goes again when the surveyor took it back.
class StakeRows {
public:
    /// The next record, and the stake that it closes.
    void read(const RawFields &fields, QByteArrayView record, qint64 line, const std::optional<RecordedStake> &stake);

    /// Whether stakes lie where only their shots or GNSS positions lead.
    bool needsShots(const CSvPnts &points) const;
    /// Those whose points are still there lie where these are now. Those that were only recorded, deleted or staked
    /// anew lie where their records lead; `shots` has their places by line.
    std::vector<RecordedStake> stakes(const CSvPnts &points, const QHash<qint64, Pnt> &shots,
        const CSurveyUtility &units, const StakeSources &project) const;

private:
    using Point = RecordedPoints::Value;
    struct Row {
        RecordedStake stake;
        qint64 line; // of the record that closes it
        Point point; // that it is; 0 for none
        Point design;
        Point designNow = design; // in its place, when it was edited or replaced
        Point metDesign = 0; // the first of these with the elevation that was typed for the stake
        Point station = 0; // of one that is no point, and turns with that
        std::vector<Point> lineThen = {}, ofLine = {}; // the points that it runs through, and those in their places
        QStringList lineNamesThen = {}, lineNames = {}; // that they had first, and last
        bool isFromMeasured = false; // points, of which the design was made
        std::optional<Pnt> corrected = {}; // by hand
        std::optional<SiteMove> moved = {}; // since it was set
        std::optional<SiteMove> movedBefore = {}; // the last time, which can be undone
    };
    struct Place {
        QVarLengthArray<qint64, 1> lines = {}; // of its rows: one lath may mark several heights
        std::optional<Pnt> corrected = {};
        QList<qsizetype> marksBefore = {}; // each step that was not taken back, of these rows
    };
    bool isToldAgain(const RecordedStake &stake);
    Row *rowAt(qint64 line);
    std::vector<Row *> rowsThatAre(Point point);
    void endPoint(Point point);
    void setAnew(Point before, Point now, Point design);
    void rename(Point point, const QString &name);
    void putBack(Point taken, const ReplayNote &note);
    void correctByHand(Point point);
    void moveWithSite(const ReplayNote &note);
    void passOn(Point before, Point now, double elevation = undefined);
    void partMarks(Point now, const QString &former);
    static void setApart(std::vector<Row *> marks, double elevation);
    static void followTypedElevation(Row &row, Point now, double elevation);
    bool isFromMeasured(const Row &row) const;
    Pnt recordedPlace(const Row &row, const QHash<qint64, Pnt> &shots) const;
    /// Of the points that stakes are, mark or lie between.
    QHash<Point, QString> presentNames(const CSvPnts &points) const;

    std::vector<Row> m_rows;
    std::unordered_map<Point, std::set<qint64>> m_rowsOf; // by line: those that mark it, or follow it otherwise
    RecordedPoints m_points;
    QStringList m_linePoints; // of the next stake
    QSet<QString> m_recorded; // stakes that are no points
    QHash<Point, Place> m_places; // of all points that were stakes
    struct Replaced {
        Point before = 0; // that was a stake
        PntXYZ place = {}; // of the one that has its name since
    };
    QHash<Point, Replaced> m_replaced; // by that one; many may move in one step
    QHash<QString, Pnt> m_leaving; // which the next records delete
    QHash<Point, Pnt> m_deleted; // where they lay last
    QHash<Point, Point> m_passedOn; // by the points that stakes follow now, those before them
    QHash<QString, Point> m_vacated; // the names that deleted points had, until others get them
    QSet<Point> m_measured; // by a receiver
    QSet<Point> m_stations; // from which stakes were observed that are no points
    QHash<Point, PntXYZ> m_adjusted; // where points were computed anew last
    qint64 m_reprocessed = 0; // so far GNSS points lie where a later local transformation put them
};

void StakeRows::read(
    const RawFields &fields, QByteArrayView record, qint64 line, const std::optional<RecordedStake> &stake)
{
    if (record.startsWith(reprocessedNote))
        m_reprocessed = line;
    if (const auto computed = ComputedNote::read(record); computed && computed->point.isEmpty())
        m_linePoints += computed->bases; // many stand in several records
    const auto note = ReplayNote::read(record);
    const Point before = note ? m_points.named().find(note->name) : 0;
    if (const auto stored = record.startsWith("--Stored,") ? StoredNote::read(record) : std::nullopt)
        m_leaving.insert(stored->point, Pnt(stored->place));
    if (QString deleted; fields.is("DP") && fields.text(1, "PN", deleted)) {
        const Point point = m_points.named().find(deleted.trimmed());
        endPoint(point);
        if (point != 0)
            m_vacated.insert(deleted.trimmed(), point);
        if (const Pnt place = m_leaving.take(deleted.trimmed()); point != 0 && crds_xyDefined(place))
            m_deleted.insert(point, place);
    }
    const auto told = m_points.read(fields, record);
    if (told) {
        const PntXYZ place{
            recordedNumber(fields, 3, "E "), recordedNumber(fields, 2, "N "), recordedNumber(fields, 4, "EL")};
        if (told->before != told->point && m_places.contains(told->before))
            m_replaced.insert(told->point, {told->before, place});
        const Point deleted = m_vacated.take(told->name), former = told->before != 0 ? told->before : deleted;
        if (former != 0 && told->point != former)
            passOn(former, m_points.use(told->name), place.z);
        else if (told->before != 0 && fields.is("AP"))
            m_adjusted.insert(told->point, place);
        if (fields.is("GS") || fields.is("GK"))
            m_measured.insert(told->point);
    }
    if (stake && !isToldAgain(*stake)) {
        const Point point = stake->isEarlier ? m_points.use(stake->staked.name) : told ? told->point : 0;
        if (told)
            setAnew(told->before, point, m_points.use(stake->design.name.trimmed())); // maybe at its very place
        if (told && told->before == point)
            m_places.remove(point);
        m_rows.push_back({*stake, line, point, m_points.use(stake->design.name.trimmed())});
        if (const auto earlier = StakedNote::read(record))
            m_rows.back().moved = earlier->moved;
        if (QString station; point == 0 && fields.is("SK") && fields.text(1, "OP", station))
            m_stations.insert(m_rows.back().station = m_points.use(station.trimmed()));
        if (point != 0)
            m_places[point].lines.push_back(line);
        for (const QString &name : std::as_const(m_linePoints))
            m_rows.back().ofLine.push_back(m_points.use(name));
        m_rows.back().lineThen = m_rows.back().ofLine;
        m_rows.back().lineNamesThen = m_rows.back().lineNames = m_linePoints;
        m_rows.back().isFromMeasured = isFromMeasured(m_rows.back());
        std::vector<Point> followed = m_rows.back().ofLine;
        followed.insert(followed.end(), {m_rows.back().design, m_rows.back().station});
        for (const Point each : followed) {
            if (each != 0)
                m_rowsOf[each].insert(line);
        }
    }
    if (fields.is("SK") || fields.is("GK") || StakedNote::read(record))
        m_linePoints.clear();
    if (!note)
        return;
    if (const auto place = m_places.find(before); note->kind == ReplayNote::Step && place != m_places.end())
        place->marksBefore.push_back(place->lines.size());
    if (note->kind == ReplayNote::OtherMark)
        return partMarks(before, note->text);
    if (note->kind != ReplayNote::Rename) // a step that is undone
        passOn(before, m_points.named().find(note->name));
    if (note->kind == ReplayNote::TakeBack || note->kind == ReplayNote::Restore)
        putBack(before, *note);
    if (note->kind == ReplayNote::Remember || note->kind == ReplayNote::Restore)
        moveWithSite(*note);
    else if (note->kind == ReplayNote::Rename && before != 0) {
        passOn(m_vacated.take(inRecord(note->text)), before);
        rename(before, inRecord(note->text));
    } else if (note->kind == ReplayNote::Traits
        && PointTraits::fromText(note->text).role == EnumSurveyRoleType::storedDuringStakeOut)
        correctByHand(m_points.named().find(note->name));
}

/// A file that was begun later tells those of the ones before it, which may have been read, too.
bool StakeRows::isToldAgain(const RecordedStake &stake)
{
    if (const Point peg = m_points.named().find(stake.staked.name.trimmed()); peg != 0 && stake.isEarlier)
        return m_places.contains(peg);
    // Parallel lines have the same stations, and many columns a mark at the same height.
    QStringList key{stake.day.toString(Qt::ISODate), stake.design.name, stake.recipe, stake.recordedAs};
    for (const double value : {stake.northDifference, stake.eastDifference, stake.elevationDifference})
        key << QString::number(value);
    const bool isKnown = m_recorded.contains(key.join(u'\n'));
    m_recorded << key.join(u'\n');
    return isKnown && stake.isEarlier;
}

void StakeRows::rename(Point point, const QString &name)
{
    for (Row &row : m_rows) {
        if (row.point == point)
            row.stake.staked.name = name;
        if (row.designNow == point)
            row.stake.design.name = name;
        for (std::size_t i = 0; i < row.ofLine.size(); ++i)
            row.lineNames[qsizetype(i)] = row.ofLine[i] == point ? name : row.lineNames[qsizetype(i)];
    }
}

StakeRows::Row *StakeRows::rowAt(qint64 line)
{
    const auto row = std::ranges::lower_bound(m_rows, line, {}, &Row::line);
    return row == m_rows.end() || row->line != line ? nullptr : &*row;
}

std::vector<StakeRows::Row *> StakeRows::rowsThatAre(Point point)
{
    std::vector<Row *> rows;
    const auto place = m_places.constFind(point);
    if (place == m_places.cend())
        return rows;
    for (const qint64 line : place->lines)
        if (Row *row = rowAt(line)) // else taken back
            rows.push_back(row);
    return rows;
}

/// It was deleted.
void StakeRows::endPoint(Point point)
{
    for (Row *row : rowsThatAre(point))
        row->stake.isGone = true;
}

/// Who sets a lath anew for one of its heights leaves the others on it. Else another stake has its place.
void StakeRows::setAnew(Point before, Point now, Point design)
{
    const std::vector<Row *> rows = rowsThatAre(before);
    const auto isFor = [design](const Row *row) { return row->designNow == design; };
    const bool isSameLath = design != 0 && now != 0 && now != before && std::ranges::any_of(rows, isFor);
    for (Row *row : rows) {
        if (!isSameLath || isFor(row)) {
            row->stake.isGone = true;
            continue;
        }
        row->point = now;
        m_places[now].lines.push_back(row->line);
    }
}

/// A step has brought the one that is taken. The name is that of the point before again.
void StakeRows::putBack(Point taken, const ReplayNote &note)
{
    const Point now = m_points.named().find(note.name);
    const Place last = m_places.value(taken);
    if (const auto before = m_places.find(now);
        note.kind == ReplayNote::TakeBack && before != m_places.end() && !before->marksBefore.isEmpty())
        before->lines.resize(before->marksBefore.takeLast());
    const Place place = m_places.value(now);
    for (Row *row : rowsThatAre(now)) {
        row->stake.staked.name = note.name;
        row->stake.isGone = false;
        row->point = now;
        row->corrected = place.corrected;
    }
    for (const qint64 line : last.lines)
        if (const Row *gone = place.lines.contains(line) ? nullptr : rowAt(line))
            m_rows.erase(m_rows.begin() + (gone - m_rows.data()));
}

/// The surveyor has put the stake's point elsewhere, and it is still the stake.
void StakeRows::correctByHand(Point point)
{
    const Replaced replaced = m_replaced.take(point);
    if (!m_places.contains(replaced.before) || m_places.contains(point))
        return;
    Place place = m_places[replaced.before];
    for (Row *row : rowsThatAre(replaced.before)) {
        row->point = point;
        if (crds_xyDefined(replaced.place)) // else it was measured again
            row->corrected = Pnt(replaced.place);
        place.corrected = row->corrected;
    }
    m_places.insert(point, place);
}

/// Points and stakes are turned in one step. Its undoing puts the stake back beside its point, too.
void StakeRows::moveWithSite(const ReplayNote &note)
{
    const auto move = note.kind == ReplayNote::Remember ? SiteMove::fromText(note.text) : std::nullopt;
    const auto turn = [&](Row &row) {
        if (note.kind == ReplayNote::Restore)
            row.moved = row.movedBefore;
        else
            row.movedBefore = row.moved;
        if (move)
            row.moved = row.moved.value_or(SiteMove()).followedBy(*move);
    };
    const Point point = m_points.named().find(note.name);
    for (Row *row : rowsThatAre(point))
        turn(*row);
    for (Row &row : m_stations.contains(point) ? std::span(m_rows) : std::span<Row>()) {
        if (row.station == point)
            turn(row);
    }
}

/// Their point had no elevation when they were typed, and gets its first one. That is the nearest of theirs; the
/// others, such as reference marks on the laths, were as far above it or below.
void StakeRows::setApart(std::vector<Row *> marks, double elevation)
{
    std::erase_if(marks, [](const Row *row) { return !row->stake.besidePoint || !row->stake.besidePoint->isForNone; });
    if (marks.size() < 2 || !isDefined(elevation))
        return;
    const auto typedFor = [](const Row *row) { return *row->stake.besidePoint->elevation; };
    const double nearest = typedFor(
        *std::ranges::min_element(marks, {}, [&](const Row *row) { return std::abs(typedFor(row) - elevation); }));
    for (Row *row : marks) {
        const double above = typedFor(row) - nearest;
        if (std::abs(above) > stakeRounding)
            std::tie(row->stake.besidePoint->above, row->stake.besidePoint->isForNone) = std::pair(above, false);
    }
}

/// Its point lies there now, or its last step was taken back.
void StakeRows::followTypedElevation(Row &row, Point now, double elevation)
{
    const PointPlace &place = *row.stake.besidePoint;
    const double before = place.elevation.value_or(undefined) - place.above; // of the point
    const bool isBack = isDefined(elevation) ? std::abs(elevation - before) <= recordedPrecision
                                             : row.metDesign == row.designNow && now != row.designNow;
    if (isBack)
        row.metDesign = 0;
    else if (row.metDesign == 0 && place.isMetBy(elevation))
        row.metDesign = now;
}

/// A line runs on through the point that has the place of one of its own, and a stake marks it.
void StakeRows::passOn(Point before, Point now, double elevation)
{
    if (before == 0 || now == 0 || before == now)
        return;
    auto followers = m_rowsOf.extract(before);
    if (followers.empty())
        return;
    std::vector<Row *> marks;
    for (const qint64 line : followers.mapped()) {
        Row *const row = rowAt(line);
        if (!row) // taken back
            continue;
        std::ranges::replace(row->ofLine, before, now);
        if (row->designNow == before)
            marks.push_back(row);
        row->station = row->station == before ? now : row->station;
    }
    m_rowsOf[now].merge(followers.mapped());
    m_passedOn.insert(now, before);
    setApart(marks, elevation);
    for (Row *row : marks) {
        if (row->stake.besidePoint)
            followTypedElevation(*row, now, elevation);
        row->designNow = now;
    }
    if (m_stations.contains(before))
        m_stations.insert(now);
}

/// The name stands for another mark on the ground now, and stakes keep to the one that they were set by.
void StakeRows::partMarks(Point now, const QString &former)
{
    const Point before = m_passedOn.take(now);
    if (before == 0)
        return;
    passOn(now, before);
    rename(before, former);
}

/// Its design point, or all points of its line, by a receiver.
bool StakeRows::isFromMeasured(const Row &row) const
{
    const auto isMeasured = [this](Point point) { return m_measured.contains(point); };
    return row.design != 0 ? isMeasured(row.design)
                           : !row.ofLine.empty() && std::ranges::all_of(row.ofLine, isMeasured);
}

QHash<StakeRows::Point, QString> StakeRows::presentNames(const CSvPnts &points) const
{
    QSet<Point> wanted;
    for (const Row &row : m_rows) {
        wanted << row.point << row.design << row.designNow;
        wanted.unite({row.ofLine.begin(), row.ofLine.end()});
    }
    QHash<Point, QString> names;
    for (const auto &[recorded, point] : m_points.named().present().asKeyValueRange()) {
        if (!wanted.contains(point)) // most of half a million
            continue;
        if (const QString name = points.nameInRecords(recorded); points.PointExists(name))
            names.insert(point, name);
    }
    return names;
}

bool StakeRows::needsShots(const CSvPnts &points) const
{
    const QHash<Point, QString> names = presentNames(points);
    return std::ranges::any_of(m_rows, [&](const Row &row) {
        const bool isRecordedPlace = crds_xyDefined(row.stake.staked) && row.line > m_reprocessed;
        return !row.stake.isEarlier && !isRecordedPlace && !names.contains(row.point);
    });
}

/// Of a stake that is no point by now. Where an earlier one lies by a later local transformation, nobody can tell.
Pnt StakeRows::recordedPlace(const Row &row, const QHash<qint64, Pnt> &shots) const
{
    if (row.stake.isEarlier && row.line < m_reprocessed)
        return Pnt();
    return row.corrected.value_or(shots.value(row.line, row.stake.staked));
}

/// The way to its design is turned with the site.
void turnTold(RecordedStake &stake, const SiteMove &move)
{
    auto &[north, east, up, grade, missesCatch] = stake.told;
    const PntXYZ way = traversed({0, 0}, azm({0, 0}, {east, north}) + move.turn, std::hypot(north, east) * move.scale);
    std::tie(north, east) = std::pair(way.y, way.x);
}

std::vector<RecordedStake> StakeRows::stakes(const CSvPnts &points, const QHash<qint64, Pnt> &shots,
    const CSurveyUtility &units, const StakeSources &project) const
{
    const QHash<Point, QString> names = presentNames(points);
    std::vector<RecordedStake> stakes;
    std::pair<const RecordedStake *, std::size_t> slopeStake; // the last one as recorded, and its row
    for (const Row &row : m_rows) {
        RecordedStake &stake = stakes.emplace_back(row.stake);
        const bool isOwnSlope = stake.kind >= SlopeStake && tellsOwnSlope(row.stake);
        stake.told = {stake.northDifference, stake.eastDifference, stake.elevationDifference, stake.gradeDifference};
        for (std::size_t i = 0; i < row.ofLine.size(); ++i) // one may have been deleted and typed anew
            stake.linePoints << names.value(row.ofLine[i], points.nameInRecords(row.lineNames[qsizetype(i)].trimmed()));
        renameLine(stake, row.lineNamesThen);
        partLinePoints(stake);
        const auto point = points.pointRecord(names.value(row.point));
        stake.isPoint = point.has_value();
        stake.isMovedByHand = row.corrected && !row.moved && !m_measured.contains(row.point);
        if (row.moved) {
            moveDesign(stake, *row.moved, units);
            turnTold(stake, *row.moved);
            stake.turnedBy = row.moved->turn;
        }
        stake.designPoint = row.designNow;
        stake.hasMetDesign = row.metDesign != 0;
        stake.wanting = stake.design.code;
        if (stake.besideLine && stake.kind >= SlopeStake)
            stake.wanted = stake.besideLine->hinge;
        if (point)
            stake.staked.code = point->code;
        const Pnt now = point ? *point : recordedPlace(row, shots);
        if (row.isFromMeasured && !names.contains(row.design))
            carryRecorded(
                stake, row.stake.staked, row.point == 0 ? PntXYZ(now) : m_adjusted.value(row.point, row.stake.staked));
        // One that a receiver had measured would lie elsewhere under a later local transformation.
        const bool isElevationOfPoint = row.designNow == 0 && row.ofLine.size() == 1;
        const Point design = isElevationOfPoint ? row.ofLine.front() : row.designNow;
        if (!row.isFromMeasured && !names.contains(design) && m_deleted.contains(design))
            stake.deletedDesign = m_deleted[design];
        stake.designThen = stake.design;
        followCorrections(stake, point.has_value(), now, points, units, project);
        // It lay elsewhere than the records of the stake have it, and nobody has typed it anew.
        const auto isGone = [&](Point then, Point now, const QString &name) {
            const bool isAway = !names.contains(now) && !points.PointExists(points.nameInRecords(name.trimmed()));
            stake.isDesignDeleted |= isAway && now != 0 && stake.kind < SlopeStake; // whose hinge is no point
            return now != then && isAway;
        };
        stake.isDesignGone |= isGone(row.design, row.designNow, stake.design.name);
        for (std::size_t i = 0; i < std::size_t(stake.linePoints.size()); ++i)
            stake.isDesignGone |= isGone(row.lineThen[i], row.ofLine[i], row.lineNames[qsizetype(i)]);
        if (isOwnSlope)
            slopeStake = {&row.stake, stakes.size() - 1};
        else if (slopeStake.first && isHubOf(row.stake, *slopeStake.first)) {
            const RecordedStake &inFront = stakes[slopeStake.second];
            takeSlope(stake, inFront);
            stake.missesCatch = inFront.missesCatch;
            stake.told.missesCatch = inFront.told.missesCatch;
            stake.hubOf = slopeStake.second;
        }
    }
    return stakes;
}

/// As its note names it by now.
RecordedStake earlierStake(RecordedStake stake, const StakedNote &note)
{
    stake.isEarlier = true;
    stake.staked.name = note.stake;
    stake.design.name = note.design;
    return stake;
}

/// Where it was to stand beside its point.
void takePointPlace(RecordedStake &stake, const CSurveyUtility &units)
{
    if (stake.kind != PointStake)
        return;
    if (stake.design.name.trimmed().isEmpty()) {
        if (stake.overPoint = PointPlace::read(stake.recipe); stake.overPoint)
            stake.recipe.clear(); // it marks no place
        return;
    }
    stake.besidePoint = PointPlace::read(stake.recipe);
    if (!stake.besidePoint)
        stake.besidePoint = PointPlace::inWords(stake.design.code, stake.design.z, units);
}

QString settingOf(const RecordedStake &stake, const QDate &day)
{
    QStringList words{day.toString(Qt::ISODate)};
    for (const double value : {stake.design.y, stake.design.x, stake.design.z, stake.northDifference,
             stake.eastDifference, stake.elevationDifference, stake.gradeDifference})
        words << QString::number(value, 'f', 3);
    if (!crds_xyDefined(stake.design)) // many on one surface have the same height
        words << stake.recordedAs;
    return words.join(u' ');
}

[[nodiscard]] std::optional<Failure> readRows(CSvPnts &points, const CSurveyUtility &units, StakeRows &rows)
{
    struct {
        double scale = undefined;
        QDate day;
    } inForce[2]; // in this file, and for an earlier stake
    StakeReader reader;
    std::optional<RecordedStake> earlier;
    const auto read = [&](qint64 line, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return reader.forget();
        const QByteArrayView ofEarlier = recordOfEarlierStake(record);
        const bool isEarlier = !ofEarlier.isEmpty();
        const QByteArrayView plain = isEarlier ? ofEarlier : record, ofLine = recordOfLineStake(plain);
        const RawFields fields(ofLine.isEmpty() ? plain : ofLine);
        auto &[scale, day] = inForce[isEarlier];
        if (fields.is("MO"))
            fields.number(3, "SF", scale);
        if (QString date; fields.is("JB") && fields.text(2, "DT", date))
            day = QDate::fromString(date, QStringLiteral("MM-dd-yyyy"));
        auto stake = reader.read(fields, !ofLine.isEmpty());
        if (stake) {
            stake->recordedAs = stake->staked.name.trimmed();
            if (stake->recordedAs.isEmpty())
                stake->recordedAs = recordText(plain);
            stake->set = settingOf(*stake, day);
            followScale(*stake, scale);
            stake->scale = isDefined(scale) ? scale : 1;
            stake->day = day;
            takePointPlace(*stake, units);
        }
        if (isEarlier)
            earlier = std::exchange(stake, std::nullopt);
        else if (const auto note = earlier ? StakedNote::read(record) : std::nullopt)
            stake = earlierStake(*std::exchange(earlier, std::nullopt), *note);
        rows.read(RawFields(record), record, line, stake);
    };
    return points.raw().readRecords(read);
}

} // namespace

double centimetreIn(const CSurveyUtility &units) { return units.ConvertDistance(0.01, unit::Metre, unit::Display); }
double leastMarked(const CSurveyUtility &units) { return centimetreIn(units) + 10 * recordedPrecision; }
double leastAside(const CSurveyUtility &units) { return centimetreIn(units) + 2 * stakeRounding; }
double leastRevised(const CSurveyUtility &units) { return centimetreIn(units) / 2 + stakeRounding; }

bool RecordedStake::hasOtherStation(double centimetre) const
{
    return stillByLine && dist(stillByLine->design, design) > 100 * centimetre;
}
double RecordedStake::miss() const { return std::hypot(northDifference, eastDifference); }
double RecordedStake::missThen() const { return std::hypot(told.northDifference, told.eastDifference); }
double RecordedStake::leftBy() const
{
    return isMovedByHand ? std::abs(miss() - missThen()) // maybe turned with its design
                         : std::hypot(northDifference - told.northDifference, eastDifference - told.eastDifference);
}
double RecordedStake::leastMissThen() const
{
    const double seemed = missThen(), was = dist(staked, designThen);
    return was < seemed ? was : seemed;
}

std::optional<Failure> readStakes(
    CSvPnts &points, const CSurveyUtility &units, const StakeSources &project, std::vector<RecordedStake> &stakes)
{
    StakeRows rows;
    auto failure = readRows(points, units, rows);
    QHash<qint64, Pnt> shots;
    if (!failure && rows.needsShots(points))
        failure = readStakedPlaces(points, units, project.positions.get(), shots);
    if (!failure)
        stakes = rows.stakes(points, shots, units, project);
    return failure;
}
