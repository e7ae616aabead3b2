#include "job/replay/gnssbases.h"

#include "coordsys/earthcentred.h"
#include "job/raw/rawwriter.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double sameMetres = 0.01; // receivers round the position of the base
constexpr double sameBroadcastMetres = 0.004;
constexpr double highestTripod = 5; // metres: some receivers report the mark's height, others the antenna's
constexpr double sameDegrees = 1e-10; // records have eleven decimals

} // namespace

GeodeticPosition geodeticOf(const GnssPosition &measured, const CSurveyUtility &units)
{
    return {PositionConverted, measured.latitude, measured.longitude, units.toMetres(measured.height), {}};
}

GeodeticPosition receivedBasePosition(const GnssPointRecord &measured)
{
    const auto &[x, y, z] = measured.baseline;
    if (const auto &reference = measured.reference; reference && isDefined(reference->latitude))
        return {PositionConverted, reference->latitude, reference->longitude, reference->height, {}};
    // The vector ends at the rover's antenna, not at the mark below it.
    const double antenna = measured.height + measured.antennaHeight;
    return shifted({PositionConverted, measured.latitude, measured.longitude, antenna, {}}, {-x, -y, -z});
}

void RecordedBase::correctHeight(double measured, double toPhaseCentre)
{
    if (isAverage)
        mark.height += antennaHeight - toPhaseCentre;
    measuredHeight = measured;
    antennaHeight = toPhaseCentre;
}

void RecordedBase::write(RawWriter &records) const
{
    writeBaseNote(
        records, {corrects.number < 0 ? BaseNote::NewSetup : BaseNote::SameBase, isAverage, corrects, isOnGrid});
    records.WriteAntenna(records.fromMetres(antennaHeight), records.fromMetres(measuredHeight), false, antenna);
    Pnt stoodOn;
    stoodOn.name = point;
    records.WriteBasePosition(stoodOn, mark.latitude, mark.longitude, records.fromMetres(mark.height));
}

int GnssBases::add(const RecordedBase &baseRecord, const BaseNote &note)
{
    const int number = last() + 1;
    Entry entry{baseRecord, number, number};
    entry.isAverage = note.isAverage;
    entry.isOnGrid = note.isOnGrid;
    const bool isKnown = note.how != BaseNote::NewSetup && note.of.number >= 0 && note.of.number < number
        && std::abs(m_records[note.of.number].mark.latitude - note.of.latitude) < sameDegrees
        && std::abs(m_records[note.of.number].mark.longitude - note.of.longitude) < sameDegrees;
    if (isKnown && note.how != BaseNote::SameMark)
        entry.setup = m_records[note.of.number].setup;
    if (isKnown && note.how != BaseNote::OtherMark)
        entry.site = m_records[note.of.number].site;
    if (entry.setup == number)
        m_foundBases.clear();
    m_records.push_back(entry);
    return number;
}

void GnssBases::rename(const QString &oldName, const QString &newName)
{
    for (Entry &each : m_records) {
        if (each.point == oldName)
            each.point = newName;
    }
}

void GnssBases::endPoint(const QString &name, const PositionBase &own)
{
    for (int baseRecord = 0; baseRecord <= last(); ++baseRecord) {
        if (m_records[baseRecord].point == name && !(own.isMark && own.baseRecord == baseRecord))
            m_records[baseRecord].point.clear();
    }
}

GnssBases GnssBases::before(int number) const
{
    GnssBases sites = *this;
    sites.m_records.resize(std::clamp<std::size_t>(number, 0, m_records.size()));
    return sites;
}

int GnssBases::findBase(const GeodeticPosition &antenna)
{
    const PntXYZ place = earthCentred(antenna);
    for (const auto &[before, baseRecord] : m_foundBases) {
        if (lengthOf(difference(place, before)) < sameBroadcastMetres)
            return baseRecord;
    }
    m_foundBases.emplace_back(place, find(antenna));
    return m_foundBases.back().second;
}

/// Returns the record with which the base at this position was started: the first one of its latest set-up that has the
/// height that was sent, or else the last one.
int GnssBases::find(const GeodeticPosition &antenna) const
{
    const auto isSent = [&](const Entry &entry) {
        const double above = antenna.height - entry.mark.height;
        return std::abs(above) < sameBroadcastMetres || std::abs(above - entry.antennaHeight) < sameBroadcastMetres;
    };
    int found = PositionBase::outsideProject;
    for (int baseRecord = last(); baseRecord >= 0; --baseRecord) {
        const GeodeticPosition &mark = m_records[baseRecord].mark;
        GeodeticPosition level = antenna;
        level.height = mark.height;
        const bool isThere
            = metresBetween(level, mark) <= sameMetres && std::abs(antenna.height - mark.height) <= highestTripod;
        const auto isBetter = [&](const Entry &entry, const Entry &last) {
            return entry.setup > last.setup || (entry.setup == last.setup && isSent(entry));
        };
        if (isThere && (found < 0 || isBetter(m_records[baseRecord], m_records[found])))
            found = baseRecord;
    }
    return found;
}

const GnssBases::Entry &GnssBases::lastOf(int Entry::*which, int value) const
{
    return *std::find_if(
        m_records.rbegin(), m_records.rend(), [=](const Entry &entry) { return entry.*which == value; });
}

PntXYZ GnssBases::shiftOf(const PositionBase &measured) const
{
    if (measured.baseRecord < 0)
        return {0, 0, 0};
    const auto placeOf = [&measured](const RecordedBase &base) {
        GeodeticPosition place = base.mark;
        place.height += measured.isMark ? 0 : base.antennaHeight;
        return earthCentred(place);
    };
    return difference(placeOf(now(measured.baseRecord)), placeOf(m_records[measured.baseRecord]));
}

GnssPosition GnssBases::carried(GnssPosition position, const CSurveyUtility &units) const
{
    const PntXYZ shift = shiftOf(position.base);
    if (shift.x == 0 && shift.y == 0 && shift.z == 0)
        return position;
    const GeodeticPosition now = shifted(geodeticOf(position, units), shift);
    position.latitude = now.latitude;
    position.longitude = now.longitude;
    position.height = units.fromMetres(now.height);
    return position;
}

RecordedBase GnssBases::now(int baseRecord) const
{
    const Entry &setup = lastOf(&Entry::setup, m_records[baseRecord].setup);
    RecordedBase base = lastOf(&Entry::site, setup.site);
    base.antennaHeight = setup.antennaHeight;
    base.measuredHeight = setup.measuredHeight;
    base.corrects = {int(&setup - m_records.data()), setup.mark.latitude, setup.mark.longitude};
    return base;
}

std::vector<int> GnssBases::setups() const
{
    std::vector<int> setups;
    for (int baseRecord = 0; baseRecord <= last(); ++baseRecord) {
        if (m_records[baseRecord].setup == baseRecord)
            setups.push_back(int(&lastOf(&Entry::setup, baseRecord) - m_records.data()));
    }
    return setups;
}
