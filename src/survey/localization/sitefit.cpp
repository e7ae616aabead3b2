#include "survey/localization/sitefit.h"

#include "coordsys/gpsposition.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
#include "job/footing/footingnotes.h"
#include "job/footing/savedsurfaces.h"
#include "job/jobstate.h"
#include "job/replay/projectpositionconverter.h"
#include "project/baserecords.h"
#include "project/basischange.h"
#include "project/projectsession.h"
#include "text_job.h"
#include "text_localization.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

namespace {

constexpr double suggestionReach = 50;
constexpr double smallestMove = 0.0005; // less is the rounding of the records
constexpr double smallestTear = 4 * smallestMove;

void writePair(RawRecords &records, const structPntPairs &pair)
{
    records.WriteControlPoint(pair);
    records.WriteReferencePoint(pair);
}

/// Both may have a million names.
auto isAmong(const QStringList &names)
{
    return [all = QSet<QString>(names.begin(), names.end())](const QString &name) { return all.contains(name); };
}

struct Move {
    double length = 0, inPlan = 0;
};

/// What the GNSS points do to the others when they get new coordinates.
class Moves {
public:
    Moves(const FootingNotes &notes, std::size_t points) : m_notes(notes) { m_points.reserve(points); }
    void add(const ReplayedPoint &point, const Move &move);

    /// Those that rest on what moves, and stay or are wrong.
    QStringList leftBehind() const;
    /// The stations of which either the station or its backsight moves, but not both. A point that was replaced, moved
    /// by hand or deleted since stays where it was measured from. A new height turns no set-up.
    QStringList tornSetups() const;
    /// Known points that stay, and were checked from what moves or by such a position.
    QStringList checks(const std::vector<ReplayedCheck> &byGnss) const;

private:
    Footing::Fate fateOf(Footing::Value value) const;
    std::vector<Footing::Value> moved() const;

    struct Point {
        QString name;
        Move move = {};
        bool isComputed = false; // by each replay, from its observation
    };
    const FootingNotes &m_notes;
    std::unordered_map<Footing::Value, Point> m_points;
    std::unordered_set<Footing::Value> m_keptPlans; // of those that are only lifted: no direction to them has turned
};

void Moves::add(const ReplayedPoint &point, const Move &move)
{
    const Footing::Value value = m_notes.named().find(point.record.name);
    if (value == 0)
        return;
    m_points[value] = {point.record.name, move, point.origin == ReplayedPoint::Computed};
    if (const Footing::Value plan = m_notes.planOf(value); plan != 0 && move.inPlan < smallestMove)
        m_keptPlans.insert(plan);
}

Footing::Fate Moves::fateOf(Footing::Value value) const
{
    const auto point = m_points.find(value);
    if (m_keptPlans.contains(value))
        return Footing::Untouched;
    if (point == m_points.end() || point->second.move.length > 0)
        return Footing::Follows;
    return point->second.isComputed ? Footing::Untouched : Footing::Held;
}

std::vector<Footing::Value> Moves::moved() const
{
    std::vector<Footing::Value> moved;
    for (const auto &[value, point] : m_points) {
        if (point.move.length > 0)
            moved.push_back(value);
    }
    return moved;
}

QStringList Moves::leftBehind() const
{
    const auto fates = m_notes.footing().fatesAfter(moved(), [this](Footing::Value value) { return fateOf(value); });
    return m_notes.names(fates, {Footing::Held, Footing::Behind});
}

QStringList Moves::checks(const std::vector<ReplayedCheck> &byGnss) const
{
    constexpr double seen = 0.001; // in a report
    const auto fates = m_notes.footing().fatesAfter(moved());
    const auto stays = [this](const QString &name) {
        const auto point = m_points.find(m_notes.named().find(name));
        return point == m_points.end() || point->second.move.length == 0;
    };
    QStringList names;
    for (const auto &[point, reported, measured] : m_notes.checks()) {
        if (fates.reach(measured))
            names << point;
    }
    for (const ReplayedCheck &check : byGnss) {
        if (!Pnt(check.place).IsNear(check.reported, seen))
            names << check.point;
    }
    names.removeIf(std::not_fn(stays));
    names.removeDuplicates();
    return names;
}

QStringList Moves::tornSetups() const
{
    QStringList stations;
    for (const auto &[station, backsight, formerName, line] : m_notes.setups()) {
        const auto one = m_points.find(station), other = m_points.find(backsight);
        const auto moveOf = [&](auto point) { return point == m_points.end() ? 0 : point->second.move.inPlan; };
        const auto [least, most] = std::minmax({moveOf(one), moveOf(other)});
        const QString &name = one == m_points.end() ? formerName : one->second.name;
        if (backsight != 0 && least < smallestMove && most >= smallestTear)
            stations << name;
    }
    stations.removeDuplicates();
    return stations;
}

} // namespace

QString SiteFit::Effect::remarks() const
{
    QString remarks;
    const auto add = [&remarks](int remark, const QStringList &names) {
        if (!names.isEmpty())
            remarks += "\n\n" + CLoadStr(remark).arg(someNames(names));
    };
    add(text::FitTearsSetups, tornSetups);
    if (movedPoints > 0)
        add(text::FitLeavesBehind, leftBehind);
    add(text::FitLeavesFormer, ofFormerStations);
    add(text::FitLeavesComputed, computed);
    add(text::FitLeavesMoved, movedByHand);
    add(text::FitLeavesOtherBases, ofOtherBases);
    add(text::ConsequenceChecked, checked);
    return savedSurfaces.isEmpty() ? remarks : remarks + "\n\n" + remarkOnSavedSurfaces(savedSurfaces);
}

QString SiteFit::Effect::setupRemark() const { return endsSetup ? u' ' + CLoadStr(text::FitEndsSetup) : QString(); }

SiteFit::SiteFit(CQuillmarkDoc &project)
    : m_project(project),
      m_parameters(project.job().station.localization),
      m_transformation(*this, m_parameters, project.job().localizationPoints)
{
    for (const structPntPairs &pair : pairs())
        m_control << pair.point.name;
}

SolveOptions SiteFit::options() const
{
    const ProjectSettings &settings = m_project.settings();
    return {settings.fixesSiteScale, settings.shiftsSiteHeightsOnly};
}

void SiteFit::setOptions(const SolveOptions &options)
{
    m_project.settings().fixesSiteScale = options.fixesScale;
    m_project.settings().shiftsSiteHeightsOnly = options.shiftsHeightsOnly;
    m_project.SaveProjectIni();
}

std::optional<Pnt> SiteFit::FindPoint(const QString &name) const { return m_project.points().pointRecord(name); }

std::vector<Pnt> SiteFit::AllPoints() const
{
    std::vector<Pnt> points;
    for (Pnt point; m_project.points().NextPointRecord(point);)
        points.push_back(point);
    return points;
}

bool SiteFit::hasPair(const QString &name) const
{
    return std::any_of(pairs().begin(), pairs().end(), [&](const auto &pair) { return pair.point.name == name; });
}

std::optional<Failure> SiteFit::storePair(const QString &name, const PntXYZ &source, int usage)
{
    std::vector<structPntPairs> &pairs = m_project.job().localizationPoints;
    const std::vector<structPntPairs> before = pairs;
    m_transformation.SetPairSourceCoords(name, source.y, source.x, source.z);
    m_transformation.SetPairUsage(name, usage);
    m_transformation.ComputeResiduals();
    RawRecords records = m_project.rawFile().records();
    writePair(records, pairOf(pairs, name));
    const auto failure = m_project.rawFile().Append(records);
    if (failure)
        pairs = before;
    return failure;
}

std::optional<Failure> SiteFit::deletePair(const QString &name)
{
    structPntPairs deleted = newPair(name);
    deleted.usage = PairDeleted;
    RawRecords records = m_project.rawFile().records();
    records.WriteControlPoint(deleted);
    if (const auto failure = m_project.rawFile().Append(records))
        return failure;
    std::erase_if(m_project.job().localizationPoints, [&](const auto &pair) { return pair.point.name == name; });
    return std::nullopt;
}

std::optional<Failure> SiteFit::recordPairs()
{
    RawRecords records = m_project.rawFile().records();
    records.WriteLine(CLoadStr(text::PairsNote));
    for (const structPntPairs &pair : pairs())
        writePair(records, pair);
    return m_project.rawFile().Append(records);
}

PntXYZ SiteFit::residualOf(const structPntPairs &pair) const
{
    const PntXYZ local = m_transformation.TransformPoint(sourceOf(pair));
    return {local.x - pair.point.x, local.y - pair.point.y, local.z - pair.point.z};
}

std::optional<PntXYZ> SiteFit::moveAtSite() const
{
    PntXYZ middle{0, 0, 0};
    for (const structPntPairs &pair : pairs()) {
        middle.x += pair.sourceEast / double(pairs().size());
        middle.y += pair.sourceNorth / double(pairs().size());
    }
    const PntXYZ moved = m_transformation.TransformPoint(middle);
    if (pairs().empty() || !crds_xyDefined(moved))
        return std::nullopt;
    return PntXYZ{moved.x - middle.x, moved.y - middle.y, moved.z};
}

QString SiteFit::suggestedPoint(const PntXYZ &source) const
{
    return m_transformation.FindNearestPoint(Pnt(m_transformation.TransformPoint(source)), suggestionReach).name;
}

bool SiteFit::scaleAt(const CGPSPosition &positions, double latitude, double longitude, double height)
{
    const auto note = m_transformation.SetCombinedScaleFactor(positions, latitude, longitude, height);
    if (note)
        m_scaleNote = *note;
    return note.has_value();
}

std::optional<Failure> SiteFit::recordParameters()
{
    if (!m_transformation.isModified())
        return std::nullopt;
    const LocalTransformation former = m_project.job().station.localization;
    const bool moves = std::ranges::any_of(pairs(), [&](const structPntPairs &pair) {
        const PntXYZ source = sourceOf(pair);
        return !IsIdentity(former)
            && !Pnt(TransformPoint(former, source)).IsNear(TransformPoint(m_parameters, source), smallestMove);
    });
    const QStringList laid = moves ? laidPoints() : QStringList();
    BasisChange change{.fit = m_parameters};
    if (!m_scaleNote.isEmpty())
        change.notes << m_scaleNote;
    const auto failure = m_project.changeBasis(change);
    if (failure && !failure->text.isEmpty()) // what could not be written stays entered, for another attempt
        return failure;
    m_laidByFormer << laid;
    m_scaleNote.clear();
    m_parameters = m_project.job().station.localization;
    m_transformation.SetModified(false);
    return failure;
}

/// They rest on several of its pairs, but on no lengths between these.
QStringList SiteFit::laidPoints() const
{
    FootingNotes notes;
    if (readFooting(m_project.rawFile(), notes))
        return {};
    QStringList laid;
    for (const ComputedNote &note : notes.bases()) {
        const auto isControl = [this](const QString &name) { return m_control.contains(name); };
        const QStringList bases = note.bases + note.backsights;
        if (bases.size() > 1 && !note.countsLengths && std::ranges::all_of(bases, isControl))
            laid << note.point;
    }
    return laid;
}

ReprocessingConverter SiteFit::converter(const CGPSPosition &positions) const
{
    const int unit = CSurveyUtility::GetUnitCode(m_project.job().units.GetDistanceUnits());
    return ReprocessingConverter(
        {positions.Converter(), m_parameters, unit}, positions.dictionary(), m_project.settings().datumShift);
}

std::optional<Failure> SiteFit::preview(const CGPSPosition &positions, Effect &effect) const
{
    if (!positions.Converter())
        return Failure{positions.LastError()};
    Progress &progress = m_project.rawFile().progress();
    Progress::Part work(progress);
    work.expect(std::size_t(m_project.points().GetCount()));
    std::optional<Progress::Part> part(std::in_place, progress, 0.7);
    ReprocessingConverter present = converter(positions);
    CQuillmarkDoc::Reprocessing reprocessed;
    MarksBeforeFit marks{m_hasMarksOfSite};
    if (auto failure = m_project.previewReprocessing(present, marks, reprocessed))
        return failure;
    effect.marksBeforeFit = marks.points;
    const std::vector<ReplayedPoint> &points = reprocessed.points;
    effect.ofOtherBases = reprocessed.ofOtherBases;
    effect.endsSetup = m_project.job().orientation.IsComplete(false, m_project.job().units);
    part.emplace(progress, 0.6);
    FootingNotes notes;
    if (auto failure = readFooting(m_project.rawFile(), notes))
        return failure;
    part.emplace(progress); // to free what a large job has noted takes a moment, too
    QStringList former = notes.names(notes.footing().fatesAfter(notes.formerMeasured()), {Footing::Follows});
    former.removeIf([&notes](const QString &name) { return notes.isMovedByHand(name); });
    const QSet<QString> ofFormerStations(former.begin(), former.end());
    QSet<QString> moved;
    Moves moves(notes, points.size());
    for (const ReplayedPoint &point : points) {
        part->step(std::size_t(&point - points.data()), 2 * points.size());
        const Pnt now = FindPoint(point.record.name).value_or(Pnt());
        const double rise = point.record.z - now.z;
        const double inPlan = std::hypot(point.record.x - now.x, point.record.y - now.y);
        const double move = std::hypot(inPlan, isDefined(rise) ? rise : 0);
        moves.add(point, move >= smallestMove ? Move{move, inPlan} : Move());
        if (move >= smallestMove) {
            ++effect.movedPoints;
            moved << point.record.name;
            effect.largestMove = std::max(effect.largestMove, move);
            effect.movesInPlan |= inPlan >= smallestMove;
        } else if (ofFormerStations.contains(point.record.name)) {
            effect.ofFormerStations << point.record.name;
        } else if (point.origin == ReplayedPoint::Stored && !point.position
            && point.role == EnumSurveyRoleType::measured) {
            effect.leftBehind << point.record.name;
        }
    }
    effect.savedSurfaces = savedSurfacesWith(m_project.rawFile(), moved.values());
    const QStringList computed = moves.leftBehind();
    part->reach(0.7);
    effect.leftBehind.removeIf(isAmong(computed));
    notes.removeBased(effect.leftBehind); // of the others nobody knows what they were measured from
    std::ranges::copy_if(computed, std::back_inserter(effect.computed),
        [this, isNamed = isAmong(effect.ofFormerStations)](
            const QString &name) { return !isNamed(name) && m_project.points().PointExists(name); });
    effect.tornSetups = moves.tornSetups();
    effect.checked = moves.checks(reprocessed.checks);
    effect.movedByHand = pointsElsewhere(present);
    effect.movedByHand.removeIf([&notes](const QString &name) { return !notes.isMovedByHand(name); });
    for (const Pnt &measured : reprocessed.movedInHeight) {
        if (std::abs(FindPoint(measured.name).value_or(Pnt()).z - measured.z) >= smallestTear)
            effect.movedByHand << measured.name;
    }
    part->reach(0.8);
    std::vector<Footing::Value> stay;
    for (const QString &name : effect.movedByHand)
        stay.push_back(notes.named().find(name));
    for (const QString &shot : notes.names(notes.footing().fatesAfter(stay), {Footing::Follows})) {
        if (!moved.contains(shot))
            effect.movedByHand << shot; // measured from there
    }
    effect.movedByHand.removeDuplicates();
    part->reach(0.85);
    notes = FootingNotes(); // to free them takes a moment
    part->reach(0.95);
    return std::nullopt;
}

QStringList SiteFit::pointsElsewhere(PositionConverter &present) const
{
    const CSvPnts &points = m_project.points();
    QStringList names;
    for (const CgPoint *each : points.collection()->points()) {
        const auto &point = static_cast<const CgPointQM &>(*each);
        const auto place = points.measuredPlace(point, present);
        if (place && !point.NewPnt().IsNear(*place, smallestTear))
            names << point.getName();
    }
    return names;
}

int SiteFit::pointsToApply(const CGPSPosition &positions) const
{
    ReprocessingConverter present = converter(positions);
    const QStringList names = pointsElsewhere(present);
    ReplayResult replayed;
    RawRecords bases = m_project.rawFile().records();
    MarksBeforeFit marks{m_hasMarksOfSite};
    if (names.isEmpty() || BaseRecords(m_project).reprocess(present, marks, replayed, bases))
        return int(names.size());
    return int(std::ranges::count_if(replayed.reprocessed, [&, isElsewhere = isAmong(names)](const Pnt &point) {
        return isElsewhere(point.name) && !point.IsNear(FindPoint(point.name).value_or(Pnt()), smallestTear);
    }));
}

std::optional<Failure> SiteFit::apply(const CGPSPosition &positions)
{
    if (auto failure = recordParameters())
        return failure;
    Progress &progress = m_project.rawFile().progress();
    Progress::Part work(progress);
    work.expect(std::size_t(m_project.points().GetCount()));
    std::optional<Progress::Part> reading(std::in_place, progress, 0.1);
    ReprocessingConverter present = converter(positions);
    ReplayResult reprocessed;
    RawRecords records = m_project.rawFile().records();
    MarksBeforeFit marks{m_hasMarksOfSite};
    if (auto failure = BaseRecords(m_project).reprocess(present, marks, reprocessed, records))
        return failure;
    const ProjectSystem system = m_project.system();
    records.WriteLine(CLoadStr(IsIdentity(m_parameters) ? text::SystemAppliedNote : text::FitAppliedNote)
                          .arg(system.systemKey, shownGeoidName(system.geoidName)));
    if (auto failure = m_project.points().MovePoints({}, records, true))
        return failure;
    reading.reset();
    return m_project.Replay(ReplayMode::ReprocessPositions, &present);
}
