#include "job/points/pointentry.h"

#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "job/points/codechange.h"
#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "text_datamodel.h"
#include "text_job.h"
#include "text_job_ui.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double samePlaceMetres = 0.001;

bool isOfTyped(int role) { return role == EnumSurveyRoleType::null || role == EnumSurveyRoleType::userEnteredPoint; }

} // namespace

void PointEntry::takeStored(const CgPointQM *stored)
{
    attributes = {.dtmAttribute = EnumDTMAttributeType::ground, .geometry = EnumPointGeometryType::point};
    if (!stored)
        return;
    const bool hasSurfaceUse = stored->hasValue_DTMAttribute();
    attributes = PointAttributes::of(*stored);
    if (!hasSurfaceUse)
        attributes.dtmAttribute = EnumDTMAttributeType::ground;
    // A plain record has less room for texts than the point.
    point.code = stored->hasValue_Code() ? stored->getCode() : stored->getDesc();
    point.note = stored->getNote();
}

void PointEntry::begin(
    const Pnt &given, const PointOrigin &cameToBe, int flags, const PointHabits &habits, int figureCommand)
{
    point = given;
    origin = cameToBe;
    m_flags = flags;
    position.reset();
    keepsElevation = false;
    if (isStored()) {
        takeStored(m_points.PointFromHandle(point.id));
    } else {
        if (!has(KeepsNameAndCode)) {
            point.name = m_nextName.GetNextPointIdString();
            point.code = habits.code;
        }
        attributes = PointAttributes::of(origin);
        const bool isOfFile = has(KeepsNameAndCode) && isTyped() && !given.note.isEmpty();
        point.note = isOfFile ? given.note : habits.keepsNote ? habits.note : QString();
        attributes.geometry = drawsCurve(figureCommand) ? EnumPointGeometryType::curve : EnumPointGeometryType::point;
    }
    m_proposedGeometry = attributes.geometry;
    const int role = roleBeforeMarks();
    m_wasTyped = isOfTyped(role);
    m_isElevationKept = has(HasFixedPlace | IsViewOnly | IsBrief) || !isElevationOpen(role);
    m_givenElevation = point.z;
    if (CCgPointDBQM::isNoDescription(point.code))
        point.code.clear();
    partDescription(point);
}

bool PointEntry::isTyped() const { return isOfTyped(attributes.role); }

/// By the record of the point. One that is only in the table came from a file.
static int toldRoleOf(const CgPointQM &point, const CTDSRaw &raw)
{
    ReplayResult recorded;
    if (raw.Replay(ReplayMode::RecomputeAll, recorded))
        return point.getRole();
    const auto nameOf = [](const ReplayedPoint &told) { return told.record.name; };
    const auto told = std::ranges::find(recorded.points, point.getName(), nameOf);
    return told == recorded.points.end() ? int(EnumSurveyRoleType::null) : told->toldRole;
}

/// Whoever lists or stakes a point, or marks it as control, does not measure it.
int PointEntry::roleBeforeMarks() const
{
    using Role = EnumSurveyRoleType;
    const CgPointQM *stored = isStored() ? m_points.PointFromHandle(point.id) : nullptr;
    const int role = attributes.role;
    const bool isMark = role == Role::toStakeOut || role == Role::stakedOut || role == Role::controlPoint;
    return stored && isMark && !has(HasFixedPlace | IsViewOnly) ? toldRoleOf(*stored, m_points.raw()) : role;
}

/// Whether the records say that the point was computed in plan alone; nothing where they don't tell.
static std::optional<bool> isComputedInPlan(const CTDSRaw &raw, const QString &name)
{
    std::optional<bool> isInPlan;
    const auto read = [&](qint64, QByteArrayView record, bool isDamaged) {
        if (isDamaged)
            return;
        if (const auto computed = ComputedNote::read(record); computed && computed->point == name)
            isInPlan = !computed->isOffGround && (computed->borrowsElevation || isInPlan.value_or(false));
        const RawFields fields(record);
        QString drawn;
        double zenith = 0;
        if (fields.is("OB") && fields.text(2, "FP", drawn) && drawn.trimmed() == name && fields.number(4, "ZE", zenith))
            isInPlan = zenith == 90 || zenith == 100; // in gons
    };
    return raw.readRecords(read) ? std::nullopt : isInPlan;
}

/// Only its place in plan was computed.
bool PointEntry::isElevationOpen(int role) const
{
    if (role != EnumSurveyRoleType::calculated)
        return false;
    if (!isDefined(point.z))
        return true;
    if (!isStored())
        return origin.elevation() == PointOrigin::OfOther;
    return isComputedInPlan(m_points.raw(), inRecord(point.name).trimmed())
        .value_or(PointOrigin::elevationOf(role, attributes.dtmAttribute) == PointOrigin::OfOther);
}

// Another role neither takes back what was typed nor opens a place that its record tells.
bool PointEntry::isPlaceFixed() const
{
    const bool isOpen = m_wasTyped || (isStored() && isTyped());
    return !isOpen || has(HasFixedPlace | IsViewOnly);
}

bool PointEntry::isElevationFixed() const { return isPlaceFixed() && m_isElevationKept; }

Pnt PointEntry::placed() const
{
    Pnt place = point;
    if (const auto before = keepsElevation ? m_points.pointRecord(point.name) : std::nullopt)
        place.z = before->z;
    return place;
}

QString PointEntry::timeStamp() const
{
    const CgPointQM *stored = m_points.PointFromHandle(point.id);
    return stored ? stored->getTimeStamp() : QString();
}

std::optional<Pnt> PointEntry::pointAtPlace(const CSurveyUtility &units, double scale) const
{
    double nearest = units.ConvertDistance(samePlaceMetres, unit::Metre, unit::Display);
    const CgPointQM *found = nullptr;
    if (!m_points.collection())
        return std::nullopt;
    for (const CgPoint *stored : m_points.collection()->points()) {
        // Where an elevation is missing, the place alone tells.
        const double rise = stored->getElevation() - point.z;
        const double distance
            = std::hypot(std::hypot(stored->getEasting() - point.x, stored->getNorthing() - point.y) / scale,
                isDefined(rise) ? rise : 0);
        if (!(distance <= nearest))
            continue;
        nearest = distance;
        found = static_cast<const CgPointQM *>(stored);
    }
    return found ? std::optional(found->NewPnt()) : std::nullopt;
}

std::optional<Failure> PointEntry::check() const
{
    if (!crds_xyDefined(point) && !has(NeedsNoPlace))
        return Failure{CLoadStr(text::EntryWithoutPlace)};
    return checkCode(point.code);
}

PointEntry::NameVerdict PointEntry::ValidateName(const QString &name, const PointNameRules &rules, bool isNew) const
{
    if (name.isEmpty())
        return {NameVerdict::Refused, CLoadStr(text::EntryNameEmpty)};
    if (name != name.trimmed())
        return {NameVerdict::Refused, CLoadStr(text::EntryNameBlanks)};
    // A stored point keeps its name, whatever the rules say by now.
    if (!isNew && name == point.name && isStored())
        return {};
    if (!rules.allowsLetters && !str_isIntStr(name))
        return {NameVerdict::Refused, CLoadStr(text::PointNameNotNumber)};
    if (const auto failure = m_points.CheckPointName(name))
        return {
            NameVerdict::Refused, failure->text.isEmpty() ? CLoadStr(text::EntryNameInvalid).arg(name) : failure->text};
    const int number = tatoi(name);
    if (isNew && !rules.allowsLetters && (number < rules.lowest || number > rules.highest))
        return {
            NameVerdict::Refused, CLoadStr(text::EntryNameOutOfRange).arg(name).arg(rules.lowest).arg(rules.highest)};
    if (!m_points.PointExists(name))
        return {};
    // Counted on from the name of a stake, it would read as the stake of the next design point.
    const bool countsOn = !isNew || origin.purpose() != PointOrigin::Stake;
    QString freeName = countsOn ? name : m_nextName.GetNextPointIdString();
    if (!m_points.MakeUniqueName(freeName))
        freeName.clear();
    return {NameVerdict::Taken, CLoadStr(text::EntryNameTaken).arg(name, freeName), freeName};
}

PointToStore PointEntry::toStore() const
{
    PointToStore stored{.record = placed(),
        .origin = origin,
        .replace = true,
        .chosen = attributes,
        .position = position,
        .keepsElevation = keepsElevation};
    if (point.z != m_givenElevation && isDefined(point.z))
        stored.origin = origin.withOwnElevation();
    if (const CgPointQM *before = keepsElevation ? m_points.FindPoint(point.name) : nullptr;
        before && attributes.dtmAttribute == origin.surfaceUse())
        stored.chosen->dtmAttribute = before->getDTMAttribute();
    if (!isStored() && attributes.geometry == m_proposedGeometry)
        stored.chosen->geometry = 0; // the line tells
    return stored;
}

std::optional<Failure> PointEntry::replace() const
{
    RawRecords records = m_points.raw().records();
    const auto stored = m_points.pointRecord(point.name);
    // A computed point that gets an elevation still rests on those that it was computed from.
    if (isPlaceFixed() && stored && !isAtPlace(*stored, point))
        records.WriteAddPoint(point);
    return m_points.AddOrReplacePoint(toStore(), records);
}
