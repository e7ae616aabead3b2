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

GeodeticPosition receivedBasePosition(const GnssPointRecord &measured)
{
    const auto &[x, y, z] = measured.baseline;
    if (const auto &told = measured.reference; told && isDefined(told->latitude))
        return {PositionConverted, told->latitude, told->longitude, told->height, {}};
    return shifted({PositionConverted, measured.latitude, measured.longitude, measured.height, {}}, {-x, -y, -z});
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
    writeBaseNote(records, {corrects.number < 0 ? BaseNote::Anew : BaseNote::SameBase, isAverage, corrects, isOnGrid});
    records.WriteAntenna(records.fromMetres(antennaHeight), records.fromMetres(measuredHeight), false, antenna);
    Pnt stoodOn;
    stoodOn.name = point;
    records.WriteBasePosition(stoodOn, mark.latitude, mark.longitude, records.fromMetres(mark.height));
}

int GnssBases::say(const RecordedBase &said, const BaseNote &note)
{
    const int number = last() + 1;
    Word word{said, number, number};
    word.isAverage = note.isAverage;
    word.isOnGrid = note.isOnGrid;
    const bool isKnown = note.how != BaseNote::Anew && note.of.number >= 0 && note.of.number < number
        && std::abs(m_records[note.of.number].mark.latitude - note.of.latitude) < sameDegrees
        && std::abs(m_records[note.of.number].mark.longitude - note.of.longitude) < sameDegrees;
    if (isKnown && note.how != BaseNote::SameMark)
        word.setup = m_records[note.of.number].setup;
    if (isKnown && note.how != BaseNote::OtherMark)
        word.site = m_records[note.of.number].site;
    if (word.setup == number)
        m_foundBases.clear();
    m_records.push_back(word);
    return number;
}

void GnssBases::rename(const QString &oldName, const QString &newName)
{
    for (Word &each : m_records) {
        if (each.point == oldName)
            each.point = newName;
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
    for (const auto &[before, said] : m_foundBases) {
        if (lengthOf(difference(place, before)) < sameBroadcastMetres)
            return said;
    }
    m_foundBases.emplace_back(place, find(antenna));
    return m_foundBases.back().second;
}

/// Returns the last record of the latest set-up at this position, or an earlier record of that set-up if the base still
/// sends its height.
int GnssBases::find(const GeodeticPosition &antenna) const
{
    const auto isSent = [&](const Word &word) {
        const double above = antenna.height - word.mark.height;
        return std::abs(above) < sameBroadcastMetres || std::abs(above - word.antennaHeight) < sameBroadcastMetres;
    };
    int found = PositionBase::outsideProject;
    for (int said = last(); said >= 0; --said) {
        const GeodeticPosition &mark = m_records[said].mark;
        GeodeticPosition level = antenna;
        level.height = mark.height;
        const bool isThere
            = metresBetween(level, mark) <= sameMetres && std::abs(antenna.height - mark.height) <= highestTripod;
        const auto isBetter = [&](const Word &word, const Word &last) {
            return word.setup > last.setup || (word.setup == last.setup && isSent(word) && !isSent(last));
        };
        if (isThere && (found < 0 || isBetter(m_records[said], m_records[found])))
            found = said;
    }
    return found;
}

const GnssBases::Word &GnssBases::lastOf(int Word::*which, int value) const
{
    return *std::find_if(m_records.rbegin(), m_records.rend(), [=](const Word &word) { return word.*which == value; });
}

PntXYZ GnssBases::shiftOf(const PositionBase &measured) const
{
    if (measured.said < 0)
        return {0, 0, 0};
    const auto placeOf = [&measured](const RecordedBase &base) {
        GeodeticPosition place = base.mark;
        place.height += measured.isMark ? 0 : base.antennaHeight;
        return earthCentred(place);
    };
    return difference(placeOf(now(measured.said)), placeOf(m_records[measured.said]));
}

GnssPosition GnssBases::carried(GnssPosition position, const CSurveyUtility &units) const
{
    const PntXYZ shift = shiftOf(position.base);
    if (shift.x == 0 && shift.y == 0 && shift.z == 0)
        return position;
    const GeodeticPosition before{PositionConverted, position.latitude, position.longitude,
        units.ConvertDistance(position.height, unit::Display, unit::Metre), {}};
    const GeodeticPosition now = shifted(before, shift);
    position.latitude = now.latitude;
    position.longitude = now.longitude;
    position.height = units.ConvertDistance(now.height, unit::Metre, unit::Display);
    return position;
}

RecordedBase GnssBases::now(int said) const
{
    const Word &setup = lastOf(&Word::setup, m_records[said].setup);
    RecordedBase base = lastOf(&Word::site, setup.site);
    base.antennaHeight = setup.antennaHeight;
    base.measuredHeight = setup.measuredHeight;
    base.corrects = {int(&setup - m_records.data()), setup.mark.latitude, setup.mark.longitude};
    return base;
}

std::vector<int> GnssBases::setups() const
{
    std::vector<int> setups;
    for (int said = 0; said <= last(); ++said) {
        if (m_records[said].setup == said)
            setups.push_back(int(&lastOf(&Word::setup, said) - m_records.data()));
    }
    return setups;
}
