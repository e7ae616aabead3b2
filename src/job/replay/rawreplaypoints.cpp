// The part of RawReplay that stores, replaces, renames and deletes points, and keeps their GNSS positions.
#include "job/replay/rawreplay.h"

#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "datamodel/points/pointorigin.h"
#include "datamodel/xml/enumerations.h"
#include "job/raw/rawlines.h"
#include "job/raw/rawwriter.h"
#include "job/reduction.h"
#include "job/renamedpoint.h"
#include "job/replay/replaypoints.h"

#include <algorithm>

namespace {

/// Returns whether the position of a GNSS point is unknown, as for a point beside the receiver without a coordinate
/// system. Until the replay ends, such an empty position shows that the point was measured by GNSS.
bool isUnknown(const GnssPosition &position) { return !isDefined(position.latitude); }

} // namespace

bool RawReplay::readNote(QByteArrayView line)
{
    m_note.reset();
    m_note = ReplayNote::read(line);
    if (!m_note)
        return false;
    m_note->name = m_project.nameInRecords(m_note->name);
    if (m_note->kind == ReplayNote::Typed && m_note->name == m_adjustedLast
        && m_result.positions.contains(m_note->name))
        m_result.positions[m_note->name].isMoved = true;
    if (recomputes())
        m_points->followStep(*m_note);
    if (m_formerPositions.follow(*m_note, m_result.positions)) {
        m_result.observed.remove(m_note->name);
        m_note->kind = ReplayNote::Keep;
    }
    if (m_note->kind == ReplayNote::Rename)
        rename(m_note->name, m_note->text);
    else if (m_note->kind == ReplayNote::Code && recomputes())
        m_points->setCode(m_note->name, m_note->text);
    else if (m_note->kind == ReplayNote::Traits && recomputes())
        m_points->setTraits(m_note->name, PointTraits::fromText(m_note->text));
    else if (const int role = m_note->role(); role != 0 && recomputes())
        m_points->setRole(m_note->name, role);
    else if (m_note->kind == ReplayNote::EndSetup)
        m_state.orientation.Clear();
    else if (m_note->kind == ReplayNote::DatumShift)
        m_state.datumShift = m_note->text;
    return true;
}

QString RawReplay::takeLastName(QByteArrayView recorded) { return m_state.lastPointName = nameOf(recorded); }

void RawReplay::rename(const QString &oldName, const QString &newName)
{
    if (recomputes())
        m_points->rename(oldName, newName);
    renameKey(m_result.positions, oldName, newName);
    renameKey(m_result.observed, oldName, newName);
    renameKey(m_result.basesOfPairs, oldName, newName);
    followRenamedPoint(m_state, oldName, newName);
    m_result.bases.rename(oldName, newName);
    for (Pnt &newest : m_result.newestPoints) {
        if (newest.name == oldName)
            newest.name = newName;
    }
    if (m_state.lastPointName == oldName)
        m_state.lastPointName = newName;
    for (Leg &leg : m_legs) {
        followRenamedPoint(leg.before, leg.stationsBefore, oldName, newName);
        if (leg.end == oldName)
            leg.end = newName;
    }
}

/// Keeps as many of the last points as the surveyor can undo, each once, at its last place in the list.
static void keepNewest(std::vector<Pnt> &points)
{
    constexpr std::ptrdiff_t maxPoints = 10;
    auto newest = points.end(); // the first one that stays
    for (auto point = points.end(); point != points.begin() && points.end() - newest < maxPoints;) {
        --point;
        if (std::ranges::find(newest, points.end(), point->name, &Pnt::name) == points.end())
            std::iter_swap(--newest, point);
    }
    points.erase(points.begin(), newest); // keeps the memory for the next points
}

void RawReplay::rememberNewest(const Pnt &point)
{
    constexpr std::size_t many = 1000; // the list is only shortened when it is this long, since that takes time
    std::vector<Pnt> &newest = m_result.newestPoints;
    if (newest.size() == many)
        keepNewest(newest);
    newest.emplace_back(PntXYZ(point)).name = point.name;
}

/// Keeps the GNSS position of a point that ends here: set-ups on the point may have to move with it.
void RawReplay::endPoint(const QString &name)
{
    const auto position = m_result.positions.constFind(name);
    const qint64 line = recomputes() ? m_points->firstLineOf(name) : 0;
    if (line > 0 && position != m_result.positions.cend() && isDefined(position->latitude) && !position->isMoved)
        m_endedPoints.try_emplace(line, *position, m_points->observedPlace(name));
}

/// Moves GNSS points to their present places where no AP record does so: points that were deleted when the others were
/// moved, and stakes. A trial replay (m_placesAll) moves all points.
void RawReplay::placeMeasured(const CurrentPlace &placeNow)
{
    m_result.withoutPosition.clear();
    if (!m_positions)
        return;
    m_positions->follow(m_state);
    for (auto &[line, past] : m_endedPoints)
        if (const auto place = placeNow(past.position, Pnt(past.place)))
            m_points->adjustEndedPoint(line, past.place = *place);
    for (ReplayedStake &stake : m_result.stakes)
        if (const auto place = stake.position ? placeNow(*stake.position, Pnt(stake.place)) : std::nullopt)
            stake.place = *place;
    for (const auto &[name, measured] : m_result.positions.asKeyValueRange()) {
        if (measured.isMoved || !(m_placesAll ? m_points->isRecorded(name) : m_points->isFromOwnRecord(name)))
            continue;
        Pnt point(m_points->observedPlace(name));
        point.name = name;
        if (const auto place = placeNow(measured, point)) {
            moveUnlessFitted(point, *place);
            m_points->moveTo(name, point);
        }
    }
}

/// Moves GNSS points to where the coordinate system and the local transformation in force have them.
void RawReplay::reprocess()
{
    std::ranges::fill(m_fits, m_state.station.localization);
    placeMeasured([this](const GnssPosition &measured, const Pnt &point) {
        const GnssPosition position = m_result.bases.carried(measured, m_state.units);
        auto place = isUnknown(measured) ? std::nullopt : placeOf(position);
        if (!place && !point.name.isEmpty())
            m_result.withoutPosition << point.name;
        if (place && measured.isLevelled)
            place->z = undefined;
        return place;
    });
}

/// Moves GNSS points along with their bases, which the BP records from number `corrected` on have moved. Each point
/// moves under the local transformation that was used for it. All others stay.
void RawReplay::followBases(int corrected)
{
    const GnssBases &now = m_result.bases, before = now.before(corrected);
    JobState then = m_state;
    placeMeasured([&](const GnssPosition &measured, const Pnt &point) -> std::optional<PntXYZ> {
        if (isUnknown(measured) || measured.base.baseRecord < 0 || measured.base.baseRecord >= corrected
            || lengthOf(difference(now.shiftOf(measured.base), before.shiftOf(measured.base))) == 0)
            return std::nullopt;
        then.station.localization = m_fits[std::size_t(measured.fit)];
        m_positions->follow(then);
        const auto from = placeOf(before.carried(measured, m_state.units)),
                   to = placeOf(now.carried(measured, m_state.units));
        if (!from || !to)
            return std::nullopt;
        const PntXYZ by = difference(*to, *from);
        return PntXYZ{point.x + by.x, point.y + by.y, measured.isLevelled ? undefined : point.z + by.z};
    });
}

bool RawReplay::isNoted(ReplayNote::Kind kind, const QString &name) const
{
    return m_note && m_note->kind == kind && m_note->name == name;
}

// Returns whether the record only repeats a point, as a note above says. A replay that computes no points relies on the
// note alone.
bool RawReplay::keepsPoint(const Pnt &point)
{
    return isNoted(ReplayNote::Keep, point.name) && (!recomputes() || m_points->keep(point.name, point.code));
}

/// Handles a record that only gives the point an elevation, from a benchmark; returns false for other records. In plan,
/// the point still follows its observation. What was measured from the point before keeps its elevation, except under a
/// Benchmark note.
bool RawReplay::takesElevationOnly(const Pnt &point)
{
    const QString &name = point.name;
    const bool isBenchmark = isNoted(ReplayNote::Benchmark, name) && !m_result.positions.contains(name);
    if (!(isBenchmark || isNoted(ReplayNote::Elevation, name)) || (recomputes() && !m_points->isRecorded(name)))
        return false;
    if (recomputes() && isBenchmark)
        m_points->adjustElevation(point);
    else if (recomputes())
        m_points->overrideElevation(point, m_result.lines);
    const Pnt withElevation = recomputes() ? *m_points->pointRecord(name) : point;
    rememberNewest(withElevation);
    return true;
}

/// Notes whether a GNSS point has been levelled and follows its position only in plan. An adjustment in plan leaves its
/// elevation; any other adjustment ends this.
void RawReplay::followElevation(Pnt &adjusted)
{
    const QString &name = adjusted.name;
    const bool isInPlan = isNoted(ReplayNote::InPlan, name),
               isLevelled = isNoted(ReplayNote::Benchmark, name) || isNoted(ReplayNote::Elevation, name);
    if (const auto position = m_result.positions.find(name); position != m_result.positions.end() && !isInPlan) {
        if (isNoted(ReplayNote::Elevation, name) && !position->isLevelled)
            endPoint(name); // what was measured from the point before still follows its GNSS elevation
        position->isLevelled = isLevelled;
    }
    if (!isInPlan || !recomputes())
        return;
    if (const auto known = m_points->pointRecord(name))
        adjusted.z = known->z;
    m_points->adjustNextInPlan();
}

void RawReplay::storePoint(ReplayedPoint point)
{
    const QString name = point.record.name;
    const bool isMoved = isNoted(ReplayNote::Move, name),
               isReplaced = isNoted(ReplayNote::Replace, name) || isNoted(ReplayNote::TakeBack, name)
        || isNoted(ReplayNote::Elevation, name); // of a point that no record has given
    if (isReplaced || isMoved)
        endPoint(name);
    if (isReplaced)
        m_result.bases.endPoint(name, point.position ? point.position->base : PositionBase());
    if (isReplaced || (!isMoved && point.origin != ReplayedPoint::Added))
        m_result.positions.remove(name);
    if (point.position)
        m_result.positions.insert(name, *point.position);
    if (name.isEmpty())
        return;
    rememberNewest(point.record);
    const bool isAdjustment = point.origin == ReplayedPoint::Added;
    if (isMoved && m_result.positions.contains(name))
        m_result.positions[name].isMoved = true;
    // A point that a calculation has moved does not follow corrections of its observation.
    if (!isAdjustment)
        m_result.observed.remove(name);
    else if (recomputes() && m_points->isObserved(name))
        m_result.observed.insert(name, m_points->observedPlace(name));
    if (recomputes() && (isMoved || isReplaced))
        m_points->replace(name);
    // Without an orientation, an observation gives no place; then the point is left out.
    const bool hasPlace = point.origin != ReplayedPoint::Computed || crds_xyDefined(point.record);
    if (recomputes() && hasPlace)
        m_points->store(point, m_result.lines);
}

bool RawReplay::readPlace(Fields fields, const char (&nameKey)[3], Pnt &point)
{
    QByteArrayView name, description;
    if (!fields.text(1, nameKey, name) || !fields.number(2, "N ", point.y) || !fields.number(3, "E ", point.x)
        || !fields.number(4, "EL", point.z) || !fields.text(5, "--", description))
        return false;
    // The name of the next point counts on from the last new point. A point that is only repeated is not new, nor is
    // the station of a set-up, unless it is the first point of the records.
    const bool isKnown
        = (fields.is("OC") && !m_state.lastPointName.isEmpty()) || isNoted(ReplayNote::Keep, nameOf(name));
    point.name = isKnown ? nameOf(name) : takeLastName(name);
    if (m_mode != ReplayMode::RestoreState)
        point.code = codeOf(description);
    return true;
}

bool RawReplay::readPoint(Fields fields)
{
    ReplayedPoint point{.record = {}, .role = EnumSurveyRoleType::userEnteredPoint};
    if (!readPlace(fields, "PN", point.record))
        return false;
    if (keepsPoint(point.record)) {
        return true;
    }
    if (recomputes() && fields.is("SP"))
        followSights(point.record);
    if (recomputes() && (fields.is("SP") || fields.is("AP")))
        followBenchmark(point.record);
    if (fields.is("AP") || isNoted(ReplayNote::Elevation, point.record.name))
        followElevation(point.record);
    const bool isMeasured = fields.is("GS") || fields.is("GK");
    if (!isMeasured && takesElevationOnly(point.record))
        return true;
    if (isMeasured && m_hasPosition)
        m_state.position.base = findBase();
    const std::optional<GnssPosition> position = isMeasured ? positionOfPoint() : std::nullopt;
    if (isMeasured) {
        point.role = EnumSurveyRoleType::measured;
        point.position = position;
        if (point.position)
            point.position->isLevelled = isNoted(ReplayNote::InPlan, point.record.name);
    } else if (fields.is("AP")) {
        m_adjustedLast = point.record.name;
        // A GNSS point is still a measured one after a new local transformation has moved it.
        const bool isGnssPoint = m_result.positions.contains(point.record.name);
        point.role = isGnssPoint ? EnumSurveyRoleType::measured : EnumSurveyRoleType::calculated;
        point.origin = ReplayedPoint::Added;
    } else if (m_sight && nameOf(m_sight->point.toUtf8()) == point.record.name) {
        followSight(point);
    } else if (m_depth && nameOf(m_depth->point.toUtf8()) == point.record.name) {
        followPointAbove(point);
    }
    storePoint(point);
    if (isMeasured && !position)
        m_result.positions.insert(point.record.name, {.base = m_hasPosition ? m_state.position.base : PositionBase()});
    return true;
}

// A stake is a point of the project only if a note says so.
bool RawReplay::readStakedPoint(Fields fields)
{
    if (recomputes())
        keepStake(fields);
    if (!m_note || (m_note->kind != ReplayNote::Replace && m_note->kind != ReplayNote::Keep))
        return true;
    return fields.is("SK") ? readSideshot(fields) : readPoint(fields);
}

void RawReplay::keepStake(Fields fields)
{
    ReplayedStake &stake = m_result.stakes.emplace_back(m_result.lines);
    Observed observed;
    if (fields.is("SK") && readShot(fields, "AR", observed)) {
        reduce(observed);
        stake.place = observed.point;
    } else if (fields.is("GK") && readPlace(fields, "PN", observed.point)) {
        stake.place = observed.point;
        if (m_hasPosition)
            m_state.position.base = findBase();
        stake.position = positionOfPoint();
    }
}

// Takes the coordinates of a station only if no other record gives the point, as for one from another file. Otherwise
// the station lies where its own record has it, and a correction of that also moves what was measured from there.
bool RawReplay::readOccupiedPoint(Fields fields)
{
    ReplayedPoint point{.record = {}, .role = EnumSurveyRoleType::userEnteredPoint};
    if (!readPlace(fields, "OP", point.record))
        return false;
    if (recomputes() && !point.record.name.isEmpty() && !m_points->isRecorded(point.record.name))
        m_points->store(point, m_result.lines);
    return true;
}

bool RawReplay::readDeleted(Fields fields)
{
    QByteArrayView recorded;
    if (!fields.text(1, "PN", recorded))
        return false;
    const QString name = nameOf(recorded);
    if (isNoted(ReplayNote::Rename, name)) {
        m_nextNote = ReplayNote{ReplayNote::Keep, m_note->text};
        return true;
    }
    endPoint(name);
    m_result.bases.endPoint(name);
    m_result.positions.remove(name);
    undoLeg(name);
    std::erase_if(m_result.newestPoints, [&name](const Pnt &each) { return each.name == name; });
    if (recomputes())
        m_points->remove(name);
    m_result.observed.remove(name);
    m_result.deleted.remove(name);
    m_state.orientation.pointDeleted(name);
    return true;
}

void RawReplay::finishPoints(const PointUse &use, Progress::Part *finishing)
{
    keepNewest(m_result.newestPoints);
    m_result.positions.removeIf([this](const auto &measured) {
        if (isUnknown(*measured) && measured->base.baseRecord >= 0)
            m_result.basesOfOffsets.insert(measured.key(), measured->base);
        return isUnknown(*measured);
    });
    const auto finish = [&](ReplayedPoint &point) {
        const auto stored = m_project.pointRecord(point.record.name);
        if (stored && m_mode == ReplayMode::RecomputeMissing)
            return;
        // A recomputed point keeps the surveyor's note, and its elevation where the records give none.
        if (stored)
            point.record.note = stored->note;
        if (stored && point.origin == ReplayedPoint::Computed && !isDefined(point.record.z))
            point.record.z = stored->z;
        const auto position = m_result.positions.constFind(point.record.name);
        point.position = position == m_result.positions.cend() ? std::nullopt : std::optional(*position);
        if (use)
            use(point);
        else
            m_result.points.push_back(std::move(point));
    };
    m_points->take(finish, finishing);
}

/// Moves the point, except in the coordinates to which the local transformation is fitted: control stays where it is.
void RawReplay::moveUnlessFitted(Pnt &point, const PntXYZ &place) const
{
    const auto isHeld = [&](bool (*uses)(int usage)) {
        return std::ranges::any_of(m_state.localizationPoints, [&](const structPntPairs &pair) {
            return pair.point.name == point.name && uses(pair.usage);
        }) && !IsIdentity(m_state.station.localization);
    };
    if (!isHeld(usesPlan))
        std::tie(point.x, point.y) = std::tie(place.x, place.y);
    if (!isHeld(usesHeight))
        point.z = place.z;
}
