#include "job/points/movewatch.h"

#include "coordsys/localtransformation.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "job/replay/sightedcontrol.h"
#include "text_job.h"

#include <algorithm>

// It may be asked about a million of them, so no text is touched.
bool liesElsewhere(const CSvPnts &points, const QString &name, const PntXYZ &before)
{
    const CgPointQM *now = points.FindPoint(name);
    return now && !isAtPlace(before, {now->getEasting(), now->getNorthing(), now->getElevation()});
}

bool isSeenFromSetup(const PointOrigin &origin, bool isReceived)
{
    return origin.role() == EnumSurveyRoleType::measured && !origin.isStoredPoint() && !isReceived;
}

void noteSetup(Consequences &found, const COrientate &setup, const std::vector<Pnt> &places)
{
    const bool holds = setup.holdsWith(places);
    found.standsOnThese = found.standsOnThese && holds;
    found.ofSetup = setup.azimuthSet && setup.holds() && (found.standsOnThese || !holds);
}

QStringList pairsTakenFrom(const JobState &job, const Pnt &point, const LocalTransformation &movedBy)
{
    QStringList pairs;
    for (const structPntPairs &pair : job.localizationPoints) {
        const PntXYZ source = sourceOf(pair);
        const bool isMovedThere = pair.point.name != point.name // the control point lies there by itself
            && isAtPlaceInPlan(TransformPoint(movedBy, source), point);
        if (pair.usage != PairNotUsed && (isMovedThere || isAtPlaceInPlan(source, point)))
            pairs << pair.point.name;
    }
    return pairs;
}

MoveWatch::MoveWatch(CSvPnts &points, JobState &job, JobQuestions &questions)
    : m_points(points),
      m_job(job),
      m_questions(questions),
      m_taken(points, job)
{
    connect(&points, &CSvPnts::pointsChanged, this, &MoveWatch::note);
    connect(&points, &CSvPnts::pointsReplaced, this, [this] {
        m_moved.clear();
        m_pairs.clear();
        m_names.clear();
        m_inDoubt.clear();
        m_turning.clear();
        m_taken.clear();
        m_formerControl.clear();
    });
}

/// The local transformation in force was computed from one of these. A new raw data file tells that before its points,
/// so no notes of it know.
static bool isUnderFit(const JobState &job, const QString &name, const std::optional<Pnt> &now = {})
{
    return !IsIdentity(job.station.localization)
        && std::ranges::any_of(job.localizationPoints, [&](const structPntPairs &pair) {
               const bool isBack = now && isAtPlace(pair.point, *now);
               return pair.usage != PairNotUsed && pair.point.name == name && !isBack;
           });
}

bool MoveWatch::isBackElsewhere(const PointNews &point)
{
    if (point.kind == PointNews::Renamed)
        m_formerControl.remove(point.oldName());
    else if (point.kind == PointNews::Deleted && isUnderFit(m_job, point.name))
        m_formerControl.insert(point.name);
    const auto taken = m_taken.taken(point);
    if (!taken || taken.isAtPlace)
        return false;
    m_isOfFit |= m_formerControl.contains(point.name);
    m_moved.emplace_back(*taken.before).name = point.name;
    m_names << point.name;
    if (!taken.isSure)
        m_inDoubt << point.name;
    noteDirection(*taken.before, point.name);
    return true;
}

void MoveWatch::noteDirection(const Pnt &before, const QString &name)
{
    const auto now = m_points.pointRecord(name);
    if (!now || !isAtPlaceInPlan(before, *now))
        m_turning << name;
    if (!now || !isAtElevation(before, *now))
        m_rising << name;
}

/// Whoever corrects records is told of all that they give, but a pair was taken from a point by its numbers. One that a
/// new transformation moves has its pair right.
void MoveWatch::notePairs(const PointNews &corrected)
{
    const LocalTransformation &fit = m_job.station.localization;
    if (corrected.kind != PointNews::Changed || corrected.isUndo || movesNothing(fit, m_job.localizationPoints))
        return;
    const QStringList pairs = pairsTakenFrom(m_job, *corrected.before);
    const auto now = pairs.isEmpty() ? std::nullopt : m_points.pointRecord(corrected.name);
    if (now && !isAtPlaceInPlan(*corrected.before, *now)
        && !isAtPlaceInPlan(TransformPoint(fit, *corrected.before), *now))
        m_pairs << pairs;
}

// Not told at once: the message would hold up those who are still to hear of the change.
void MoveWatch::note(const std::vector<PointNews> &news)
{
    const bool wasMoved = !m_moved.empty(), isDue = wasMoved || !m_pairs.isEmpty();
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Deleted && point.isUndo && m_names.remove(point.name))
            std::erase_if(m_moved, [&point](const Pnt &moved) { return moved.name == point.name; });
        m_isOpen |= isBackElsewhere(point);
        if (!point.isMoveOpen && !point.isMoveSettled) {
            notePairs(point);
            continue;
        }
        m_isOpen |= point.isMoveOpen;
        if (!m_names.contains(point.name)) {
            m_moved.emplace_back(*point.before);
            m_moved.back().name = point.name;
            m_names << point.name;
        }
        noteDirection(*point.before, point.name);
    }
    if (!wasMoved && !m_moved.empty())
        m_since = m_points.lastStep();
    if (!isDue && !(m_moved.empty() && m_pairs.isEmpty()))
        QMetaObject::invokeMethod(this, &MoveWatch::tell, Qt::QueuedConnection);
}

void MoveWatch::askForSameMarks(std::vector<Pnt> &before, const QSet<QString> &inDoubt)
{
    QStringList names;
    for (const Pnt &point : before) {
        if (inDoubt.contains(point.name))
            names << point.name;
    }
    if (names.isEmpty())
        return;
    Consequences found;
    const bool isUsed = !findConsequences(m_points.raw(), names, found, m_since)
        && (!found.behind.isEmpty() || !found.staked.isEmpty() || found.ofFit
            || (found.standsOnThese && m_job.orientation.azimuthSet && m_job.orientation.holds()));
    if (isUsed
        && m_questions.askToDo(CLoadStr(text::MovedTitle), CLoadStr(text::SameMarkQuestion).arg(namedPoints(names)),
            {text::SameMark, text::OtherMark}))
        return;
    const auto isBeside = [&](const Pnt &former) {
        const auto now = m_points.pointRecord(former.name);
        return now && dist(former, *now) < sameMarkWithin(m_job.units);
    };
    std::erase_if(
        before, [&](const Pnt &point) { return inDoubt.contains(point.name) && (isUsed || !isBeside(point)); });
    for (const QString &name : std::as_const(names))
        m_taken.forget(name);
}

void MoveWatch::tell()
{
    std::vector<Pnt> before = std::exchange(m_moved, {});
    std::erase_if(before, [this](const Pnt &point) { // taken back
        const auto now = m_points.pointRecord(point.name);
        return now && isAtPlace(point, *now);
    });
    askForSameMarks(before, std::exchange(m_inDoubt, {}));
    QStringList parts;
    m_names.clear();
    const bool isOpen = m_isOpen;
    if (const QString text = consequencesOf(before); isOpen && !text.isEmpty())
        parts.prepend(text);
    if (const QStringList pairs = std::exchange(m_pairs, {}); !pairs.isEmpty())
        parts << CLoadStr(text::ConsequencePairs).arg(shortList(pairs, mostToDo));
    parts.removeAll(QString());
    if (!parts.isEmpty())
        m_questions.tell(CLoadStr(text::MovedTitle), parts.join(QStringLiteral("\n\n")));
}

QString MoveWatch::consequencesOf(const std::vector<Pnt> &before)
{
    const QSet<QString> turning = std::exchange(m_turning, {}), rising = std::exchange(m_rising, {});
    const bool isOpen = std::exchange(m_isOpen, false);
    bool isOfFit = std::exchange(m_isOfFit, false);
    QStringList moved;
    for (const Pnt &point : before) {
        moved << point.name;
        isOfFit |= isUnderFit(m_job, point.name, m_points.pointRecord(point.name));
        m_taken.forget(point.name);
    }
    QStringList lifted = moved, inPlan = moved;
    lifted.removeIf([&](const QString &name) { return turning.contains(name); });
    inPlan.removeIf([&](const QString &name) { return rising.contains(name); });
    const COrientate &setup = m_job.orientation;
    const bool wasSetUp = setup.azimuthSet && setup.holdsWith(before), holds = wasSetUp && setup.holds();
    Consequences found;
    if (moved.isEmpty() || !(isOpen || holds)
        || findConsequences(m_points.raw(), moved, found, m_since, lifted, inPlan))
        return {};
    found.ofFit |= isOfFit;
    for (const Pnt &point : before)
        found.pairs << pairsTakenFrom(m_job, point, m_job.station.localization);
    found.standsOnThese = found.standsOnThese && holds;
    found.ofSetup = wasSetUp && (found.standsOnThese || !holds);
    if (found.standsOnThese)
        endSetup(before);
    found.areMeasuredAgain = std::ranges::any_of(moved, [this](const QString &name) {
        const CgPoint *point = m_points.FindPoint(name);
        return point && point->getRole() == EnumSurveyRoleType::measured;
    });
    QStringList parts{found.text()};
    if (parts.first().isEmpty())
        return {};
    if (!found.behind.isEmpty() && found.areMeasuredAgain)
        parts << CLoadStr(text::MovedMark);
    return CLoadStr(text::MovedPoints).arg(namedPoints(moved)) + "\n\n" + parts.join(QStringLiteral("\n\n"));
}

/// Until these points are back. For a whole site nobody waits: each later record would be held beside all of it.
void MoveWatch::endSetup(const std::vector<Pnt> &moved)
{
    constexpr std::size_t mostAwaited = 100;
    RawRecords records = m_points.raw().records();
    if (moved.size() > mostAwaited) {
        records.WriteSetupEnd();
        m_job.orientation.Clear();
    } else {
        writeControl(records, {moved}, true);
        for (const Pnt &before : moved)
            m_job.orientation.restAlsoOn(before);
    }
    if (const auto failure = m_points.raw().Append(records))
        m_questions.tell(CLoadStr(text::MovedTitle), failure->text);
    emit m_points.orientationLost();
}
