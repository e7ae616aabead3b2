// The project's own point set and its table.
#include "document/points/cgpointsqm.h"

#include "foundation/inshares.h"
#include "foundation/text.h"
#include "text_points.h"

constexpr std::size_t groupSize = 10000;

std::optional<TableProblem> CgPointsQM::OpenPointTable(const QString &path)
{
    auto failure = m_table.DBOpen(path);
    if (failure && m_table.error() == TableError::Missing)
        failure = m_table.DBCreate(path);
    if (!failure)
        return std::nullopt;
    switch (m_table.error()) {
    case TableError::DuplicateKey:
        return TableProblem{failure->text, TableProblem::RenamePoints};
    case TableError::NotATable:
    case TableError::ReadFailed:
        return TableProblem{failure->text, TableProblem::Rebuild};
    default:
        return TableProblem{failure->text};
    }
}

std::optional<Failure> CgPointsQM::LoadPoints(const std::function<void(double done)> &progress)
{
    const long count = m_table.RecCount();
    constexpr std::size_t largestPart = 50'000; // each part costs the start of some threads
    const std::size_t part = std::min<std::size_t>(largestPart, count / 20 + 1);
    long read = 0;
    m_byRecord.reserve(count);
    const CgPointQM blank;
    std::vector<CgPointQM> group(part);
    std::vector<std::pair<int, TableRecord>> records;
    for (bool hasRecord = m_table.RecFirst(); hasRecord;) {
        records.clear();
        for (; hasRecord && records.size() < part; hasRecord = m_table.RecNext())
            records.emplace_back(m_table.RecNumber(), *m_table.record());
        inShares(records.size(), [&](std::size_t i) {
            group[i].Assign(blank);
            m_table.ReadRecord(records[i].second, group[i]);
            if (!group[i].hasValue_Code())
                group[i].setCode(group[i].getDesc());
        });
        // What stays is made here: on the other threads memory grows page by page.
        for (std::size_t i = 0; i < records.size(); ++i) {
            auto point = std::make_unique<CgPointQM>(this);
            point->Assign(group[i]);
            point->setTableRecord(records[i].first);
            remember(point.get(), records[i].first);
            drawMarker(*point);
            points().append(std::move(point));
        }
        read += long(records.size());
        if (progress)
            progress(double(read) / double(count));
    }
    raiseBits(loaded | complete);
    return read == count ? std::nullopt : std::optional(Failure{CLoadStr(text::PointsNotRead).arg(read).arg(count)});
}

// Steps

void CgPointsQM::beginStep()
{
    m_step.clear();
    m_waiting.clear();
    m_expectsMany = false;
    m_stepTime = NowTimeStamp();
    m_table.beginBatch();
}

std::optional<Failure> CgPointsQM::AddPoint(std::unique_ptr<CgPointQM> point)
{
    if (!point->hasValue_TimeStamp())
        point->setTimeStamp(m_stepTime);
    m_table.RoundAsStored(*point);
    CgPointQM *added = point.get();
    if (!m_expectsMany) {
        if (auto failure = m_table.RecAdd(*point))
            return failure;
        added->setTableRecord(m_table.RecNumber());
        remember(added, m_table.RecNumber());
    }
    added->setParent(this);
    points().append(std::move(point));
    m_step.push_back({added, nullptr});
    if (!m_expectsMany)
        return std::nullopt;
    m_waiting.push_back(added);
    return m_waiting.size() < groupSize ? std::nullopt : writeWaiting();
}

std::optional<Failure> CgPointsQM::writeWaiting()
{
    std::vector<int> numbers;
    if (m_waiting.empty())
        return std::nullopt;
    if (auto failure = m_table.RecAddAll({m_waiting.begin(), m_waiting.end()}, numbers))
        return failure;
    for (std::size_t i = 0; i < m_waiting.size(); ++i) {
        m_waiting[i]->setTableRecord(numbers[i]);
        remember(m_waiting[i], numbers[i]);
    }
    m_waiting.clear();
    return std::nullopt;
}

// The collection finds points by name, so a new name goes through it.
void CgPointsQM::put(CgPointQM &point, const CgPointQM &state)
{
    if (point.rawName() != state.rawName())
        points().rename(&point, state.getName());
    point.Assign(state);
}

std::optional<Failure> CgPointsQM::ReplacePoint(CgPointQM &point, const CgPointQM &by)
{
    if (auto failure = writeWaiting())
        return failure;
    goTo(point);
    if (auto failure = m_table.RecUpdate(by))
        return failure;
    auto before = std::make_unique<CgPointQM>();
    before->Assign(point);
    put(point, by);
    m_table.RoundAsStored(point);
    m_step.push_back({&point, std::move(before)});
    return std::nullopt;
}

std::optional<Failure> CgPointsQM::RemovePoint(CgPointQM &point)
{
    if (auto failure = writeWaiting())
        return failure;
    goTo(point);
    if (auto failure = m_table.RecDel())
        return failure;
    remember(nullptr, point.tableRecord());
    std::unique_ptr<CgPoint> removed = points().take(&point);
    m_step.push_back({&point, std::unique_ptr<CgPointQM>(static_cast<CgPointQM *>(removed.release()))});
    return std::nullopt;
}

std::optional<Failure> CgPointsQM::commitStep()
{
    if (auto failure = writeWaiting())
        return failure;
    if (auto failure = m_table.commitBatch())
        return failure;
    for (const Undo &change : m_step) {
        if (!change.isRemoved() && pointOfRecord(change.point->tableRecord()) == change.point)
            drawMarker(*change.point);
    }
    m_step = std::vector<Undo>();
    return std::nullopt;
}

void CgPointsQM::dropStep()
{
    m_table.dropBatch();
    for (auto change = m_step.rbegin(); change != m_step.rend(); ++change) {
        if (change->isRemoved()) {
            remember(change->point, change->point->tableRecord());
            points().append(std::move(change->before));
        } else if (change->before) {
            put(*change->point, *change->before);
        } else {
            if (change->point->tableRecord())
                remember(nullptr, change->point->tableRecord());
            points().take(change->point);
        }
    }
    m_step.clear();
}
