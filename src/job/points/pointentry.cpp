#include "job/points/pointentry.h"

#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "job/points/nextpointid.h"
#include "text_datamodel.h"
#include "text_job.h"
#include "text_job_ui.h"
#include "units/surveyutility.h"

#include <cmath>

namespace {

constexpr int curveCommands[] = {DrawSpline, DrawArcThrough};
constexpr double samePlaceMetres = 0.001;

bool isCurve(int figureCommand) { return figureCommand == curveCommands[0] || figureCommand == curveCommands[1]; }

/// CODE:note, as files and instruments have it in one text.
void partDescription(Pnt &point)
{
    if (!point.code.contains(QLatin1Char(':')))
        return;
    const DescriptionParts parts = fcode_brkDesc(point.code);
    if (parts.code.isEmpty())
        return;
    point.code = parts.code;
    if (point.note.isEmpty())
        point.note = parts.rest;
}

} // namespace

PointOrigin PointEntry::originBy(int flags)
{
    const bool isOnGround = !(flags & HasOtherHeight);
    const std::pair<int, PointOrigin> origins[] = {{IsForSetup, PointOrigin::SetUp},
        {Measured, isOnGround ? PointOrigin::Measured : PointOrigin::MeasuredAloft},
        {Calculated, isOnGround ? PointOrigin::Computed : PointOrigin::ComputedInPlan},
        {UserEntered, PointOrigin::Typed}, {DuringStakeOut, PointOrigin::Staked}};
    for (const auto &[flag, origin] : origins) {
        if (flags & flag)
            return origin;
    }
    return PointOrigin::Unknown;
}

void PointEntry::takeAttributes(const CgPointQM *stored)
{
    dtmAttribute
        = stored && stored->hasValue_DTMAttribute() ? stored->getDTMAttribute() : int(EnumDTMAttributeType::ground);
    role = stored ? stored->getRole() : 0;
    geometry
        = stored && stored->hasValue_PointGeometry() ? stored->getPointGeometry() : int(EnumPointGeometryType::point);
    surveyKind = stored ? stored->getPntSurv() : 0;
    zone = stored ? stored->getZoneNumber() : 0;
    if (!stored)
        return;
    // A plain record has less room for texts than the point.
    point.code = stored->hasValue_Code() ? stored->getCode() : stored->getDesc();
    point.note = stored->getNote();
}

void PointEntry::begin(const Pnt &given, int flags, const PointHabits &habits, int figureCommand)
{
    point = given;
    m_flags = flags;
    position.reset();
    if (isStored()) {
        takeAttributes(m_points.PointFromHandle(point.id));
    } else {
        if (!has(KeepsNameAndCode)) {
            point.name = m_nextName.GetNextPointIdString();
            point.code = habits.code;
        }
        const bool isOfFile = has(KeepsNameAndCode) && has(UserEntered) && !given.note.isEmpty();
        point.note = isOfFile ? given.note : habits.keepsNote ? habits.note : QString();
        dtmAttribute = surfaceUseOf(originOfNew());
        role = roleOf(originOfNew());
        geometry = isCurve(figureCommand) ? EnumPointGeometryType::curve : EnumPointGeometryType::point;
        surveyKind = zone = 0;
    }
    m_proposedGeometry = geometry;
    if (CCgPointDBQM::isNoDescription(point.code))
        point.code.clear();
    partDescription(point);
}

bool PointEntry::isPlaceFixed() const
{
    const bool isTyped = role == EnumSurveyRoleType::null || role == EnumSurveyRoleType::userEnteredPoint;
    return !isTyped || has(HasFixedPlace | IsViewOnly);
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

Consequences PointEntry::consequencesOfMove(const JobState &job) const
{
    const CgPointQM *stored = isStored() ? m_points.PointFromHandle(point.id) : m_points.FindPoint(point.name);
    Consequences found;
    if (!stored || isAtPlace(stored->NewPnt(), point))
        return found;
    std::ignore = findConsequences(m_points.raw(), {stored->getName()}, found);
    const COrientate &setup = job.orientation;
    found.ofSetup = setup.azimuthSet && setup.holds() && !setup.holdsWith(point);
    return found;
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
        return {NameVerdict::HasLetters, CLoadStr(text::PointNameNotNumber)};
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
    const bool countsOn = !isNew || movesNextName(originOfNew());
    QString freeName = countsOn ? name : m_nextName.GetNextPointIdString();
    if (!m_points.MakeUniqueName(freeName))
        freeName.clear();
    return {NameVerdict::Taken, CLoadStr(text::EntryNameTaken).arg(name, freeName), freeName};
}

std::optional<Failure> PointEntry::store(int figureCommand, const Records &writeRecords)
{
    // A stored arc point stays one.
    const int command = !isStored() ? figureCommand : geometry == EnumPointGeometryType::curve ? curveCommands[0] : 0;
    PointToStore stored{.record = point,
        .replace = true,
        .role = role,
        .dtmAttribute = dtmAttribute,
        .pointSurvey = surveyKind,
        .zoneNumber = zone,
        .clearsAttributes = isStored(),
        .geometry = geometry != m_proposedGeometry ? std::optional(geometry) : std::nullopt,
        .figureCommand = command,
        .position = position,
        .staked = staked,
        .isMoveSettled = isMoveSettled};
    if (!writeRecords)
        return m_points.AddOrReplacePoint(stored);
    RawRecords records = m_points.raw().records();
    writeRecords(records, point);
    return m_points.AddOrReplacePoint(stored, records);
}
