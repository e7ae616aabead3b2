// Undo: the store remembers the last steps, with the former state of the points that each of them has changed.
#include "foundation/files/wholefile.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/notes/storednote.h"
#include "job/points/pointstore.h"
#include "text_answers.h"
#include "text_job.h"

#include <QFile>

#include <limits>

void CSvPnts::ClearRecent()
{
    m_steps.clear();
    m_files.deleteFiles();
}

bool CSvPnts::canBeUndone(std::uint16_t step) const
{
    return std::ranges::find(m_steps, step, &Step::number) != m_steps.end();
}

/// Remembers the point for undo, and returns the number of its step. Points that were stored together are undone
/// together: half a subdivision would leave lines that nobody drew.
std::uint16_t CSvPnts::remember(const QString &name, const CgPointQM *before)
{
    if (m_step.points.empty())
        m_step.number = m_lastStep = m_lastStep == std::numeric_limits<std::uint16_t>::max() ? 1 : m_lastStep + 1;
    m_step.points.push_back({name, before ? std::make_unique<CgPointQM>(m_points.get()) : nullptr});
    if (before)
        m_step.points.back().before->Assign(*before);
    return m_step.number;
}

void CSvPnts::rememberStep()
{
    forget(m_permanentlyChanged);
    if (m_step.points.empty()) {
        for (Step &step : m_steps)
            step.isSuperseded = true;
        return;
    }
    m_steps.push_front(std::move(m_step));
    if (m_steps.size() > maxUndoSteps + m_steps.front().isDeletion)
        m_steps.pop_back();
}

/// Removes these points from the steps that can be undone.
void CSvPnts::forget(const QStringList &points)
{
    if (points.isEmpty() || m_steps.empty())
        return;
    const QSet<QString> names(points.begin(), points.end());
    for (Step &step : m_steps)
        std::erase_if(step.points, [&names](const Stored &stored) { return names.contains(stored.name); });
    std::erase_if(m_steps, [](const Step &step) { return step.points.empty(); });
}

void CSvPnts::endDeletion()
{
    if (m_steps.empty() || !m_steps.front().isDeletion)
        return;
    forget(m_steps.front().names());
    m_files.deleteFiles();
}

std::optional<Failure> CSvPnts::takeNewVoiceNote(const QString &name)
{
    const Stored *const last = m_steps.empty() ? nullptr : &m_steps.front().points.back();
    if (last && last->name == name && last->before && QFile::exists(m_files.ofNewPoint().voiceNote(name))) {
        QFile before(m_files.voiceNote(name));
        m_steps.front().voiceNote = before.open(QIODevice::ReadOnly) ? before.readAll() : QByteArray();
    }
    return m_files.assignNewVoiceNote(name);
}

void CSvPnts::undoFiles(const Step &last) const
{
    if (last.isDeletion)
        m_files.restoreFiles();
    for (const Stored &stored : last.points) {
        if (!stored.before && !last.isDeletion)
            m_files.remove(stored.name);
    }
    const QString voiceNote = m_files.voiceNote(last.points.back().name);
    if (last.voiceNote && last.voiceNote->isEmpty())
        QFile::remove(voiceNote);
    else if (const auto failure = last.voiceNote ? writeWholeFile(voiceNote, *last.voiceNote) : std::nullopt)
        m_questions.tell(CLoadStr(text::UndoPointTitle), failure->text);
}

bool CSvPnts::canUndo(const Step &last) const
{
    QStringList names, removed;
    for (const Stored &stored : last.points) {
        names << stored.name;
        if (!stored.before)
            removed << stored.name;
    }
    const bool areNew = removed.size() == names.size();
    const QString question = names.size() == 1
        ? CLoadStr(areNew ? text::UndoNewPointQuestion : text::UndoPointQuestion).arg(names.first())
        : CLoadStr(areNew ? text::UndoNewPointsQuestion : text::UndoPointsQuestion)
              .arg(withThousands(names.size()), joinFirstNames(names));
    return m_questions.confirmAction(CLoadStr(text::UndoPointTitle), question + setUpRemark(removed),
        {areNew ? text::AnswerDelete : text::AnswerTakeBack, text::AnswerKeep, true});
}

std::optional<Failure> CSvPnts::undo(
    Stored &stored, std::uint16_t step, RawRecords &records, std::vector<PointEvent> &events)
{
    CgPointQM *const point = FindPoint(stored.name);
    if (!point && !stored.before)
        return std::nullopt;
    const bool isReplaced = point && stored.before;
    events.push_back({.name = stored.name,
        .before = point ? std::make_shared<const Pnt>(point->NewPnt()) : nullptr,
        .role = stored.before ? stored.before->getRole() : point->getRole(),
        .kind = isReplaced ? PointEvent::Changed
            : point        ? PointEvent::Deleted
                           : PointEvent::Added,
        .lookChanged = isReplaced,
        .isMovedByStep = isReplaced && !isAtPlace(point->NewPnt(), stored.before->NewPnt()),
        .isUndo = true,
        .step = step});
    if (isReplaced)
        return m_points->ReplacePoint(*point, *stored.before);
    if (!point)
        return m_points->AddPoint(std::move(stored.before));
    records.putLine(StoredNote::of(*point).line());
    records.WriteNote({ReplayNote::TakeBack, stored.name});
    records.WriteDeletePoint(stored.name);
    return m_points->RemovePoint(*point);
}

/// Deletes the points that the last step added, and records that. If the step replaced points, these come back, and the
/// records of the step are removed instead.
std::optional<Failure> CSvPnts::undoLastStep()
{
    Step last = std::move(m_steps.front());
    m_steps.pop_front();
    const bool isLast = this->isLast(last);
    RawRecords records = m_raw.records();
    const auto change = [&](std::vector<PointEvent> &events) -> std::optional<Failure> {
        Progress::Part storing(m_raw.progress(), 0.5);
        storing.expect(last.points.size());
        for (std::size_t left = last.points.size(); left > 0; --left) {
            storing.step(last.points.size() - left, last.points.size());
            if (auto failure = undo(last.points[left - 1], last.number, records, events))
                return failure;
        }
        for (const auto &[name, role] : last.staked) {
            const CgPointQM *design = FindPoint(name);
            const auto free = [role = role](CgPointQM &point) { point.setRole(role); };
            const bool isStaked = design && design->getRole() == EnumSurveyRoleType::stakedOut;
            if (auto failure = isStaked ? edit(name, free, records, events) : std::nullopt)
                return failure;
        }
        return std::nullopt;
    };
    if (auto failure = this->change(change, &records, {}, last.hasReplaced() ? &last : nullptr)) {
        if (last.isDeletion)
            ClearRecent(); // earlier steps may contain points that stay deleted
        else
            m_steps.push_front(std::move(last));
        return failure;
    }
    // The step before is again the last one of the file, so that it can be undone without a trace, too.
    if (isLast && !m_steps.empty() && m_steps.front().records.inFile.end == last.records.inFile.begin)
        m_steps.front().records.inFile.end = m_raw.size();
    undoFiles(last);
    return std::nullopt;
}

QStringList CSvPnts::UndoLastPoint()
{
    const QString title = CLoadStr(text::UndoPointTitle);
    if (!lastUndoableStep())
        endDeletion();
    if (m_steps.empty()) {
        m_questions.tell(title, CLoadStr(text::NothingToUndo));
        return {};
    }
    const Step &last = m_steps.front();
    const QStringList names = last.names(), returning = last.isDeletion ? names : QStringList();
    if (last.hasReplaced() && !isLast(last)) {
        forget(names);
        m_questions.tell(title, CLoadStr(text::UndoPointPast).arg(joinFirstNames(names)));
        return {};
    }
    const qint64 size = m_raw.size();
    if (!last.isDeletion && !canUndo(last))
        return {};
    if (m_raw.size() != size) // an instrument has stored something during the question
        return UndoLastPoint();
    if (const auto failure = undoLastStep()) {
        m_questions.tell(title, failure->text);
        return {};
    }
    return returning;
}
