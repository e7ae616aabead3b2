#include "corrections/correction.h"

#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "corrections/benchmarksights.h"
#include "corrections/editedrecords.h"
#include "corrections/presentsite.h"
#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "corrections/sitefitrecords.h"
#include "corrections/told.h"
#include "job/notes/checknote.h"
#include "job/raw/rawfile.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace {

/// With as many decimals as the field has, or as many as the value needs where it is told whole.
QString withNumber(const QString &field, double value, bool isWhole)
{
    constexpr int most = 9;
    const qsizetype point = field.indexOf(u'.');
    int decimals = point < 0 ? 0 : int(field.size() - point - 1);
    while (isWhole && decimals < most && std::abs(QString::number(value, 'f', decimals).toDouble() - value) > 1e-10)
        ++decimals;
    return field.left(2) + QString::number(toStored(value), 'f', decimals);
}

bool hasMoved(const std::optional<CResection> &before, const std::optional<CResection> &now)
{
    return before.has_value() != now.has_value()
        || (before && !before->GetStationPoint().IsNear(now->GetStationPoint(), recordedPrecision));
}

bool isSame(double one, double other, double rounding)
{
    return isDefined(one) ? std::abs(one - other) < rounding : !isDefined(other);
}

/// The same place of the same point, however it was typed.
QString placeIn(const QString &record)
{
    QStringList place{fieldOf(record, 1).trimmed()};
    for (const int field : {northField, eastField, elevationField})
        place << QString::number(numberIn(record, field), 'f', 4);
    return place.join(u',');
}

/// That are to stand at the end.
QStringList newRecords(const QStringList &lines, const Correction &correction)
{
    QStringList records;
    for (const auto &[line, record] : correction.given) {
        if (lines[line].isEmpty())
            records << record;
    }
    return records;
}

/// Of AH.
constexpr int measuredField = 2, methodField = 3, trueField = 4;

/// What the surveyor has typed. The antenna's own height may have been learned since.
QString measuredAntenna(const QString &record)
{
    return record.section(u',', 0, 1) + u',' + sameNumber(record.section(u',', measuredField, measuredField)) + u','
        + record.section(u',', methodField, methodField);
}

/// With the height of the right antenna, which was measured as wrongly.
QString withAntennaOf(const QString &record, const QString &wrong, const QString &right)
{
    QStringList fields = record.split(u',');
    const double height = numberIn(record, trueField) + numberIn(right, trueField) - numberIn(wrong, trueField);
    if (fields.size() <= trueField || !isDefined(height))
        return record;
    fields[measuredField] = right.section(u',', measuredField, measuredField);
    fields[trueField] = withNumber(fields[trueField], height, false);
    return fields.join(u',');
}

QString benchmarkOf(const QString &sight) { return QString::number(numberIn(sight, benchmarkField), 'f', 3); }

QString withBenchmark(const QString &sight, double error)
{
    QStringList fields = sight.split(u',');
    fields[benchmarkField] = withNumber(fields[benchmarkField], numberIn(sight, benchmarkField) + error, false);
    return fields.join(u',');
}

bool isOfBase(const QStringList &records)
{
    return std::ranges::any_of(records, [](const QString &record) { return isRecord(record, "BP"); });
}

} // namespace

/// Reads both jobs from the first record to the last.
class SideBySide {
public:
    SideBySide(const CTDSRaw &raw, const QStringList &lines, const Correction &correction, PositionConverter *positions)
        : m_raw(raw),
          m_positions(positions),
          m_lines(lines),
          m_correction(correction),
          m_new(newRecords(lines, correction)),
          m_movesMeasured(movesMeasuredPoints(m_new)),
          m_isOfBase(isOfBase(m_new)),
          m_job(raw, positions),
          m_right(raw, positions),
          m_ahead(lines),
          m_site(lines),
          m_alone(correction.alone ? *correction.alone : ShotsAlone(lines, raw.progress()))
    {
        m_right.followLevels(m_job);
        for (const auto &[line, record] : correction.given)
            m_alone.remove(line);
        if (const auto &bases = correction.bases) {
            m_job.standOn(bases->before, {}, bases->byFit);
            m_right.standOn(bases->now, bases->settledFit, bases->byFit);
        }
    }
    Corrected read();

private:
    void noteSiteFit();
    void readPass();
    void readLine(qsizetype line);
    void followBases(qsizetype line, const QString &point);
    void passBy(qsizetype line);
    bool isSetupSame() const;
    bool isMoving(qsizetype line);
    void passByToldAgain(qsizetype line, qsizetype shot);
    void insert(qsizetype line, const QString &record);
    QString followed(const QString &record, const std::vector<Told> &told) const;
    void follow(QString &field, const Told &told) const;
    QString withNewNames(const QString &record) const;
    void noteNewName(qsizetype line);
    QString withGiven(qsizetype line, const QString &followed) const;
    QString withPlaceThen(qsizetype line, const std::vector<Told> &told, const QString &right);
    void noteComputed(qsizetype line, const std::vector<Told> &told);
    void noteMoveByBase(qsizetype line);
    void noteBaseByFit();
    void standByFit();
    void noteAllWrong();
    void noteWrong(qsizetype line, const QString &record, const QString &right);
    QString ofStation(qsizetype line) const;
    QString benchmarkIn(qsizetype line) const;
    bool isOtherMark(qsizetype sight) const;
    void noteMisread(qsizetype line, const QString &record);
    void noteContradicted(const ContradictedMarks &contradicted);
    QString withPoleInDoubt(qsizetype line, const QString &right);
    QString settleAlike(qsizetype line, const QString &right);
    bool isSightToMark(qsizetype line) const;
    QString withAnswers(qsizetype line, const QString &right, const QString &alike);
    bool isTorn() const;

    const CTDSRaw &m_raw;
    PositionConverter *const m_positions;
    const QStringList &m_lines;
    const Correction &m_correction;
    const QStringList m_new;
    const bool m_movesMeasured; // from the start
    const bool m_isOfBase; // once it is corrected, all of its points lie right
    JobSoFar m_job, m_right;
    const RecordsAhead m_ahead;
    const PresentSite m_site;
    ShotsAlone m_alone;
    std::optional<bool> m_isMoving; // the next of these
    bool m_isSetupSame = false; // that they are shot from
    bool m_areLifted = false; // points that were measured so far
    QHash<qsizetype, std::pair<PntXYZ, PntXYZ>> m_moved; // of these, where their points lay and lie, to be told again
    std::vector<std::pair<QString, double>> m_toldElsewhere; // than they were measured, with what a base moves them by
    std::map<int, GeodeticPosition> m_marksByFit; // of bases on known points, where the right fit has these
    Corrected m_corrected;
    RecordChange &m_change = m_corrected.m_change;
    QHash<qsizetype, QString> m_toldPlaces; // in the first pass
    std::map<qsizetype, QString> m_raised; // in the pass before
    QHash<QString, QString> m_newNames; // by the former ones, of points whose shots get them
    QHash<QString, std::pair<QString, QString>> m_wrongAntennas; // by what was measured, each with the right one
    QHash<QString, QString> m_wrong, m_wrongPlaces; // heights and places that were corrected, each with the right one
    QHash<QString, double> m_wrongBenchmarks; // by how much they were told too low, by what their sights said
    QHash<QString, qsizetype> m_wrongMarks; // sights whose benchmark was corrected, likewise
    std::map<qsizetype, QString> m_besideMarks; // heights that begin there
    bool m_isPoleInDoubt = false; // that was told last with a wrong height
    QSet<qsizetype> m_sightedAgain; // benchmarks, whose new elevation counts without that of then
};

Corrected SideBySide::read()
{
    Progress::Part work(m_raw.progress(), 0.6); // what follows from it is asked afterwards
    readPass();
    const bool isOnceMore = m_job.needsSecondPass() || m_job.risesBack() != m_right.risesBack() || m_job.carriesPairs()
        || m_job.awaitsStations() || !raisedOtherwise(m_change).empty();
    if (m_right.needsSecondPass() || isOnceMore)
        readPass();
    constexpr int mostMarks = 8; // to which an elevation was carried on, one after the other
    for (int mark = 0; mark < mostMarks && m_right.isAdjustedAnew(); ++mark)
        readPass();
    noteSiteFit();
    standByFit();
    for (const auto &[point, move] : m_toldElsewhere) {
        if (m_right.isAsMeasured(point))
            m_corrected.m_largestMove = std::max(m_corrected.m_largestMove, move);
        else
            m_corrected.m_heldMeasured << point;
    }
    for (JobSoFar *each : {&m_job, &m_right}) { // it forgets what it has told, which takes a moment
        work.reach(each == &m_job ? 0.8 : 0.9);
        each->beginPass();
    }
    work.reach(1);
    return std::move(m_corrected);
}

void SideBySide::noteSiteFit()
{
    const JobState &job = m_job.state(), &right = m_right.state();
    if (hasFitOfPairs(m_job))
        m_change.holdsFit = hasFitOfSite(m_job) || hasFitOfPairs(m_right);
    m_change.keepsHeightShift
        = m_change.keepsHeightShift && !m_change.holdsFit && right.station.localization.heightShift != 0;
    if (m_change.holdsFit.value_or(false)) {
        m_corrected.m_movesFit = job.station.localization != right.station.localization;
        return;
    }
    for (const structPntPairs &pair : right.localizationPoints) {
        const auto isSame = [&pair](const structPntPairs &before) {
            return before.point.name == pair.point.name
                && Pnt(sourceOf(before)).IsNear(sourceOf(pair), 2 * recordedPrecision);
        };
        if (std::ranges::none_of(job.localizationPoints, isSame))
            m_corrected.m_pairsToFit << pair.point.name;
    }
}

void SideBySide::readPass()
{
    Progress::Part reading(m_raw.progress(), 0.7); // nobody knows yet whether there will be another one
    m_raised = raisedOtherwise(m_change);
    m_corrected = {};
    m_change = {.before = m_lines, .after = m_lines};
    m_areLifted = false;
    m_moved.clear();
    m_toldElsewhere.clear();
    m_wrong.clear();
    m_wrongAntennas.clear();
    m_wrongPlaces.clear();
    m_wrongBenchmarks.clear();
    m_wrongMarks.clear();
    m_sightedAgain.clear();
    m_newNames.clear();
    m_marksByFit.clear();
    m_besideMarks.clear();
    m_isPoleInDoubt = false;
    if (!m_correction.beginsHere)
        noteAllWrong();
    m_job.beginPass();
    m_right.beginPass();
    auto inserted = m_correction.inserted.begin();
    for (qsizetype line = 0; line < m_lines.size(); ++line) {
        reading.step(std::size_t(line), std::size_t(m_lines.size()));
        for (; inserted != m_correction.inserted.end() && inserted->first == line; ++inserted) {
            const QString &record = inserted->second;
            noteWrong(line, isRecord(record, "AH") ? m_job.heights().antenna : m_job.heightsRecord(), record);
            insert(line, record);
            m_isPoleInDoubt = false;
        }
        const auto heights = m_besideMarks.find(line);
        if (heights != m_besideMarks.end()
            && (m_change.inserted.empty() || m_change.inserted.back().first != line)) // else they are given there
            insert(line, heights->second);
        // What was corrected is not this station's.
        if (m_job.sharesHeights(m_lines[line]) && m_right.sharesHeights(m_lines[line])
            && m_job.heightsRecord() != m_right.heightsRecord())
            insert(line, m_job.heightsRecord());
        if (m_alone.contains(line))
            passBy(line);
        else
            readLine(line);
    }
    for (; inserted != m_correction.inserted.end(); ++inserted)
        insert(m_lines.size(), inserted->second);
}

void SideBySide::passBy(qsizetype line)
{
    if (const qsizetype shot = m_alone.shotOf(line); shot != line)
        return passByToldAgain(line, shot);
    constexpr int stationField = 1;
    const QString &shot = m_lines[line];
    if (m_job.setup().value(stationField) != m_right.setup().value(stationField))
        m_change.after[line] = followed(shot, namesIn(m_job, m_right, shot, {}));
    if (!m_isMoving)
        m_isSetupSame = isSetupSame();
    if (!m_isMoving || (m_alone.isToldAgain(line) && !m_isSetupSame))
        m_isMoving = isMoving(line);
    m_change.alone.emplace_back(line, *m_isMoving);
    m_job.passBy(shot);
    m_right.passBy(m_change.after[line]);
}

/// Both jobs see all that is shot from there at the same place. So far away, any difference would show.
bool SideBySide::isSetupSame() const
{
    static const QString farShot = QStringLiteral("SS,OP,FP,AR0.00000,ZE45.00000,SD100000");
    const auto before = m_job.placeOfShot(farShot), now = m_right.placeOfShot(farShot);
    return before.has_value() == now.has_value() && (!before || Pnt(*before).IsNear(*now, 1e-7));
}

/// One shot tells of those behind it, until another record comes. Where its point is told again, that one counts.
bool SideBySide::isMoving(qsizetype line)
{
    const auto before = m_job.placeOfShot(m_lines[line]), now = m_right.placeOfShot(m_lines[line]);
    if (!before || !now)
        return before.has_value() != now.has_value();
    if (Pnt(*before).IsNear(*now, 2 * recordedPrecision))
        return false;
    if (m_alone.isToldAgain(line))
        m_moved.insert(line, {*before, *now});
    return true;
}

/// It gives nothing that anybody reads.
void SideBySide::passByToldAgain(qsizetype line, qsizetype shot)
{
    const auto moved = m_moved.constFind(shot);
    if (moved != m_moved.cend() && isRecord(m_lines[line], "SP")) {
        const std::vector<Told> told = placeAgain(moved->first, moved->second);
        m_change.after[line] = withPlaceThen(line, told, followed(m_lines[line], told));
    }
    m_change.toldAgain.push_back(line);
    m_job.read({});
    m_right.read({});
}

void SideBySide::insert(qsizetype line, const QString &record)
{
    m_isMoving.reset();
    m_change.inserted.emplace_back(line, record);
    m_right.readInserted(record);
}

/// What differs by less is the same in both jobs.
void SideBySide::follow(QString &field, const Told &told) const
{
    constexpr double same = 1e-5, sameAngle = 0.05 / 3600;
    if (told.kind == Told::Text) {
        if (field.mid(2).trimmed() == told.textBefore.trimmed() && told.textBefore != told.textNow)
            field = field.left(2) + told.textNow;
        return;
    }
    bool isNumber = false;
    const double text = fromStored(field.mid(2).toDouble(&isNumber));
    if (!isNumber)
        return;
    if (told.kind == Told::Angle) {
        const double turn = std::remainder(told.now - told.before, 360),
                     apart = std::remainder(recordedAngle(text, m_job.state().units) - told.before, 360);
        if (std::abs(apart) < told.rounding && std::abs(turn) > sameAngle)
            field = field.left(2) + RawRecords(m_right.state(), {}).FormatAngle(told.now);
        return;
    }
    const bool isWhole = told.rounding < same;
    if (isWhole && !isDefined(told.now))
        return;
    constexpr double sameDegrees = 1e-10;
    if (isSame(told.before, told.now,
            isWhole                          ? told.rounding
                : told.kind == Told::Degrees ? sameDegrees
                                             : 2 * recordedPrecision))
        return;
    if (std::isinf(told.rounding) ? isDefined(text + told.now - told.before) : isSame(text, told.before, told.rounding))
        field = withNumber(
            field, isWhole || !isDefined(text + told.now) ? told.now : text + told.now - told.before, isWhole);
}

QString SideBySide::followed(const QString &record, const std::vector<Told> &told) const
{
    if (told.empty())
        return record;
    if (told.front().field == 0)
        return told.front().textNow;
    QStringList fields = record.split(u',');
    for (const Told &each : told) {
        if (each.field < fields.size())
            follow(fields[each.field], each);
    }
    return fields.join(u',');
}

/// Whoever has set up on a point that was measured under a wrong name stood there, and not on another one of that name.
QString SideBySide::withNewNames(const QString &record) const
{
    if (m_newNames.isEmpty() || !isRecord(record, {"OC", "BK", "RS"}))
        return record;
    QStringList fields = record.split(u',');
    for (qsizetype field = 1; field < std::min<qsizetype>(isRecord(record, "BK") ? 3 : 2, fields.size()); ++field) {
        const auto name = m_newNames.constFind(fields[field].mid(2).trimmed());
        if (name != m_newNames.cend())
            fields[field] = fields[field].left(2) + *name;
    }
    return fields.join(u',');
}

void SideBySide::noteNewName(qsizetype line)
{
    const QString name = givenPoint(m_lines[line]);
    if (name.isEmpty() || m_job.isNoted(ReplayNote::Keep, name) || m_job.isOfFormerFile(name))
        return;
    const auto given = m_correction.given.find(line);
    const bool isMeasured = isRecord(m_lines[line], {"SS", "TR", "GS"}) || m_job.hasSights();
    const QString now = isMeasured && given != m_correction.given.end() ? givenPoint(given->second) : name;
    if (now != name && !now.isEmpty())
        m_newNames.insert(name, now);
    else
        m_newNames.remove(name);
}

/// Only the fields that were corrected; the others may follow something.
QString SideBySide::withGiven(qsizetype line, const QString &followed) const
{
    const auto given = m_correction.given.find(line);
    if (given == m_correction.given.end())
        return followed;
    const QString &old = m_lines[line], &right = given->second;
    if (followed.isEmpty() && !old.isEmpty())
        return followed;
    const QStringList before = old.split(u','), now = right.split(u',');
    QStringList fields = followed.split(u',');
    const bool isWithoutFields = right.startsWith(u"--") && !CheckNote::isNote(right.toUtf8());
    if (right == old || right.left(2) != old.left(2) || isWithoutFields || before.size() != now.size()
        || fields.size() != now.size())
        return right;
    for (qsizetype field = 0; field < fields.size(); ++field) {
        if (now[field] != before[field])
            fields[field] = now[field];
    }
    return fields.join(u',');
}

/// A point was measured with a receiver, or only checked, and lies higher or lower in the right job.
static bool isLiftedPosition(const QString &record, const std::vector<Told> &told)
{
    const auto isLifted = [](const Told &each) {
        return each.field == elevationField && std::abs(each.now - each.before) > 2 * recordedPrecision;
    };
    if (std::ranges::none_of(told, isLifted))
        return false;
    const auto check = CheckNote::read(record.toUtf8());
    return isRecord(record, {"GS", "GK"}) || (check && !check->isShot);
}

void SideBySide::readLine(qsizetype line)
{
    if (!isRecord(m_lines[line], "JB"))
        m_isMoving.reset();
    const QString &record = m_lines[line];
    if (isAdjustment(record)) {
        if (auto traverse
            = followAdjustment(m_raw, m_change, line, m_movesMeasured ? m_new : QStringList(), m_raised, m_positions))
            m_corrected.m_traverses.push_back(*traverse);
    }
    const QString adjusted = m_change.after[line]; // with the points of its traverse
    const HeightsFor next = m_ahead.heightsFor(line);
    const bool isPoint = isRecord(record, {"GS", "GK"});
    if (isRecord(record, "RE")) {
        for (JobSoFar *each : {&m_job, &m_right})
            each->sightBenchmark(fieldOf(record, 1), next.benchmark, numberIn(record, benchmarkField));
    }
    if (isRecord(record, "AP") && m_ahead.isPuttingBack(line)) {
        m_job.putBackNext();
        m_right.putBackNext();
    }
    if (isRecord(record, "RP") || (m_correction.bases && (isPoint || record.startsWith(u"--Checked,")))) {
        m_job.findBase();
        m_right.findBase();
    }
    if (m_job.movesBasesAlone() && isPoint)
        noteMoveByBase(line);
    noteNewName(line);
    const QString named = withGiven(line, withNewNames(followed(record, namesIn(m_job, m_right, record, next))));
    const std::vector<Told> told = isTorn() ? std::vector<Told>() : toldIn(m_job, m_right, record, named, next);
    const bool isFollowing = adjusted != record && !m_correction.given.contains(line);
    QString right = isFollowing ? adjusted : withGiven(line, withPlaceThen(line, told, followed(named, told)));
    if (isRecord(record, {"LS", "AH", "SP", "RE"}) && !m_correction.isOfThese)
        right = settleAlike(line, withPoleInDoubt(line, right));
    m_change.after[line] = right;
    noteComputed(line, told);
    m_areLifted = m_areLifted || isLiftedPosition(record, told);
    const double heightShift = m_job.state().station.localization.heightShift;
    m_job.read(record);
    if (m_job.state().station.localization.heightShift != heightShift)
        m_change.keepsHeightShift = m_areLifted;
    m_right.read(right);
    if (isRecord(record, "BP"))
        noteBaseByFit();
    if (const QString &found = m_job.foundPoint(); !found.isEmpty() && m_right.foundPoint() == found) {
        m_change.after[line] = withGiven(line, followed(right, placeAgain(m_job.place(found), m_right.place(found))));
        followBases(line, found);
    }
}

/// The point has followed those that it was computed from, and the note above it tells where they lay.
void SideBySide::followBases(qsizetype line, const QString &point)
{
    const QString begin = QStringLiteral("--Computed,PN") + point + u',';
    while (--line >= 0 && isRemark(m_lines[line])) {
        if (!m_lines[line].startsWith(begin))
            continue;
        QStringList fields = m_lines[line].split(u',');
        for (qsizetype name = 2; name + 3 < fields.size(); ++name) {
            const QString base = fields[name].mid(2);
            for (const Told &each : fields[name + 1].startsWith(u"N ")
                    ? placeAgain(m_job.place(base), m_right.place(base))
                    : std::vector<Told>())
                follow(fields[name + each.field - 1], each);
        }
        m_change.after[line] = fields.join(u',');
    }
}

/// The next point is a free station, and the adjustment moves only some of the points that it was found from. It would
/// fit neither the old places nor the new ones, so it stays.
bool SideBySide::isTorn() const
{
    const auto stays = [this](const QString &name) {
        const auto before = m_job.place(name), now = m_right.place(name);
        return before && now && Pnt(*before).IsNear(*now, 2 * recordedPrecision);
    };
    return !m_new.isEmpty() && !m_isOfBase && m_job.hasSights() && std::ranges::any_of(m_job.sightedPoints(), stays);
}

/// An adjustment that comes later reaches back. What a record has told of the place before that, only the first pass
/// knows.
QString SideBySide::withPlaceThen(qsizetype line, const std::vector<Told> &told, const QString &right)
{
    if (told.size() < 2 || told.front().field != northField || told.front().kind != Told::Number)
        return right;
    const QString then = m_toldPlaces.value(line);
    if (then.isEmpty() && right == m_lines[line])
        return right;
    const bool isAsTold = std::ranges::all_of(told,
        [&](const Told &each) { return isSame(numberIn(m_lines[line], each.field), each.before, each.rounding); });
    if (isAsTold && right != m_lines[line])
        m_toldPlaces.insert(line, right);
    return then.isEmpty() || isAsTold ? right : then;
}

/// Its point belongs to a plan that was laid onto points, and these lie where they lay. So the one that was put in its
/// place stays there, whatever the scale factor is.
static bool isLaidOntoSame(const JobSoFar &job, const JobSoFar &right, const QString &record)
{
    const auto was = job.moving(fieldOf(record, 1)), is = right.moving(fieldOf(record, 1));
    if (!was || !is || was->move.lengths == SiteMove::None)
        return false;
    for (const auto &[base, place] : was->onto.asKeyValueRange())
        if (!Pnt(place).IsNear(is->onto.value(base), 2 * recordedPrecision))
            return false;
    return true;
}

/// Where such a point lies is right, whether it has moved or not. A free station that lies elsewhere than its sights
/// gave was put there by hand.
void SideBySide::noteComputed(qsizetype line, const std::vector<Told> &told)
{
    const QString &record = m_lines[line];
    const bool isAdjustedNow = !m_new.isEmpty() && isRecord(record, "AP") && m_correction.given.contains(line);
    if (record.isEmpty() || isAdjustedNow) // one that is to come adjusts its point rightly
        m_change.adjusted.insert(line);
    if (isRecord(record, "TR") && m_job.isMeanLeg() && !told.empty())
        m_change.adjusted.insert(line);
    if (isRecord(record, {"GS", "GK", "AP"}) && !told.empty() && std::isinf(told.front().rounding)) // by its position
        m_change.adjusted.insert(line);
    const bool isStation = isRecord(record, "SP") && m_job.hasSights(),
               isComputed = isStation
        || (isRecord(record, "AP") && (isDefined(m_job.benchmark()) || isLaidOntoSame(m_job, m_right, record)));
    if (!isComputed)
        return;
    const auto isAsTold
        = [&record](const Told &each) { return isSame(numberIn(record, each.field), each.before, each.rounding); };
    if (!told.empty() && std::ranges::all_of(told, isAsTold))
        m_change.adjusted.insert(line);
    else if (isStation && hasMoved(m_job.freeStation(), m_right.freeStation()))
        m_corrected.m_heldStations << nameSince(m_lines, line, fieldOf(record, 1));
}

void SideBySide::noteMoveByBase(qsizetype line)
{
    const MoveByBase move = moveByBase(m_job, m_right, m_lines[line]);
    if (move.isToldThere)
        m_corrected.m_largestMove = std::max(m_corrected.m_largestMove, move.length);
    else
        m_toldElsewhere.emplace_back(nameSince(m_lines, line, fieldOf(m_lines[line], 1)), move.length);
}

/// The base just set up was given the place that the site's fit has for its known point. Where that point itself lies
/// elsewhere, the surveyor is asked later.
void SideBySide::noteBaseByFit()
{
    constexpr double rounding = 0.003;
    const double same = m_job.state().units.ConvertDistance(rounding, unit::Metre, unit::Display);
    const BaseSites::Said &base = m_job.bases()[m_job.bases().last()];
    const auto point = m_job.place(base.point), mark = point ? m_job.placeOf(base.mark) : std::nullopt;
    const bool isOtherFit = m_job.state().station.localization != m_right.state().station.localization;
    if (isOtherFit && !base.isAverage && mark && Pnt(*mark).IsNear(*point, same))
        m_marksByFit.emplace(m_job.bases().last(), m_right.onEarth(*point));
}

/// A mark has one place for all set-ups on it.
void SideBySide::standByFit()
{
    constexpr double sameMetres = 0.0015;
    const BaseSites &bases = m_job.bases();
    Correction::Bases moved{.before = bases, .now = bases, .byFit = true};
    for (const int number : m_correction.bases ? std::vector<int>() : bases.setups()) {
        const auto mark = m_marksByFit.find(number);
        if (mark == m_marksByFit.end() || mark->second.result == PositionFailed
            || metresBetween(mark->second, moved.now.now(number).mark) < sameMetres)
            continue;
        BaseSites::Said base = bases.now(number);
        base.mark = mark->second;
        moved.now.say(base, BaseNote{BaseNote::SameBase, false, bases.reference(number), base.isOnGrid});
    }
    if (moved.now.last() > bases.last())
        m_corrected.m_basesByFit = moved;
}

/// The instrument's height is wrong on one station, that of a pole wherever it was taken. The point of a free station
/// comes behind its sights.
QString SideBySide::ofStation(qsizetype line) const
{
    const HeightsFor next = m_ahead.heightsFor(line);
    if (next.kind == HeightsFor::Setup)
        return m_job.nameIn(fieldOf(next.setup, 1)) + u',';
    if (next.kind != HeightsFor::Sights)
        return {};
    while (line < m_lines.size() && isRecord(m_lines[line], {"LS", "RS"}))
        line = m_ahead.next(line);
    const bool isFound = line < m_lines.size() && isRecord(m_lines[line], "SP");
    return isFound ? m_job.nameIn(fieldOf(m_lines[line], 1)) + u',' : QString();
}

void SideBySide::noteAllWrong()
{
    for (const auto &[line, record] : m_correction.given) {
        noteMisread(line, record);
        noteWrong(line, m_lines[line], record);
    }
    noteContradicted(contradictedBy(m_site, m_correction.given, m_job.state().units));
    QString station, antenna; // in force there
    qsizetype above = 0;
    for (const auto &[line, record] : m_correction.inserted) {
        for (; above < line; ++above) {
            if (isRecord(m_lines[above], "LS"))
                station = m_lines[above];
            else if (m_lines[above].startsWith(u"AH,DC2"))
                antenna = m_lines[above];
        }
        if (line < m_lines.size()) // what stands at the end is for the next shot
            noteWrong(line, isRecord(record, "AH") ? antenna : station, record);
    }
}

/// By a new sight, or the right elevation of a station. That counts without former sights from there.
void SideBySide::noteMisread(qsizetype line, const QString &record)
{
    const CSurveyUtility &units = m_job.state().units;
    ContradictedMarks contradicted;
    if (m_lines[line].isEmpty() && isRecord(record, "RE")) {
        QStringList lines = m_lines;
        for (const auto &[given, right] : m_correction.given)
            lines[given] = right;
        contradicted = contradictedBy(PresentSite(lines), line, units);
    } else {
        contradicted = contradictedBy(m_site, line, record, units);
    }
    noteContradicted(contradicted);
}

void SideBySide::noteContradicted(const ContradictedMarks &contradicted)
{
    m_sightedAgain.unite(contradicted.fromStation);
    for (const auto &[sight, error] : contradicted.marks | std::views::reverse) // the last one of a mark holds
        noteWrong(sight, m_lines[sight], withBenchmark(m_lines[sight], error));
}

void SideBySide::noteWrong(qsizetype line, const QString &record, const QString &right)
{
    if (right == record)
        return;
    if (isRecord(record, "AH")) {
        m_wrong.insert(record, right);
        if (measuredAntenna(record) != measuredAntenna(right))
            m_wrongAntennas.insert(measuredAntenna(record), {record, right});
    }
    if (isRecord(record, "SP") && placeIn(right) != placeIn(record))
        m_wrongPlaces.insert(placeIn(record), right.section(u',', northField, elevationField));
    if (isRecord(record, "RE") && benchmarkOf(right) != benchmarkOf(record)) {
        m_wrongBenchmarks.insert(benchmarkIn(line), numberIn(right, benchmarkField) - numberIn(record, benchmarkField));
        m_wrongMarks.insert(benchmarkIn(line), line);
    }
    if (!isRecord(record, "LS") || !isRecord(right, "LS"))
        return;
    for (const auto &[field, station] : {std::pair(instrumentField, ofStation(line)), {targetField, QString()}}) {
        const QString was = record.section(u',', field, field), is = right.section(u',', field, field);
        if (is != was)
            m_wrong.insert(station + sameNumber(was), is);
    }
}

/// The point that a sight of the file raises its station by, and the elevation. A typed one has no point.
QString SideBySide::benchmarkIn(qsizetype line) const
{
    return m_ahead.heightsFor(line).benchmark + u',' + benchmarkOf(m_site.lines()[line]);
}

/// Than the one of the same elevation that was corrected. A point of the project is known by its name.
bool SideBySide::isOtherMark(qsizetype sight) const
{
    constexpr double sameMetres = 0.3;
    const auto corrected = m_wrongMarks.constFind(benchmarkIn(sight));
    if (corrected == m_wrongMarks.cend() || !m_ahead.heightsFor(sight).benchmark.isEmpty())
        return false;
    const CSurveyUtility &units = m_job.state().units;
    const auto one = markOf(m_site, *corrected, units), other = markOf(m_site, sight, units);
    return one && other
        && std::hypot(one->x - other->x, one->y - other->y)
        > units.ConvertDistance(sameMetres, unit::Metre, unit::Display);
}

/// Heights that tell it again have the answers on it, and not what became of the one above them.
QString SideBySide::withPoleInDoubt(qsizetype line, const QString &right)
{
    if (!isRecord(right, "LS"))
        return right;
    const QString told = m_lines[line].section(u',', targetField, targetField);
    QStringList fields = right.split(u',');
    if (fields.size() <= targetField || !m_wrong.contains(sameNumber(told)))
        return right;
    if (m_correction.given.contains(line))
        m_isPoleInDoubt = false;
    else if (fields[targetField] == told)
        m_isPoleInDoubt = true;
    else if (m_isPoleInDoubt)
        fields[targetField] = told;
    return fields.join(u',');
}

/// Other records with a value that was corrected, above it or below, may have it rightly. They keep it, unless the
/// surveyor knows better.
QString SideBySide::settleAlike(qsizetype line, const QString &right)
{
    const QString &record = m_lines[line];
    noteWrong(line, record, right);
    QString alike = right;
    if (isRecord(record, "AH")) {
        const auto wrong = m_wrongAntennas.constFind(measuredAntenna(record));
        if (right == record && m_wrong.contains(record))
            alike = m_wrong.value(record);
        else if (right == record && wrong != m_wrongAntennas.cend())
            alike = withAntennaOf(record, wrong->first, wrong->second);
    } else if (isRecord(record, "SP")) {
        const QString place
            = right == record && !m_wrongPlaces.isEmpty() ? m_wrongPlaces.value(placeIn(record)) : QString();
        if (!place.isEmpty() && !m_correction.given.contains(line))
            alike = record.section(u',', 0, 1) + u',' + place + u',' + record.section(u',', elevationField + 1);
    } else if (isRecord(record, "RE")) {
        if (right == record && !m_wrongBenchmarks.isEmpty() && !m_sightedAgain.contains(line) && !isOtherMark(line))
            alike = withBenchmark(record, m_wrongBenchmarks.value(benchmarkIn(line)));
    } else if (QStringList fields = right.split(u','); fields.size() > targetField) {
        for (const auto &[field, station] : {std::pair(instrumentField, ofStation(line)), {targetField, QString()}}) {
            const bool isKept = fields[field] == record.section(u',', field, field);
            if (isKept && (field == targetField || !station.isEmpty()))
                fields[field] = m_wrong.value(station + sameNumber(fields[field]), fields[field]);
        }
        alike = fields.join(u',');
    }
    if (alike == right || m_correction.settled.contains(line))
        return right;
    if (!m_correction.takesAlike)
        m_change.alike.emplace_back(line, alike);
    return withAnswers(line, right, alike);
}

/// By which a station was oriented, found or raised.
bool SideBySide::isSightToMark(qsizetype line) const
{
    constexpr int distanceField = 5;
    return isRecord(m_lines[line], {"RS", "RE"})
        || (isRecord(m_lines[line], "BR") && numberIn(m_lines[line], distanceField) > 0);
}

/// The prism on the marks may be another one than that of the points, so that each has an answer of its own.
QString SideBySide::withAnswers(qsizetype line, const QString &right, const QString &alike)
{
    const bool isPole = isRecord(right, "LS") && numberIn(alike, targetField) != numberIn(right, targetField);
    const QString ofPoints = m_correction.takesAlike ? alike : right;
    QStringList fields = ofPoints.split(u',');
    if (isPole)
        fields[targetField] = (m_correction.takesMarks ? alike : right).section(u',', targetField, targetField);
    const QString ofMarks = fields.join(u',');
    QString first, last;
    qsizetype setup = -1; // where the next one begins
    for (qsizetype sight = m_ahead.next(line); isPole && sight < m_lines.size() && !isRecord(m_lines[sight], "LS");
         sight = m_ahead.next(sight)) {
        if (isRecord(m_lines[sight], "OC"))
            setup = sight;
        const bool isOfMark = isSightToMark(sight);
        if (!isOfMark && !isRecord(m_lines[sight], {"SS", "TR", "SK"}))
            continue;
        if (isOfMark)
            m_change.alikeMarks.push_back(sight);
        const QString &heights = isOfMark ? ofMarks : ofPoints;
        if (first.isEmpty())
            first = heights;
        else if (heights != last)
            m_besideMarks.emplace(
                aboveNotes(m_lines, isRecord(m_lines[sight], "BR") ? std::max(setup, line + 1) : sight), heights);
        last = heights;
    }
    return first.isEmpty() ? ofPoints : first;
}

Corrected correct(
    const CTDSRaw &raw, const QStringList &lines, const Correction &correction, PositionConverter *positions)
{
    Corrected corrected = SideBySide(raw, lines, correction, positions).read();
    if (!corrected.basesByFit())
        return corrected;
    Correction again = correction;
    again.bases = corrected.basesByFit();
    Corrected with = SideBySide(raw, lines, again, positions).read();
    with.m_basesByFit = std::move(again.bases);
    return with;
}
