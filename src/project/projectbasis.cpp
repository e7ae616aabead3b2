// Changes of units, coordinate system and local transformation. They are changed here and nowhere else, except that a
// replay restores what was recorded.
#include "project/baserecords.h"
#include "project/basischange.h"
#include "project/projectsession.h"

#include "coordsys/systemchange.h"
#include "job/jobstate.h"
#include "job/notes/replaynote.h"

std::optional<Failure> CQuillmarkDoc::changeBasis(BasisChange change)
{
    for (ProjectPart *part : m_parts) {
        if (auto failure = part->prepareBasis(change))
            return failure;
    }
    RawRecords records = rawFile().records();
    for (const QString &note : change.notes)
        records.WriteLine(note);
    writeBasis(records, change);
    if ((change.system || change.fit) && isSameGrid(system(), change.system.value_or(system()))) {
        JobState after = *m_job;
        change.applyTo(after);
        if (auto failure = BaseRecords(*this).followBasis(after, records))
            return failure;
    }
    if (auto failure = rawFile().Append(records))
        return failure;
    applyBasis(change);
    return std::nullopt;
}

void CQuillmarkDoc::writeBasis(RawRecords &records, const BasisChange &change) const
{
    if (const auto &units = change.units)
        records.WriteUnits(
            units->directionType, units->distanceUnit, units->angleUnit, units->scaleFactor, units->correction);
    if (change.system)
        records.WriteCoordSys(change.systemGroup, change.system->systemKey);
    if (change.fit)
        records.WriteTransform2D(*change.fit);
    if (change.system || change.fit)
        records.WriteVerticalAdjust(
            change.fit.value_or(m_job->station.localization), change.system ? change.system->geoidName : m_job->geoid);
    // Without this note, the next opening would use the datum shift of the former system.
    if (change.system && !(change.system->datumShift.isEmpty() && system().datumShift.isEmpty()))
        records.WriteNote({ReplayNote::DatumShift, {}, change.system->datumShift});
    for (const structPntPairs &pair : change.pairs)
        records.WriteReferencePoint(pair);
}

void BasisChange::applyTo(JobState &job) const
{
    if (system) {
        job.coordinateSystem = system->systemKey;
        job.geoid = system->geoidName;
        job.datumShift = system->datumShift;
    }
    if (!pairs.empty())
        job.localizationPoints = pairs;
    if (fit)
        job.station.localization = *fit;
}

UnitChoice CQuillmarkDoc::units() const
{
    UnitChoice choice = UnitChoice::of(m_job->units, 0);
    choice.correction = m_job->curvature;
    choice.scaleFactor = m_job->scale.cogoCalc_getScaleFactor();
    return choice;
}

ProjectSystem CQuillmarkDoc::system() const
{
    return {m_job->coordinateSystem, m_job->geoid, m_job->datumShift.value_or(m_settings.datumShift)};
}

void CQuillmarkDoc::applyBasis(const BasisChange &change)
{
    if (change.units) {
        change.units->applyTo(m_job->units, 0);
        m_job->curvature = change.units->correction;
        m_job->scale.cogoCalc_setScaleFactor(change.units->scaleFactor);
        takeProgramSettings();
    }
    change.applyTo(*m_job);
    for (ProjectPart *part : m_parts)
        part->basisChanged();
    followLengthUnit();
    SaveProjectIni();
}
