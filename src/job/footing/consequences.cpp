#include "job/footing/consequences.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/footingnotes.h"
#include "job/footing/savedsurfaces.h"
#include "job/orientate.h"
#include "job/raw/projectfiles.h"
#include "job/replay/rawreplay.h"
#include "job/replay/replaypoints.h"
#include "text_job.h"

#include <QSet>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <unordered_map>
#include <unordered_set>

namespace {

/// The line of the first record that begins there in the file, or behind.
[[nodiscard]] std::optional<Failure> findLine(const CTDSRaw &raw, qint64 place, qint64 &line)
{
    const Progress::Part search(raw.progress(), 0.1);
    return raw.readRecords([&](qint64 at, QByteArrayView, bool) { line = line ? line : at; }, place);
}

/// A later file has told again what was deleted since in the one before it.
void removeDeleted(FootingNotes &notes, const PointSource &project)
{
    for (const QString &name : notes.named().present().keys()) {
        if (!project.pointRecord(name))
            notes.removePoint(name);
    }
}

/// Which points had their names before the records that begin at `since` is kept.
[[nodiscard]] std::optional<Failure> read(
    const CTDSRaw &raw, FootingNotes &notes, std::optional<qint64> since = std::nullopt, bool isOfAllFiles = false)
{
    const Progress::Part work(raw.progress());
    qint64 line = 0;
    std::optional<Failure> failure = since ? findLine(raw, *since, line) : std::nullopt;
    std::optional<FilesAsOne> all; // where the file in use does not know what the others tell
    if (!failure && (isOfAllFiles || !tellsAll(raw)))
        failure = all.emplace().read(raw);
    if (failure)
        return failure;
    if (all && line > 0)
        line = all->putLast(all->begin + line - 1) + 1;
    notes.keep(FootingNotes::InUse, line);
    constexpr qint64 usualRecordLength = 80;
    notes.expect(raw.size() / usualRecordLength);
    do {
        RawReplay replay = raw.newReplay(ReplayMode::RestoreState);
        replay.footing() = std::move(notes);
        if (all) {
            Progress::Part reading(raw.progress());
            replay.readAll(all->lines, {}, reading);
        } else {
            failure = raw.readInto(replay);
        }
        notes = std::move(replay.footing());
        if (all)
            removeDeleted(notes, replay.points());
    } while (!failure && notes.lacksPlaces());
    return failure;
}

/// Whether a point has moved away from a stake.
using StakeQuestion = std::function<bool(Footing::Value point, Footing::Value stake)>;

/// That the one in use need not be read with.
bool hasFormerFiles(const CTDSRaw &raw) { return filesOfProject(raw).size() > 1 && tellsAll(raw); }

/// Of these points: a large job has few stakes.
std::unordered_map<Footing::Value, QString> namesIn(
    const NamedPoints &named, const std::unordered_set<Footing::Value> &points)
{
    std::unordered_map<Footing::Value, QString> names;
    for (auto point = named.present().cbegin(); point != named.present().cend(); ++point) {
        if (points.contains(*point))
            names.emplace(*point, point.key());
    }
    return names;
}

/// Stakes on lines, where older records do not tell how these run. All others are compared with their design after the
/// change, and told where they stand off.
QStringList stakesLeft(const FootingNotes &notes, const NamedPoints &named, const StakeQuestion &isLeft)
{
    std::vector<FootingNotes::Stake> stakes = notes.stakesAmong(named, false);
    std::erase_if(stakes, [](const FootingNotes::Stake &stake) { return stake.hasRecipe || stake.ofLine.empty(); });
    if (stakes.empty())
        return {};
    std::unordered_set<Footing::Value> points;
    for (const FootingNotes::Stake &stake : stakes) {
        points.insert(stake.ofLine.begin(), stake.ofLine.end());
        points.insert(stake.peg);
    }
    const auto names = namesIn(named, points);
    QStringList left;
    for (const FootingNotes::Stake &stake : stakes) {
        const auto hasLeft = [&](Footing::Value end) { return names.contains(end) && isLeft(end, stake.peg); };
        const auto peg = names.find(stake.peg);
        if (peg != names.end() && std::ranges::any_of(stake.ofLine, hasLeft))
            left << peg->second;
    }
    return left;
}

/// The stakes of a point go on with it under its new name. One that was only recorded is told by that.
QStringList stakesOfRenamed(const FootingNotes &notes, const std::unordered_set<Footing::Value> &renamed)
{
    if (renamed.empty())
        return {};
    const std::vector<FootingNotes::Stake> stakes = notes.stakesAmong(notes.namedBefore(), true);
    const auto markOf = [](const FootingNotes::Stake &stake) { return stake.peg != 0 ? stake.peg : stake.design; };
    std::unordered_set<Footing::Value> marks;
    std::ranges::transform(stakes, std::inserter(marks, marks.end()), markOf);
    const auto names = namesIn(notes.namedBefore(), marks);
    const auto isRenamed = [&renamed](Footing::Value point) { return renamed.contains(point); };
    QStringList staked;
    for (const FootingNotes::Stake &stake : stakes) {
        const auto name = names.find(markOf(stake));
        if (name != names.end() && (isRenamed(stake.design) || std::ranges::any_of(stake.ofLine, isRenamed)))
            staked << name->second;
    }
    return staked;
}

/// Stakes of points that stay wrong, and those on lines through such points.
QStringList stakesOfWrong(const FootingNotes &notes, const Footing::Fates &fates,
    std::initializer_list<Footing::Fate> which, const QStringList &wrong)
{
    const std::vector<FootingNotes::Stake> stakes
        = wrong.isEmpty() ? std::vector<FootingNotes::Stake>() : notes.stakesAmong(notes.named(), true);
    std::unordered_set<Footing::Value> points;
    for (const FootingNotes::Stake &stake : stakes) {
        points.insert(stake.ofLine.begin(), stake.ofLine.end());
        points.insert({stake.peg, stake.design});
    }
    const auto names = namesIn(notes.named(), points);
    const QSet<QString> known(wrong.begin(), wrong.end());
    const auto isWrong = [&](Footing::Value point) {
        const auto name = names.find(point);
        return name != names.end() && std::ranges::find(which, fates.of(point)) != which.end()
            && known.contains(name->second);
    };
    QStringList staked;
    for (const FootingNotes::Stake &stake : stakes) {
        const auto peg = names.find(stake.peg), design = names.find(stake.design);
        if (isWrong(stake.peg) || !(isWrong(stake.design) || std::ranges::any_of(stake.ofLine, isWrong)))
            continue;
        if (peg != names.end())
            staked << peg->second;
        else if (stake.peg == 0 && design != names.end())
            staked << CLoadStr(text::ConsequenceStakeOf).arg(design->second);
    }
    staked.removeDuplicates();
    return staked;
}

/// Stakes that are no points, by what they mark. Of several for the same the last one stands.
QStringList recordedStakes(
    const FootingNotes &notes, const Footing::Fates &fates, std::initializer_list<Footing::Fate> which)
{
    const auto stakes = notes.stakesAmong(notes.named(), true);
    std::unordered_set<Footing::Value> designs;
    for (const FootingNotes::Stake &stake : stakes)
        designs.insert(stake.design);
    const auto names = namesIn(notes.named(), designs);
    QSet<QByteArray> known;
    QStringList found;
    for (const FootingNotes::Stake &stake : stakes | std::views::reverse) {
        const qsizetype recipe = stake.records.indexOf("--DR,--"), station = stake.records.indexOf(",ST");
        const QByteArray marked = QByteArray::number(stake.design) + ' '
            + (recipe < 0 ? stake.records : stake.records.sliced(recipe, stake.records.indexOf('\n', recipe) - recipe));
        const bool isLast = !known.contains(marked);
        known.insert(marked);
        if (!isLast || stake.peg != 0
            || std::ranges::find(which, fates.of(Footing::valueAt(stake.line))) == which.end())
            continue;
        const auto design = names.find(stake.design);
        const QByteArray there = station < 0 ? QByteArray() : stake.records.sliced(station + 3);
        found.prepend(CLoadStr(text::ConsequenceStakeOf)
                          .arg(design != names.end()
                                  ? design->second
                                  : QString::fromLatin1(there.first(std::max<qsizetype>(there.indexOf(','), 0)))));
    }
    return found;
}

/// Measured from a station that was set anew under its name since. That one cannot be measured again, so they have to
/// be themselves.
QStringList namesBehindFormer(const FootingNotes &notes, const Footing::Fates &fates,
    const std::vector<Footing::Value> &changed, const std::unordered_set<Footing::Value> &kept)
{
    std::unordered_set<Footing::Value> points; // with the elevations that they had before
    for (const Footing::Value point : notes.named().present()) {
        points.insert(point);
        std::ranges::copy(notes.beforeLifts(point), std::inserter(points, points.end()));
    }
    // Whatever rests on a present point is told once that is right.
    const Footing::Fates nearest = notes.footing().fatesAfter(changed, [&](Footing::Value value) {
        return kept.contains(value) ? Footing::Untouched : points.contains(value) ? Footing::Held : Footing::Follows;
    });
    QStringList names = notes.names(nearest, {Footing::Held});
    const QStringList behind = notes.names(fates, {Footing::Behind});
    const QSet<QString> wrong(behind.begin(), behind.end());
    names.removeIf([&wrong](const QString &name) { return !wrong.contains(name); });
    return names;
}

} // namespace

bool isAtPlaceInPlan(const PntXYZ &one, const PntXYZ &other)
{
    return isAtPlace({one.x, one.y, 0}, {other.x, other.y, 0});
}

bool isAtElevation(const PntXYZ &one, const PntXYZ &other) { return isAtPlace({0, 0, one.z}, {0, 0, other.z}); }

QStringList Consequences::inForce() const
{
    QStringList parts;
    if (ofSetup)
        parts << CLoadStr(standsOnThese ? text::ConsequenceStands : text::ConsequenceSetup);
    if (ofFit)
        parts << CLoadStr(text::ConsequenceFit);
    if (ofHeightShift)
        parts << CLoadStr(text::ConsequenceHeightShift);
    if (!pairs.isEmpty())
        parts << CLoadStr(text::ConsequencePairs).arg(shortList(pairs, mostToDo));
    if (!staked.isEmpty())
        parts << CLoadStr(text::ConsequenceStaked).arg(namedPoints(staked, mostToDo));
    QStringList later = stakedBehind;
    later.removeIf([this](const QString &name) { return staked.contains(name); });
    if (!later.isEmpty())
        parts << CLoadStr(areMeasuredAgain ? text::ConsequenceStakedBehindBefore : text::ConsequenceStakedBehind)
                     .arg(shortList(later, mostToDo));
    if (!checked.isEmpty())
        parts << CLoadStr(text::ConsequenceChecked).arg(shortList(checked, mostToDo));
    return parts;
}

/// Nobody is sent to the raw data file in vain.
QString Consequences::wayOutOfBehind() const
{
    if (toMeasureAgain.isEmpty())
        return CLoadStr(text::BehindAllCorrected);
    if (toMeasureAgain.size() == behind.size())
        return CLoadStr(text::BehindMeasureAll);
    const QString again = CLoadStr(text::BehindMeasureAgain).arg(shortList(toMeasureAgain, mostToDo));
    if (corrected.isEmpty())
        return again + CLoadStr(text::BehindToldThen);
    const bool areOthers = toMeasureAgain.size() + corrected.size() == behind.size();
    return again
        + (areOthers ? CLoadStr(text::BehindOthersCorrected)
                     : CLoadStr(text::BehindCorrected).arg(shortList(corrected)));
}

QString Consequences::text() const
{
    QStringList parts = inForce();
    if (!held.isEmpty())
        parts << CLoadStr(text::ConsequenceHeld).arg(shortList(held + behind, mostToDo));
    else if (!behind.isEmpty())
        parts << CLoadStr(text::ConsequenceBehind).arg(shortList(behind, mostToDo)) + wayOutOfBehind();
    if (!savedSurfaces.isEmpty())
        parts << remarkOnSavedSurfaces(savedSurfaces, areMeasuredAgain);
    return parts.join(QStringLiteral("\n\n"));
}

QString Consequences::textOfDeletion() const
{
    QStringList parts;
    if (!behind.isEmpty())
        parts << CLoadStr(text::ConsequenceDeleted).arg(shortList(behind, mostToDo));
    if (ofFit)
        parts << CLoadStr(text::ConsequenceFitDeleted);
    if (!savedSurfaces.isEmpty())
        parts << remarkOnSavedSurfaces(savedSurfaces);
    return parts.join(QStringLiteral("\n\n"));
}

std::optional<Failure> readFooting(const CTDSRaw &raw, FootingNotes &notes) { return read(raw, notes); }

static std::optional<Failure> findConsequences(const CTDSRaw &raw, const QStringList &points, Consequences &found,
    std::optional<qint64> since, const QStringList &lifted, const QStringList &inPlan, bool isOfAllFiles,
    bool &isOnlyNamed)
{
    Progress::Part work(raw.progress());
    found.savedSurfaces = savedSurfacesWith(raw, points);
    FootingNotes notes;
    {
        const Progress::Part reading(raw.progress(), 0.8);
        if (auto failure = read(raw, notes, since, isOfAllFiles))
            return failure;
    }
    const auto pointOf = [&notes](const QString &name) { // or the one whose name comes back elsewhere
        const Footing::Value point = notes.namedBefore().find(name);
        return point != 0 ? point : notes.namedBefore().findFormer(name);
    };
    // A new file leaves out what was deleted before it began.
    if (!isOfAllFiles && std::ranges::any_of(points, [&](const QString &name) { return pointOf(name) == 0; })
        && hasFormerFiles(raw)) {
        notes = FootingNotes();
        isOfAllFiles = true;
        if (auto failure = read(raw, notes, since, isOfAllFiles))
            return failure;
    }
    // What rested on an imported point stays behind at each of its moves, unless it comes back to the first place.
    QSet<QString> withoutPlace;
    for (const QString &name : points)
        for (const Footing::Value former : notes.formerOf(pointOf(name)))
            if (!notes.places().contains(former))
                withoutPlace << name;
    if (!withoutPlace.isEmpty()) {
        notes = FootingNotes();
        notes.keepPlacesOf(withoutPlace);
        if (auto failure = read(raw, notes, since, isOfAllFiles))
            return failure;
    }
    isOnlyNamed = std::ranges::any_of(points, [&](const QString &name) { return pointOf(name) < 0; });
    if (inPlan.size() < points.size())
        notes.followKeptElevations();
    std::unordered_set<Footing::Value> kept, onlyLifted;
    for (const QString &name : lifted) {
        onlyLifted.insert(pointOf(name));
        kept.insert(notes.planOf(pointOf(name)));
        found.ofBorrowed |= notes.elevationOf(pointOf(name)) == FootingNotes::Another;
    }
    std::unordered_set<Footing::Value> first; // places of those that have got other elevations since
    for (const Footing::Value point : onlyLifted) {
        if (const auto beforeLifts = notes.beforeLifts(point); !beforeLifts.empty())
            first.insert(beforeLifts.back());
    }
    // One that was computed in plan may have got the elevation of a design, and the others keep that of the ground.
    const std::unordered_set<Footing::Value> typed = notes.footing().withoutBase(std::move(first));
    std::vector<Footing::Value> changed;
    std::unordered_set<Footing::Value> renamed;
    for (const QString &name : points) {
        const Footing::Value point = pointOf(name);
        if (point != 0)
            changed.push_back(point);
        if (notes.isRenamed(point, name))
            renamed.insert(point);
        // What was observed from where it lay before that is off by both moves, unless it has come back there.
        const Footing::Value now = notes.named().find(name);
        const auto isOff = [&](Footing::Value former) { return now == point || notes.lieApart(now, former); };
        const std::vector<Footing::Value> beforeLifts = notes.beforeLifts(point);
        const bool isTyped = !beforeLifts.empty() && typed.contains(beforeLifts.back());
        std::ranges::copy_if(notes.beforeLifts(point, onlyLifted.contains(point)), std::back_inserter(changed),
            [&](Footing::Value former) { return !onlyLifted.contains(point) || (isTyped && isOff(former)); });
        std::ranges::copy_if(notes.formerOf(point), std::back_inserter(changed), [&](Footing::Value former) {
            return isOff(former) && std::ranges::find(beforeLifts, former) == beforeLifts.end();
        });
        // What rested on a place to which it has come back is right, wherever it was moved there from.
        std::ranges::copy_if(notes.formerOf(point), std::inserter(kept, kept.end()), [&](Footing::Value former) {
            return !isOff(former) && notes.places().contains(former) && notes.places().contains(now);
        });
    }
    if (lifted.size() == points.size()) {
        for (const auto &[point, plan] : notes.plans())
            kept.insert(plan);
        for (const Footing::Value station : notes.heldByBenchmarks(changed, kept))
            kept.insert(station);
    }
    if (inPlan.size() == points.size())
        kept.insert(notes.sightedBenchmarks().begin(), notes.sightedBenchmarks().end());
    for (const Footing::Value point : notes.knownBeforeBenchmarks(changed))
        kept.insert(point);
    for (const Footing::Value point : notes.pivots())
        kept.insert(point);
    for (const Footing::Value point : changed) // what moved together with it rests only on its old record
        std::ranges::copy(notes.beforeMoves(point), std::inserter(kept, kept.end()));
    const Footing::Fates fates = notes.footing().fatesAfter(
        changed, [&](Footing::Value value) { return kept.contains(value) ? Footing::Untouched : Footing::Follows; });
    found.behind = notes.names(fates, {Footing::Follows}) + recordedStakes(notes, fates, {Footing::Follows});
    work.reach(0.5);
    if (!found.behind.isEmpty()) {
        const Footing::Fates byRecords = notes.footing().fatesAfter(changed, [&](Footing::Value value) {
            const bool isHeld
                = (notes.hasOwnPlace(value) && !notes.isRaisedBySight(value)) || notes.isFixedAzimuth(value);
            return kept.contains(value) ? Footing::Untouched : isHeld ? Footing::Held : Footing::Follows;
        });
        // No record is wrong where a station has got the mean of the ways there and back.
        const auto isMeanSince = [&notes](const QString &name) {
            const Footing::Value now = notes.named().find(name);
            return now != notes.namedBefore().find(name) && notes.isMean(now);
        };
        const bool isAnyWrong = !std::ranges::all_of(points, isMeanSince);
        found.calculated = notes.names(byRecords, {Footing::Held});
        found.toMeasureAgain = isAnyWrong ? found.calculated : found.behind;
        if (isAnyWrong && !found.toMeasureAgain.isEmpty())
            found.toMeasureAgain += namesBehindFormer(notes, byRecords, changed, kept);
        if (found.toMeasureAgain.isEmpty()) // from a set-up that is held
            found.toMeasureAgain = notes.names(byRecords, {Footing::Behind});
        if (isAnyWrong)
            found.corrected
                = notes.names(byRecords, {Footing::Follows}) + recordedStakes(notes, byRecords, {Footing::Follows});
    }
    const QSet<QString> themselves(points.begin(), points.end());
    const std::unordered_set<Footing::Value> moved(changed.begin(), changed.end());
    for (QStringList *names : {&found.behind, &found.toMeasureAgain, &found.corrected})
        names->removeIf(
            [&](const QString &name) { return themselves.contains(name) || moved.contains(notes.named().find(name)); });
    const auto isLeft
        = [&](Footing::Value point, Footing::Value stake) { return moved.contains(point) && !moved.contains(stake); };
    found.staked = stakesLeft(notes, notes.namedBefore(), isLeft) + stakesOfRenamed(notes, renamed);
    found.staked.removeDuplicates();
    found.stakedBehind = stakesOfWrong(notes, fates, {Footing::Follows}, found.behind);
    for (const auto &[point, reported, measured] : notes.checks()) {
        const bool isWrongAlike = fates.reach(notes.named().find(point)),
                   isToldInReport = themselves.contains(point); // that it has changed
        if (fates.reach(measured) && !isWrongAlike && !isToldInReport)
            found.checked << point;
    }
    found.ofFit = fates.reach(notes.inForce(FootingNotes::Fit));
    const auto [station, backsight] = notes.pointsOfSetup();
    const bool isTurned = lifted.size() < points.size();
    found.standsOnThese = fates.reach(station) || (isTurned && fates.reach(backsight));
    work.reach(0.8); // to free what a large job has noted takes a moment
    return std::nullopt;
}

std::optional<Failure> findConsequences(const CTDSRaw &raw, const QStringList &points, Consequences &found,
    std::optional<qint64> since, const QStringList &lifted, const QStringList &inPlan)
{
    bool isOnlyNamed = false; // a new file tells the stakes also of points that were deleted before it began
    auto failure = findConsequences(raw, points, found, since, lifted, inPlan, false, isOnlyNamed);
    if (failure || !hasFormerFiles(raw)
        || (found.toMeasureAgain.isEmpty() && !isOnlyNamed && !tellOfMeasuredAside(raw)))
        return failure;
    Consequences ofAll;
    failure = findConsequences(raw, points, ofAll, since, lifted, inPlan, true, isOnlyNamed);
    // Where a new file tells a free station again, only the one before it knows that a correction takes it along.
    if (!found.toMeasureAgain.isEmpty()) {
        found = ofAll;
        return failure;
    }
    for (const auto names : {&Consequences::behind, &Consequences::corrected, &Consequences::toMeasureAgain,
             &Consequences::checked, &Consequences::stakedBehind}) {
        found.*names += ofAll.*names;
        (found.*names).removeDuplicates();
    }
    return failure;
}

// ---- Changed records

namespace {

/// All points as the records give them.
class Recomputed {
public:
    Recomputed(RawReplay replay, Progress &progress, const QStringList &lines,
        const decltype(RecordChange::inserted) &inserted = {});

    struct Point {
        PntXYZ place;
        bool isComputed = false; // by each replay, from its observation
    };
    const Point *find(Footing::Value value) const
    {
        const auto point = m_points.find(value);
        return point == m_points.end() ? nullptr : &point->second;
    }
    const auto &points() const { return m_points; }
    const FootingNotes &notes() const { return m_notes; }
    bool holdsSetup() const { return m_holdsSetup; }

private:
    FootingNotes m_notes;
    bool m_holdsSetup = false;
    std::unordered_map<Footing::Value, Point> m_points;
};

Recomputed::Recomputed(
    RawReplay replay, Progress &progress, const QStringList &lines, const decltype(RecordChange::inserted) &inserted)
{
    replay.footing().keep(FootingNotes::All);
    {
        Progress::Part reading(progress, 0.6);
        replay.readAll(lines, inserted, reading);
    }
    Progress::Part taking(progress);
    std::vector<Pnt> ofSetup;
    const ReplayResult result = replay.finish([&](const ReplayedPoint &point) {
        taking.step(m_points.size(), std::size_t(lines.size()));
        const FootingNotes &notes = replay.footing();
        const Footing::Value value = notes.named().find(point.record.name);
        m_points[value] = {point.record, point.origin == ReplayedPoint::Computed && notes.isComputed(value)};
        if (replay.state().orientation.restsOn(point.record.name))
            ofSetup.push_back(point.record);
    });
    m_notes = std::move(replay.footing());
    const COrientate &setup = result.state.orientation;
    m_holdsSetup = setup.azimuthSet && setup.holdsWith(ofSetup);
    for (const auto &[value, place] : m_notes.places()) // what was measured from points that are gone is still there
        m_points.try_emplace(value, place, m_notes.isComputed(value));
    m_notes.forgetPlaces();
}

/// The fields with the two values of a record; 0 for one that has a single value.
int firstOfTwo(const QString &record) { return record.startsWith(u"LS,") ? 1 : record.startsWith(u"MO,") ? 3 : 0; }

/// What rests on these places in plan is not touched: their points were only lifted, if that.
std::unordered_set<Footing::Value> unmovedPlans(const Recomputed &before, const Recomputed &after)
{
    std::unordered_set<Footing::Value> unmoved, moved;
    for (const auto &[point, plan] : before.notes().plans()) {
        const Recomputed::Point *was = before.find(point), *is = after.find(point);
        (was && is && isAtPlaceInPlan(was->place, is->place) ? unmoved : moved).insert(plan);
    }
    std::erase_if(unmoved, [&moved](Footing::Value plan) { return moved.contains(plan); });
    return unmoved;
}

/// Nothing else than elevations and heights is another one, so no place in plan rests on that, not even on a point that
/// is held.
bool isLiftOnly(const RecordChange &change, const Recomputed &before, const Recomputed &after)
{
    constexpr QStringView kinds[] = {u"SP,", u"AP,", u"GS,", u"EP,", u"OC,", u"LS,", u"AH,", u"RE,", u"JB,", u"--"};
    for (qsizetype line = 0; line < change.before.size(); ++line) {
        const QString &record = change.after[line].isEmpty() ? change.before[line] : change.after[line];
        const auto isOfRecord = [&record](QStringView kind) { return record.startsWith(kind); };
        const bool isOtherStation = record.startsWith(u"OC,")
            && change.before[line].section(u',', 1, 1) != change.after[line].section(u',', 1, 1);
        if (change.before[line] != change.after[line] && (isOtherStation || std::ranges::none_of(kinds, isOfRecord)))
            return false;
    }
    return std::ranges::all_of(after.points(), [&before](const auto &point) {
        const Recomputed::Point *was = before.find(point.first);
        return !was || isAtPlaceInPlan(was->place, point.second.place);
    });
}

PntXYZ moveOf(Footing::Value value, const Recomputed &before, const Recomputed &after)
{
    const Recomputed::Point *was = before.find(value), *is = after.find(value);
    if (!was || !is)
        return {0, 0, 0};
    const double rise = is->place.z - was->place.z; // undefined for a boundary mark without an elevation
    return {is->place.x - was->place.x, is->place.y - was->place.y, isDefined(rise) ? rise : 0};
}

/// A point that was measured with the same fault as its stake moves as far, and is still marked by it.
bool isStakeLeft(const Recomputed &before, const Recomputed &after, Footing::Value point, Footing::Value stake)
{
    const Pnt move(moveOf(point, before, after));
    return !move.IsNear({0, 0, 0}, 2 * recordedPrecision)
        && !move.IsNear(moveOf(stake, before, after), 2 * recordedPrecision);
}

/// The report keeps how far each known point lay from where it was measured. That is still right where both have moved
/// alike, and where a correction is taken back.
QStringList checksLeft(const Recomputed &before, const Recomputed &after, const Footing::Fates &fates)
{
    constexpr double seen = 0.001; // in a report
    QStringList left;
    for (const auto &[point, reported, measured] : before.notes().checks()) {
        const Pnt move(moveOf(after.notes().named().find(point), before, after));
        const Footing::Fate fate = fates.of(measured);
        const Recomputed::Point *place = after.find(measured);
        const bool isBack = place && move.IsNear({0, 0, 0}, seen) && Pnt(place->place).IsNear(reported, seen),
                   isOff = place ? !move.IsNear(moveOf(measured, before, after), seen)
                                 : fate != Footing::Untouched; // of an older report
        if ((isOff && !isBack) || fate >= Footing::Held)
            left << point;
    }
    return left;
}

/// There may be a million of them.
QString pointOfShot(QStringView shot)
{
    const qsizetype station = shot.indexOf(u',') + 1, point = shot.indexOf(u',', station) + 1;
    return shot.sliced(point, shot.indexOf(u',', point) - point).sliced(2).trimmed().toString();
}

/// Shots that follow, and that nobody has computed.
struct MovedShots {
    QStringList records = {};
    std::vector<qsizetype> lines = {};
};

/// Of the points that follow, which may be all.
void tellMoved(Consequences &found, const CTDSRaw &raw, const FootingNotes &notes, const MovedShots &alone,
    const std::function<bool(Footing::Value)> &hasMoved)
{
    std::vector<std::pair<Footing::Value, QString>> moved; // by the line of their shot
    for (const auto &[name, point] : notes.named().present().asKeyValueRange()) {
        if (hasMoved(point))
            moved.emplace_back(point, name);
    }
    found.movedPoints = qsizetype(moved.size() + alone.lines.size());
    const bool needsNames = hasSavedSurfaces(raw);
    for (const qsizetype line : alone.lines | std::views::take(needsNames ? alone.lines.size() : mostNames + 1))
        moved.emplace_back(Footing::valueAt(line + 1), pointOfShot(alone.records[line]));
    if (needsNames) {
        QStringList names;
        for (const auto &[point, name] : moved)
            names << name;
        found.savedSurfaces = savedSurfacesWith(raw, names);
    }
    const auto first = moved.begin() + std::min<std::ptrdiff_t>(moved.size(), mostNames + 1);
    std::ranges::partial_sort(moved, first);
    for (auto point = moved.begin(); point != first; ++point)
        found.firstMoved << point->second;
}

/// The values that are others in these records.
void addChanged(std::vector<Footing::Value> &changed, qsizetype line, const QString &before, const QString &now,
    bool isInserted = false)
{
    const auto isOther = [&](int field) {
        const QString was = before.section(u',', field, field), is = now.section(u',', field, field);
        return was != is && !(was.left(2) == is.left(2) && was.mid(2).toDouble() == is.mid(2).toDouble());
    };
    if (before.startsWith(u"OC,") && now.startsWith(u"OC,") && before.section(u',', 1, 1) != now.section(u',', 1, 1))
        return; // another station, which it does not move
    const int first = firstOfTwo(before) == firstOfTwo(now) ? firstOfTwo(before) : 0;
    bool isOnlyOfTwo = first != 0;
    for (int field = 1; field <= now.count(u','); ++field)
        isOnlyOfTwo = isOnlyOfTwo && (field == first || field == first + 1 || !isOther(field));
    for (const int which : {0, 1}) {
        if (!isOnlyOfTwo || isOther(first + which))
            changed.push_back(Footing::valueAt(line + 1, which, isInserted));
    }
}

QString lastOfKind(const QStringList &lines, qsizetype before, const QString &record)
{
    const int last = record.startsWith(u"AH,") ? 1 : 0; // rover and base have an antenna each
    const QString kind = record.section(u',', 0, last) + u',';
    while (--before >= 0) {
        if (lines[before].startsWith(kind))
            return lines[before];
    }
    return {};
}

/// A correction may be taken back, and what was computed before it is right again.
class RightAgain {
public:
    RightAgain(const CTDSRaw &raw, const RecordChange &change, const Footing &footing);
    /// All records above the one that told it last say what they said when it was written.
    bool contains(Footing::Value value) const
    {
        const auto told = m_lastLines.find(value);
        const qint64 line = told == m_lastLines.end() ? Footing::lineOf(value) : told->second;
        return line > m_lastChanged && m_lines.contains(line);
    }

private:
    struct Record {
        QString text;
        qint64 line = 0; // 0 for one that is to be inserted
    };
    static bool isComment(const QString &record) { return record.startsWith(u"--") && !record.startsWith(u"--QM:"); }
    /// Without comments, and without heights that are told once more.
    static std::vector<Record> withoutIdle(std::vector<Record> records);
    /// They follow each correction, and the one that is asked about has not been made yet.
    static void forgetToldPlaces(std::vector<Record> &records);

    std::unordered_map<Footing::Value, qint64> m_lastLines;
    std::unordered_set<qint64> m_lines;
    qint64 m_lastChanged = 0;
};

void RightAgain::forgetToldPlaces(std::vector<Record> &records)
{
    bool isTold = false, isElevation = false; // the record to come, or only that of it says something new
    for (auto &[text, line] : records) {
        const bool isPoint = text.startsWith(u"SP,") || text.startsWith(u"AP,");
        const bool isPlace = text.startsWith(u"OC,") || (isTold && text.startsWith(u"SP,"));
        const QString elevation = isElevation && isPoint ? text.section(u',', 4, 4) : QString();
        isElevation = text.startsWith(u"--QM:Elevation,") || text.startsWith(u"--QM:Benchmark,")
            || (isElevation && text.startsWith(u"--"));
        isTold = text.startsWith(u"--QM:Keep,") || text.startsWith(u"--SI,") || text.startsWith(u"--OS,")
            || (isTold && text.startsWith(u"--"));
        if (isPlace || !elevation.isEmpty())
            text = text.section(u',', 0, 1) + elevation;
    }
}

std::vector<RightAgain::Record> RightAgain::withoutIdle(std::vector<Record> records)
{
    forgetToldPlaces(records);
    QString heights;
    std::erase_if(records, [&heights](const Record &record) {
        return isComment(record.text)
            || (record.text.startsWith(u"LS,") && std::exchange(heights, record.text) == record.text);
    });
    return records;
}

RightAgain::RightAgain(const CTDSRaw &raw, const RecordChange &change, const Footing &footing)
    : m_lastLines(footing.lastLines())
{
    std::vector<Record> all, before, after;
    auto next = change.inserted.begin();
    for (qsizetype line = 0; line < change.after.size(); ++line) {
        for (; next != change.inserted.end() && next->first == line; ++next)
            all.push_back({next->second});
        all.push_back({change.after[line], line + 1});
        before.push_back({change.before[line]});
        after.push_back({change.after[line]});
    }
    forgetToldPlaces(before);
    forgetToldPlaces(after);
    for (std::size_t line = 0; line < after.size(); ++line) {
        if (before[line].text != after[line].text && !(isComment(before[line].text) && isComment(after[line].text)))
            m_lastChanged = qint64(line) + 1;
    }
    const std::vector<Record> now = withoutIdle(std::move(all));
    std::size_t known = 0; // to the copies before
    raw.readBackups([&](const QStringList &copy) {
        std::vector<Record> then;
        for (const QString &record : copy)
            then.push_back({record});
        then = withoutIdle(std::move(then));
        const auto same = std::ranges::mismatch(now, then, {}, &Record::text, &Record::text).in1 - now.begin();
        for (; known < then.size(); ++known) {
            if (known < std::size_t(same))
                m_lines.insert(now[known].line);
        }
    });
}

/// What was measured with records that keep the corrected value, but not what was measured from there. In plan nothing
/// rests on them where only an elevation is in doubt.
QStringList namesOfAlike(const RecordChange &change, const FootingNotes &after)
{
    if (change.alike.empty())
        return {};
    std::vector<Footing::Value> kept;
    std::unordered_set<Footing::Value> plans;
    bool areLifted = true;
    for (const auto &[line, corrected] : change.alike) {
        addChanged(kept, line, change.after[line], corrected);
        areLifted = areLifted && corrected.startsWith(change.after[line].section(u',', 0, 3) + u',');
    }
    for (const auto &[point, plan] : after.plans())
        plans.insert(plan);
    const auto present = after.named().present().values();
    const std::unordered_set<Footing::Value> points(present.begin(), present.end());
    std::vector<Footing::Value> measured;
    const auto givesStation = [&change](Footing::Value value) { // what was measured from there is asked about
        const qsizetype line = Footing::lineOf(value) - 1;
        return std::ranges::binary_search(change.alikeMarks, line) && !change.before[line].startsWith(u"BR,");
    };
    Footing::Fates fates = after.footing().fatesAfter(kept, [&](Footing::Value value) {
        if (givesStation(value))
            return Footing::Untouched;
        const bool isPoint = points.contains(value);
        if (isPoint)
            measured.push_back(value);
        return isPoint || (areLifted && plans.contains(value)) ? Footing::Untouched : Footing::Follows;
    });
    for (const Footing::Value point : measured)
        fates.at(point) = Footing::Follows;
    return after.names(fates, {Footing::Follows});
}

/// What was measured from a station before that moved with the site, and does not follow a benchmark that has raised it
/// since.
QStringList namesBeforeSiteMoves(
    const FootingNotes &notes, const std::vector<Footing::Value> &changed, const Footing::Judge &judge)
{
    const std::vector<Footing::Value> stations = notes.beforeSiteMoves(changed);
    if (stations.empty())
        return {};
    std::unordered_set<Footing::Value> kept;
    for (const auto &[point, plan] : notes.plans())
        kept.insert(plan);
    for (const Footing::Value station : notes.heldByBenchmarks(stations, kept))
        kept.insert(station);
    const Footing::Fates fates = notes.footing().fatesAfter(
        stations, [&](Footing::Value value) { return kept.contains(value) ? Footing::Untouched : judge(value); });
    return notes.names(fates, {Footing::Follows});
}

} // namespace

static Consequences findComputed(
    const CTDSRaw &raw, const RecordChange &change, PositionConverter *positions, const MovedShots &alone)
{
    Progress &progress = raw.progress();
    Progress::Part work(progress);
    const auto recompute = [&](double share, const auto &...records) {
        const Progress::Part part(progress, share);
        return Recomputed(raw.newReplay(ReplayMode::RecomputeAll, positions), progress, records...);
    };
    Recomputed before = recompute(0.4, change.before), after = recompute(0.7, change.after, change.inserted);
    std::vector<Footing::Value> changed;
    for (qsizetype line = 0; line < change.before.size(); ++line) {
        if (change.before[line] != change.after[line])
            addChanged(changed, line, change.before[line], change.after[line]);
    }
    for (const auto &[line, record] : change.inserted) {
        if (const QString last = lastOfKind(change.before, line, record); last != record) // else it puts that back
            addChanged(changed, line, last, record, true);
    }
    std::erase_if(changed, [&](Footing::Value value) { // a set-up that looks where it looked
        const auto turn = before.notes().turnOf(value), now = after.notes().turnOf(value);
        constexpr double sameTurn = 1e-7;
        return turn && now && std::abs(std::remainder(*now - *turn, 360)) < sameTurn;
    });
    const auto hasMoved = [&](Footing::Value value) {
        const Recomputed::Point *was = before.find(value), *is = after.find(value);
        return !is || !was || !Pnt(is->place).IsNear(was->place, 2 * recordedPrecision);
    };
    for (const auto &[point, adjustment] : after.notes().footing().last()) {
        if (!hasMoved(point))
            std::erase(changed, adjustment);
    }
    work.reach(0.2);
    Footing footing = before.notes().footing();
    footing.join(after.notes().footing());
    const auto unmoved = unmovedPlans(before, after);
    const auto isAdjusted = [&](Footing::Value value) {
        const auto &adjustments = after.notes().footing().last();
        const auto last = adjustments.find(value);
        return change.adjusted.contains(Footing::lineOf(last == adjustments.end() ? value : last->second) - 1);
    };
    const auto judge = [&](Footing::Value value) {
        if (unmoved.contains(value))
            return Footing::Untouched;
        if (after.notes().isFixedAzimuth(value))
            return Footing::Held;
        if (hasMoved(value))
            return Footing::Follows;
        return after.find(value)->isComputed || isAdjusted(value) ? Footing::Untouched : Footing::Held;
    };
    std::unordered_set<Footing::Value> safe;
    if (isLiftOnly(change, before, after))
        for (const auto &[point, plan] : after.notes().plans())
            safe.insert(plan);
    Footing::Fates fates = footing.fatesAfter(changed, judge, safe);
    if (!after.notes().names(fates, {Footing::Held}).isEmpty()) {
        const RightAgain right(raw, change, after.notes().footing());
        fates = footing.fatesAfter(
            changed,
            [&](Footing::Value value) {
                const Footing::Fate fate = judge(value);
                return fate == Footing::Held && right.contains(value) ? Footing::Untouched : fate;
            },
            safe);
    }
    work.reach(0.6);
    QStringList held = after.notes().names(fates, {Footing::Held}),
                behind = after.notes().names(fates, {Footing::Behind});
    QStringList beforeMoves = namesBeforeSiteMoves(after.notes(), changed, [&](Footing::Value value) {
        return after.find(value) && hasMoved(value) ? Footing::Untouched : Footing::Follows;
    });
    QStringList alike = namesOfAlike(change, after.notes());
    const QStringList named = held + behind;
    const QSet<QString> others(named.begin(), named.end());
    for (QStringList *names : {&alike, &beforeMoves})
        names->removeIf([&](const QString &name) { return others.contains(name); });
    behind += beforeMoves;
    const bool standsOnThese = after.holdsSetup()
        && std::ranges::any_of(
            after.notes().pointsOfSetup(), [&fates](Footing::Value point) { return fates.of(point) >= Footing::Held; });
    Consequences found{.held = held,
        .behind = behind,
        .alike = alike,
        .staked = stakesLeft(after.notes(), after.notes().named(),
            [&](Footing::Value point, Footing::Value stake) { return isStakeLeft(before, after, point, stake); }),
        .stakedBehind = stakesOfWrong(after.notes(), fates, {Footing::Held, Footing::Behind}, named),
        .checked = checksLeft(before, after, fates),
        .ofFit = change.holdsFit ? !*change.holdsFit : fates.reach(after.notes().inForce(FootingNotes::Fit)),
        .ofHeightShift = change.keepsHeightShift,
        .ofSetup = before.holdsSetup() && (!after.holdsSetup() || standsOnThese),
        .standsOnThese = standsOnThese};
    // Those behind are named already, and a changed record may have given its point only another code. What was
    // measured before a benchmark gave its station another elevation moves without it.
    const std::unordered_set<Footing::Value> inChanged(changed.begin(), changed.end());
    tellMoved(found, raw, after.notes(), alone, [&](Footing::Value value) {
        const Footing::Fate fate = fates.of(value);
        return fate == Footing::Follows ? !inChanged.contains(value) || hasMoved(value)
                                        : fate == Footing::Untouched && before.find(value) && hasMoved(value);
    });
    for (Recomputed *each : {&before, &after}) { // to free what a large job has noted takes a moment
        work.reach(each == &before ? 0.7 : 0.85);
        const Recomputed gone(std::move(*each));
    }
    work.reach(1);
    return found;
}

Consequences findConsequences(const CTDSRaw &raw, const RecordChange &change, PositionConverter *positions)
{
    // What rests on a station with the same wrong place is told by name.
    const bool isPlaceAlike = std::ranges::any_of(
        change.alike, [&change](const auto &alike) { return change.after[alike.first].startsWith(u"SP,"); });
    if (change.alone.empty() || isPlaceAlike)
        return findComputed(raw, change, positions, {});
    RecordChange others{.before = QStringList(change.before.size()),
        .after = QStringList(change.before.size()),
        .inserted = change.inserted,
        .alike = change.alike,
        .alikeMarks = change.alikeMarks,
        .adjusted = change.adjusted,
        .holdsFit = change.holdsFit,
        .keepsHeightShift = change.keepsHeightShift};
    const auto take = [&](qsizetype line) {
        others.before[line] = change.before[line];
        others.after[line] = change.after[line];
    };
    MovedShots moved{.records = change.after};
    moved.lines.reserve(change.alone.size());
    auto alike = change.alike.begin();
    bool isAlike = false; // the heights there: shots with them are told
    qsizetype above = 0;
    for (const auto &[line, hasMoved] : change.alone) {
        bool isFirst = false; // it tells what becomes of those behind it
        for (; above < line; ++above) {
            const QString &record = change.before[above];
            while (alike != change.alike.end() && alike->first < above)
                ++alike;
            if (record.startsWith(u"LS,"))
                isAlike = alike != change.alike.end() && alike->first == above;
            isFirst = isFirst || !record.startsWith(u"JB,");
            take(above);
        }
        ++above;
        if (isAlike || isFirst)
            take(line);
        else if (hasMoved)
            moved.lines.push_back(line);
    }
    for (; above < change.before.size(); ++above)
        take(above);
    for (const qsizetype line : change.toldAgain)
        others.before[line] = others.after[line] = QString();
    const Consequences found = findComputed(raw, others, positions, moved);
    // What was measured from points that stay is told by name.
    return found.held.isEmpty() && found.behind.isEmpty() ? found : findComputed(raw, change, positions, {});
}
