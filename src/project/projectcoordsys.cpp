#include "project/projectcoordsys.h"

#include "foundation/text.h"
#include "text_coordsys.h"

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

ProjectPositions ProjectCoordSys::positionsWith(const TscStat::Localization &localization) const
{
    return {
        m_positions.Converter(), localization, CSurveyUtility::GetUnitCode(m_project.job().units.GetDistanceUnits())};
}

ProjectSystem ProjectCoordSys::GetProjectSystem() const
{
    const JobState &job = m_project.job();
    return {job.coordinateSystem, job.geoid, m_project.settings().datumShift};
}

void ProjectCoordSys::SetProjectSystem(const ProjectSystem &names)
{
    JobState &job = m_project.job();
    job.coordinateSystem = names.systemKey;
    job.geoid = names.geoidName;
    if (m_project.settings().datumShift == names.datumShift)
        return;
    m_project.settings().datumShift = names.datumShift;
    m_project.SaveProjectIni();
}

void ProjectCoordSys::RecordProjectSystem(const QString &groupDescription, const ProjectSystem &names)
{
    CTDSRaw &raw = m_project.rawFile();
    RawRecords records = raw.records();
    records.WriteCoordSys(groupDescription, names.systemKey);
    records.WriteVerticalAdjust(m_project.job().station.localization, names.geoidName);
    if (const auto failure = raw.Append(records))
        m_questions.tell(m_project.place().name, failure->text);
}

std::optional<geodesy::LatLon> ProjectCoordSys::GetProjectPlace() const
{
    const GnssPosition &last = m_project.job().position;
    if (!isDefined(last.latitude) || !isDefined(last.longitude))
        return std::nullopt;
    return geodesy::LatLon{last.latitude, last.longitude};
}

// Point pairs may have been measured without storing a point.
bool ProjectCoordSys::HasMeasuredPoints() const
{
    return (m_project.points().GetCount() > 0 && GetProjectPlace()) || !m_project.job().localizationPoints.empty();
}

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
    keepMapRotation();
    mapRotationChanged();
}

void ProjectCoordSys::keepMapRotation()
{
    if (m_project.settings().mapRotation == GetMapRotation())
        return;
    m_project.settings().mapRotation = GetMapRotation();
    m_project.SaveProjectIni();
}
