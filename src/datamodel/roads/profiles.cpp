#include "datamodel/roads/profiles.h"

#include "datamodel/xml/xmlnumber.h"
#include "foundation/geometry/angles.h"
#include "foundation/text.h"
#include "text_roads.h"

void ProfileElement::getHUDInfo(QString &info) const
{
    DoubleCollection::getHUDInfo(info);
    info += (info.isEmpty() ? "" : "\n")
        + CLoadStr(kind() == kindParaCurve ? text::ProfileCurveInfo : text::ProfileBreakInfo) + d2sta(getStation());
}

ReadCheck ProfileElement::OnEndElement(QByteArrayView text)
{
    const QByteArrayView all = text;
    double station = undefined;
    double elevation = undefined;
    double beyond;
    const NumberCheck first = takeNumber(text, station);
    const NumberCheck second = first == NumberCheck::number ? takeNumber(text, elevation) : first;
    const NumberCheck third = second == NumberCheck::number ? takeNumber(text, beyond) : second;
    for (const NumberCheck check : {first, second, third})
        if (check == NumberCheck::tooLarge || check == NumberCheck::notANumber)
            return check == NumberCheck::tooLarge ? ReadCheck::numberTooLarge : ReadCheck::notANumber;
    if (second == NumberCheck::number && third == NumberCheck::none) {
        m_northing = fromStored(station);
        m_elevation = fromStored(elevation);
    } else if (first == NumberCheck::number) {
        keepText(all);
    }
    finishElement();
    return ReadCheck::fine;
}

double ProfAlign::GetStation(const Object &element)
{
    const auto place = dynamic_cast<const ProfileElement *>(&element);
    return place ? place->getStation() : undefined;
}

double ProfAlign::GetElev(const Object &element)
{
    const auto place = dynamic_cast<const ProfileElement *>(&element);
    return place ? place->getElevation() : undefined;
}
