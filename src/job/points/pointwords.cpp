#include "job/points/pointwords.h"

#include "datamodel/xml/enumerations.h"
#include "foundation/text.h"
#include "text_job_ui.h"
#include "units/surveyutility.h"

QString PointWords::distance(double length) const { return m_units.FormatDistance(length); }

QString PointWords::latitude(double degrees) const
{
    return m_units.FormatAngle(degrees, false, unit::Degrees, unit::Latitude, 5);
}

QString PointWords::longitude(double degrees) const
{
    return m_units.FormatAngle(degrees, false, unit::Degrees, unit::Longitude, 5);
}

QString PointWords::dtmAttribute(int value) const
{
    switch (value) {
    case EnumDTMAttributeType::null:
        return CLoadStr(text::PointWordNone);
    case EnumDTMAttributeType::determinebyfeature:
        return CLoadStr(text::SurfaceByCode);
    case EnumDTMAttributeType::donotinclude:
        return CLoadStr(text::SurfaceNever);
    case EnumDTMAttributeType::ground:
        return CLoadStr(text::SurfaceGround);
    default:
        return {};
    }
}

QString PointWords::role(int value) const
{
    constexpr int words[] = {text::PointWordNone, text::RoleMeasured, text::RoleToStakeOut, text::RoleStakedOut,
        text::RoleCalculated, text::RoleAssistance, text::RoleUserEntered, text::RoleControl, text::RoleDuringStakeOut};
    return value >= 0 && value < int(std::size(words)) ? CLoadStr(words[value]) : QString();
}
