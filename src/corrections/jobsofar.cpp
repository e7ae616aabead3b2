#include "corrections/jobsofar.h"

#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "corrections/recordline.h"
#include "corrections/setuprecord.h"
#include "job/notes/checknote.h"
#include "job/notes/computednote.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/keptelevation.h"
#include "job/notes/recordwords.h"
#include "job/notes/traversenotes.h"
#include "job/raw/projectfiles.h"
#include "units/unitcodes.h"

#include <algorithm>

namespace {

constexpr int circleField = 2, zenithField = 3, distanceField = 4; // of RS and RE

/// Of the comments that tell how a free station uses a sight, the one that stands here.
std::optional<ResectionObs> useIn(const QString &comment)
{
    static const std::map<QString, ResectionObs> uses = [] {
        std::map<QString, ResectionObs> found;
        for (const int kind : {0, 1, 2, 3}) {
            const ResectionObs use{.useForPosition = (kind & 1) != 0, .useForElevation = (kind & 2) != 0};
            found.emplace(QStringLiteral("--") + use.useInWords(), use);
        }
        return found;
    }();
    const auto use = uses.find(comment);
    return use == uses.end() ? std::nullopt : std::optional(use->second);
}

const PointSource &noPoints()
{
    static const struct : PointSource {
        std::optional<Pnt> pointRecord(const QString &) const override { return std::nullopt; }
    } none;
    return none;
}

} // namespace

JobSoFar::JobSoFar(const CTDSRaw &raw, PositionConverter *positions, ReplayMode mode)
    : m_positions(positions),
      m_replay(raw.newReplay(mode, positions))
{
}

JobSoFar::JobSoFar() : m_positions(nullptr), m_replay(noPoints(), JobState(), ReplayMode::RestoreState) { beginPass(); }

void JobSoFar::beginPass()
{
    m_isLaterFile = m_tellsAgain = false;
    m_given.clear();
    m_formerTraverse.clear();
    m_formerLines.clear();
    m_linesBefore.clear();
    m_isStep = false;
    m_basesLater = bases();
    m_laterPlaces.clear();
    for (const QString &station : std::exchange(m_awaited, {})) {
        if (const auto found = place(station))
            m_laterPlaces.insert(station, *found);
    }
    m_replay.beginPass();
    m_positionsSoFar.clear();
    m_awaitsBase = false;
    m_stakes.clear();
    m_session.clear();
    m_typedOver.clear();
    m_levels.beginPass();
    m_isPuttingBack = false;
    m_meanLegs = 0;
    beginCrew();
}

/// With instruments, heights and set-ups of its own.
void JobSoFar::beginCrew()
{
    m_isPutByHand = m_isSameTarget = false;
    m_shotsWithPole = 0;
    m_heights = {};
    m_heightsRecord.clear();
    m_areHeightsNew = false;
    m_note.reset();
    m_nextNote.reset();
    m_occupied.clear();
    m_setup.clear();
    m_day.clear();
    m_awaitsAntennaOfDay = false;
    m_backsights.clear();
    m_isSameSetup = m_isStanding = m_isMeanLeg = m_isAtBacksight = m_awaitsSightBack = false;
    m_freeStation.clear();
    m_sights.clear();
    m_sightsOfStation.clear();
    m_use = {};
    m_nextFound.clear();
    m_found.clear();
    m_arrivesFrom.clear();
    m_benchmark = undefined;
    m_position = {};
    m_fit.clear();
}

std::optional<PntXYZ> JobSoFar::place(const QString &point) const
{
    const auto known = m_replay.points().pointRecord(nameIn(point));
    return known && crds_xyDefined(*known) ? std::optional<PntXYZ>(*known) : std::nullopt;
}

std::optional<PntXYZ> JobSoFar::laterPlace(const QString &station) const
{
    const auto later = m_laterPlaces.constFind(nameIn(station));
    return later == m_laterPlaces.cend() ? std::nullopt : std::optional(*later);
}

bool JobSoFar::isRecordedAt(const QString &point, const PntXYZ &told) const
{
    constexpr double rounding = 0.0016;
    return m_replay.points().isRecorded(nameIn(point)) && Pnt(told).IsNear(place(point).value_or(PntXYZ()), rounding);
}

bool JobSoFar::isNoted(ReplayNote::Kind kind, const QString &point) const
{
    return m_note && m_note->kind == kind && m_note->name == point.trimmed();
}

/// Whoever types over a point leaves a note. A new file has notes of its own for points whose place, or only their
/// elevation, was typed for them: it tells these a second time. Behind the sight to a benchmark, the note is of that.
bool JobSoFar::isFirstInFile(const QString &point) const
{
    const QString name = nameIn(point);
    const bool isNoted = m_note && m_note->name == point.trimmed() && !m_note->isOfPosition(),
               isSecond = isNoted && m_tellsAgain && !m_isStep && !isDefined(m_benchmark)
        && m_formerLines.contains(name) && (m_note->kind == ReplayNote::Elevation || m_note->kind == ReplayNote::Move);
    return m_isLaterFile && (isSecond || (!isNoted && !m_given.contains(name)));
}

bool JobSoFar::isOfFormerFile(const QString &point) const
{
    return isFirstInFile(point) && m_replay.points().isRecorded(nameIn(point));
}

bool JobSoFar::isOvertaken(const QString &point) const
{
    return !m_typedOver.isEmpty() && m_typedOver.value(nameIn(point)).session > m_session && isOfFormerFile(point);
}

ReplayPoints::Lines JobSoFar::linesOf(const QString &point) const
{
    const QString name = nameIn(point);
    const auto former = m_formerLines.constFind(name);
    return former == m_formerLines.cend() ? m_replay.points().linesOf(name) : *former;
}

void JobSoFar::noteGiven(const QString &record)
{
    const bool isAdjusted = isRecord(record, "AP"), isNamedFirst = isAdjusted || isRecord(record, {"SP", "GS", "GK"});
    if (!isNamedFirst && !isRecord(record, {"SS", "TR", "SK", "OB"}))
        return;
    const QString point = fieldOf(record, isNamedFirst ? 1 : 2), name = nameIn(point);
    const bool isToldAgain = isOfFormerFile(point) && !isAdjusted, isStep = std::exchange(m_isStep, false);
    if (!m_isLaterFile)
        return;
    const auto known = m_formerLines.constFind(name);
    std::vector<std::optional<ReplayPoints::Lines>> &before = m_linesBefore[name];
    if (isToldAgain) {
        m_formerLines.insert(name, linesOf(name));
    } else if (isNoted(ReplayNote::TakeBack, point) && !before.empty()) {
        if (before.back())
            m_formerLines.insert(name, *before.back());
        before.pop_back();
    } else if (!isNoted(ReplayNote::Keep, point) && (m_note || !isAdjusted)) {
        if (isStep)
            before.push_back(known == m_formerLines.cend() ? std::nullopt : std::optional(*known));
        m_formerLines.remove(name);
    }
    if (!isAdjusted)
        m_given.insert(name);
}

void JobSoFar::noteLevel(const QString &record)
{
    if (isRecord(record, {"SS", "TR", "SK"})) {
        constexpr int zenith = 4, distance = 5;
        const Shot shot{0, angleIn(record, zenith), numberIn(record, distance)};
        const QString station = fieldOf(record, 1), point = nameIn(fieldOf(record, 2));
        const double rise
            = reduceSight(shot, reductionRules(state())).vertical + m_heights.instrument - m_heights.target;
        if (isDefined(rise) && !m_isMeanLeg)
            m_levels.observe(point, placeOfLevel(station), rise);
        else
            m_levels.give(point);
        return;
    }
    if (isRecord(record, "OC")) // which may tell a later elevation
        m_levels.occupy(placeOfLevel(fieldOf(record, 1)));
    if (!isRecord(record, {"SP", "GS", "GK", "AP"}))
        return;
    const QString point = fieldOf(record, 1);
    if (isRecord(record, "AP") && std::exchange(m_isPuttingBack, false))
        return m_levels.putBack(nameIn(point));
    const bool isMoved = isRecord(record, "AP") && m_siteMove.name == point.trimmed();
    if (const auto move = isMoved && m_levels.isKnown(nameIn(point)) ? moving(point) : std::nullopt)
        return m_levels.raise(nameIn(point), move->move.rise);
    // What it was given since stands in place of what the sight gave.
    const bool isSighted = isDefined(m_benchmark) || (m_levels.isSighted() && isGivenSince(point)),
               isFromNowOn = isSighted && isRecord(record, "AP") && isNoted(ReplayNote::Elevation, point),
               isLevelled = isFromNowOn || isNoted(ReplayNote::Benchmark, point);
    if (isLevelled && isSighted) {
        if (!m_levels.isSighted())
            sightBenchmark(
                point, m_areBasesNew || m_computedFrom.isEmpty() ? QString() : m_computedFrom.begin().key(), undefined);
        m_levels.level(numberIn(record, elevationField), isFromNowOn);
    } else if (!isLevelled && !isNoted(ReplayNote::Keep, point) && !isNoted(ReplayNote::TakeBack, point)
        && !isNoted(ReplayNote::InPlan, point) && !isOfFormerFile(point)) {
        if (isRecord(record, "AP") && !isNoted(ReplayNote::Elevation, point))
            m_levels.adjust(nameIn(point), numberIn(record, elevationField));
        else
            m_levels.give(nameIn(point));
    }
}

Levels::Place JobSoFar::placeOfLevel(const QString &point) const
{
    const auto known = place(point);
    return {nameIn(point), known ? known->z : undefined};
}

void JobSoFar::sightBenchmark(const QString &station, const QString &benchmark, double told)
{
    m_levels.sight(placeOfLevel(station), benchmark.isEmpty() ? Levels::Place() : placeOfLevel(benchmark), told);
}

double JobSoFar::elevationOfBenchmark(const QString &point) const
{
    return m_levels.sighted().value_or(placeOfLevel(point).elevation);
}

double JobSoFar::azimuth(const QString &from, const QString &to) const
{
    const auto station = place(from), backsight = place(to);
    return station && backsight ? state().units.ApplyDirectionType(azm(*station, *backsight)) : undefined;
}

QStringList JobSoFar::sightedPoints() const
{
    QStringList names;
    for (const ResectionObs &sight : m_sights)
        names << sight.point.name;
    return names;
}

std::optional<CResection> JobSoFar::freeStation() const
{
    CResection resection;
    resection.instrumentHeight = m_heights.instrument;
    for (ResectionObs sight : m_sights) {
        const auto known = place(sight.point.name);
        if (!known)
            return std::nullopt;
        static_cast<PntXYZ &>(sight.point) = *known;
        resection.observations.push_back(sight);
    }
    const bool isFound = !m_sights.empty() && resection.Compute(reductionRules(state()));
    return isFound ? std::optional(resection) : std::nullopt;
}

void JobSoFar::findBase()
{
    const GnssPosition next = m_replay.nextPosition();
    if (m_bases)
        m_position = next;
    if (isDefined(next.latitude))
        noteBase(next.base);
}

void JobSoFar::noteBase(const BaseTie &base)
{
    if (std::exchange(m_awaitsBase, false))
        m_positionsSoFar.back().base = base;
}

/// Without a coordinate system only its height counts.
std::optional<PntXYZ> JobSoFar::placeOf(const GnssPosition &recorded) const
{
    if (!isDefined(recorded.latitude))
        return std::nullopt;
    return placeAt(m_bases ? m_bases->carried(recorded, state().units) : recorded);
}

std::optional<PntXYZ> JobSoFar::placeAt(const GnssPosition &position) const
{
    if (!m_positions)
        return PntXYZ{0, 0, position.height};
    m_positions->follow(state());
    const double height = state().units.ConvertDistance(position.height, unit::Display, unit::Metre);
    return m_positions->toProject(position.latitude, position.longitude, height);
}

std::optional<PntXYZ> JobSoFar::placeOf(const GeodeticPosition &mark) const
{
    if (!m_positions)
        return std::nullopt;
    m_positions->follow(state());
    return m_positions->toProject(mark.latitude, mark.longitude, mark.height);
}

GeodeticPosition JobSoFar::onEarth(const PntXYZ &place) const
{
    if (!m_positions)
        return {};
    m_positions->follow(state());
    return m_positions->toWgs84(place);
}

std::optional<GnssPosition> JobSoFar::position(const QString &point) const
{
    const QString name = nameIn(point);
    for (const auto *positions : {&m_replay.soFar().positions, &m_replay.soFar().positionsInHeight}) {
        if (const auto position = positions->constFind(name); position != positions->cend())
            return *position;
    }
    return std::nullopt;
}

std::optional<PntXYZ> JobSoFar::measured(const QString &point) const
{
    const auto known = position(point);
    const auto there = place(point);
    auto found = known ? placeOf(*known) : std::nullopt;
    if (found && there && followsInHeight(point))
        std::tie(found->x, found->y) = std::tie(there->x, there->y);
    return found;
}

/// A pair holds all digits, and was measured just before or long ago. It tells where the position lay by what was known
/// of its base then, or is known by now.
std::optional<JobSoFar::OfPair> JobSoFar::positionOfPair(PntXYZ source) const
{
    constexpr double same = 0.0005, metresPerDegree = 111320;
    const bool hasElevation = isDefined(source.z);
    source.z = hasElevation ? source.z : 0;
    if (!m_positions || m_positionsSoFar.empty() || !crds_xyDefined(source))
        return std::nullopt;
    m_positions->follow(state());
    const GeodeticPosition place = m_positions->toWgs84(TransformPoint(state().station.localization, source));
    if (place.result == PositionFailed)
        return std::nullopt;
    const double parallel = std::cos(place.latitude * M_PI / 180);
    for (const bool isByLaterWord : {false, true}) {
        const BaseSites &known = isByLaterWord ? m_basesLater : bases();
        if (isByLaterWord && !known.isAnyCorrected())
            break;
        std::optional<BaseTie> base;
        GeodeticPosition measured; // from that base
        const auto isHere = [&](const Measured &position) {
            if (!base || base->said != position.base.said || base->isMark != position.base.isMark) {
                base = position.base;
                const PntXYZ shift = known.shiftOf(*base);
                measured = shifted(place, {-shift.x, -shift.y, -shift.z});
            }
            const double height = state().units.ConvertDistance(measured.height, unit::Metre, unit::Display);
            return std::abs(position.latitude - measured.latitude) * metresPerDegree < same
                && std::abs(position.longitude - measured.longitude) * parallel * metresPerDegree < same
                && (!hasElevation || std::abs(position.height - height) < same);
        };
        const auto found = std::ranges::find_if(m_positionsSoFar.rbegin(), m_positionsSoFar.rend(), isHere);
        if (found != m_positionsSoFar.rend())
            return OfPair{std::size_t(m_positionsSoFar.rend() - found) - 1, isByLaterWord};
    }
    return std::nullopt;
}

std::optional<PntXYZ> JobSoFar::sourceAt(const OfPair &pair) const
{
    if (pair.position >= m_positionsSoFar.size())
        return std::nullopt;
    const auto [latitude, longitude, height, base] = m_positionsSoFar[pair.position];
    const GnssPosition measured{.latitude = latitude, .longitude = longitude, .height = height, .base = base};
    const auto place = placeAt((pair.isByLaterWord ? m_basesLater : bases()).carried(measured, state().units));
    return place ? std::optional(TransformPointBack(state().station.localization, *place)) : std::nullopt;
}

bool JobSoFar::isAsMeasured(const QString &point) const
{
    const auto there = place(point), found = measured(point);
    return there && found
        && dist(*there, *found) <= state().units.ConvertDistance(asMeasuredMetres, unit::Metre, unit::Display);
}

const std::vector<std::pair<QString, QString>> &JobSoFar::fit() const
{
    if (m_isAtBacksight && m_fit.empty()) {
        SetupRecord setup{.orientation = state().orientation};
        ComputeOrientationResult(setup, state());
        m_fit = fitInWords(setup, state());
    }
    return m_fit;
}

double JobSoFar::angleIn(const QString &record, int field) const
{
    return recordedAngle(numberIn(record, field), state().units);
}

// ---- One set-up or two

JobSoFar::Sight JobSoFar::sightIn(const QString &record, double instrumentHeight, double targetHeight) const
{
    if (record.count(u',') != 5)
        return {};
    return {.station = nameIn(fieldOf(record, 1)),
        .backsight = nameIn(fieldOf(record, 2)),
        .shot = {angleIn(record, 3), angleIn(record, 4), numberIn(record, 5), targetHeight},
        .instrumentHeight = instrumentHeight,
        .day = m_day};
}

/// Without a distance, the readings may be the same each morning.
bool JobSoFar::isAlike(const Sight &one, const Sight &other) const
{
    return !one.station.isEmpty() && one.station == other.station && one.backsight == other.backsight
        && one.day == other.day && (one.shot.slope > 0 || one.instrumentHeight == other.instrumentHeight)
        && isSameSight(one.shot, other.shot, state().units);
}

/// A set-up is recorded again before each target of a set, and when the instrument was oriented anew. Our files say so
/// where it is known to have stayed. Else the backsight tells.
bool JobSoFar::hasStayed(const QString &heights, const HeightsFor &next) const
{
    if (next.kind != HeightsFor::Setup)
        return next.kind == HeightsFor::Points || hasSights();
    if (m_isSameSetup)
        return true;
    const Sight sight = sightIn(next.sight, numberIn(heights, instrumentField), numberIn(heights, targetField));
    return std::ranges::any_of(m_backsights, [&](const Sight &known) { return isAlike(known, sight); });
}

bool JobSoFar::isBacksightAgain(const QString &sight) const
{
    if (m_backsights.empty())
        return false;
    const Sight &known = m_backsights.back(), again = sightIn(sight, undefined, undefined);
    const auto readings = [](const Shot &shot) { return std::tuple(shot.horizontal, shot.zenith, shot.slope); };
    return known.station == again.station && known.backsight == again.backsight
        && readings(known.shot) == readings(again.shot);
}

std::vector<std::size_t> JobSoFar::sightsToBacksight(const QString &setup) const
{
    constexpr int backsightField = 2, readingField = 4;
    constexpr double rounding = 2.0 / 3600;
    const double reading = angleIn(setup, readingField);
    std::vector<std::size_t> found;
    for (std::size_t each = 0; each < m_sightsOfStation.size(); ++each) {
        const ResectionObs &sight = m_sightsOfStation[each];
        if (sight.point.name == fieldOf(setup, backsightField).trimmed()
            && std::abs(difazm(onFaceOne(sight.shot).horizontal, reading)) < rounding)
            found.push_back(each);
    }
    return found;
}

/// A free station is measured before it is set up.
bool JobSoFar::keepsHeights(const QString &heights, const HeightsFor &next) const
{
    const bool isOnFreeStation
        = next.kind == HeightsFor::Setup && !m_freeStation.isEmpty() && nameIn(fieldOf(next.setup, 1)) == m_freeStation;
    return isOnFreeStation || hasStayed(heights, next);
}

bool JobSoFar::sharesHeights(const QString &sight) const
{
    return isRecord(sight, "RS") && !hasSights() && !m_areHeightsNew && !m_heightsRecord.isEmpty();
}

// ---- Reading

void JobSoFar::readInserted(const QString &record)
{
    m_passedBy = 0;
    if (record.startsWith(u"--"))
        readComment(record);
    else
        readRecord(record);
    m_replay.readInserted(record.toUtf8());
}

void JobSoFar::read(const QString &record)
{
    m_passedBy = 0;
    if (isRecord(record, "JB")) {
        m_session = timeOf(record.toUtf8());
        m_tellsAgain = m_tellsAgain && !m_isBehindBanner; // others stand before single points
        if (const QString day = record.section(u',', 2, 2); day != m_day)
            m_awaitsAntennaOfDay = !std::exchange(m_day, day).isEmpty();
    }
    m_isBehindBanner = m_tellsAgain && record.startsWith(u"--") && !isOwnComment(record.toUtf8());
    if (record.startsWith(u"--"))
        readComment(record);
    else if (!record.isEmpty() && !isRecord(record, "JB"))
        readRecord(record);
    m_replay.read(record.toUtf8());
    if (isRecord(record, "EP")) {
        m_position = state().position;
        m_positionsSoFar.push_back({m_position.latitude, m_position.longitude, m_position.height});
        m_awaitsBase = true;
    } else if (isRecord(record, {"GS", "GK"})) {
        noteBase(state().position.base);
    }
    if (isRecord(record, "BR") && std::exchange(m_awaitsSightBack, false))
        noteRiseBack();
}

void JobSoFar::passBy(const QString &shot)
{
    constexpr int enough = 3; // after which another one in a row makes no difference
    if (m_passedBy < enough) {
        readRecord(shot);
        ++m_passedBy;
    }
    m_replay.read({});
}

std::optional<PntXYZ> JobSoFar::placeOfShot(const QString &shot, int circleField) const
{
    COrientate setup = state().orientation;
    const Shot read{
        angleIn(shot, circleField), angleIn(shot, circleField + 1), numberIn(shot, circleField + 2), m_heights.target};
    return reduceObservation(read, setup, reductionRules(state()));
}

void JobSoFar::readComment(const QString &record)
{
    const QByteArray comment = record.toUtf8();
    m_isPutByHand = m_isPutByHand || recordWords::isComment(comment, recordWords::heightsInserted);
    if (CheckNote::isNote(comment))
        m_position = {};
    if (recordWords::isComment(comment, recordWords::reciprocalLeg))
        m_isMeanLeg = true;
    else if (const auto use = useIn(record))
        m_use = *use;
    if (const auto sight = SightNote::read(comment))
        std::tie(m_nextFound, m_isSight) = std::pair(sight->point, true);
    else if (const auto depth = DepthNote::read(comment))
        std::tie(m_nextFound, m_isSight) = std::pair(depth->point, false);
    else if (const auto computed = ComputedNote::read(comment)) {
        noteBases(*computed);
        noteAverage(computed->bases);
    }
    if (isFormerFileNote(comment)) {
        if (isJoinedFileNote(comment))
            beginCrew();
        m_isLaterFile = m_tellsAgain = true;
        m_given.clear();
        m_formerTraverse = traverseNotes(state());
    }
    if (const QString kept = keptElevationIn(comment); !kept.isEmpty())
        m_keptElevation = kept;
    const auto note = ReplayNote::read(comment);
    if (!note)
        return;
    if (note->kind == ReplayNote::SameSetup) {
        m_isSameSetup = true;
    } else if (note->kind == ReplayNote::SameTarget) {
        m_isSameTarget = true;
    } else if (note->kind == ReplayNote::EndSetup) { // also before that on a free station
        m_backsights.clear();
    } else if (note->kind == ReplayNote::Rename) {
        m_nextNote = ReplayNote{ReplayNote::Keep, note->text}; // the DP of its old name comes first
        m_levels.rename(nameIn(note->name), nameIn(note->text));
        for (Sight &sight : m_backsights) {
            for (QString *name : {&sight.station, &sight.backsight})
                *name = *name == note->name ? note->text : *name;
        }
        if (m_freeStation == note->name)
            m_freeStation = note->text;
        if (m_formerLines.contains(note->name))
            m_formerLines.insert(note->text, m_formerLines.take(note->name));
        for (qsizetype field = 1; field < std::min<qsizetype>(3, m_setup.size()); ++field) {
            if (m_setup[field].mid(2).trimmed() == note->name)
                m_setup[field] = m_setup[field].left(2) + inRecord(note->text);
        }
    } else {
        const bool isTypedOver = note->kind == ReplayNote::Replace || note->kind == ReplayNote::Elevation;
        if (const QString name = nameIn(note->name); isTypedOver && m_typedOver.value(name).session != m_session)
            m_typedOver.insert(name, {m_session, place(name)});
        m_note = note;
        if (note->isGivenSince())
            m_benchmark = undefined;
        if (note->kind == ReplayNote::Remember)
            m_siteMove = *note;
        m_isStep = m_isStep || note->kind == ReplayNote::Step;
    }
}

/// Another position that a pair may have. Both jobs count it, also where they do not know it.
void JobSoFar::noteAverage(const QStringList &bases)
{
    QStringList measured;
    for (const QString &base : bases)
        measured << nameIn(base);
    const GnssPosition mean = m_replay.soFar().meanOf(measured).value_or(GnssPosition());
    // The last position may still wait for its base.
    m_positionsSoFar.insert(
        m_positionsSoFar.end() - (m_awaitsBase ? 1 : 0), {mean.latitude, mean.longitude, mean.height, mean.base});
}

void JobSoFar::noteBases(const ComputedNote &computed)
{
    m_arrivesFrom = computed.backsights.value(0);
    if (std::exchange(m_areBasesNew, false))
        m_computedFrom.clear();
    for (const QString &base : computed.bases + computed.backsights) {
        if (!m_computedFrom.contains(base))
            m_computedFrom.insert(base, place(base).value_or(PntXYZ()));
    }
}

std::optional<JobSoFar::Moving> JobSoFar::moving(const QString &point) const
{
    if (m_siteMove.name != point.trimmed())
        return std::nullopt;
    const auto &move = m_siteMoves.read(m_siteMove.text);
    return move && crds_xyDefined(move->from) ? std::optional(Moving{*move, m_computedFrom}) : std::nullopt;
}

void JobSoFar::readRecord(const QString &record)
{
    noteLevel(record);
    m_areHeightsNew = isRecord(record, "LS") && !m_isMeanLeg;
    if (m_isMeanLeg) {
        readMeanLeg(record);
    } else if (m_areHeightsNew) {
        m_heightsRecord = record;
        m_heights.instrument = numberIn(record, instrumentField);
        m_heights.target = numberIn(record, targetField);
    } else if (isRecord(record, {"SS", "TR", "SK", "RE"}) && m_heights.target != 0) {
        usePole();
    } else if (record.startsWith(u"AH,DC2")) {
        m_heights.antenna = record;
        m_awaitsAntennaOfDay = false;
    } else if (isRecord(record, "EP")) {
        m_antennaBefore = std::exchange(m_heights.usedAntenna, m_heights.antenna);
    } else if (isRecord(record, {"GS", "GK"})) { // a step taken back tells a position again
        const QString name = fieldOf(record, 1);
        if (isNoted(ReplayNote::Keep, name) || isNoted(ReplayNote::TakeBack, name))
            m_heights.usedAntenna = m_antennaBefore;
    }
    if (isRecord(record, {"SS", "TR", "SK"}) && !m_isMeanLeg)
        m_heights.lastPole = m_heights.target;
    m_arrivesFrom.clear();
    m_found = std::exchange(m_nextFound, QString());
    if (!isRecord(record, "SP") || fieldOf(record, 1).trimmed() != m_found)
        m_found.clear();
    m_isAtBacksight = isRecord(record, "BR");
    m_fit.clear();
    const bool isPoint = m_note && (m_note->kind == ReplayNote::Replace || m_note->kind == ReplayNote::Keep);
    if (isRecord(record, "GK") && !isPoint)
        m_stakes.emplace_back(
            numberIn(record, eastField), numberIn(record, northField), numberIn(record, elevationField));
    else if (isRecord(record, "SK") && !isPoint)
        m_stakes.push_back(placeOfShot(record).value_or(PntXYZ()));
    readSetup(record);
    readSight(record);
    if (isRecord(record, {"GS", "GK", "SP", "AP", "SS"}))
        m_position = {};
    noteGiven(record);
    m_note = std::exchange(m_nextNote, std::nullopt);
    m_siteMove = {};
    m_keptElevation.clear();
    m_areBasesNew = true;
    m_isPutByHand = m_isSameTarget = false;
    m_isMeanLeg = m_isMeanLeg && !isRecord(record, "TR");
}

/// One shot with another pole, and the one before comes back.
void JobSoFar::usePole()
{
    auto &[instrument, target, pole, former, last, backsight, antenna, usedAntenna] = m_heights;
    const bool isBack = target == former;
    if (target != pole && !isBack && (m_shotsWithPole != 1 || !isDefined(former)))
        former = pole;
    m_shotsWithPole = isBack ? 2 : target == pole ? m_shotsWithPole + 1 : 1;
    if (m_shotsWithPole > 1)
        former = undefined;
    pole = target;
}

void JobSoFar::readMeanLeg(const QString &record)
{
    if (isRecord(record, "LS"))
        m_liftOfLeg = numberIn(record, targetField) - numberIn(record, instrumentField);
    m_awaitsSightBack = isRecord(record, "TR");
    m_meanLegs += m_awaitsSightBack ? 1 : 0;
}

void JobSoFar::noteRiseBack()
{
    SetupRecord setup{.orientation = state().orientation};
    ComputeOrientationResult(setup, state());
    m_risesBack.resize(std::max(m_risesBack.size(), m_meanLegs));
    m_risesBack[m_meanLegs - 1] = setup.heightDifference;
}

ReducedSight JobSoFar::meanLeg(const QString &record) const
{
    const auto start = place(fieldOf(record, 1)), end = place(fieldOf(record, 2));
    if (!start || !end)
        return {};
    const double back = m_meanLegs < m_risesBack.size() ? m_risesBack[m_meanLegs] : 0;
    return {dist(*start, *end, reductionRules(state()).scale), (end->z - start->z - back) / 2 + m_liftOfLeg};
}

void JobSoFar::readSetup(const QString &record)
{
    if (isRecord(record, "OC")) {
        m_occupied = fieldOf(record, 1);
        if (const PntXYZ told = recordedPlace(record); crds_xyDefined(told) && !isRecordedAt(m_occupied, told))
            m_awaited.insert(nameIn(m_occupied));
    } else if (m_isMeanLeg) {
        m_occupied = isRecord(record, "BK") ? QString() : m_occupied;
    } else if (isRecord(record, "BK")) {
        m_setup = record.split(u',');
        m_isStanding = std::exchange(m_isSameSetup, false) || nameIn(fieldOf(record, 1)) == m_freeStation;
        m_freeStation.clear();
        const std::vector<std::size_t> sights = sightsToBacksight(record);
        m_sightToBacksight
            = sights.empty() ? std::nullopt : std::optional(onFaceOne(m_sightsOfStation[sights.front()].shot));
        m_sightsOfStation.clear();
        m_occupied.clear();
    } else if (isRecord(record, "BR")) {
        const Sight sight = sightIn(record, m_heights.instrument, m_heights.target);
        if (!m_isStanding
            && std::ranges::none_of(m_backsights, [&](const Sight &known) { return isAlike(known, sight); }))
            m_backsights.clear();
        if (m_backsights.empty())
            m_heights.pole = m_heights.formerPole = undefined;
        m_backsights.push_back(sight);
        m_heights.backsight = m_heights.target;
    }
}

/// To known points, or to a benchmark.
void JobSoFar::readSight(const QString &record)
{
    m_benchmark = undefined;
    if (isRecord(record, "RE")) {
        const Shot shot{0, angleIn(record, zenithField), numberIn(record, distanceField)};
        m_benchmark = numberIn(record, circleField) + m_heights.target - m_heights.instrument
            - reduceSight(shot, reductionRules(state())).vertical;
    }
    if (!isRecord(record, "RS")) {
        if (isRecord(record, "SP")) {
            m_freeStation = hasSights() ? nameIn(fieldOf(record, 1)) : QString();
            m_sightsOfStation = m_sights;
        }
        if (!isRecord(record, "LS"))
            m_sights.clear();
        return;
    }
    ResectionObs sight = std::exchange(m_use, {});
    sight.point.name = fieldOf(record, 1).trimmed();
    sight.shot = {.horizontal = angleIn(record, circleField), .targetHeight = m_heights.target};
    if (isDefined(numberIn(record, distanceField))) {
        sight.shot.zenith = angleIn(record, zenithField);
        sight.shot.slope = numberIn(record, distanceField);
    }
    m_sights.push_back(sight);
}
