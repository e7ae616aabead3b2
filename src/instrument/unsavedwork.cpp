#include "instrument/unsavedwork.h"

#include "job/orientate.h"

void UnsavedWork::field(const char *name, double &value)
{
    if (m_isReading)
        value = m_object[key(name)].toDouble(undefined);
    else if (isDefined(value))
        m_object[key(name)] = value;
}

void UnsavedWork::field(const char *name, int &value)
{
    if (m_isReading)
        value = m_object[key(name)].toInt(value);
    else
        m_object[key(name)] = value;
}

void UnsavedWork::field(const char *name, bool &value)
{
    if (m_isReading)
        value = m_object[key(name)].toBool(value);
    else
        m_object[key(name)] = value;
}

void UnsavedWork::field(const char *name, QString &value)
{
    if (m_isReading)
        value = m_object[key(name)].toString(value);
    else
        m_object[key(name)] = value;
}

void exchange(UnsavedWork &work, PntXYZ &place)
{
    work.field("x", place.x);
    work.field("y", place.y);
    work.field("z", place.z);
}

void exchange(UnsavedWork &work, Pnt &point)
{
    exchange(work, static_cast<PntXYZ &>(point));
    work.field("name", point.name);
    work.field("code", point.code);
}

void exchange(UnsavedWork &work, Shot &shot)
{
    work.field("horizontal", shot.horizontal);
    work.field("zenith", shot.zenith);
    work.field("slope", shot.slope);
    work.field("targetHeight", shot.targetHeight);
}

void exchange(UnsavedWork &work, COrientate &orientation)
{
    QString occupied = orientation.GetOccupiedPoint().value_or(Pnt()).name;
    QString backsight = orientation.GetBacksightPoint().value_or(Pnt()).name;
    work.field("occupied", occupied);
    work.field("backsight", backsight);
    if (work.isReading()) {
        orientation.SetOccupiedPoint(occupied);
        orientation.SetBacksightPoint(backsight);
    }
    work.field("azimuth", orientation.backsightAzimuth);
    work.field("backsightShot", orientation.backsightShot);
    work.field("instrumentHeight", orientation.instrumentHeight);
    work.field("azimuthSet", orientation.azimuthSet);
    work.field("observationSet", orientation.observationSet);
    work.field("heightSet", orientation.heightSet);
}
