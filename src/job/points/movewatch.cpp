#include "job/points/movewatch.h"

#include "coordsys/localtransformation.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/raw/consequences.h"
#include "text_job.h"

#include <algorithm>

MoveWatch::MoveWatch(CSvPnts &points, JobState &job, JobQuestions &questions)
    : m_points(points),
      m_job(job),
      m_questions(questions)
{
    connect(&points, &CSvPnts::pointsChanged, this, &MoveWatch::note);
    connect(&points, &CSvPnts::pointsReplaced, this, [this] {
        m_moved.clear();
        m_turning.clear();
        m_deletedControl.clear();
    });
}

/// Who corrects control may delete it and store it anew.
bool MoveWatch::isControlElsewhere(const PointNews &point)
{
    const auto isOfPair
        = [&point](const structPntPairs &pair) { return pair.usage != PairNotUsed && pair.point.name == point.name; };
    if (point.kind == PointNews::Deleted && !IsIdentity(m_job.station.localization)
        && std::ranges::any_of(m_job.localizationPoints, isOfPair))
        m_deletedControl.insert(point.name, *point.before);
    if (point.kind != PointNews::Added || !m_deletedControl.contains(point.name))
        return false;
    const auto now = m_points.pointRecord(point.name);
    return now && !isAtPlace(m_deletedControl.take(point.name), *now);
}

// Not told at once: the message would hold up those who are still to hear of the change.
void MoveWatch::note(const std::vector<PointNews> &news)
{
    const bool isDue = !m_moved.empty();
    for (const PointNews &point : news) {
        if (isControlElsewhere(point)) {
            m_isOfFit = true;
            m_moved.emplace_back().name = point.name;
        }
        if (!point.isMoveOpen)
            continue;
        if (std::ranges::count(m_moved, point.name, &Pnt::name) == 0) {
            m_moved.emplace_back(*point.before);
            m_moved.back().name = point.name;
        }
        const auto now = m_points.pointRecord(point.name);
        if (!now || !isAtPlaceInPlan(*point.before, *now))
            m_turning << point.name;
    }
    if (isDue || m_moved.empty())
        return;
    m_since = m_points.lastStep();
    QMetaObject::invokeMethod(this, &MoveWatch::tell, Qt::QueuedConnection);
}

void MoveWatch::tell()
{
    const std::vector<Pnt> before = std::exchange(m_moved, {});
    const QStringList turning = std::exchange(m_turning, {});
    QStringList moved;
    for (const Pnt &point : before)
        moved << point.name;
    QStringList lifted = moved;
    lifted.removeIf([&](const QString &name) { return turning.contains(name); });
    Consequences found;
    if (moved.isEmpty() || findConsequences(m_points.raw(), moved, found, m_since, lifted))
        return;
    found.ofFit |= std::exchange(m_isOfFit, false);
    const COrientate &setup = m_job.orientation;
    found.ofSetup = setup.azimuthSet && !setup.holds() && setup.holdsWith(before);
    if (const QString text = found.text(); !text.isEmpty())
        m_questions.tell(CLoadStr(text::MovedTitle), CLoadStr(text::MovedPoints).arg(someNames(moved)) + "\n\n" + text);
}
