#include "job/replay/basesites.h"

#include "coordsys/earthcentred.h"
#include "job/raw/rawwriter.h"
#include "units/surveyutility.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double sameMetres = 0.01; // receivers round what they tell
constexpr double sameBroadcastMetres = 0.004;
constexpr double highestTripod = 5; // some tell the mark, others the antenna's reference point or its phase centre
constexpr double sameDegrees = 1e-10; // of eleven decimals
constexpr double roundingMetres = 0.001; // of recorded heights

} // namespace

GeodeticPosition heardBase(const GnssPointRecord &measured)
{
    const auto &[x, y, z] = measured.baseline;
    if (const auto &told = measured.reference; told && isDefined(told->latitude))
        return {PositionConverted, told->latitude, told->longitude, told->height, {}};
    return shifted({PositionConverted, measured.latitude, measured.longitude, measured.height, {}}, {-x, -y, -z});
}

int BaseSites::say(const Said &said, const std::optional<BaseNote> &note)
{
    const auto next
        = [this](int Word::*which) { return m_said.empty() ? 0 : std::ranges::max(m_said, {}, which).*which + 1; };
    Word word{said, next(&Word::setup), next(&Word::site)};
    word.pointNow = said.point;
    word.isAverage = note && note->isAverage;
    word.isOnGrid = note && note->isOnGrid;
    const BaseNote::How how = note ? note->how : BaseNote::Anew;
    const bool isKnown = how != BaseNote::Anew && has(note->of);
    if (isKnown && how == BaseNote::OtherMark)
        word.site = siteAt(word).value_or(word.site);
    else if (isKnown)
        word.site = siteOf(note->of.number);
    const bool isSameBase = how == BaseNote::SameBase || how == BaseNote::OtherMark;
    const Word *before = isKnown && isSameBase ? &m_said[note->of.number] : nullptr;
    if (before)
        word.setup = before->setup;
    else
        m_heard.clear();
    word.averagedBy = averagedBy(word);
    word.placedFrom = averageBehind(said.placedFrom);
    m_said.push_back(word);
    return last();
}

/// A mark keeps its first average until its place is known.
int BaseSites::averagedBy(const Word &word) const
{
    const auto before = std::find_if(
        m_said.rbegin(), m_said.rend(), [&word](const Word &earlier) { return earlier.site == word.site; });
    return !word.isAverage ? -1 : before == m_said.rend() ? word.setup : before->averagedBy;
}

/// The last word on the mark whose average has brought its errors into this place; none behind a place that is known.
int BaseSites::averageBehind(int said) const
{
    for (std::size_t marks = 0; said >= 0 && marks < m_said.size(); ++marks) { // corrections may have made a ring
        const Word &mark = lastOf(&Word::site, siteOf(said));
        if (mark.isAverage || isSameMark(mark.placedFrom, said))
            return int(&mark - m_said.data());
        said = mark.placedFrom;
    }
    return said;
}

/// That of a base which is known there by now.
std::optional<int> BaseSites::siteAt(const Said &said) const
{
    for (int number = last(); number >= 0; --number) {
        const GeodeticPosition &mark = now(number).mark;
        if (std::abs(mark.latitude - said.mark.latitude) < sameDegrees
            && std::abs(mark.longitude - said.mark.longitude) < sameDegrees)
            return siteOf(number);
    }
    return std::nullopt;
}

bool BaseSites::has(const BaseReference &said) const
{
    return said.number >= 0 && said.number <= last()
        && std::abs(m_said[said.number].mark.latitude - said.latitude) < sameDegrees
        && std::abs(m_said[said.number].mark.longitude - said.longitude) < sameDegrees
        && (!isDefined(said.antennaHeight) || hadHeight(m_said[said.number].setup, said.antennaHeight));
}

/// By what was ever said of it.
bool BaseSites::hadHeight(int setup, double antennaHeight) const
{
    return std::ranges::any_of(m_said, [&](const Word &word) {
        return word.setup == setup && std::abs(word.antennaHeight - antennaHeight) < roundingMetres;
    });
}

void BaseSites::tie(int said, const QString &knownPoint)
{
    const int site = m_said[said].site;
    for (auto &[point, tied] : m_tied) {
        if (point != knownPoint)
            continue;
        for (Word &each : m_said) {
            if (each.site == tied)
                each.site = site;
        }
        tied = site;
        return;
    }
    m_tied.emplace_back(knownPoint, site);
}

void BaseSites::rename(const QString &oldName, const QString &newName)
{
    for (Word &each : m_said) {
        if (each.pointNow == oldName)
            each.pointNow = newName;
    }
}

int BaseSites::heard(const GeodeticPosition &antenna)
{
    const PntXYZ place = earthCentred(antenna);
    for (const auto &[before, said] : m_heard) {
        if (lengthOf(difference(place, before)) < sameBroadcastMetres)
            return said;
    }
    m_heard.emplace_back(place, find(antenna));
    return m_heard.back().second;
}

/// What was said last of the last set-up there, unless it sends just what was said before.
int BaseSites::find(const GeodeticPosition &antenna) const
{
    const auto isSent = [&](const Word &word) {
        const double above = antenna.height - word.mark.height;
        return std::abs(above) < sameBroadcastMetres || std::abs(above - word.antennaHeight) < sameBroadcastMetres;
    };
    int found = BaseTie::ofOthers;
    for (int said = last(); said >= 0; --said) {
        const GeodeticPosition &mark = m_said[said].mark;
        GeodeticPosition level = antenna;
        level.height = mark.height;
        const bool isThere
            = metresBetween(level, mark) <= sameMetres && std::abs(antenna.height - mark.height) <= highestTripod;
        const auto isBetter = [&](const Word &word, const Word &last) {
            return word.setup > last.setup || (word.setup == last.setup && isSent(word) && !isSent(last));
        };
        if (isThere && (found < 0 || isBetter(m_said[said], m_said[found])))
            found = said;
    }
    return found;
}

const BaseSites::Word &BaseSites::lastOf(int Word::*which, int value) const
{
    int until = last();
    while (m_said[until].*which != value)
        --until;
    return m_said[until];
}

/// As it is known by now: the mark by any of its set-ups, the height by its own.
PntXYZ BaseSites::antennaOf(int said) const
{
    GeodeticPosition place = lastOf(&Word::site, siteOf(said)).mark;
    place.height += lastOf(&Word::setup, m_said[said].setup).antennaHeight;
    return earthCentred(place);
}

PntXYZ BaseSites::shiftOf(const BaseTie &measured) const
{
    if (measured.said < 0)
        return {0, 0, 0};
    const Word &base = m_said[measured.said];
    if (measured.isMark)
        return difference(earthCentred(lastOf(&Word::site, base.site).mark), earthCentred(base.mark));
    GeodeticPosition then = base.mark;
    then.height += base.antennaHeight;
    return difference(antennaOf(measured.said), earthCentred(then));
}

GnssPosition BaseSites::carried(GnssPosition position, const CSurveyUtility &units) const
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

BaseSites::Said BaseSites::now(int said) const
{
    const Word &mark = lastOf(&Word::site, siteOf(said));
    const Word &setup = lastOf(&Word::setup, m_said[said].setup);
    Said base = mark;
    base.antennaHeight = setup.antennaHeight;
    base.measuredHeight = setup.measuredHeight;
    base.isOwnAverage = mark.averagedBy == setup.setup;
    return base;
}

BaseReference BaseSites::reference(int said) const
{
    return {said, m_said[said].mark.latitude, m_said[said].mark.longitude, m_said[said].antennaHeight};
}

std::optional<BaseReference> BaseSites::known(const BaseReference &said) const
{
    if (has(said))
        return said;
    for (int number = last(); number >= 0; --number) {
        if (has({number, said.latitude, said.longitude, said.antennaHeight}))
            return reference(number);
    }
    return std::nullopt;
}

std::vector<int> BaseSites::setups() const
{
    std::vector<int> setups;
    for (const Word &each : m_said) {
        if (each.setup == int(setups.size()))
            setups.push_back(0);
        setups[std::size_t(each.setup)] = int(&each - m_said.data());
    }
    return setups;
}

bool BaseSites::isSameMark(int one, int other) const { return one >= 0 && other >= 0 && siteOf(one) == siteOf(other); }

bool BaseSites::fit(int one, int other) const
{
    return one == other || isSameMark(one, other) || averageBehind(one) == averageBehind(other);
}

void writeBase(
    RawWriter &records, const BaseNote &note, const BaseSites::Said &base, const std::optional<AntennaNote> &antenna)
{
    const auto shown = [&](double metres) { return records.fromMetres(metres); };
    writeBaseNote(records, note);
    records.WriteAntenna(shown(base.antennaHeight), shown(base.measuredHeight), false, antenna);
    Pnt point;
    point.name = base.point;
    records.WriteBasePosition(point, base.mark.latitude, base.mark.longitude, shown(base.mark.height));
}
