#include "survey/localization/sitefit.h"

#include "coordsys/gpsposition.h"
#include "coordsys/projectposition.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/replay/rawreplay.h"
#include "project/basischange.h"
#include "project/projectsession.h"
#include "text_localization.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double maxSuggestionDistance = 50;

void writePair(RawRecords &records, const structPntPairs &pair)
{
    records.WriteControlPoint(pair);
    records.WriteReferencePoint(pair);
}

} // namespace

SiteFit::SiteFit(CQuillmarkDoc &project)
    : m_project(project),
      m_parameters(project.job().station.localization),
      m_transformation(*this, m_parameters, project.job().localizationPoints)
{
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

std::optional<PntXYZ> SiteFit::shiftAtSite() const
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
    return m_transformation.FindNearestPoint(Pnt(m_transformation.TransformPoint(source)), maxSuggestionDistance).name;
}

std::optional<Failure> SiteFit::solve(const SolveOptions &options, QString *remark)
{
    const LocalTransformation before = m_parameters;
    ReplayResult replayed;
    auto failure = m_project.rawFile().Replay(ReplayMode::RestoreState, replayed);
    if (failure || (failure = m_transformation.SolveFromPairs(options, remark)))
        return failure;
    const auto isUsed = [](const structPntPairs &pair) { return pair.usage != PairNotUsed; };
    if (std::ranges::count_if(pairs(), isUsed) == 1
        && replayed.isPairOfBase(std::ranges::find_if(pairs(), isUsed)->point.name))
        onlyShift(before);
    return std::nullopt;
}

/// Takes only the shift from the solution of a single pair; the rest stays as it was.
void SiteFit::onlyShift(const LocalTransformation &before)
{
    LocalTransformation shifted = m_parameters;
    std::tie(shifted.rotation, shifted.scale, shifted.eastSlope, shifted.northSlope)
        = std::tie(before.rotation, before.scale, before.eastSlope, before.northSlope);
    m_transformation.SetParameters(shifted);
    m_transformation.ComputeResiduals();
}

std::optional<Failure> SiteFit::tie(const QString &point, const CGPSPosition &positions, const GeodeticPosition &base)
{
    const int unit = CSurveyUtility::GetUnitCode(m_project.job().units.GetDistanceUnits());
    const auto grid
        = ProjectPositions(positions.Converter(), {}, unit).toProject(base.latitude, base.longitude, base.height);
    if (grid.result == PositionFailed)
        return Failure{grid.error};
    const LocalTransformation before = m_parameters;
    std::vector<structPntPairs> &pairs = m_project.job().localizationPoints;
    const std::vector<structPntPairs> former = pairs;
    for (structPntPairs &pair : pairs)
        pair.usage = PairNotUsed;
    m_transformation.SetPairSourceCoords(point, grid.point.y, grid.point.x, grid.point.z);
    m_transformation.SetPairUsage(point, PairBoth);
    auto failure = m_transformation.SolveFromPairs({});
    if (failure || (failure = recordPairs())) {
        pairs = former;
        return failure;
    }
    onlyShift(before);
    scaleAt(positions, base.latitude, base.longitude, base.height);
    return recordParameters();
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
    BasisChange change{.fit = m_parameters};
    if (!m_scaleNote.isEmpty())
        change.notes << m_scaleNote;
    const auto failure = m_project.changeBasis(change);
    if (failure && !failure->text.isEmpty()) // parameters that could not be written stay here for another attempt
        return failure;
    m_scaleNote.clear();
    m_parameters = m_project.job().station.localization;
    m_transformation.SetModified(false);
    return failure;
}

std::optional<Failure> SiteFit::apply(const CGPSPosition &positions)
{
    if (!positions.Converter())
        return Failure{positions.LastError()};
    if (auto failure = recordParameters())
        return failure;
    RawRecords records = m_project.rawFile().records();
    const ProjectSystem system = m_project.system();
    records.WriteLine(CLoadStr(IsIdentity(m_parameters) ? text::SystemAppliedNote : text::FitAppliedNote)
                          .arg(system.systemKey, shownGeoidName(system.geoidName)));
    auto failure = m_project.reprocess(*m_project.recordedPositions(), records);
    return failure ? failure : m_project.followBases();
}
