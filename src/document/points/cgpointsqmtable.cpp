// The project's own point set and its table.
#include "document/points/cgpointsqm.h"

#include "foundation/text.h"
#include "text_points.h"

#include <future>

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
    const long count = m_table.RecCount(), last = m_table.RecLastNumber();
    constexpr long largestPart = 40'000; // each part has to start some threads
    const long part = std::min(largestPart, last / 20 + 1);
    const NoDescriptionMarks noDescription;
    m_byRecord.resize(std::size_t(last));
    struct Read : PointValues {
        int record = 0;
    };
    std::vector<Read> group(static_cast<std::size_t>(part)), next(group.size());
    const auto readOn = [&](long first) {
        return std::async(std::launch::async, [&, first] {
            return m_table.RecReadInParallel(
                first, std::min(first + part - 1, last), [&](int number, const TableRecord &record) {
                    Read &read = next[std::size_t(number - first)];
                    m_table.ReadRecord(record, noDescription, read);
                    read.record = number;
                });
        });
    };
    std::future<bool> coming = readOn(1);
    for (long first = 1; first <= last && coming.get(); first += part) {
        std::swap(group, next);
        if (first + part <= last)
            coming = readOn(first + part);
        // The points are created on this thread, since memory that other threads allocate grows page by page, which is
        // slow.
        for (Read &read : group) {
            const int record = std::exchange(read.record, 0);
            if (record == 0)
                continue;
            auto *point = m_byRecord[std::size_t(record - 1)] = new CgPointQM(this);
            read.applyTo(*point);
            point->setTableRecord(record);
            if (!point->hasValue_Code() && point->hasValue_Desc())
                point->setCode(point->getDesc());
        }
        if (progress)
            progress(double(first) / double(last));
    }
    takeLoaded();
    raiseBits(loaded | complete);
    const int read = points().size();
    return read == count ? std::nullopt : std::optional(Failure{CLoadStr(text::PointsNotRead).arg(read).arg(count)});
}

/// Puts the points that were read into the set and onto the map, in the order of names.
void CgPointsQM::takeLoaded()
{
    // The style is looked up once for each code. Codes with attributes are nearly all different, so the cache has a
    // limit.
    constexpr qsizetype maxCodes = 1000;
    QHash<QByteArray, scene::Key> looks;
    const auto draw = [&](CgPointQM &point) {
        const int role = point.getRole();
        if (role == EnumSurveyRoleType::stakedOut || role == EnumSurveyRoleType::storedDuringStakeOut)
            return drawMarker(point);
        const QByteArrayView code = point.rawCode();
        auto look = looks.constFind(QByteArray::fromRawData(code.data(), code.size()));
        if (look == looks.cend()) {
            if (looks.size() == maxCodes)
                looks.clear();
            look = looks.insert(code.toByteArray(), codeSegment(point));
        }
        point.InsertMarker(*look);
    };
    const bool isDrawn = segmentKey() && scene();
    for (const int record : m_table.RelateRecords(0)) {
        CgPointQM *point = m_byRecord[std::size_t(record - 1)];
        if (!point)
            continue;
        if (isDrawn)
            draw(*point);
        points().append(std::unique_ptr<CgPointQM>(point));
    }
}

// Steps

void CgPointsQM::beginStep()
{
    m_step.clear();
    m_waiting.clear();
    m_isBulkAdd = false;
    m_stepTime = NowTimeStamp();
    m_table.beginBatch();
}

std::optional<Failure> CgPointsQM::AddPoint(std::unique_ptr<CgPointQM> point)
{
    if (!point->hasValue_TimeStamp())
        point->setTimeStamp(m_stepTime);
    m_table.RoundAsStored(*point);
    CgPointQM *added = point.get();
    if (!m_isBulkAdd) {
        if (auto failure = m_table.RecAdd(*point))
            return failure;
        added->setTableRecord(m_table.RecNumber());
        remember(added, m_table.RecNumber());
    }
    added->setParent(this);
    points().append(std::move(point));
    m_step.push_back({added, nullptr});
    if (!m_isBulkAdd)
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

// Gives the point the values of `state`. A new name must go through the collection, which finds points by name.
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

std::optional<Failure> CgPointsQM::commitStep(const Table::Progress &progress)
{
    if (auto failure = writeWaiting())
        return failure;
    constexpr double written = 0.7;
    const auto report = [&progress](double done) { progress(written * done); };
    if (auto failure = m_table.commitBatch(progress ? report : Table::Progress()))
        return failure;
    // The newest markers lie on top. If there are very many, existing markers are only moved, since new ones would need
    // their memory twice.
    constexpr std::size_t few = 1000;
    scene::Scene *const drawing = m_step.size() > few && segmentKey() ? scene() : nullptr;
    const auto moveMarker = [&](const CgPointQM &point) {
        const scene::Point place{point.getEasting(), point.getNorthing(), point.getElevation()};
        const bool mayBeHidden = point.getRole() == EnumSurveyRoleType::storedDuringStakeOut;
        return drawing && !mayBeHidden && point.segmentKey()
            && drawing->parent(point.segmentKey()) == codeSegment(point)
            && drawing->setPoints(point.segmentKey(), {&place, 1});
    };
    std::size_t drawn = 0;
    for (const Undo &change : m_step) {
        if (progress && ++drawn % few == 0)
            progress(written + (1 - written) * double(drawn) / double(m_step.size()));
        const bool isThere = !change.isRemoved() && pointOfRecord(change.point->tableRecord()) == change.point;
        if (isThere && !moveMarker(*change.point))
            drawMarker(*change.point);
    }
    m_step = std::vector<Undo>();
    return std::nullopt;
}

void CgPointsQM::rollBackStep()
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
