// What a replay knows of the bases that positions were measured from.
#include "coordsys/earthcentred.h"
#include "coordsys/localtransformation.h"
#include "job/replay/rawreplay.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double metresPerDegree = 111320;

/// In plan.
bool isSamePlace(const GeodeticPosition &one, const GnssPosition &other)
{
    constexpr double sameMetres = 0.002; // records and fields round
    const double north = (one.latitude - other.latitude) * metresPerDegree,
                 east = (one.longitude - other.longitude) * metresPerDegree * std::cos(one.latitude * M_PI / 180);
    return std::hypot(north, east) < sameMetres;
}

QString valueOf(const QByteArray &statistics, QByteArrayView key)
{
    const qsizetype at = statistics.indexOf(key);
    if (at < 0)
        return {};
    const qsizetype begin = at + key.size(), end = statistics.indexOf(',', begin);
    return QString::fromUtf8(statistics.sliced(begin, (end < 0 ? statistics.size() : end) - begin));
}

} // namespace

void RawReplay::readAntenna(Fields fields)
{
    int device = 0;
    double measured = 0, toPhaseCentre = 0;
    if (!fields.number(1, "DC", device) || !fields.number(2, "MA", measured) || !fields.number(4, "RA", toPhaseCentre)
        || !isDefined(measured + toPhaseCentre))
        return;
    const auto metres
        = [this](double length) { return m_state.units.ConvertDistance(length, unit::Display, unit::Metre); };
    (device == 1 ? m_baseAntenna : m_roverAntenna) = {metres(measured), metres(toPhaseCentre)};
}

void RawReplay::readBase(Fields fields, GnssPosition &position)
{
    BaseSites::Said said;
    said.mark = {PositionConverted, position.latitude, position.longitude,
        m_state.units.ConvertDistance(position.height, unit::Display, unit::Metre), {}};
    said.antennaHeight = m_baseAntenna.toPhaseCentre;
    said.measuredHeight = m_baseAntenna.measured;
    said.line = m_result.lines;
    said.fit = m_state.station.localization;
    QByteArrayView point;
    if (fields.text(1, "PN", point) && point != "0")
        said.point = nameOf(point);
    if (m_mode == ReplayMode::ReprocessPositions && m_positions) {
        PositionConverter &recorded = m_positions->recorded();
        recorded.follow(m_state);
        const bool isOnGrid = m_baseNote && m_baseNote->isOnGrid;
        if (isOnGrid)
            findBasesOfPairs();
        said.placedFrom = m_result.baseBehind(said, isOnGrid, m_state);
    }
    position.base = {m_result.bases.say(said, std::exchange(m_baseNote, std::nullopt)), true};
    m_reference.clear();
    m_lastReference = {};
}

void RawReplay::readBaseline(Fields fields)
{
    PntXYZ vector;
    if (m_reference.isEmpty() || !fields.number(3, "DX", vector.x) || !fields.number(4, "DY", vector.y)
        || !fields.number(5, "DZ", vector.z))
        return;
    for (double *part : {&vector.x, &vector.y, &vector.z})
        *part = m_state.units.ConvertDistance(*part, unit::Display, unit::Metre);
    m_baseline = vector;
}

/// Some receivers tell only the vector from there.
std::optional<GeodeticPosition> RawReplay::heardBase() const
{
    const CSurveyUtility &units = m_state.units;
    const auto angle = [&](QByteArrayView key, int form) {
        return units.RecallDirection(valueOf(m_reference, key), form, unit::Degrees, false).value_or(undefined);
    };
    GeodeticPosition antenna{PositionConverted, angle("RefLat=", unit::Latitude), angle("RefLon=", unit::Longitude),
        units.RecallDistance(valueOf(m_reference, "RefHgt="), 0, unit::Metre, false).value_or(undefined), {}};
    if (isDefined(antenna.latitude + antenna.longitude + antenna.height))
        return antenna;
    if (!m_baseline)
        return std::nullopt;
    const GnssPosition &mark = m_state.position;
    antenna = {PositionConverted, mark.latitude, mark.longitude,
        units.ConvertDistance(mark.height, unit::Display, unit::Metre) + m_roverAntenna.toPhaseCentre, {}};
    return shifted(antenna, {-m_baseline->x, -m_baseline->y, -m_baseline->z});
}

/// That of the position which the next point has.
BaseTie RawReplay::findBase()
{
    if (m_state.position.base.isMark || m_reference.isEmpty())
        return m_state.position.base;
    const bool isTold = !m_reference.contains("RefLat=,") && m_reference.contains("RefLat=");
    if (!isTold || m_reference != m_lastReference.first) {
        const auto heard = heardBase();
        m_lastReference = {m_reference, heard ? m_result.bases.heard(*heard) : BaseTie::ofOthers};
    }
    m_reference.clear();
    return BaseTie{m_lastReference.second};
}

GnssPosition RawReplay::nextPosition()
{
    if (!m_hasPosition)
        return {};
    m_state.position.base = findBase();
    return positionOfPoint().value_or(GnssPosition());
}

/// To where they lie by all that was said of their bases since. Offsets are short enough to go along as they are.
void RawReplay::carryPositions()
{
    if (m_result.bases.last() < 1) // nothing was said twice
        return;
    const auto carried = [this](const GnssPosition &position) {
        return isDefined(position.latitude) ? m_result.bases.carried(position, m_state.units) : position;
    };
    for (auto *positions : {&m_result.positions, &m_result.positionsInHeight}) {
        for (GnssPosition &position : *positions)
            position = carried(position);
    }
    for (GnssPosition &position : m_measured)
        position = carried(position);
    for (ReplayedStake &stake : m_result.stakes)
        stake.position = stake.position ? std::optional(carried(*stake.position)) : std::nullopt;
    for (Reprocessed &measured : m_reprocessed) {
        if (!measured.position || m_result.bases.shiftOf(measured.position->base).x == 0)
            continue;
        measured.position = carried(*measured.position);
        measured.place = m_positions ? placeOf(*measured.position, *m_positions) : std::nullopt;
    }
    for (QList<Measured> &steps : m_formerPositions) {
        for (Measured &step : steps) {
            for (auto *position : {&step.position, &step.inHeight}) {
                if (*position)
                    *position = carried(**position);
            }
        }
    }
}

std::optional<GnssPosition> ReplayResult::meanOf(const QStringList &points) const
{
    GnssPosition mean{.latitude = 0, .longitude = 0, .height = 0};
    for (const QString &point : points) {
        const GnssPosition measured = positions.value(point);
        if (!isDefined(measured.latitude) || (&point != &points.front() && measured.base.said != mean.base.said))
            return std::nullopt;
        mean.base = measured.base;
        mean.latitude += measured.latitude / double(points.size());
        mean.longitude += measured.longitude / double(points.size());
        mean.height += measured.height / double(points.size());
    }
    return points.isEmpty() ? std::nullopt : std::optional(mean);
}

int ReplayResult::baseBehind(const BaseSites::Said &base, bool isOnGrid, const JobState &job) const
{
    const auto measured = positions.constFind(base.point);
    if (measured != positions.cend() && isSamePlace(base.mark, bases.carried(*measured, job.units)))
        return measured->base.said;
    for (const structPntPairs &pair : job.localizationPoints) {
        const auto of = basesOfPairs.constFind(pair.point.name);
        if (isOnGrid && !IsIdentity(base.fit) && pair.usage != PairNotUsed && of != basesOfPairs.cend())
            return of->said;
    }
    return BaseTie::ofOthers;
}

/// Where a pair of the local transformation was measured.
GeodeticPosition RawReplay::placeOf(const structPntPairs &pair) const
{
    PositionConverter &recorded = m_positions->recorded();
    recorded.follow(m_state);
    PntXYZ source = sourceOf(pair);
    source.z = isDefined(source.z) ? source.z : 0;
    return recorded.toWgs84(TransformPoint(m_state.station.localization, source));
}

/// It may have been measured just now, without a point of its own. Or the base's own mark is this known point. One that
/// is told again was measured before it was told first, whoever has been there since.
void RawReplay::notePair(const structPntPairs &pair, bool isToldAgain)
{
    GnssPosition &last = m_state.position;
    if (last.base.isMark) {
        if (usesPlan(pair.usage) && m_positions && isSamePlace(placeOf(pair), last))
            m_result.bases.tie(last.base.said, pair.point.name);
    } else if (std::exchange(m_hasPosition, false) && m_mode == ReplayMode::ReprocessPositions) {
        last.base = findBase();
        m_measured.push_back(last);
    }
    if (isToldAgain && m_measuredBeforePairs.contains(pair.point.name))
        return;
    m_measuredBeforePairs[pair.point.name] = m_measured.size();
    if (!m_measured.empty() && m_positions && isSamePlace(placeOf(pair), m_measured.back()))
        m_positionsOfPairs[pair.point.name] = m_measured.size() - 1;
}

/// A pair may be taken from any measured point on the map, long after, so it is looked for among all. Where it was just
/// measured, others may lie there, too.
void RawReplay::findBasesOfPairs()
{
    m_result.basesOfPairs.clear();
    if (!m_positions || m_result.bases.isEmpty())
        return;
    for (const structPntPairs &pair : m_state.localizationPoints) {
        const GeodeticPosition place = placeOf(pair);
        const auto above = m_positionsOfPairs.constFind(pair.point.name);
        if (above != m_positionsOfPairs.cend() && isSamePlace(place, m_measured[*above])) {
            m_result.basesOfPairs.insert(pair.point.name, m_measured[*above].base);
            continue;
        }
        const std::size_t since = m_measured.size() - m_measuredBeforePairs.value(pair.point.name, m_measured.size());
        const auto from = std::find_if(m_measured.rbegin() + std::ptrdiff_t(since), m_measured.rend(),
            [&](const GnssPosition &measured) { return isSamePlace(place, measured); });
        if (from != m_measured.rend())
            m_result.basesOfPairs.insert(pair.point.name, from->base);
        for (int said = 0; from == m_measured.rend() && said <= m_result.bases.last(); ++said) {
            const GeodeticPosition mark = m_result.bases.now(said).mark;
            if (isSamePlace(place, {mark.latitude, mark.longitude}))
                m_result.basesOfPairs.insert(pair.point.name, {said, true});
        }
    }
}

/// Its pairs were measured from this base, or from one that fits it. Where nobody knows what they were measured from,
/// they belong to what was measured last.
bool RawReplay::fitsTransformation(const BaseTie &base) const
{
    const BaseSites &bases = m_result.bases;
    bool isKnown = false;
    for (const structPntPairs &pair : m_state.localizationPoints) {
        const auto of = m_result.basesOfPairs.constFind(pair.point.name);
        if (pair.usage == PairNotUsed || of == m_result.basesOfPairs.cend())
            continue;
        if (bases.fit(of->said, base.said))
            return true;
        isKnown = true;
    }
    return !isKnown && (m_measured.empty() || bases.fit(m_measured.back().base.said, base.said));
}
