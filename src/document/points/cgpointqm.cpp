#include "document/points/cgpointqm.h"

#include "document/points/cgpointsqm.h"
#include "foundation/geometry/cogocalc.h"
#include "foundation/text.h"
#include "text_datamodel.h"
#include "text_points.h"
#include "units/surveyutility.h"

#include <algorithm>

namespace {

const CgPointsQM *setOf(const CgPointQM &point)
{
    const Object *parent = point.parent();
    return parent && parent->kind() == kindCgPoints ? dynamic_cast<const CgPointsQM *>(parent) : nullptr;
}

const PointRules &rulesOf(const CgPointQM &point)
{
    static const PointRules none;
    const CgPointsQM *set = setOf(point);
    return set ? set->rules() : none;
}

QString plainCode(const QString &code)
{
    return code == CLoadStr(text::NoDescriptionCode) ? QStringLiteral("NODESC") : code;
}

} // namespace

QString CgPointQM::fullNameInFile() const
{
    if (!rulesOf(*this).codeBeforeName)
        return getName();
    return (getCode().isEmpty() ? QStringLiteral("NODESC") : plainCode(getCode())) + getName();
}

/// Returns whether another point has this name, with its code if the rules want that: W2 and 1 make the same name as W
/// and 21.
bool CgPointQM::isNameOfAnother(const QString &nameInFile) const
{
    const CgPointsQM *set = setOf(*this);
    const qsizetype longestCode = rulesOf(*this).codeBeforeName ? nameInFile.size() - 1 : 0;
    for (qsizetype code = 0; set && code <= longestCode; ++code) {
        const auto *other = static_cast<const CgPointQM *>(set->points().find(nameInFile.mid(code)));
        if (other && other != this && other->fullNameInFile() == nameInFile)
            return true;
    }
    return false;
}

// A chain lists its points with blanks between them, so that "TP 7" would be read as the points TP and 7.
QString CgPointQM::nameInFile() const
{
    QString name = fullNameInFile();
    const auto isBlank = [](QChar letter) { return letter.isSpace(); };
    const bool isShared = rulesOf(*this).codeBeforeName && isNameOfAnother(name);
    if (!isShared && std::none_of(name.cbegin(), name.cend(), isBlank))
        return name;
    const bool mayMeetAnother = isShared || name.contains(u'_');
    std::replace_if(name.begin(), name.end(), isBlank, u'_');
    if (mayMeetAnother)
        name += u'_' + QString::number(tableRecord());
    while (isNameOfAnother(name))
        name += u'_';
    return name;
}

/// Removes values that are only meant for the project's own table. LandXML has no GNSS positions, and the survey kind
/// "control" in the table only says that a point was stored again.
static void dropTableMarks(CgPointQM &point)
{
    point.resetValue_PntSurv();
    point.resetValue_StakeOrder();
    point.resetValue_Latitude();
    point.resetValue_Longitude();
    point.resetValue_Height();
    point.resetValue_LatitudeDeviation();
    point.resetValue_LongitudeDeviation();
    point.resetValue_HeightDeviation();
    if (point.getDesc() == point.getNote())
        point.resetValue_Note();
}

int CgPointQM::dtmAttributeInFile() const
{
    const int own = getDTMAttribute();
    if (own != 0 && own != EnumDTMAttributeType::determinebyfeature)
        return own;
    return rulesOf(*this).staysOutOfSurfaces(getCode()) ? EnumDTMAttributeType::donotinclude
                                                        : EnumDTMAttributeType::ground;
}

// Writes the attributes that other programs expect of a point. Any others that were read from a file are written as
// they were.
void CgPointQM::toXml(FStream &out) const
{
    CgPointQM written;
    written.m_attributes = m_attributes;
    written.m_northing = m_northing;
    written.m_easting = m_easting;
    written.m_elevation = m_elevation;
    written.setName(nameInFile());
    const CgPointsQM *set = setOf(*this);
    const bool isOfProject = set && set->isProjectSet();
    if (const QString exact = fullNameInFile(); exact != written.getName())
        isOfProject ? written.setOID(exact) : written.setExactName(exact);
    if (hasValue_Desc())
        written.setDesc(plainCode(getDesc()));
    else if (hasValue_Note())
        written.setDesc(getNote());
    if (hasValue_Code())
        written.setCode(plainCode(getCode()));
    else if (!hasValue_Desc() && hasValue_Note())
        written.keepAttribute("code", {}); // without a code, the description would be read as one
    written.setDTMAttribute(dtmAttributeInFile());
    if (isOfProject)
        dropTableMarks(written);
    written.CgPoint::toXml(out);
}

void CgPointQM::getHUDInfo(QString &info) const
{
    info = CLoadStr(text::PointInfoName) + getName();
    if (const CSurveyUtility *units = rulesOf(*this).units) {
        const PntXYZ place{getEasting(), getNorthing(), getElevation()};
        info += QLatin1Char(' ');
        for (int which = 0; which < 3; ++which)
            info += QLatin1Char(' ') + units->GetCoordinateLabel(which, CSurveyUtility::OneLetter) + QLatin1Char(' ')
                + units->FormatCoordinate(place, which);
        info += QStringLiteral("\r\n");
    }
    info += CLoadStr(text::PointInfoCode) + getCode();
    if (hasValue_Role())
        info += CLoadStr(text::PointInfoRole) + EnumSurveyRoleType::String(getRole());
    if (hasValue_DTMAttribute())
        info += CLoadStr(text::PointInfoSurface) + EnumDTMAttributeType::String(getDTMAttribute());
    info += QStringLiteral("\r\n");
    if (hasValue_Note())
        info += CLoadStr(text::PointInfoNote) + getNote();
}

ReadCheck CgPointQM::OnEndElement(QByteArrayView text)
{
    const ReadCheck check = CgPoint::OnEndElement(text);
    if (hasBits(graphic) && !hasBits(drawn) && parent() && parent()->segmentKey()) {
        InsertMarker(parent()->segmentKey());
        raiseBits(drawn);
    }
    return check;
}

void CgPointQM::InsertMarker(scene::Key segment)
{
    scene::Scene *drawing = scene();
    if (!drawing)
        return;
    if (segmentKey())
        drawing->remove(segmentKey());
    setSegmentKey(drawing->insertMarker(segment, {getEasting(), getNorthing(), getElevation()}));
    drawing->setOwner(segmentKey(), scene::Owner(reinterpret_cast<std::uintptr_t>(static_cast<Object *>(this))));
}

void CgPointQM::CreateMarker()
{
    if (auto *set = dynamic_cast<CgPointsQM *>(parent()); set && set->segmentKey())
        set->drawMarker(*this);
}

void CgPointQM::ToPnt(Pnt &record) const
{
    record.code = hasValue_Code() ? getCode() : getDesc();
    record.name = getName();
    record.x = getEasting();
    record.y = getNorthing();
    record.z = getElevation();
    const CgPointsQM *set = setOf(*this);
    record.id = set && set->isProjectSet() ? m_tableRecord : 0;
    // LandXML has no notes. If a point of a file has both a code and a description, the description is its note.
    const bool isDescribed = !record.id && hasValue_Code() && !hasValue_Note() && getDesc() != getCode();
    record.note = isDescribed ? getDesc() : getNote();
    record.flags = record.id ? 1 : !parent() ? 0 : parent()->kind() == kindDXFObject ? 2 : 3;
}

Pnt CgPointQM::NewPnt() const
{
    Pnt record;
    ToPnt(record);
    return record;
}

void CgPointQM::CopyAttributes(const CgPoint &other)
{
    setName(other.getName());
    setNorthing(other.getNorthing());
    setEasting(other.getEasting());
    setElevation(other.getElevation());
    setRole(other.getRole());
    setDTMAttribute(other.getDTMAttribute());
    setDesc(other.getDesc());
    setCode(other.getCode());
    setPntSurv(other.getPntSurv());
    setNote(other.getNote());
    setPointGeometry(other.getPointGeometry());
    setState(other.getState());
    SetGeodetic(other.getLatitude(), other.getLongitude(), other.getHeight(), other.getLatitudeDeviation(),
        other.getLongitudeDeviation(), other.getHeightDeviation());
}

void CgPointQM::Assign(const CgPointQM &other)
{
    m_attributes = other.m_attributes;
    m_northing = other.m_northing;
    m_easting = other.m_easting;
    m_elevation = other.m_elevation;
}

void CgPointQM::moveTo(double east, double north, double up, CgPointQM *target)
{
    if (target)
        target->CopyAttributes(*this);
    CgPointQM &moved = target ? *target : *this;
    moved.setNorthing(north);
    moved.setEasting(east);
    moved.setElevation(up);
}

void CgPointQM::SetFromDirectionDistance(double distance, double azimuth, double scale, CgPointQM *target)
{
    const double turn = degToRad(azimuth);
    moveTo(getEasting() + std::sin(turn) * scale * distance, getNorthing() + std::cos(turn) * scale * distance,
        getElevation(), target);
}

void CgPointQM::SetFromSlopeDistance(double slopeDistance, double azimuth, double zenith, CgPointQM *target)
{
    const double turn = degToRad(azimuth), up = degToRad(zenith);
    const double across = slopeDistance * std::sin(up);
    moveTo(getEasting() + std::sin(turn) * across, getNorthing() + std::cos(turn) * across,
        getElevation() + slopeDistance * std::cos(up), target);
}

bool CgPointQM::LabelsShown() const
{
    const CgPointsQM *set = setOf(*this);
    if (set && set->isProjectSet())
        return set->rules().showsLabel(getCode());
    return set && set->parent() && set->parent()->hasBits(visible);
}

int CgPointQM::GetListIcon(bool isOccupied, bool isBacksight) const
{
    if (isBacksight)
        return 11;
    if (isOccupied)
        return 10;
    switch (getRole()) {
    case EnumSurveyRoleType::toStakeOut:
        return 16;
    case EnumSurveyRoleType::stakedOut:
        return 35;
    case EnumSurveyRoleType::storedDuringStakeOut:
        return 34;
    case EnumSurveyRoleType::controlPoint:
        return 36;
    case EnumSurveyRoleType::measured:
        return 39;
    case EnumSurveyRoleType::calculated:
        return 38;
    case EnumSurveyRoleType::userEnteredPoint:
        return 40;
    default:
        return -1;
    }
}
