#include "datamodel/points/points.h"

#include "datamodel/tables/featurecodes.h"
#include "datamodel/xml/fstream.h"
#include "datamodel/xml/xmlnumber.h"
#include "kit/table/parallelfor.h"

#include <QHashFunctions>
#include <QStringConverter>
#include <QVarLengthArray>

#include <algorithm>
#include <cmath>

void PointType::setPntRef(const QString &name)
{
    setStoredPntRef(name);
    m_northing = m_easting = m_elevation = undefined;
}

// Survey points never follow a reference, even when they are used as a PointType.

double PointType::resolved(double own, double (DoubleCollection::*coordinate)() const) const
{
    if (isDefined(own) || kind() == kindCgPoint || !hasValue_PntRef())
        return own;
    const CgPoint *point = FindPoint(getPntRef());
    return point ? (point->*coordinate)() : undefined;
}

void PointType::setOwn(double &coordinate, double value)
{
    if (isDefined(value) && kind() != kindCgPoint)
        resetValue_PntRef();
    coordinate = value;
}

int PointType::IsPointStakable(int mode) const
{
    const int role = getRole();
    return mode != 1 || role == EnumSurveyRoleType::toStakeOut || role == EnumSurveyRoleType::calculated
        || role == EnumSurveyRoleType::userEnteredPoint;
}

int PointType::IsPointStaked(int mode) const
{
    const int role = getRole();
    return mode == 1 && (role == EnumSurveyRoleType::stakedOut || role == EnumSurveyRoleType::storedDuringStakeOut);
}

void PointType::Copy(const Object &object)
{
    const auto point = dynamic_cast<const PointType *>(&object);
    if (!point || point == this)
        return;
    const PointType &other = *point;
    // Copy only the attributes that every kind of point has; those of the derived class stay.
    AttributeStore::Builder copied;
    for (auto entry = m_attributes.first(); entry; entry = entry.next())
        if (entry.number() >= attributesEnd)
            copied.add(entry.number(), entry.bytes());
    for (auto entry = other.m_attributes.first(); entry; entry = entry.next())
        if (entry.number() < attributesEnd)
            copied.add(entry.number(), entry.bytes());
    m_attributes.clear();
    copied.addTo(m_attributes);
    if (isDefined(other.m_northing))
        m_northing = other.m_northing;
    if (isDefined(other.m_easting))
        m_easting = other.m_easting;
    if (isDefined(other.m_elevation))
        m_elevation = other.m_elevation;
}

void PointType::getHUDInfo(QString &info) const { info = getName() + "  " + getDesc(); }

ReadCheck CgPoint::OnEndElement(QByteArrayView text)
{
    if (hasValue_ExactName()) {
        setName(getExactName());
        resetValue_ExactName();
    }
    return PointType::OnEndElement(text);
}

ReadCheck PointType::OnEndElement(QByteArrayView text)
{
    const QByteArrayView all = text;
    double numbers[4];
    int count = 0;
    NumberCheck check = NumberCheck::none;
    while (count < 4 && (check = takeNumber(text, numbers[count])) == NumberCheck::number)
        ++count;
    const bool isDamaged = check == NumberCheck::tooLarge || check == NumberCheck::notANumber;
    if (isDamaged && count != 2)
        return check == NumberCheck::tooLarge ? ReadCheck::numberTooLarge : ReadCheck::notANumber;
    if (count == 1 || count == 4) {
        keepText(all);
    } else if (count > 0) {
        m_northing = fromStored(numbers[0]);
        m_easting = fromStored(numbers[1]);
        // Some programs write -99999 for a missing elevation.
        m_elevation = count == 3 && numbers[2] > -99999.0 ? fromStored(numbers[2]) : undefined;
    }
    finishElement();
    return isDamaged ? ReadCheck::elevationNotRead : ReadCheck::fine;
}

void CgPoint::ToPnt(Pnt &record) const
{
    record.x = m_easting;
    record.y = m_northing;
    record.z = m_elevation;
}

void CgPoint::SetGeodetic(double latitude, double longitude, double height, double latitudeDeviation,
    double longitudeDeviation, double heightDeviation)
{
    setLatitude(latitude);
    setLongitude(longitude);
    setHeight(height);
    setLatitudeDeviation(latitudeDeviation);
    setLongitudeDeviation(longitudeDeviation);
    setHeightDeviation(heightDeviation);
}

void CgPoint::Init(const Pnt &record, int link, const FEATURE_CONTROL *feature)
{
    if (record.id == 0 && link == 1)
        setName(record.name);
    setCode(record.code);
    setNote(record.note);
    setNorthing(record.y);
    setEasting(record.x);
    setElevation(record.z);
    if (feature && feature->zoneNumber != 0)
        setZoneNumber(feature->zoneNumber);
}

double CgPoint::Distance(const CgPoint &other, int threeD, double scaleFactor) const
{
    const double horizontal
        = std::hypot(other.getEasting() - getEasting(), other.getNorthing() - getNorthing()) / scaleFactor;
    return threeD == 1 ? std::hypot(horizontal, other.getElevation() - getElevation()) : horizontal;
}

double CgPoint::Direction(const CgPoint &other) const
{
    const double degrees
        = std::atan2(other.getEasting() - getEasting(), other.getNorthing() - getNorthing()) * (180 / M_PI);
    return degrees < 0 ? degrees + 360 : degrees;
}

namespace {
constexpr quint32 freeSlot = 0;
constexpr quint32 takenSlot = 1;
constexpr quint32 firstPlace = 2;

/// Returns a hash that is never 0. Names that differ only in their last character get neighbouring slots, because
/// points are mostly stored and searched in the order of their numbers.
quint32 hashOf(QByteArrayView name)
{
    const auto hash = quint32(qHashBits(name.data(), std::size_t(name.size() - 1), 0x51u)) + quint8(name.back());
    return hash ? hash : 1;
}
} // namespace

CgPointCollection::~CgPointCollection() { clear(); }

void CgPointCollection::clear()
{
    for (CgPoint *point : m_points)
        delete point;
    m_points.clear();
    m_slots.clear();
    m_count = 0;
    m_usedSlots = 0;
}

/// Converts the name on the stack: names are looked up by the million, and each allocation would take time.
CgPoint *CgPointCollection::find(const QString &name) const
{
    constexpr qsizetype typicalNameSize = 128;
    QStringEncoder encoder(QStringEncoder::Utf8, QStringEncoder::Flag::Stateless);
    QVarLengthArray<char, typicalNameSize> bytes(encoder.requiredSpace(name.size()));
    return find(QByteArrayView(bytes.data(), encoder.appendToBuffer(bytes.data(), name)));
}

CgPoint *CgPointCollection::find(QByteArrayView name) const
{
    if (m_points.empty() || name.isEmpty())
        return nullptr;
    if (m_slots.empty())
        rebuild();
    const std::size_t mask = m_slots.size() - 1;
    const quint32 hash = hashOf(name);
    for (std::size_t slot = hash & mask; m_slots[slot].place != freeSlot; slot = (slot + 1) & mask)
        if (m_slots[slot].hash == hash && m_slots[slot].place != takenSlot)
            if (CgPoint *point = m_points[m_slots[slot].place - firstPlace]; point->rawName() == name)
                return point;
    return nullptr;
}

/// Returns the index of `point` in m_points, or the size of m_points if the point is not there.
std::size_t CgPointCollection::placeOf(const CgPoint *point) const
{
    const QByteArrayView name = point ? point->rawName() : QByteArrayView();
    if (name.isEmpty())
        return point ? std::size_t(std::find(m_points.begin(), m_points.end(), point) - m_points.begin())
                     : m_points.size();
    if (m_slots.empty())
        rebuild();
    const std::size_t mask = m_slots.size() - 1;
    for (std::size_t slot = hashOf(name) & mask; m_slots[slot].place != freeSlot; slot = (slot + 1) & mask)
        if (m_slots[slot].place != takenSlot && m_points[m_slots[slot].place - firstPlace] == point)
            return m_slots[slot].place - firstPlace;
    return m_points.size();
}

void CgPointCollection::index(quint32 place) const
{
    const QByteArrayView name = m_points[place]->rawName();
    if (name.isEmpty())
        return;
    if ((m_usedSlots + 1) * 10 > m_slots.size() * 7)
        return rebuild();
    enter(place, hashOf(name));
}

void CgPointCollection::enter(quint32 place, quint32 hash) const
{
    const std::size_t mask = m_slots.size() - 1;
    std::size_t slot = hash & mask;
    while (m_slots[slot].place != freeSlot)
        slot = (slot + 1) & mask;
    m_slots[slot] = {place + firstPlace, hash};
    ++m_usedSlots;
}

void CgPointCollection::unindex(quint32 place)
{
    const QByteArrayView name = m_points[place]->rawName();
    if (name.isEmpty())
        return;
    const std::size_t mask = m_slots.size() - 1;
    std::size_t slot = hashOf(name) & mask;
    while (m_slots[slot].place != place + firstPlace)
        slot = (slot + 1) & mask;
    m_slots[slot].place = takenSlot;
}

/// Builds the index again, with room to grow. Known hashes are reused, which saves reading the names.
void CgPointCollection::rebuild() const
{
    std::vector<quint32> hashes(m_points.size());
    for (const Slot &slot : m_slots)
        if (slot.place >= firstPlace)
            hashes[slot.place - firstPlace] = slot.hash;
    std::size_t size = 16;
    while (size < m_points.size() * 2)
        size *= 2;
    m_slots.assign(size, Slot());
    m_usedSlots = 0;
    // Names and slots both lie scattered in memory, so all names are read first and then all slots are filled.
    parallelFor(m_points.size(), [&](std::size_t place) {
        const QByteArrayView name = hashes[place] || !m_points[place] ? QByteArrayView() : m_points[place]->rawName();
        if (!name.isEmpty())
            hashes[place] = hashOf(name);
    });
    for (quint32 place = 0; place < m_points.size(); ++place) {
        if (hashes[place])
            enter(place, hashes[place]);
    }
}

CgPoint *CgPointCollection::append(std::unique_ptr<CgPoint> point)
{
    if (std::size_t(m_count) * 2 + 64 < m_points.size()) {
        std::erase(m_points, nullptr);
        m_slots.clear();
    }
    m_points.push_back(point.get());
    ++m_count;
    if (!m_slots.empty())
        index(quint32(m_points.size() - 1));
    return point.release();
}

std::unique_ptr<CgPoint> CgPointCollection::take(CgPoint *point)
{
    const std::size_t place = placeOf(point);
    if (place == m_points.size())
        return nullptr;
    unindex(quint32(place));
    m_points[place] = nullptr;
    --m_count;
    return std::unique_ptr<CgPoint>(point);
}

void CgPointCollection::rename(CgPoint *point, const QString &name)
{
    const std::size_t place = placeOf(point);
    if (place == m_points.size())
        return;
    unindex(quint32(place));
    point->setName(name);
    index(quint32(place));
}

void CgPoints::writeContent(FStream &out) const
{
    // Points of the project's table are written in the form that other programs expect; those of a file as they were
    // read.
    for (const CgPoint *point : m_points)
        hasBits(loaded) ? point->toXml(out) : point->CgPoint::toXml(out);
    Element::writeContent(out);
}

void CgPoints::Copy(const Object &other)
{
    Element::Copy(other);
    const auto set = dynamic_cast<const CgPoints *>(&other);
    if (!set || set == this)
        return;
    m_points.clear();
    for (const CgPoint *point : set->m_points)
        m_points.append(copyOf(*point));
}

std::unique_ptr<CgPoint> CgPoints::copyOf(const CgPoint &point)
{
    auto copy = newPoint();
    copy->DoubleCollection::Copy(point);
    copy->raiseBits(complete);
    return copy;
}

void CgPoints::convertUnits(const UnitChange &change)
{
    Element::convertUnits(change);
    for (CgPoint *point : m_points)
        point->convertUnits(change);
}
