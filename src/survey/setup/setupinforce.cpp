#include "survey/setup/setupinforce.h"

#include "job/jobstate.h"
#include "project/projectsession.h"
#include "survey/setup/setupcommit.h"

bool SetupInForce::exists() const
{
    JobState &job = m_project.job();
    return job.orientation.IsComplete(true, job.units);
}

bool SetupInForce::comesBack()
{
    const bool wasThere = std::exchange(m_wasThere, exists());
    return m_wasThere && !wasThere;
}

void SetupInForce::begin(const QString &instrument)
{
    m_instrument = instrument;
    m_isInDoubt = false;
    noteStanding();
}

void SetupInForce::end()
{
    m_instrument.clear();
    endSetup(m_project.points(), m_project.job());
}

void SetupInForce::forget()
{
    m_instrument.clear();
    m_seenStanding = {};
    m_isInDoubt = false;
}

void SetupInForce::noteStanding() { m_seenStanding = m_project.job().now().date(); }

/// By how much the backsight seems too high. Undefined where none was measured with a distance.
static double elevationError(const COrientate &setup)
{
    const auto station = setup.GetOccupiedPoint(), backsight = setup.GetBacksightPoint();
    const Shot &shot = setup.backsightShot;
    return station && backsight && shot.slope > 0 ? station->z + setup.instrumentHeight
            + shot.slope * std::cos(shot.zenith * M_PI / 180) - shot.targetHeight - backsight->z
                                                  : undefined;
}

bool SetupInForce::hasStayed(const COrientate &setup) const
{
    const JobState &job = m_project.job();
    const auto station = job.orientation.GetOccupiedPoint(), next = setup.GetOccupiedPoint();
    if (m_seenStanding != job.now().date() || !station || !next || station->name != next->name
        || std::abs(job.orientation.instrumentHeight - setup.instrumentHeight) >= 0.0001)
        return false;
    // Set up anew, it was given the height of yesterday, which the backsight contradicts.
    const double change = elevationError(setup) - elevationError(job.orientation);
    return !isDefined(change) || isStandingStill(change, job.units);
}

bool SetupInForce::isBySameSight(const COrientate &setup) const
{
    const JobState &job = m_project.job();
    return m_seenStanding == job.now().date() && exists()
        && isSameSight(job.orientation.backsightShot, onFaceOne(setup.backsightShot), job.units);
}

void SetupInForce::doubtAfterShot(MeasureMode mode)
{
    if (makesSetup(mode) && mode != MeasureMode::MultiSet) // sets may rest on the one in force
        doubt();
}

bool SetupInForce::takeDoubt(MeasureMode mode)
{
    return !makesSetup(mode) && std::exchange(m_isInDoubt, false) && exists();
}
