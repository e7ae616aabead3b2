#include "job/points/pointentry.h"

#include "foundation/portabletext.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"
#include "text_job.h"
#include "text_job_ui.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double samePlaceMetres = 0.001;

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
    // Code and note are those of the stored point, whatever was given.
    point.code = stored->hasValue_Code() ? stored->getCode() : stored->getDesc();
    point.note = stored->getNote();
}

void PointEntry::begin(
    const Pnt &given, const PointOrigin &givenOrigin, int flags, const PointDefaults &defaults, int figureCommand)
{
    point = given;
    origin = givenOrigin;
    m_flags = flags;
    position.reset();
    if (isStored()) {
        takeStored(m_points.PointFromHandle(point.id));
    } else {
        if (!has(KeepsNameAndCode)) {
            point.name = m_nextName.GetNextPointIdString();
            point.code = defaults.code;
        }
        attributes = PointAttributes::of(origin);
        const bool isOfFile = has(KeepsNameAndCode) && isTyped() && !given.note.isEmpty();
        point.note = isOfFile ? given.note : defaults.keepsNote ? defaults.note : QString();
        attributes.geometry = drawsCurve(figureCommand) ? EnumPointGeometryType::curve : EnumPointGeometryType::point;
    }
    m_proposedGeometry = attributes.geometry;
    if (CCgPointDBQM::isNoDescription(point.code))
        point.code.clear();
}

bool PointEntry::isTyped() const
{
    return attributes.role == EnumSurveyRoleType::null || attributes.role == EnumSurveyRoleType::userEnteredPoint;
}

bool PointEntry::isPlaceFixed() const { return !isTyped() || has(HasFixedPlace | IsViewOnly); }

QString PointEntry::timeStamp() const
{
    const CgPointQM *stored = m_points.PointFromHandle(point.id);
    return stored ? stored->getTimeStamp() : QString();
}

std::optional<Pnt> PointEntry::pointAtPlace(const CSurveyUtility &units, double scale) const
{
    double nearest = units.fromMetres(samePlaceMetres);
    const CgPointQM *found = nullptr;
    if (!m_points.collection())
        return std::nullopt;
    for (const CgPoint *stored : m_points.collection()->points()) {
        // If an elevation is missing, only the plan position counts.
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
    // A stored point keeps its name, even if the rules have changed since.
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
    QString freeName = name;
    if (!m_points.MakeUniqueName(freeName))
        freeName.clear();
    return {NameVerdict::Taken, CLoadStr(text::EntryNameTaken).arg(name, freeName), freeName};
}

PointToStore PointEntry::toStore() const
{
    PointToStore stored{.record = point, .origin = origin, .replace = true, .chosen = attributes, .position = position};
    if (!isStored() && attributes.geometry == m_proposedGeometry)
        stored.chosen->geometry = 0; // the line that the point joins decides
    return stored;
}
