#include "project/projectcoordsys.h"

#include "coordsys/localtransformation.h"
#include "coordsys/systemchange.h"
#include "coordsys/systemlistmodel.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/reduction.h"
#include "project/basischange.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "units/shownunits.h"

#include <cmath>

namespace {

/// Returns the names of the pairs that have measured coordinates before a change and none after it.
QStringList lostPairs(const std::vector<structPntPairs> &before, const std::vector<structPntPairs> &after)
{
    const auto isWhole = [](const PntXYZ &source) { return isDefined(source.x + source.y + source.z); };
    QStringList names;
    for (std::size_t i = 0; i < after.size(); ++i) {
        if (isWhole(sourceOf(before[i])) && !isWhole(sourceOf(after[i])))
            names << before[i].point.name;
    }
    return names;
}

/// Opens a converter only for this use. The one in force would fix its datum shift by the first place that it converts.
std::shared_ptr<const ProjectConverter> openSeparately(geodesy::Dictionary &dictionary, const ProjectSystem &names)
{
    const auto opened = ProjectConverter::open(dictionary, names);
    const auto *converter = std::get_if<std::shared_ptr<const ProjectConverter>>(&opened);
    return converter ? *converter : nullptr;
}

} // namespace

ProjectCoordSys::ProjectCoordSys(
    CQuillmarkDoc &project, CGPSPosition &positions, ProjectQuestions &questions, std::function<void()> saveSettings)
    : m_project(project),
      m_positions(positions),
      m_questions(questions),
      m_saveSettings(std::move(saveSettings))
{
    m_project.addPart(this);
}

std::optional<Failure> ProjectCoordSys::open(CQuillmarkDoc &)
{
    if (hasMapRotation())
        SetMapRotation(m_project.settings().mapRotation);
    return std::nullopt;
}

void ProjectCoordSys::close() { m_positions.ClearCoordinateSystem(CLoadStr(text::ProjectHasNoSystem)); }

// The program's map may still be turned for another project, so the project's own settings count.
bool ProjectCoordSys::isSouthOriented() const
{
    const double rotation = m_project.settings().mapRotation;
    return converter() ? m_positions.SouthOriented() : isDefined(rotation) && rotation != 0;
}

ProjectPositions ProjectCoordSys::positions() const
{
    return positionsWith(converter(), m_project.job().station.localization);
}

ProjectPositions ProjectCoordSys::positionsWith(
    std::shared_ptr<const ProjectConverter> converter, const LocalTransformation &localization) const
{
    const int unit = CSurveyUtility::GetUnitCode(m_project.job().units.GetDistanceUnits());
    return {std::move(converter), localization, unit};
}

// Returns the point pairs in the coming system; empty if the grid stays the same. Their measured coordinates are
// converted, since they stay where they are on the ground. A transformation computed from those of the former system
// would fit the control points and put every new point elsewhere.
std::vector<structPntPairs> ProjectCoordSys::pairsIn(std::shared_ptr<const ProjectConverter> coming) const
{
    ProjectSystem names = GetProjectSystem();
    // A datum shift that is only chosen now does not change the grid.
    if (names.datumShift.isEmpty() && names.systemKey.compare(coming->names().systemKey, Qt::CaseInsensitive) == 0)
        names.datumShift = coming->names().datumShift;
    const auto present = openSeparately(m_positions.dictionary(), names);
    if (names.systemKey.isEmpty() || (present && present->names() == coming->names()))
        return {};
    const ProjectPositions before = positionsWith(present, {}), after = positionsWith(std::move(coming), {});
    std::vector<structPntPairs> pairs = m_project.job().localizationPoints;
    for (structPntPairs &pair : pairs) {
        const GeodeticPosition ground = before.toWgs84(sourceOf(pair));
        const auto found = after.toProject(ground.latitude, ground.longitude, ground.height);
        const PntXYZ source = ground.result == PositionFailed || found.result == PositionFailed
            ? PntXYZ(undefined, undefined, undefined)
            : found.point;
        pair.sourceEast = source.x;
        pair.sourceNorth = source.y;
        pair.sourceElevation = source.z;
    }
    return pairs;
}

std::optional<Failure> ProjectCoordSys::ChangeProjectSystem(const ProjectSystem &names)
{
    const ProjectSystem before = GetProjectSystem();
    const LocalTransformation fit = localTransformation();
    const bool converts = !before.systemKey.isEmpty() && convertsPoints();
    if (auto failure = m_project.changeBasis({.system = names}))
        return failure;
    const ProjectSystem now = GetProjectSystem();
    if (!converts || before == now) {
        noteWhatStays(before, fit);
        return std::nullopt;
    }
    convertHeights();
    return std::nullopt;
}

void ProjectCoordSys::noteWhatStays(const ProjectSystem &before, const LocalTransformation &fit)
{
    const ProjectSystem now = GetProjectSystem();
    const bool hasOtherGrid = !isSameGrid(before, now);
    if (before.systemKey.isEmpty() || !hasMeasuredPoints() || (!hasOtherGrid && isSameGeoid(before, now)))
        return;
    QString notice = CLoadStr(text::SystemLeavesPoints).arg(now.systemKey, shownGeoidName(now.geoidName));
    if (localTransformation() != fit)
        notice += u' ' + CLoadStr(hasOtherGrid ? text::FitEndedWithSystem : text::FitHeightsEndedWithGeoid);
    ShowNotice(CLoadStr(text::ProjectSystemTitle), notice);
}

bool ProjectCoordSys::ensureDatumShift(geodesy::LatLon place)
{
    const ProjectSystem present = GetProjectSystem();
    const auto settled = withDatumShift(m_positions.dictionary(), *this, present, place);
    if (!settled)
        return false;
    const auto failure = *settled == present ? std::nullopt : m_project.changeBasis({.system = settled});
    if (failure && !failure->text.isEmpty())
        ShowNotice(CLoadStr(text::DatumShiftTitle), failure->text);
    return !failure;
}

std::optional<Failure> ProjectCoordSys::prepareBasis(BasisChange &change)
{
    m_coming = nullptr;
    if (!change.system)
        return std::nullopt;
    const auto opened = prepareProjectSystem(m_positions.dictionary(), *this, *change.system);
    if (const auto *failure = std::get_if<Failure>(&opened))
        return *failure;
    m_coming = std::get<std::shared_ptr<const ProjectConverter>>(opened);
    change.pairs = pairsIn(m_coming);
    // Going back from a wrong choice of the system would not restore these coordinates, which were measured on the
    // ground.
    const QString lost = lostPairs(m_project.job().localizationPoints, change.pairs).join(u", ");
    if (!lost.isEmpty() && openSeparately(m_positions.dictionary(), GetProjectSystem()))
        return Failure{CLoadStr(text::SystemLosesPairs)
                           .arg(change.system->systemKey, shownGeoidName(change.system->geoidName), lost)};
    if (!lost.isEmpty()
        && !AskYesNo(CLoadStr(text::ProjectSystemTitle), CLoadStr(text::PairsLostQuestion).arg(lost),
            text::AnswerChange, text::AnswerKeep))
        return Failure{};
    endFit(change);
    const bool isOther = GetProjectSystem().systemKey.compare(change.system->systemKey, Qt::CaseInsensitive) != 0;
    if (isOther && isSouthOriented() != m_coming->system().isSouthOriented())
        keepDirectionName(change);
    change.systemGroup = m_positions.FindGroupOfSystem(change.system->systemKey, false).value_or(QString());
    return std::nullopt;
}

void ProjectCoordSys::endFit(BasisChange &change) const
{
    const LocalTransformation fit = localTransformation();
    const LocalTransformation rest = transformationAfterChange(fit, GetProjectSystem(), *change.system);
    if (change.fit || rest == fit)
        return;
    change.fit = rest;
    change.notes << CLoadStr(IsIdentity(rest) ? text::FitEndedNote : text::FitHeightsEndedNote);
}

void ProjectCoordSys::keepDirectionName(BasisChange &change) const
{
    UnitChoice units = change.units.value_or(m_project.units());
    const int type = forReversedAxes(units.directionType);
    if (std::exchange(units.directionType, type) != type)
        change.units = units;
}

// Opens the system that is now in force, which records that were edited may have changed. While a project is being
// opened, apply() does this.
void ProjectCoordSys::basisChanged()
{
    const auto coming = std::exchange(m_coming, nullptr); // unused if its records could not be written
    if (coming && coming->names() == GetProjectSystem())
        m_positions.UseConverter(coming);
    else if (m_project.isOpen() && (converter() ? converter()->names() != GetProjectSystem() : hasSystem()))
        apply(CGPSPosition::Silently);
}

const CgPointQM *ProjectCoordSys::measuredPoint() const
{
    const CgPointsQM *points = m_project.points().collection();
    if (points) {
        for (const CgPoint *point : points->points()) {
            if (static_cast<const CgPointQM *>(point)->hasGeodetic())
                return static_cast<const CgPointQM *>(point);
        }
    }
    return nullptr;
}

std::optional<geodesy::LatLon> ProjectCoordSys::GetProjectPlace() const
{
    const auto place = ground();
    return place ? std::optional(geodesy::LatLon{place->latitude, place->longitude}) : std::nullopt;
}

std::optional<GeodeticPosition> ProjectCoordSys::ground() const
{
    if (const CgPointQM *point = measuredPoint())
        return GeodeticPosition{PositionConverted, point->getLatitude(), point->getLongitude(), point->getHeight(), {}};
    const JobState &job = m_project.job();
    const GnssPosition &last = job.position; // such as that of a deleted point, or of a base
    if (isDefined(last.latitude) && isDefined(last.longitude))
        return GeodeticPosition{PositionConverted, last.latitude, last.longitude, job.units.toMetres(last.height), {}};
    const auto &pairs = m_project.job().localizationPoints;
    const ProjectPositions grid
        = positionsWith(pairs.empty() ? nullptr : openSeparately(m_positions.dictionary(), GetProjectSystem()), {});
    for (const structPntPairs &pair : pairs) { // some pairs may lack their coordinates
        const GeodeticPosition ground = grid.toWgs84(sourceOf(pair));
        if (ground.result != PositionFailed && isDefined(ground.latitude + ground.longitude))
            return ground;
    }
    return std::nullopt;
}

// Boundary marks often have no elevation. With 0 in place of 500 m, the scale factor would be wrong by 80 mm per km.
double ProjectCoordSys::elevationNear(const PntXYZ &place) const
{
    double elevation = 0, nearest = std::numeric_limits<double>::infinity();
    for (const CgPoint *point : m_project.points().collection()->points()) {
        const double away = std::hypot(point->getEasting() - place.x, point->getNorthing() - place.y);
        if (isDefined(point->getElevation()) && away < nearest)
            std::tie(elevation, nearest) = std::pair(point->getElevation(), away);
    }
    return elevation;
}

double ProjectCoordSys::scaleAt(const PntXYZ &place) const
{
    const auto present = converter();
    const double elevation = isDefined(place.z) ? place.z : elevationNear(place);
    const GeodeticPosition ground = positions().toWgs84({place.x, place.y, elevation});
    return present && ground.result == PositionConverted
        ? present->scaleAt(ground.latitude, ground.longitude, ground.height) * localTransformation().scale
        : undefined;
}

QString ProjectCoordSys::scaleRemark(double here) const
{
    constexpr double length = 100;
    const double present = m_project.units().scaleFactor, difference = std::abs(here / present - 1);
    const CSurveyUtility &units = m_project.job().units;
    return withSpacedUnits(
        CLoadStr(text::ScaleDiffersHere)
            .arg(here, 0, 'f', 6)
            .arg(present, 0, 'f', 6)
            .arg(units.FormatDistance(length * difference), units.FormatDistance(length, false, 0, 0, 1)));
}

QString ProjectCoordSys::scaleExample() const
{
    constexpr double length = 1000;
    std::optional<PntXYZ> place = m_project.job().orientation.GetOccupiedPoint();
    if (const CgPointsQM *stored = m_project.points().collection(); !place && stored && !stored->points().isEmpty())
        place = static_cast<const CgPointQM *>(*stored->points().begin())->NewPnt();
    const double here = place ? scaleAt(*place) : undefined;
    if (!isDefined(here))
        return {};
    const CSurveyUtility &units = m_project.job().units;
    return withSpacedUnits(CLoadStr(text::ScaleExample)
                               .arg(units.FormatDistance(length), units.FormatDistance(length * here))
                               .arg(here, 0, 'f', 6));
}

QString ProjectCoordSys::GetScaleRemark(const ProjectSystem &names) const
{
    const auto place = ground();
    const auto system = place ? openSeparately(m_positions.dictionary(), names) : nullptr;
    if (!system || !system->system().isInUsefulRange({place->latitude, place->longitude}))
        return {};
    const double fitted = transformationAfterChange(localTransformation(), GetProjectSystem(), names).scale;
    const double here = system->scaleAt(place->latitude, place->longitude, place->height) * fitted;
    return isOtherScale(here, m_project.units().scaleFactor) ? scaleRemark(here) + CLoadStr(text::ScaleWayOut)
                                                             : QString();
}

// Point pairs may have been measured without storing a point, and even a typed local transformation belongs to its
// coordinate system.
bool ProjectCoordSys::hasMeasuredPoints() const
{
    const JobState &job = m_project.job();
    return measuredPoint() || !job.localizationPoints.empty() || !IsIdentity(job.station.localization);
}

bool ProjectCoordSys::convertsPoints() const
{
    const JobState &job = m_project.job();
    return convertHeights && job.localizationPoints.empty() && IsIdentity(job.station.localization);
}

const LocalTransformation &ProjectCoordSys::localTransformation() const { return m_project.job().station.localization; }

bool ProjectCoordSys::hasEllipsoidalHeights() const
{
    const JobState &job = m_project.job();
    return isNoGeoid(job.geoid) && job.station.localization.heightShift == 0;
}

ProjectSystem ProjectCoordSys::GetDefaultSystem() const
{
    const auto &defaults = m_project.programSettings().defaults;
    return {defaults.horizontalDatum, defaults.verticalDatum, {}};
}

void ProjectCoordSys::SetDefaultSystem(const ProjectSystem &names)
{
    auto &defaults = m_project.programSettings().defaults;
    defaults.horizontalDatum = names.systemKey;
    defaults.verticalDatum = names.geoidName;
}

QStringList ProjectCoordSys::GetCoordSysList() const { return m_project.programSettings().coordinateSystems; }
void ProjectCoordSys::SetCoordSysList(const QStringList &keys) { m_project.programSettings().coordinateSystems = keys; }

CalculatorSystems ProjectCoordSys::GetCalculatorSystems() const
{
    const auto &defaults = m_project.programSettings().defaults;
    return {
        defaults.geoCalcHorizontal1, defaults.geoCalcVertical1, defaults.geoCalcHorizontal2, defaults.geoCalcVertical2};
}

void ProjectCoordSys::SetCalculatorSystems(const CalculatorSystems &systems)
{
    auto &defaults = m_project.programSettings().defaults;
    defaults.geoCalcHorizontal1 = systems.system1;
    defaults.geoCalcVertical1 = systems.geoid1;
    defaults.geoCalcHorizontal2 = systems.system2;
    defaults.geoCalcVertical2 = systems.geoid2;
}

double ProjectCoordSys::GetMapRotation() const { return m_project.programSettings().display.mapRotation; }

void ProjectCoordSys::SetMapRotation(double degrees)
{
    m_project.programSettings().display.mapRotation = degrees;
    saveMapRotation();
    mapRotationChanged();
}

void ProjectCoordSys::saveMapRotation()
{
    if (m_project.settings().mapRotation == GetMapRotation())
        return;
    const bool countedSouthwards = isSouthOriented();
    m_project.settings().mapRotation = GetMapRotation();
    m_project.SaveProjectIni();
    BasisChange change;
    if (m_project.isOpen() && isSouthOriented() != countedSouthwards)
        keepDirectionName(change);
    if (const auto failure = change.units ? m_project.changeBasis(change) : std::nullopt)
        m_questions.tell(CLoadStr(text::ProjectSystemTitle), failure->text);
}
