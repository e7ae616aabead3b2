#include "job/points/pointstore.h"

#include "coordsys/localtransformation.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "job/notes/computednote.h"
#include "job/notes/storednote.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/nextpointid.h"
#include "job/points/pointfieldsize.h"
#include "job/points/pointwording.h"
#include "job/renamedpoint.h"
#include "job/replay/rawreplay.h"
#include "text_answers.h"
#include "text_job.h"
#include "text_job_ui.h"

#include <QScopedValueRollback>

#include <algorithm>

namespace {

std::optional<Failure> problem(int number, const QString &about) { return Failure{CLoadStr(number).arg(about)}; }

constexpr std::size_t recordsOfEdit = 10; // editing a point takes as long as reading so many records

bool isSamePlace(const CgPointQM &a, const CgPointQM &b)
{
    return Pnt(a.getEasting(), a.getNorthing(), a.getElevation())
        .IsNear({b.getEasting(), b.getNorthing(), b.getElevation()}, tablePrecision);
}

bool isSamePosition(const CgPointQM &a, const CgPointQM &b)
{
    if (!a.hasGeodetic() || !b.hasGeodetic())
        return a.hasGeodetic() == b.hasGeodetic();
    return a.getLatitude() == b.getLatitude() && a.getLongitude() == b.getLongitude();
}

/// Returns whether the point is as the replay has it, apart from decimals that only the table has.
bool isAsReplayed(const CgPointQM &point, const Pnt &replayed)
{
    return replayed.IsNear(point.NewPnt(), recordedPrecision) && point.getCode() == replayed.code;
}

/// Keeps the former value of each coordinate that differs by less than `precision`, since records have fewer decimals.
void keepDecimals(PntXYZ &replayed, const PntXYZ &before, double precision)
{
    for (double PntXYZ::*coordinate : {&PntXYZ::x, &PntXYZ::y, &PntXYZ::z}) {
        if (std::abs(replayed.*coordinate - before.*coordinate) < precision)
            replayed.*coordinate = before.*coordinate;
    }
}

/// Returns the point's state. Texts that are the same in `now` share its memory, since a step may have a million
/// points.
std::shared_ptr<const Pnt> stateOf(const CgPointQM &point, const Pnt &now = Pnt())
{
    const auto state = std::make_shared<Pnt>(point.NewPnt());
    for (QString Pnt::*text : {&Pnt::name, &Pnt::code, &Pnt::note}) {
        if ((*state).*text == now.*text)
            (*state).*text = now.*text;
    }
    return state;
}

void clearPosition(CgPointQM &point)
{
    if (point.hasGeodetic())
        point.SetGeodetic(undefined, undefined, undefined, undefined, undefined, undefined);
}

} // namespace

PointAttributes PointAttributes::of(const CgPoint &point)
{
    return {.role = point.getRole(),
        .dtmAttribute = point.getDTMAttribute(),
        .surveyKind = point.getPntSurv(),
        .geometry = point.hasValue_PointGeometry() ? point.getPointGeometry() : int(EnumPointGeometryType::point),
        .zone = point.getZoneNumber()};
}

CSvPnts::CSvPnts(JobState &job, JobQuestions &questions)
    : m_job(job),
      m_questions(questions),
      m_raw(job, *this),
      m_ellipsoidal(std::make_unique<EllipsoidalPoints>(*this, job.units))
{
    m_job.orientation.setPoints(this);
    connect(this, &CSvPnts::pointsChanged, this, [this] { ++m_revision; });
    connect(this, &CSvPnts::pointsReplaced, this, [this] { ++m_revision; });
    m_raw.failed = [this](const Failure &failure) { m_questions.tell(CLoadStr(text::RawFileTitle), failure.text); };
}

CSvPnts::~CSvPnts() { m_job.orientation.setPoints(nullptr); }

void CSvPnts::Attach(std::unique_ptr<CgPointsQM> points, const QString &projectFolder)
{
    m_points = std::move(points);
    m_files = PointFiles(projectFolder);
    m_namesWithCommas.reset();
    ClearRecent();
    emit pointsReplaced();
}

void CSvPnts::ReleaseCollection()
{
    m_points.reset();
    ClearRecent();
    emit pointsReplaced();
}

// Looking up

CgPointQM *CSvPnts::FindPoint(const QString &name) const
{
    return m_points && !name.isEmpty() ? m_points->point(name) : nullptr;
}

CgPointQM *CSvPnts::FindPointNoCase(const QString &name) const
{
    if (CgPointQM *exact = FindPoint(name); exact || name.isEmpty() || !m_points)
        return exact;
    for (CgPoint *point : m_points->points()) {
        if (QString::fromUtf8(point->rawName()).compare(name, Qt::CaseInsensitive) == 0)
            return static_cast<CgPointQM *>(point);
    }
    return nullptr;
}

std::optional<Pnt> CSvPnts::pointRecord(const QString &name) const
{
    const CgPointQM *point = FindPoint(name);
    return point ? std::optional(point->NewPnt()) : std::nullopt;
}

QString CSvPnts::nameInRecords(const QString &recorded) const
{
    if (!recorded.contains(QLatin1Char(';')) || !m_points || PointExists(recorded))
        return recorded;
    if (!m_namesWithCommas) {
        m_namesWithCommas.emplace();
        for (const CgPoint *point : m_points->points()) {
            if (point->rawName().contains(','))
                m_namesWithCommas->insert(asRecordText(point->getName()), point->getName());
        }
    }
    const QString name = m_namesWithCommas->value(recorded, recorded);
    return PointExists(name) ? name : recorded;
}

bool CSvPnts::GetPointRecord(Pnt &record, const QString &name) const
{
    const auto found = pointRecord(name);
    if (found)
        record = *found;
    return found.has_value();
}

CgPointQM *CSvPnts::PointFromHandle(long handle) const { return m_points ? m_points->pointOfRecord(handle) : nullptr; }

bool CSvPnts::step(Pnt &record, bool forward) const
{
    const CgPointQM *from = FindPoint(record.name);
    if (!from && !record.name.isEmpty())
        return false;
    const CgPointQM *next = !from ? FirstPoint()
        : forward                 ? m_points->nextPoint(*from)
                                  : m_points->previousPoint(*from);
    if (next)
        next->ToPnt(record);
    return next != nullptr;
}

CgPointQM *CSvPnts::FindNearestPoint(
    double east, double north, const QString &excluded, int role, bool excludeStaked) const
{
    if (!m_points)
        return nullptr;
    const auto station = m_job.instrument.isConnected ? m_job.orientation.GetOccupiedPoint() : std::nullopt;
    CgPointQM *best = nullptr;
    double nearest = 0;
    for (CgPoint *each : m_points->points()) {
        const double distance = std::hypot(each->getEasting() - east, each->getNorthing() - north);
        if (!(distance <= nearest || !best) || !isDefined(distance))
            continue;
        const int its = each->getRole();
        const bool isStaked = its == EnumSurveyRoleType::stakedOut || its == EnumSurveyRoleType::storedDuringStakeOut;
        if ((role && role != its) || (excludeStaked && isStaked) || each->getName() == excluded
            || (station && each->getName() == station->name))
            continue;
        best = static_cast<CgPointQM *>(each);
        nearest = distance;
    }
    return best;
}

// Names

std::optional<Failure> CSvPnts::CheckPointName(const QString &name) const
{
    if (name.isEmpty())
        return Failure{CLoadStr(text::PointNameEmpty)};
    if (name.size() > pointfieldsize::name)
        return Failure{CLoadStr(text::PointNameTooLong)};
    if (!m_alphaNumericIds && !str_isIntStr(name))
        return Failure{CLoadStr(text::PointNameNotNumber)};
    return isSafePointName(name) ? std::nullopt : problem(text::PointNameUnsafe, name);
}

bool CSvPnts::MakeUniqueName(QString &name) const
{
    while (PointExists(name)) {
        if (!names().IncrementName(name))
            return false;
    }
    return true;
}

// Changes

// Records are written first, since points can be recomputed from them. If the program ends before the table has the
// change, the next opening removes the records.
std::optional<Failure> CSvPnts::change(
    const Change &change, const RawRecords *records, const std::function<void()> &whenWritten, const Step *undone)
{
    if (!m_points || !m_points->isProjectSet())
        return Failure{CLoadStr(text::PointTableClosed)};
    // A long import processes window events between its points, and an instrument may then want to store one.
    if (m_isChanging)
        return Failure{CLoadStr(text::PointStoreBusy)};
    if (auto lost = m_raw.reopenIfReplaced())
        return lost;
    std::optional<Progress::Part> work(std::in_place, m_raw.progress(), 0.8); // the rest is for the listeners
    m_isChanging = true;
    m_lastStepAt = m_raw.size();
    std::vector<PointEvent> events;
    endDeletion();
    m_step = {.setup = m_job.orientation};
    m_permanentlyChanged.clear();
    m_lastListed = -1;
    m_points->beginStep();
    auto failure = change(events);
    const bool endsSetup
        = !failure && !undone && !m_isApplyingReplay && std::ranges::any_of(events, [this](const auto &point) {
              return point.kind == PointEvent::Changed && m_job.orientation.isInvalidatedByMoveFrom(*point.before);
          });
    std::optional<RawRecords> ending;
    if (endsSetup) {
        ending.emplace(*records).WriteSetupEnd();
        records = &*ending;
    }
    const bool writesRecords = !failure && (undone || (records && !records->isEmpty()));
    if (writesRecords)
        failure = undone ? m_raw.reopenStep(undone->records) : m_raw.beginStep(*records, witnessOf(events));
    const bool hasRecords = writesRecords && !failure;
    if (whenWritten)
        whenWritten();
    if (!failure && m_listener)
        failure = m_listener->follow(events);
    const bool isFollowed = !failure && m_listener;
    if (!failure) {
        Progress::Part writing(m_raw.progress(), 0.8);
        failure = m_points->commitStep([&writing](double done) { writing.reach(done); });
    }
    if (failure) {
        m_points->rollBackStep();
        if (isFollowed)
            m_listener->undo();
    }
    if (hasRecords && failure.has_value() != bool(undone))
        m_raw.UndoStep();
    else if (hasRecords)
        m_raw.endStep();
    if (hasRecords)
        m_step.records = m_raw.lastStep();
    m_isChanging = false;
    work.reset(); // listeners may ask the surveyor something
    if (failure)
        return failure;
    if (undone)
        m_job.orientation = undone->setup;
    else if (endsSetup)
        m_job.orientation.Clear();
    afterwards(events, undone || endsSetup);
    return std::nullopt;
}

StepInDoubt CSvPnts::witnessOf(const std::vector<PointEvent> &events) const
{
    for (const PointEvent &point : events) {
        StepInDoubt step{.witness = point.name};
        const PointEvent *former = &point;
        if (point.kind == PointEvent::Renamed) { // the name may have belonged to another point before this step
            const auto hadName = [&point](const PointEvent &other) { return other.oldName() == point.name; };
            const auto found = std::ranges::find_if(events, hadName);
            former = found == events.end() ? nullptr : &*found;
        }
        if (former && former->before)
            step.before = *former->before;
        if (!step.isUnchanged(pointRecord(point.name)))
            return step;
    }
    return {};
}

void CSvPnts::afterwards(const std::vector<PointEvent> &events, bool hasNewSetup)
{
    if (!events.empty() && !events.front().isUndo)
        rememberStep();
    eachRenamed(events, [this](const QString &from, const QString &to) { followRenamedPoint(m_job, from, to); });
    for (const PointEvent &point : events)
        hasNewSetup |= point.kind == PointEvent::Deleted && m_job.orientation.pointDeleted(point.name);
    emit pointsChanged(events);
    if (hasNewSetup)
        emit orientationLost();
}

/// Puts a point that is to be staked out at the end of the staking list, unless it is already in the list.
void CSvPnts::joinStakingList(CgPointQM &point)
{
    if (point.getRole() != EnumSurveyRoleType::toStakeOut || point.GetStakeOrder() > 0)
        return;
    if (m_lastListed < 0) {
        m_lastListed = 0;
        for (const CgPoint *listed : m_points->points())
            m_lastListed = std::max(m_lastListed, listed->GetStakeOrder());
    }
    point.SetStakeOrder(++m_lastListed);
}

std::optional<Failure> CSvPnts::markStaked(
    const PointToStore &stake, RawRecords &records, std::vector<PointEvent> &events)
{
    const QString staked = stake.origin.stakedPoint();
    const CgPointQM *design = staked == stake.record.name.trimmed() ? nullptr : FindPoint(staked);
    if (!design)
        return std::nullopt;
    m_step.staked.emplace_back(staked, design->getRole());
    return edit(
        staked, [](CgPointQM &point) { point.setRole(EnumSurveyRoleType::stakedOut); }, records, events);
}

/// Returns the point as it will be stored. Whatever `point` does not state stays as `existing` has it.
std::unique_ptr<CgPointQM> CSvPnts::stateAfter(const PointToStore &point, const CgPointQM *existing) const
{
    auto after = std::make_unique<CgPointQM>(m_points.get());
    if (existing)
        after->Assign(*existing);
    if (existing && point.origin.isMeasured())
        after->setTimeStamp(CgPointsQM::NowTimeStamp());
    after->setName(point.record.name.trimmed());
    // The text that stands for "no code" is stored as an empty code, as it will be when the project is opened again.
    after->setCode(CCgPointDBQM::isNoDescription(point.record.code) ? QString() : point.record.code);
    after->setNote(point.record.note);
    // Typed and listed coordinates may be rounded. If they are those of the stored point, it has not moved.
    if (!existing || !point.origin.hasGivenCoordinates() || !isAtPlace(existing->NewPnt(), point.record)) {
        after->setEasting(point.record.x);
        after->setNorthing(point.record.y);
        after->setElevation(point.record.z);
    }
    const PointAttributes proposed = PointAttributes::of(point.origin), given = point.chosen.value_or(proposed);
    const bool isCorrected = existing && point.origin.isStoredPoint();
    const bool isWhole = !existing || given.isChosen || (isCorrected && point.chosen);
    const PointAttributes replaced = isWhole || isCorrected ? PointAttributes() : PointAttributes::of(*existing);
    const bool keepsRole = replaced.role && !PointOrigin::isFieldRole(replaced.role) && given.role == proposed.role
        && given.role == EnumSurveyRoleType::userEnteredPoint;
    if ((given.role || isWhole) && !keepsRole)
        after->setRole(given.role);
    const bool keepsSurfaceUse = replaced.dtmAttribute
        && replaced.dtmAttribute != EnumDTMAttributeType::determinebyfeature
        && given.dtmAttribute == proposed.dtmAttribute;
    if ((given.dtmAttribute || isWhole) && !keepsSurfaceUse)
        after->setDTMAttribute(given.dtmAttribute);
    if (given.zone > 0 || (isWhole && given.zone != after->getZoneNumber()))
        after->setZoneNumber(given.zone);
    if (isWhole || !isCorrected) {
        after->setPntSurv(given.surveyKind);
        after->setPointGeometry(given.geometry || isCorrected ? given.geometry : int(EnumPointGeometryType::point));
    }
    if (point.position)
        setPosition(*after, *point.position);
    else if (existing && !isSamePlace(*existing, *after))
        clearPosition(*after);
    return after;
}

PointChange CSvPnts::changeOf(const CgPointQM *before, const CgPointQM &after) const
{
    const PointTraits formerTraits = before ? traitsOf(*before) : PointTraits();
    PointTraits traits = traitsOf(after);
    if (traits.role == EnumSurveyRoleType::toStakeOut)
        traits.role = formerTraits.role;
    return {.point = after.NewPnt(),
        .position = positionOf(after),
        .isNew = !before,
        .keepsPlace = before && isSamePlace(*before, after),
        .keepsPosition = before && isSamePosition(*before, after),
        .role = after.getRole(),
        .formerRole = before ? before->getRole() : 0,
        .traits = traits,
        .formerTraits = formerTraits};
}

std::optional<GnssPosition> CSvPnts::positionOf(const CgPointQM &point) const
{
    if (!point.hasGeodetic())
        return std::nullopt;
    const auto length = [this](double metres) { return m_job.units.fromMetres(metres); };
    return GnssPosition{point.getLatitude(), point.getLongitude(), length(point.getHeight()),
        length(point.getLatitudeDeviation()), length(point.getLongitudeDeviation()),
        length(point.getHeightDeviation())};
}

std::optional<PntXYZ> CSvPnts::measuredPlace(const CgPointQM &point, PositionConverter &positions) const
{
    return point.hasGeodetic() ? positions.toProject(point.getLatitude(), point.getLongitude(), point.getHeight())
                               : std::nullopt;
}

void CSvPnts::setPosition(CgPointQM &point, const GnssPosition &position) const
{
    const auto metres = [this](double length) { return m_job.units.toMetres(length); };
    point.SetGeodetic(position.latitude, position.longitude, metres(position.height), metres(position.northDeviation),
        metres(position.eastDeviation), metres(position.verticalDeviation));
}

void CSvPnts::takePositions(const ReplayResult &replayed)
{
    const QHash<QString, GnssPosition> &positions = replayed.positions;
    for (auto position = positions.begin(); position != positions.end(); ++position) {
        if (CgPointQM *point = FindPoint(position.key()))
            setPosition(*point, *position);
    }
    m_ellipsoidal->takeBases(replayed);
}

std::optional<Failure> CSvPnts::store(const PointToStore &point, std::vector<PointEvent> &events,
    std::vector<PointChange> *changes, const StoredNote &former)
{
    const QString name = point.record.name.trimmed();
    CgPointQM *existing = FindPoint(name);
    if (existing && !point.replace)
        return problem(text::PointExists, name);
    if (!existing && changes) {
        if (const auto failure = CheckPointName(name))
            return failure;
    }
    auto after = stateAfter(point, existing);
    if (changes)
        changes->push_back(changeOf(existing, *after));
    if (!former.timeStamp.isEmpty())
        after->setTimeStamp(former.timeStamp);
    if (former.stakeOrder > 0) {
        after->SetStakeOrder(former.stakeOrder);
        after->setRole(former.role);
    }
    joinStakingList(*after);
    PointEvent change{.name = name, .kind = existing ? PointEvent::Changed : PointEvent::Added};
    change.role = after->getRole();
    change.line = point.line.value_or(LineJoin());
    if (existing) {
        change.before = stateOf(*existing, point.record);
        change.isMovedByStep = changes && !isAtPlace(existing->NewPnt(), after->NewPnt());
        change.lookChanged
            = existing->getCode() != after->getCode() || existing->getDTMAttribute() != after->getDTMAttribute();
    }
    if (point.origin.canBeUndone())
        change.step = remember(name, existing);
    else if (changes && existing)
        m_permanentlyChanged << name;
    events.push_back(std::move(change));
    return existing ? m_points->ReplacePoint(*existing, *after) : m_points->AddPoint(std::move(after));
}

/// Returns the records with notes above them that name the points from which these points were computed.
static RawRecords withBases(const std::vector<PointToStore> &points, RawRecords records)
{
    const QList<QByteArray> given = records.takeLines(0);
    for (const PointToStore &point : points)
        writeComputedNote(records, {.point = point.record.name, .bases = point.origin.bases()});
    for (const QByteArray &line : given)
        records.putLine(line);
    return records;
}

std::optional<Failure> CSvPnts::AddOrReplacePoints(const std::vector<PointToStore> &points, const RawRecords &records)
{
    RawRecords completed = withBases(points, records);
    return change(
        [&](std::vector<PointEvent> &events) -> std::optional<Failure> {
            constexpr qsizetype typicalLength = 160; // of a point's record with its notes
            completed.reserve(completed.lines().size() + qsizetype(points.size()) * typicalLength);
            events.reserve(points.size());
            std::vector<PointChange> changes;
            changes.reserve(points.size());
            std::optional<Progress::Part> work(std::in_place, m_raw.progress(), 0.4);
            work->expect(points.size());
            for (const PointToStore &point : points) {
                work->step(std::size_t(&point - points.data()), points.size());
                if (auto failure = store(point, events, &changes))
                    return failure;
            }
            work.reset();
            work.emplace(m_raw.progress(), 0.5);
            completeRecords(completed, 0, changes, &*work);
            for (const PointToStore &point : points) {
                if (auto failure = markStaked(point, completed, events))
                    return failure;
            }
            return std::nullopt;
        },
        &completed);
}

std::optional<Failure> CSvPnts::StorePoints(const PointSupply &next, qsizetype expected)
{
    RawRecords records = m_raw.records();
    return change(
        [&](std::vector<PointEvent> &events) -> std::optional<Failure> {
            constexpr qsizetype typicalRecordLength = 80;
            m_points->beginBulkAdd(expected);
            events.reserve(expected);
            records.reserve(expected * typicalRecordLength);
            std::vector<PointChange> changes;
            qsizetype from = 0;
            while (const auto point = next(records)) {
                changes.clear();
                if (auto failure = store(*point, events, &changes))
                    return failure;
                // Most points are new and plain. Their records need no completion, apart from attributes.
                const PointChange &stored = changes[0];
                const bool hasRecords = records.lines().size() > from;
                const bool isPlain = stored.isNew && !point->record.code.contains(QLatin1Char(','))
                    && (stored.role == EnumSurveyRoleType::userEnteredPoint || !ReplayNote::ofRole(stored.role));
                if (hasRecords && !isPlain)
                    completeRecords(records, from, changes);
                else if (hasRecords && stored.traits != PointTraits())
                    records.WriteNote({ReplayNote::Traits, stored.point.name, stored.traits.text()});
                from = records.lines().size();
            }
            return std::nullopt;
        },
        &records, [&records] { records.release(); });
}

std::optional<Failure> CSvPnts::AddOrReplacePoints(const std::vector<PointToStore> &points)
{
    return AddOrReplacePoints(points, m_raw.records());
}

/// Returns a recomputed point in the form for storing. If it is in the project, it keeps its role in staking or
/// control, and a code that differs only by the commas that records lack.
PointToStore CSvPnts::replayedPoint(const ReplayedPoint &point, const CgPointQM *present)
{
    const int role = present ? present->getRole() : 0;
    const bool keepsRole = role == EnumSurveyRoleType::controlPoint || role == EnumSurveyRoleType::toStakeOut
        || role == EnumSurveyRoleType::stakedOut || role == EnumSurveyRoleType::storedDuringStakeOut;
    PointToStore store{.record = point.record,
        .origin = PointOrigin::replayed(keepsRole ? 0 : point.role),
        .replace = true,
        .position = point.position};
    if (!present)
        store.chosen = PointAttributes{.role = point.role,
            .dtmAttribute = point.dtmAttribute ? point.dtmAttribute : int(EnumDTMAttributeType::determinebyfeature),
            .surveyKind = point.surveyKind,
            .geometry = EnumPointGeometryType::point,
            .zone = point.zone};
    else if (asRecordText(present->getCode()) == point.record.code)
        store.record.code = present->getCode();
    return store;
}

std::optional<Failure> CSvPnts::applyReplay(ReplayResult &replayed, const RawRecords *records)
{
    const QScopedValueRollback isTakingOver(m_isApplyingReplay, true);
    return change(
        [&](std::vector<PointEvent> &events) -> std::optional<Failure> {
            Progress::Part storing(m_raw.progress(), 0.6);
            const std::size_t count = replayed.points.size();
            storing.expect(count);
            for (; !replayed.points.empty(); replayed.points.pop_front()) {
                const ReplayedPoint &point = replayed.points.front();
                storing.step(count - replayed.points.size(), count);
                const CgPointQM *present = FindPoint(point.record.name);
                PointToStore stored = replayedPoint(point, present);
                // A measured point that an adjustment left in place becomes an adjusted point all the same.
                const bool isAdjustedNow = present && point.origin == ReplayedPoint::Added
                    && point.role == EnumSurveyRoleType::calculated
                    && present->getRole() == EnumSurveyRoleType::measured;
                if (present && !isAdjustedNow && isAsReplayed(*present, stored.record))
                    continue;
                constexpr double shotPrecision = 0.0005; // for points that come back: long sights are rounded more
                const StoredNote former = present ? StoredNote() : replayed.deleted.value(point.record.name);
                if (present)
                    keepDecimals(stored.record, present->NewPnt(), recordedPrecision);
                else
                    keepDecimals(stored.record, former.place, shotPrecision);
                if (auto failure = store(stored, events, nullptr, former))
                    return failure;
            }
            m_replays += !events.empty();
            return std::nullopt;
        },
        records);
}

std::optional<Failure> CSvPnts::edit(const QString &name, const std::function<void(CgPointQM &)> &edit,
    RawRecords &records, std::vector<PointEvent> &events)
{
    CgPointQM *point = FindPoint(name);
    if (!point)
        return problem(text::PointUnknown, name);
    CgPointQM after(m_points.get());
    after.Assign(*point);
    edit(after);
    if (!isSamePlace(*point, after) && isSamePosition(*point, after))
        clearPosition(after);
    joinStakingList(after);
    const bool hasNewLook = after.getCode() != point->getCode() || after.getDTMAttribute() != point->getDTMAttribute();
    after.setName(name); // only RenamePoint() changes names
    PointChange edited = changeOf(point, after);
    const bool hasNewTraits = edited.traits != edited.formerTraits;
    // Attributes with the role toStakeOut tell a replay to keep the former role. The point's record is repeated above
    // them, so that the replay does not take the role of a point that this one replaced.
    const bool repeatsStake = hasNewTraits && edited.traits.role == EnumSurveyRoleType::toStakeOut;
    if (!edited.keepsPlace || !edited.keepsPosition || after.getCode() != point->getCode() || repeatsStake)
        completeRecords(records, records.lines().size(), {&edited, 1});
    else if (hasNewTraits)
        records.WriteNote({ReplayNote::Traits, name, edited.traits.text()});
    events.push_back({.name = name,
        .before = stateOf(*point),
        .role = after.getRole(),
        .kind = PointEvent::Changed,
        .lookChanged = hasNewLook,
        .isMovedByStep = !isAtPlace(point->NewPnt(), after.NewPnt())});
    return m_points->ReplacePoint(*point, after);
}

std::optional<Failure> CSvPnts::EditPoints(const QStringList &names, const std::function<void(CgPointQM &)> &edit)
{
    RawRecords records = m_raw.records();
    return change(
        [&](std::vector<PointEvent> &events) -> std::optional<Failure> {
            Progress::Part storing(m_raw.progress(), 0.6);
            storing.expect(recordsOfEdit * std::size_t(names.size()));
            for (const QString &name : names) {
                storing.step(std::size_t(&name - names.data()), std::size_t(names.size()));
                if (auto failure = this->edit(name, edit, records, events))
                    return failure;
            }
            return std::nullopt;
        },
        &records);
}

std::optional<Failure> CSvPnts::RenamePoint(const QString &oldName, const QString &newName)
{
    CgPointQM *point = FindPoint(oldName);
    if (!point)
        return problem(text::PointUnknown, oldName);
    if (PointExists(newName))
        return problem(text::PointExists, newName);
    if (auto failure = CheckPointName(newName))
        return failure;
    RawRecords records = m_raw.records();
    auto failure = change(
        [&](std::vector<PointEvent> &events) {
            events.push_back(
                {.name = newName, .before = stateOf(*point), .role = point->getRole(), .kind = PointEvent::Renamed});
            CgPointQM after(m_points.get());
            after.Assign(*point);
            after.setName(newName);
            writeRename(records, oldName, after.NewPnt());
            return m_points->ReplacePoint(*point, after);
        },
        &records);
    if (failure)
        return failure;
    for (Step &step : m_steps) {
        for (Stored &stored : step.points)
            stored.name = stored.name == oldName ? newName : stored.name;
        for (auto &[name, role] : step.staked)
            name = name == oldName ? newName : name;
    }
    return m_files.rename(oldName, newName);
}

std::optional<Failure> CSvPnts::remove(const QString &name, std::vector<PointEvent> &events)
{
    CgPointQM *point = FindPoint(name);
    if (!point)
        return problem(text::PointUnknown, name);
    events.push_back({.name = name,
        .before = stateOf(*point),
        .role = point->getRole(),
        .kind = PointEvent::Deleted,
        .step = remember(name, point)});
    return m_points->RemovePoint(*point);
}

std::optional<Failure> CSvPnts::DeletePoints(const QStringList &names)
{
    RawRecords records = m_raw.records();
    for (const QString &name : names) {
        if (const CgPointQM *point = FindPoint(name))
            records.putLine(StoredNote::of(*point).line());
        records.WriteDeletePoint(name);
    }
    const auto failure = change(
        [&](std::vector<PointEvent> &events) -> std::optional<Failure> {
            Progress::Part storing(m_raw.progress(), 0.6);
            storing.expect(recordsOfEdit * std::size_t(names.size()));
            m_step.isDeletion = true;
            for (const QString &name : names) {
                storing.step(std::size_t(&name - names.data()), std::size_t(names.size()));
                if (auto failure = remove(name, events))
                    return failure;
            }
            return std::nullopt;
        },
        &records);
    if (failure)
        return failure;
    for (const QString &name : names)
        m_files.setAside(name);
    return std::nullopt;
}

QString CSvPnts::setUpQuestion(const QString &name) const
{
    const auto station = m_job.orientation.GetOccupiedPoint(), backsight = m_job.orientation.GetBacksightPoint();
    const bool isStation = station && station->name == name;
    if (!isStation && !(backsight && backsight->name == name))
        return {};
    const QString code = isStation ? station->code : backsight->code;
    const int plain = isStation ? text::DeleteStationQuestion : text::DeleteBacksightQuestion;
    const int described = isStation ? text::DeleteStationQuestionDescribed : text::DeleteBacksightQuestionDescribed;
    return code.isEmpty() ? CLoadStr(plain).arg(name) : CLoadStr(described).arg(name, code);
}

QString CSvPnts::setUpRemark(const QStringList &names) const
{
    QString remark;
    for (const auto &point : {m_job.orientation.GetOccupiedPoint(), m_job.orientation.GetBacksightPoint()})
        if (point && names.contains(point->name))
            remark += "\n\n" + CLoadStr(text::SetupGoesWithPoint).arg(point->name);
    return remark;
}

bool CSvPnts::DeletePoint(const QString &name, bool warn)
{
    const QString question = warn ? setUpQuestion(name) : QString();
    if (!question.isEmpty()
        && !m_questions.confirmAction(
            CLoadStr(text::DeletePointTitle), question, {text::AnswerDelete, text::AnswerKeep, true}))
        return false;
    const auto failure = DeletePoints({name});
    if (failure)
        m_questions.tell(CLoadStr(text::DeletePointTitle), failure->text);
    return !failure;
}

std::optional<Failure> CSvPnts::MovePoints(
    const std::vector<Pnt> &places, RawRecords records, bool endsSetup, const QStringList &onto)
{
    std::vector<PointToStore> moved;
    for (const Pnt &place : places) {
        const CgPointQM *point = FindPoint(place.name);
        if (!point)
            return problem(text::PointUnknown, place.name);
        PointToStore change{.record = point->NewPnt(), .origin = PointOrigin::correction(true), .replace = true};
        if (!isAtPlace(change.record, place))
            change.origin = PointOrigin::fitted(onto);
        change.record.code = point->getCode();
        static_cast<PntXYZ &>(change.record) = place;
        change.position = positionOf(*point);
        moved.push_back(std::move(change));
    }
    if (endsSetup)
        records.WriteSetupEnd();
    if (auto failure = AddOrReplacePoints(moved, records))
        return failure;
    if (endsSetup) {
        m_job.orientation.Clear();
        emit orientationLost();
    }
    return std::nullopt;
}

int CSvPnts::TransformSelected(const QStringList &names, const std::function<PntXYZ(const PntXYZ &)> &transform)
{
    RawRecords records = m_raw.records();
    records.WriteComment(CLoadStr(text::TransformNote));
    std::vector<Pnt> places;
    for (const QString &name : names) {
        auto point = pointRecord(name);
        if (!point)
            continue;
        static_cast<PntXYZ &>(*point) = transform(*point);
        records.WriteAddPoint(*point);
        places.push_back(*point);
    }
    QStringList onto;
    for (const structPntPairs &pair : m_job.localizationPoints) {
        if (pair.usage != PairNotUsed)
            onto << pair.point.name;
    }
    const auto failure = places.empty() ? std::nullopt : MovePoints(places, records, true, onto);
    if (failure) {
        m_questions.tell(CLoadStr(text::TransformTitle), failure->text);
        return 0;
    }
    return static_cast<int>(places.size());
}

const CgPointQM *CSvPnts::pointToReuse(const PntXYZ &place)
{
    const CgPointQM *same = m_points ? m_points->FindPointByCoords(place) : nullptr;
    if (same && !m_reusesPoints)
        m_reusesPoints = m_questions.confirmAction(CLoadStr(text::SamePlaceTitle), CLoadStr(text::SamePlaceQuestion),
            {text::AnswerUseIt, text::AnswerStoreNew});
    return same && *m_reusesPoints ? same : nullptr;
}

std::optional<Failure> CSvPnts::StoreGeneratedPoint(Pnt &record, NextPointId &nextName, const QString &note)
{
    if (const CgPointQM *same = pointToReuse(record)) {
        same->ToPnt(record);
        return std::nullopt;
    }
    record.name = nextName.GetNextPointIdString();
    if (!note.isEmpty())
        record.note = note;
    if (auto failure = AddOrReplacePoint({.record = record, .origin = PointOrigin::designed()}))
        return failure;
    GetPointRecord(record, record.name);
    nextName.SetNextPointIdText(record.name);
    return std::nullopt;
}
