// "Undo last point": the store remembers what each stored point replaced, and until when it can return.
#include "foundation/files/wholefile.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "job/notes/storednote.h"
#include "job/points/laststeps.h"
#include "job/points/pointstore.h"
#include "job/points/pointwording.h"
#include "text_answers.h"
#include "text_job.h"

#include <QFile>

#include <limits>

void CSvPnts::followStepInRecent(const QSet<QString> &changed)
{
    if (m_outlived.isEmpty())
        return;
    QSet<std::uint16_t> outlived;
    // From the newest: the steps below one that stays do not give the point.
    for (Recent &recent : m_recent) {
        if (const auto isPast = m_outlived.find(recent.name); isPast != m_outlived.end()) {
            *isPast |= recent.before != nullptr;
            if (*isPast)
                outlived << recent.step;
        }
    }
    // The other points of its step can still be taken back.
    for (Recent &recent : m_recent)
        recent.isPast |= outlived.contains(recent.step) && changed.contains(recent.name);
}

void CSvPnts::ClearRecent()
{
    m_recent.clear();
    m_deletion = {};
    m_files.dropAside();
}

/// It can't be taken back any more, nor can what had stored its points.
void CSvPnts::endDeletion()
{
    if (m_deletion.points.empty())
        return;
    QSet<QString> names;
    for (const auto &point : m_deletion.points)
        names << point->getName();
    std::erase_if(m_recent, [&names](const Recent &recent) { return names.contains(recent.name); });
    m_deletion = {};
    m_files.dropAside();
}

bool CSvPnts::canBeTakenBack(std::uint16_t step) const
{
    auto each = m_recent.begin();
    while (each != m_recent.end() && each->step != step)
        each = endOfStep(each, m_recent.end());
    return step == m_deletion.step || each != m_recent.end();
}

std::uint16_t CSvPnts::nextStep()
{
    return m_lastStep = m_lastStep == std::numeric_limits<std::uint16_t>::max() ? 1 : m_lastStep + 1;
}

/// Answers the number by which the step can be taken back; 0 for none.
std::uint16_t CSvPnts::remember(const PointToStore &point, const CgPointQM *before, const CgPointQM &after)
{
    if (!point.origin.canBeTakenBack())
        return 0;
    // What was stored at once is taken back at once: half a division is a line that nobody drew.
    if (m_stepRecent.empty())
        nextStep();
    Recent recent{.name = point.record.name.trimmed(),
        .step = m_lastStep,
        .role = after.getRole(),
        .listPlace = after.GetStakeOrder()};
    if (before) {
        recent.before = std::make_unique<CgPointQM>();
        recent.before->Assign(*before);
    }
    m_stepRecent.push_back(std::move(recent));
    return m_lastStep;
}

std::optional<Failure> CSvPnts::takeNewVoiceNote(const QString &name)
{
    const bool hasReplaced = !m_recent.empty() && m_recent.front().name == name && m_recent.front().before;
    if (hasReplaced && QFile::exists(m_files.ofNewPoint().voiceNote(name))) {
        QFile before(m_files.voiceNote(name));
        m_recent.front().voiceNote = before.open(QIODevice::ReadOnly) ? before.readAll() : QByteArray();
    }
    return m_files.giveNewVoiceNoteTo(name);
}

void CSvPnts::takeBackVoiceNote(const Recent &last) const
{
    const QString file = m_files.voiceNote(last.name);
    if (last.voiceNote->isEmpty())
        QFile::remove(file);
    else if (const auto failure = writeWholeFile(file, *last.voiceNote))
        m_questions.tell(CLoadStr(text::UndoPointTitle), failure->text);
}

RawRecords CSvPnts::recordsOfUndo(const Recent &last, const CgPointQM &before) const
{
    RawRecords records = m_raw.records();
    if (last.before) {
        PointChange undone = changeOf(FindPoint(last.name), before);
        undone.isTakenBack = true;
        const PointChange kept = changeOf(last.before.get(), before); // the records bring that back by themselves
        undone.traits = kept.traits;
        undone.formerTraits = kept.formerTraits;
        completeRecords(records, 0, {&undone, 1});
    } else {
        records.putLine(StoredNote::of(*FindPoint(last.name)).line());
        records.WriteNote({ReplayNote::TakeBack, last.name});
        records.WriteDeletePoint(last.name);
    }
    return records;
}

/// As it was before the step. It may have been renamed since, and the staking list stays as it has become.
void CSvPnts::assignBefore(const Recent &last, CgPointQM &before) const
{
    before.Assign(*last.before);
    before.setName(last.name);
    const CgPointQM &now = *FindPoint(last.name);
    if (now.GetStakeOrder() != last.listPlace)
        before.SetStakeOrder(now.GetStakeOrder());
    if (now.getRole() != last.role)
        before.setRole(now.getRole());
    if (before.getRole() == EnumSurveyRoleType::toStakeOut && before.GetStakeOrder() == 0)
        before.setRole(EnumSurveyRoleType::null);
}

/// With the other points of its step.
std::optional<Failure> CSvPnts::undo(const Recent &last)
{
    std::vector<const Recent *> step{&last};
    for (const Recent &other : m_recent) {
        if (other.step == last.step)
            step.push_back(&other);
    }
    std::erase_if(step, [this](const Recent *each) { return each->isPast || !PointExists(each->name); });
    if (step.empty())
        return std::nullopt;
    QStringList removed;
    for (const Recent *each : step) {
        if (!each->before)
            removed << each->name;
    }
    RawRecords records = m_raw.records();
    const auto takeBack = [&](const Recent &each, std::vector<PointNews> &news) -> std::optional<Failure> {
        CgPointQM *point = FindPoint(each.name);
        CgPointQM before(m_points.get());
        if (each.before)
            assignBefore(each, before);
        for (const QByteArray &line : recordsOfUndo(each, before).takeLines(0))
            records.putLine(line);
        news.push_back({.name = each.name,
            .before = std::make_shared<const Pnt>(point->NewPnt()),
            .role = each.before ? before.getRole() : point->getRole(),
            .kind = each.before ? PointNews::Changed : PointNews::Deleted,
            .lookChanged = each.before != nullptr,
            .isMovedByStep = each.before && !isAtPlace(point->NewPnt(), before.NewPnt()),
            .isUndo = true,
            .step = each.step});
        if (auto failure = each.before ? m_points->ReplacePoint(*point, before) : m_points->RemovePoint(*point))
            return failure;
        const CgPointQM *design = FindPoint(each.staked);
        if (!design || design->getRole() != EnumSurveyRoleType::stakedOut)
            return std::nullopt;
        return edit(
            each.staked, [&](CgPointQM &freed) { freed.setRole(each.stakedRole); }, records, news);
    };
    const auto failure = change(
        [&](std::vector<PointNews> &news) -> std::optional<Failure> {
            Progress::Part storing(m_raw.progress(), 0.5);
            storing.expect(step.size());
            for (std::size_t i = 0; i < step.size(); ++i) {
                storing.step(i, step.size());
                if (auto failure = takeBack(*step[i], news))
                    return failure;
            }
            return std::nullopt;
        },
        &records);
    if (failure)
        return failure;
    for (const QString &name : std::as_const(removed))
        m_files.remove(name);
    if (last.voiceNote)
        takeBackVoiceNote(last);
    return std::nullopt;
}

bool CSvPnts::mayTakeBack(const Recent &last) const
{
    const QString title = CLoadStr(text::UndoPointTitle);
    QStringList returning, past, removed;
    for (const Recent &each : m_recent) {
        if (each.step != last.step)
            continue;
        (each.isPast ? past : returning).prepend(each.name); // newest first in the history
        if (!each.isPast && !each.before)
            removed << each.name;
    }
    const QString remark = past.isEmpty() ? QString()
        : past.size() == 1                ? CLoadStr(text::UndoPointPast).arg(past.first())
                                          : CLoadStr(text::UndoPointsPast).arg(someNames(past));
    if (returning.isEmpty()) {
        m_questions.tell(title, remark);
        return true;
    }
    const bool areNew = removed.size() == returning.size();
    const QString question = returning.size() == 1
        ? CLoadStr(areNew ? text::UndoNewPointQuestion : text::UndoPointQuestion).arg(returning.first())
        : CLoadStr(areNew ? text::UndoNewPointsQuestion : text::UndoPointsQuestion)
              .arg(withThousands(returning.size()), someNames(returning));
    return m_questions.askToDo(title, question + setUpRemark(removed) + (past.isEmpty() ? QString() : "\n\n" + remark),
        {areNew ? text::AnswerDelete : text::AnswerTakeBack, text::AnswerKeep, true});
}

/// Of what was deleted, with the lines. The records are again those from before.
std::optional<Failure> CSvPnts::bringBack(Deletion deletion)
{
    return change(
        [&](std::vector<PointNews> &news) -> std::optional<Failure> {
            for (auto &point : deletion.points) {
                news.push_back(
                    {.name = point->getName(), .role = point->getRole(), .isUndo = true, .step = deletion.step});
                if (auto failure = m_points->AddPoint(std::move(point)))
                    return failure;
            }
            return std::nullopt;
        },
        nullptr, {}, true);
}

QStringList CSvPnts::UndoLastPoint()
{
    const QString title = CLoadStr(text::UndoPointTitle);
    if (!m_deletion.points.empty() && m_raw.endsWithStep()) {
        QStringList names;
        for (const auto &point : m_deletion.points)
            names << point->getName();
        if (const auto failure = bringBack(std::exchange(m_deletion, {}))) {
            ClearRecent(); // it has steps of points that are gone
            m_questions.tell(title, failure->text);
            return {};
        }
        m_files.bringBack();
        return names;
    }
    endDeletion();
    if (m_recent.empty()) {
        m_questions.tell(title, CLoadStr(text::NothingToUndo));
        return {};
    }
    if (!mayTakeBack(m_recent.front()))
        return {};
    Recent last = std::move(m_recent.front());
    m_recent.pop_front();
    if (const auto failure = undo(last)) {
        m_questions.tell(title, failure->text);
        m_recent.push_front(std::move(last));
        return {};
    }
    std::erase_if(m_recent, [&last](const Recent &other) { return other.step == last.step; });
    return {};
}
