#include "job/replay/rawreplay.h"

#include "coordsys/localtransformation.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/geometry/intersections.h"
#include "job/raw/rawlines.h"
#include "job/raw/recordedunits.h"
#include "job/reduction.h"
#include "job/replay/replaypoints.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::size_t maxLegsBack = 10; // as many points as the surveyor can undo

int decimalsOf(QByteArrayView number)
{
    const qsizetype point = number.indexOf('.');
    return point < 0 ? 0 : static_cast<int>(number.trimmed().size() - point - 1);
}

} // namespace

RawReplay::RawReplay(const PointSource &project, const JobState &state, ReplayMode mode, PositionConverter *positions,
    Progress *progress)
    : m_project(project),
      m_mode(mode),
      m_positions(positions),
      m_progress(progress),
      m_points(std::make_unique<ReplayPoints>(project)),
      m_start(state),
      m_result{.state = state},
      m_state(m_result.state)
{
}

RawReplay::~RawReplay() = default;

QString RawReplay::nameOf(QByteArrayView recorded) const
{
    return m_project.nameInRecords(recordText(recorded).trimmed());
}

/// Returns the code's text. Thousands of points have the same code, and then share its memory.
QString RawReplay::codeOf(QByteArrayView recorded)
{
    constexpr qsizetype maxCodes = 1000; // codes with attributes are nearly all different
    const auto known = m_codes.constFind(QByteArray::fromRawData(recorded.data(), recorded.size()));
    if (known != m_codes.cend())
        return *known;
    if (m_codes.size() == maxCodes)
        m_codes.clear();
    return *m_codes.insert(recorded.toByteArray(), recordText(recorded));
}

void RawReplay::beginPass()
{
    const bool isAgain = ++m_pass > 0;
    std::optional<Progress::Part> freeing; // freeing the points of a large job takes a while
    if (isAgain && m_progress)
        freeing.emplace(*m_progress, 0.1);
    const auto reach = [&freeing](double share) {
        if (freeing)
            freeing->reach(share);
    };
    if (isAgain && m_mode == ReplayMode::RecomputeMissing)
        m_points->preferProject();
    if (isAgain)
        m_points->beginNextPass([&reach](double done) { reach(done / 2); });
    reach(0.5);
    static_cast<ReplayPass &>(*this) = {};
    m_result = {.state = m_start};
    reach(0.7);
    m_state.units.SetContext(nullptr); // this copy follows the records and must not change the project's own units
    m_state.orientation = COrientate(m_points.get());
    m_state.lastPointName.clear();
    m_state.position = {};
    forgetTraverse();
    m_state.station.localization = {};
    m_state.localizationPoints.clear();
}

void RawReplay::forgetTraverse()
{
    m_state.traverse.clear();
    TscStat::Traverse &traverse = m_state.station.traverse;
    traverse.travStarts = 0;
    traverse.occupied = traverse.backsight = traverse.travStation = traverse.travForesight = Pnt();
}

void RawReplay::continueFromEnd(const RawFileState &memory)
{
    beginPass();
    m_result.memory = memory;
    m_state.orientation = m_start.orientation;
    m_state.orientation.setPoints(m_points.get());
    m_state.traverse = m_start.traverse;
    m_state.station = m_start.station;
    m_state.localizationPoints = m_start.localizationPoints;
}

bool RawReplay::needsAnotherPass() const
{
    constexpr int maxPasses = 8; // limits the passes: each adjusted point that depends on another one takes one
    if (m_placesAll) // what was measured from these points moves later, by their new records
        return false;
    return m_pass == 0 ? m_mode == ReplayMode::RecomputeMissing || m_points->hasAdjustments()
                       : m_pass < maxPasses && m_points->hasNewAdjustments();
}

ReplayResult RawReplay::finish(const PointUse &use)
{
    carryPositions();
    {
        std::optional<Progress::Part> finishing;
        if (m_progress)
            finishing.emplace(*m_progress, 0.7); // the caller may have more to do
        finishPoints(use, finishing ? &*finishing : nullptr);
    }
    m_state.orientation.setPoints(&m_project);
    return std::move(m_result);
}

void RawReplay::skipDamagedRecord(QByteArrayView damaged)
{
    ++m_result.lines;
    m_hasPosition = false;
    m_note.reset();
    remember({});
    invalidateSetup(RawFields({}), damaged.size(), std::exchange(m_isAfterUnclear, false));
}

void RawReplay::remember(QByteArrayView line)
{
    m_result.damaged.push_back({m_result.lines, recordText(line.first(std::min<qsizetype>(line.size(), 80)))});
}

void RawReplay::read(QByteArrayView line)
{
    ++m_result.lines;
    if (line.startsWith("--"))
        readComment(line);
    if (ReplayNote::isNote(line) && !readNote(line))
        remember(line);
    if (line.startsWith("--") || line.trimmed().isEmpty())
        return;
    const RawFields fields(line);
    const bool wasUnclear = std::exchange(m_isAfterUnclear, false);
    // A set-up has two records, BK and BR. If the record before a BR was unreadable, it may have been its BK.
    if (wasUnclear && fields.is("BR"))
        m_lacksSetup = true;
    m_adjustedLast.clear();
    const bool isRead = fields.hasKnownCode() && interpret(fields);
    if (!fields.is("RS") && !fields.is("LS") && !fields.is("JB"))
        m_sights.clear();
    // A time stamp may stand between a note and its record.
    if (!fields.is("JB")) {
        m_note = std::exchange(m_nextNote, std::nullopt);
        m_sight.reset();
        m_depth.reset();
        m_benchmarkPoint.clear();
        if (!fields.is("RE"))
            m_benchmark.reset();
        if (!fields.is("LS"))
            m_wall.reset();
    }
    // A position belongs only to the next point, and only if every record between them could be read.
    if (!isRead || fields.is("GS") || fields.is("GK"))
        m_hasPosition = false;
    if (isRead)
        return;
    remember(line);
    invalidateSetup(fields, line.size(), wasUnclear);
    // The former coordinate system must not stay in force: it would put new points into another zone.
    if (fields.is("CS") || fields.has(1, "CO") || fields.has(3, "ZN")) {
        m_state.coordinateSystem.clear();
        m_result.lostCoordinateSystem = true;
    }
}

// Forgets the set-up or the heights that an unreadable record may have replaced. Otherwise, later observations would be
// reduced with the old ones, and a missing point is noticed, but one at a wrong place is staked out. The field keys
// tell what the record was if its code does not.
void RawReplay::invalidateSetup(Fields fields, qsizetype size, bool wasUnclear)
{
    constexpr qsizetype shortestShot = 34, longestRecord = 200;
    const bool isHeights = fields.is("LS") || fields.has(1, "HI");
    const bool isSetup = fields.is("BK") || fields.is("BR") || fields.has(2, "BP");
    const bool isOther = fields.hasKnownCode() || fields.has(1, "PN") || fields.has(2, "FP") || fields.has(1, "OP");
    const bool isUnclear = !isHeights && !isSetup && !isOther;
    const bool isSeveral = isUnclear && (wasUnclear || size > longestRecord);
    if (isHeights || isSeveral || (isUnclear && size < shortestShot))
        m_result.memory.instrumentHeight = m_result.memory.targetHeight = m_state.orientation.instrumentHeight
            = undefined;
    if (isSetup || isSeveral)
        m_lacksSetup = true;
    m_isAfterUnclear = isUnclear;
}

bool RawReplay::interpret(Fields fields)
{
    const QByteArrayView code = fields.code();
    switch (code[0] << 8 | code[1]) {
    case 'S' << 8 | 'S':
        return readSideshot(fields);
    case 'S' << 8 | 'P':
    case 'G' << 8 | 'S':
    case 'A' << 8 | 'P':
        return readPoint(fields);
    case 'G' << 8 | 'K':
    case 'S' << 8 | 'K':
        return readStakedPoint(fields);
    case 'O' << 8 | 'C':
        return readOccupiedPoint(fields);
    case 'G' << 8 | 'O':
        return readOffset(fields);
    case 'E' << 8 | 'P':
    case 'B' << 8 | 'P':
        return readPosition(fields);
    case 'L' << 8 | 'S':
        return readHeights(fields);
    case 'B' << 8 | 'K':
        return readBacksight(fields);
    case 'B' << 8 | 'R':
        return readBacksightShot(fields);
    case 'D' << 8 | 'P':
        return readDeleted(fields);
    case 'T' << 8 | 'R':
        return readTraverse(fields);
    case 'O' << 8 | 'B':
        return readAzimuthShot(fields);
    case 'M' << 8 | 'O':
        return readUnits(fields);
    case 'C' << 8 | 'S':
        return readCoordinateSystem(fields);
    case 'H' << 8 | 'A':
        return readPlanAdjustment(fields);
    case 'V' << 8 | 'A':
        return readHeightAdjustment(fields);
    case 'C' << 8 | 'T':
        return readControlPoint(fields);
    case 'R' << 8 | 'P':
        return readReferencePoint(fields);
    case 'A' << 8 | 'H':
        readAntenna(fields);
        break;
    case 'B' << 8 | 'L':
        readBaseline(fields);
        break;
    case 'R' << 8 | 'S':
        readSight(fields);
        break;
    case 'R' << 8 | 'E':
        readBenchmark(fields);
        break;
    default:
        break;
    }
    // Other records have no meaning here. One with the fields of heights, a set-up or a coordinate system is such a
    // record with a damaged code.
    return !fields.has(1, "HI") && !fields.has(3, "BS") && !fields.has(3, "ZN");
}

double recordedAngle(double recorded, const CSurveyUtility &units)
{
    const int family = CSurveyUtility::GetAngleFamily(units.GetAngleUnits());
    return family == unit::Gon || family == unit::Radian ? units.ConvertAngle(recorded, family, unit::Degrees)
                                                         : ddms2d(recorded);
}

// Records name only the family of a length unit. If the project's own unit is of this family, its display format and
// decimals are used.
void RawReplay::setLengthUnit(int recorded)
{
    CSurveyUtility &units = m_state.units;
    const auto isOfFamily = [family = CSurveyUtility::GetUnitCode(recorded)](const CSurveyUtility &shown) {
        return CSurveyUtility::GetUnitCode(shown.GetDistanceUnits()) == family;
    };
    if (isOfFamily(units))
        return;
    for (Pnt &newest : m_result.newestPoints)
        static_cast<PntXYZ &>(newest) = {}; // these places are still in the former unit
    const bool isBack = isOfFamily(m_start.units);
    units.SetDistanceUnits(isBack ? m_start.units.GetDistanceUnits() : recorded);
    units.SetDistanceDecimals(isBack ? m_start.units.GetDistanceDecimals() : -1);
}

void RawReplay::setAngleUnit(int recorded)
{
    CSurveyUtility &units = m_state.units;
    const auto isOfFamily = [family = CSurveyUtility::GetAngleFamily(recorded)](const CSurveyUtility &shown) {
        return CSurveyUtility::GetAngleFamily(shown.GetAngleUnits()) == family;
    };
    if (isOfFamily(units))
        return;
    const bool isBack = isOfFamily(m_start.units);
    units.SetAngleUnits(isBack ? m_start.units.GetAngleUnits() : recorded);
    units.SetAngleDecimals(isBack ? m_start.units.GetAngleDecimals() : -1);
}

bool RawReplay::readUnits(Fields fields)
{
    int direction = 0, length = 0, curvature = 0, angleUnit = 0;
    double scale = 1;
    if (!fields.number(1, "AD", direction) || !fields.number(2, "UN", length) || !fields.number(3, "SF", scale)
        || !fields.number(4, "EC", curvature) || !fields.number(6, "AU", angleUnit))
        return false;
    CSurveyUtility &units = m_state.units;
    units.SetDirectionType(direction == SouthAzimuth || direction == QuadrantBearing ? direction : NorthAzimuth);
    setLengthUnit(lengthUnitOfRecord(length));
    setAngleUnit(angleUnitOfRecord(angleUnit));
    m_state.scale.cogoCalc_setScaleFactor(scale);
    m_state.curvature = curvature == 1;
    return true;
}

bool RawReplay::readCoordinateSystem(Fields fields)
{
    m_result.lostCoordinateSystem = false;
    m_state.datumShift.reset(); // its note, if there is one, comes next
    return fields.text(3, "ZN", m_state.coordinateSystem);
}

bool RawReplay::readPosition(Fields fields)
{
    GnssPosition position;
    QByteArrayView latitude;
    if (!fields.text(2, "LA", latitude) || !fields.number(2, "LA", position.latitude)
        || !fields.number(3, "LN", position.longitude) || !fields.number(4, "HT", position.height))
        return false;
    if (fields.is("EP")) {
        const bool isRound
            = fields.number(5, "RH", position.northDeviation) && fields.number(6, "RV", position.verticalDeviation);
        position.eastDeviation = position.northDeviation;
        if (!isRound
            && !(fields.number(5, "RN", position.northDeviation) && fields.number(6, "RE", position.eastDeviation)
                && fields.number(7, "RV", position.verticalDeviation)))
            return false;
    }
    // Files of older programs have packed angles here; only decimal degrees have eleven decimals.
    if (decimalsOf(latitude) != 11) {
        position.latitude = angle(position.latitude);
        position.longitude = angle(position.longitude);
    }
    position.base = std::exchange(m_positionBase, {});
    if (position.base.baseRecord > m_result.bases.last())
        position.base = {};
    if (fields.is("BP"))
        readBase(fields, position);
    m_state.position = position;
    m_hasPosition = true;
    m_offset.reset();
    return true;
}

void RawReplay::setUp(QByteArrayView occupied, QByteArrayView backsight)
{
    COrientate &orientation = m_state.orientation;
    const bool isZeroAPoint
        = (m_note && m_note->kind == ReplayNote::BacksightZero) || orientation.backsightName() == u"0";
    const QString name = nameOf(backsight);
    const bool isByAzimuth = name == u"0" && !isZeroAPoint; // records have "0" in place of a backsight point
    orientation.SetOccupiedPoint(nameOf(occupied));
    orientation.SetBacksightPoint(isByAzimuth ? QString() : name);
}

bool RawReplay::readBacksight(Fields fields)
{
    QByteArrayView occupied, backsight;
    double azimuth = 0, circle = 0;
    if (!fields.text(1, "OP", occupied) || !fields.text(2, "BP", backsight) || !fields.number(3, "BS", azimuth)
        || !fields.number(4, "BC", circle))
        return false;
    m_lacksSetup = false;
    COrientate &orientation = m_state.orientation;
    orientation.Clear();
    setUp(occupied, backsight);
    orientation.backsightAzimuth = m_state.units.ApplyDirectionType(angle(azimuth));
    orientation.backsightShot = {angle(circle), 90, 0, m_result.memory.targetHeight};
    orientation.instrumentHeight = m_result.memory.instrumentHeight;
    orientation.azimuthSet = orientation.observationSet = orientation.heightSet = true;
    return true;
}

bool RawReplay::readBacksightShot(Fields fields)
{
    QByteArrayView occupied, backsight;
    Shot shot;
    if (!fields.text(1, "OP", occupied) || !fields.text(2, "BP", backsight) || !fields.number(3, "AR", shot.horizontal)
        || !fields.number(4, "ZE", shot.zenith) || !fields.number(5, "SD", shot.slope))
        return false;
    COrientate &orientation = m_state.orientation;
    setUp(occupied, backsight);
    orientation.backsightShot = {angle(shot.horizontal), angle(shot.zenith), shot.slope, m_result.memory.targetHeight};
    orientation.observationSet = true;
    // The two points give the azimuth, even if the BK record before was unreadable.
    if (m_lacksSetup && orientation.GetOccupiedPoint() && orientation.GetBacksightPoint()) {
        orientation.instrumentHeight = m_result.memory.instrumentHeight;
        orientation.azimuthSet = orientation.heightSet = true;
        m_lacksSetup = false;
    }
    followMean();
    return true;
}

bool RawReplay::readHeights(Fields fields)
{
    double instrument = 0, target = 0;
    if (!fields.number(1, "HI", instrument) || !fields.number(2, "HR", target))
        return false;
    m_result.memory.instrumentHeight = m_state.orientation.instrumentHeight = instrument;
    m_result.memory.targetHeight = target;
    m_state.orientation.instrumentHeight = instrument;
    return true;
}

bool RawReplay::readPlanAdjustment(Fields fields)
{
    LocalTransformation read = m_state.station.localization;
    if (!fields.number(1, "N ", read.originNorth) || !fields.number(2, "E ", read.originEast)
        || !fields.number(3, "TH", read.shiftNorth) || !fields.number(4, "TE", read.shiftEast)
        || !fields.number(5, "RT", read.rotation) || !fields.number(6, "SC", read.scale))
        return false;
    m_state.station.localization = read;
    return true;
}

bool RawReplay::readHeightAdjustment(Fields fields)
{
    LocalTransformation read = m_state.station.localization;
    QString geoid;
    if (!fields.number(4, "LZ", read.heightShift) || !fields.number(5, "SO", read.northSlope)
        || !fields.number(6, "SA", read.eastSlope) || !fields.text(7, "GN", geoid))
        return false;
    m_state.station.localization = read;
    m_state.geoid = geoid;
    return true;
}

bool RawReplay::readControlPoint(Fields fields)
{
    QString name;
    int usage = 0;
    if (!fields.text(1, "PN", name) || !fields.number(2, "DM", usage))
        return false;
    name = m_project.nameInRecords(name.trimmed());
    if (usage == PairDeleted) {
        std::erase_if(m_state.localizationPoints, [&](const structPntPairs &pair) { return pair.point.name == name; });
        return true;
    }
    auto &pair = pairOf(m_state.localizationPoints, m_givenPair = name);
    pair.usage = usage;
    fields.number(3, "RH", pair.planResidual);
    fields.number(4, "RV", pair.heightResidual);
    return true;
}

bool RawReplay::readReferencePoint(Fields fields)
{
    QString name;
    double north = 0, east = 0, elevation = 0;
    if (!fields.text(1, "PN", name) || !fields.number(2, "N ", north) || !fields.number(3, "E ", east)
        || !fields.number(4, "EL", elevation))
        return false;
    auto &pair = pairOf(m_state.localizationPoints, m_project.nameInRecords(name.trimmed()));
    const Pnt before(sourceOf(pair));
    pair.sourceNorth = north;
    pair.sourceEast = east;
    pair.sourceElevation = elevation;
    const bool isGiven = std::exchange(m_givenPair, {}) == pair.point.name;
    notePair(pair.point.name, !isGiven || before.IsNear(sourceOf(pair), recordedPrecision));
    return true;
}

bool RawReplay::readShot(Fields fields, const char (&angleKey)[3], Observed &observed)
{
    QByteArrayView name, description;
    Shot &shot = observed.shot;
    if (!fields.text(1, "OP", observed.from) || !fields.text(2, "FP", name)
        || !fields.number(3, angleKey, shot.horizontal) || !fields.number(4, "ZE", shot.zenith)
        || !fields.number(5, "SD", shot.slope) || !fields.text(6, "--", description))
        return false;
    observed.point.name = takeLastName(name);
    if (!recomputes() && !m_isNearEnd && !fields.is("TR"))
        return true;
    shot = {angle(shot.horizontal), angle(shot.zenith), shot.slope, m_result.memory.targetHeight};
    observed.point.code = codeOf(description);
    return true;
}

void RawReplay::storeObserved(const Observed &observed, int role)
{
    if (keepsPoint(observed.point))
        return;
    storePoint({.record = observed.point, .role = role, .origin = ReplayedPoint::Computed});
}

void RawReplay::reduce(Observed &observed)
{
    const auto station = m_state.orientation.GetOccupiedPoint();
    if (m_lacksSetup || !station || station->name != nameOf(observed.from))
        return;
    const ReductionRules rules{m_state.units, m_state.scale.cogoCalc_getScaleFactor(), m_state.curvature};
    if (m_wall)
        reachWall(observed.shot, *station, rules);
    if (const auto place = reduceObservation(observed.shot, m_state.orientation, rules))
        static_cast<PntXYZ &>(observed.point) = *place;
}

/// Changes the slope distance so that the sight ends at the wall, as station and wall lie now. The distance to the wall
/// was never measured.
void RawReplay::reachWall(Shot &sight, const PntXYZ &station, const ReductionRules &rules)
{
    const auto a = m_points->pointRecord(m_wall->first), b = m_points->pointRecord(m_wall->second);
    const auto recorded = reduceObservation(sight, m_state.orientation, rules);
    const auto hit = a && b && recorded ? crossingOfLines(*a, *b, station, *recorded) : std::nullopt;
    if (hit && std::abs(difazm(azm(station, *hit), azm(station, *recorded))) < 90)
        sight.slope *= dist(station, *hit) / dist(station, *recorded);
}

/// Computes a point that was found from several sights from the one sight in its SightNote, so that it follows the
/// set-up.
void RawReplay::followSight(ReplayedPoint &point)
{
    if (!recomputes()) {
        point.origin = ReplayedPoint::Computed;
        return;
    }
    const Shot &recorded = m_sight->shot;
    Observed observed{.from = {},
        .shot = {angle(recorded.horizontal), angle(recorded.zenith), recorded.slope, m_result.memory.targetHeight},
        .point = {}};
    const QByteArray station = m_state.orientation.GetOccupiedPoint().value_or(Pnt()).name.toUtf8();
    observed.from = station;
    reduce(observed);
    if (!crds_xyDefined(observed.point))
        return;
    if (!isDefined(point.record.z))
        observed.point.z = undefined;
    static_cast<PntXYZ &>(point.record) = observed.point;
    point.origin = ReplayedPoint::Computed;
}

/// Computes a point that lies below another one (see DepthNote), since that may have moved. If only the project has the
/// upper point, the recorded place counts.
void RawReplay::followPointAbove(ReplayedPoint &point)
{
    if (!recomputes()) {
        point.origin = ReplayedPoint::Computed;
        return;
    }
    constexpr double rounding = 0.0006; // of the depth
    const QString name = nameOf(m_depth->above.toUtf8());
    const auto above = m_points->isRecorded(name) ? m_points->pointRecord(name) : std::nullopt;
    if (!above || !isDefined(above->z))
        return;
    const PntXYZ place{above->x, above->y, above->z - m_depth->depth};
    if (!point.record.IsNear(place, rounding))
        static_cast<PntXYZ &>(point.record) = place;
    point.origin = ReplayedPoint::Computed;
}

bool RawReplay::readSideshot(Fields fields)
{
    Observed observed;
    if (!readShot(fields, "AR", observed))
        return false;
    if (recomputes() || m_isNearEnd)
        reduce(observed);
    storeObserved(observed, EnumSurveyRoleType::measured);
    return true;
}

bool RawReplay::readTraverse(Fields fields)
{
    Observed observed;
    if (!readShot(fields, "AR", observed))
        return false;
    reduce(observed);
    const QString &name = observed.point.name;
    if (std::exchange(m_isMeanNext, false) && recomputes() && m_points->isObserved(name))
        m_meanLeg.emplace(m_points->observedPlace(name)).name = name;
    storeObserved(observed, EnumSurveyRoleType::measured);
    continueTraverse(observed);
    return true;
}

void RawReplay::restartTraverse()
{
    m_state.traverse.clear();
    const auto occupied = m_state.orientation.GetOccupiedPoint();
    if (!occupied || !m_state.orientation.IsComplete(true))
        return;
    TscStat::Traverse &traverse = m_state.station.traverse;
    traverse.occupied = traverse.travStation = *occupied;
    traverse.backsight = m_state.orientation.GetBacksightPoint().value_or(Pnt());
    traverse.travLength = 0;
    traverse.travLegs = 0;
    ++traverse.travStarts;
    if (crds_xyDefined(traverse.backsight))
        m_state.traverse.push_back({.point = traverse.backsight, .kind = TraverseStation::StartBacksight});
    m_state.traverse.push_back({.point = *occupied, .kind = TraverseStation::StartStation});
}

void RawReplay::continueTraverse(const Observed &observed)
{
    TscStat::Traverse &traverse = m_state.station.traverse;
    if (m_legs.size() == maxLegsBack)
        m_legs.erase(m_legs.begin());
    m_legs.push_back({observed.point.name, traverse, m_state.traverse});
    const QString from = nameOf(observed.from);
    if (!from.isEmpty() && from == traverse.travForesight.name) {
        ++traverse.travLegs;
        traverse.travLength += hdist(traverse.travShot);
        m_state.traverse.push_back({.point = traverse.travForesight});
    } else if (from != traverse.travStation.name) {
        restartTraverse();
    }
    const COrientate &orientation = m_state.orientation;
    traverse.previousInstrumentHeight = orientation.instrumentHeight;
    traverse.previousAzimuth = orientation.backsightAzimuth;
    traverse.previousBacksightShot = orientation.backsightShot;
    traverse.previousBacksight = orientation.GetBacksightPoint().value_or(Pnt());
    traverse.travStation = m_points->pointRecord(from).value_or(Pnt());
    traverse.travStation.name = from;
    traverse.travForesight = observed.point;
    traverse.travShot = observed.shot;
}

/// Removes the leg to a point that was deleted: the traverse goes on from where it was before.
void RawReplay::undoLeg(const QString &end)
{
    const auto leg = std::ranges::find(m_legs.rbegin(), m_legs.rend(), end, &Leg::end);
    if (leg == m_legs.rend())
        return;
    const bool isLast = leg == m_legs.rbegin();
    (isLast ? m_state.station.traverse : std::prev(leg)->before) = leg->before;
    (isLast ? m_state.traverse : std::prev(leg)->stationsBefore) = leg->stationsBefore;
    m_legs.erase(std::next(leg).base());
}

bool RawReplay::readAzimuthShot(Fields fields)
{
    Observed observed;
    if (!readShot(fields, "AZ", observed))
        return false;
    const auto from = recomputes() ? m_points->pointRecord(nameOf(observed.from)) : std::nullopt;
    observed.shot.targetHeight = 0;
    if (from)
        calc_pt(observed.shot, 180, 0, *from, 0, observed.point, m_state.scale.cogoCalc_getScaleFactor());
    storeObserved(observed, EnumSurveyRoleType::null);
    return true;
}

bool RawReplay::readOffset(Fields fields)
{
    double azimuth = 0, zenith = 0, slope = 0, instrument = 0, target = 0;
    if (!fields.number(2, "AZ", azimuth) || !fields.number(3, "ZE", zenith) || !fields.number(4, "SD", slope)
        || !fields.number(5, "HI", instrument) || !fields.number(6, "HR", target))
        return false;
    const double up = degToRad(angle(zenith));
    m_offset = Offset{angle(azimuth), slope * std::sin(up), instrument - target + slope * std::cos(up)};
    return true;
}

PntXYZ RawReplay::offsetFrom(const PntXYZ &occupied) const
{
    PntXYZ point = traversed(occupied, m_offset->azimuth, m_offset->distance, m_state.scale.cogoCalc_getScaleFactor());
    point.z += m_offset->rise;
    return point;
}

std::optional<PntXYZ> RawReplay::placeOf(const GnssPosition &position) const
{
    const double height = m_state.units.toMetres(position.height);
    return m_positions->toProject(position.latitude, position.longitude, height);
}

// Returns the GNSS position of the point being read. Records have the position of the place where the pole stood, so a
// point beside it needs a coordinate system; without one, nullopt is better than the position of another place.
std::optional<GnssPosition> RawReplay::positionOfPoint()
{
    if (!m_hasPosition)
        return std::nullopt;
    if (m_fits.empty() || m_fits.back() != m_state.station.localization)
        m_fits.push_back(m_state.station.localization);
    GnssPosition position = m_state.position;
    position.fit = int(m_fits.size()) - 1;
    if (!m_offset)
        return position;
    if (!m_positions)
        return std::nullopt;
    m_positions->follow(m_state);
    const auto occupied = placeOf(position);
    const GeodeticPosition there = occupied ? m_positions->toWgs84(offsetFrom(*occupied)) : GeodeticPosition();
    if (there.result == PositionFailed)
        return std::nullopt;
    position.latitude = there.latitude;
    position.longitude = there.longitude;
    position.height = m_state.units.fromMetres(there.height);
    return position;
}
