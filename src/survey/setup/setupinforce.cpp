#include "survey/setup/setupinforce.h"

#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "project/projectsession.h"
#include "survey/setup/setupcommit.h"

#include <QFile>

/// Modes that end with a new set-up, or without one.
static bool makesSetup(MeasureMode mode)
{
    using enum MeasureMode;
    return mode == Backsight || mode == MultiSet || mode == Resection || mode == OccupyRoom || mode == ReferenceLine;
}

bool SetupInForce::exists() const
{
    JobState &job = m_project.job();
    return job.orientation.IsComplete(true, job.units);
}

void SetupInForce::begin(const QString &instrument)
{
    m_instrument = instrument;
    noteStanding();
    m_isInDoubt = m_isTakenBack;
    if (!m_isInDoubt)
        removeMark();
}

std::optional<Failure> SetupInForce::end()
{
    const CTDSRaw &raw = m_project.rawFile();
    const qint64 size = raw.size();
    endSetup(m_project.points(), m_project.job());
    // An end that is not in the records lets the set-up come back with the project, so the next start must ask.
    if (!(raw.size() > size))
        return mark();
    removeMark();
    return std::nullopt;
}

void SetupInForce::forget()
{
    m_instrument.clear();
    m_seenStanding = {};
    m_isInDoubt = m_isTakenBack = false;
}

void SetupInForce::noteStanding() { m_seenStanding = m_project.job().now().date(); }

bool SetupInForce::hasStayed(const COrientate &setup) const
{
    const JobState &job = m_project.job();
    const auto station = job.orientation.GetOccupiedPoint(), next = setup.GetOccupiedPoint();
    return m_seenStanding == job.now().date() && station && next && station->name == next->name
        && std::abs(job.orientation.instrumentHeight - setup.instrumentHeight) < 0.0001;
}

// ---- The doubt

std::optional<Failure> SetupInForce::doubt()
{
    m_isInDoubt = exists();
    return m_isInDoubt ? mark() : std::nullopt;
}

std::optional<Failure> SetupInForce::doubtAfterShot(MeasureMode mode)
{
    const bool isForAnother = makesSetup(mode) && mode != MeasureMode::MultiSet; // sets may rest on the one in force
    return isForAnother ? doubt() : std::nullopt;
}

void SetupInForce::noteTakenBack(MeasureMode mode) { m_isTakenBack = makesSetup(mode); }

bool SetupInForce::takeDoubt(MeasureMode mode)
{
    if (makesSetup(mode) || !std::exchange(m_isInDoubt, false) || !exists())
        return false;
    m_isTakenBack = false;
    return true;
}

void SetupInForce::confirm()
{
    noteStanding();
    removeMark();
}

bool SetupInForce::isMarked() const { return QFile::exists(markFile()); }

std::optional<Failure> SetupInForce::mark() const { return writeWholeFile(markFile(), {}); }

void SetupInForce::removeMark() const
{
    std::ignore = removeWholeFile(markFile()); // the next start asks once too often
}

QString SetupInForce::markFile() const { return m_project.MakeProjectPath(QStringLiteral("_setup.mark")); }
