// The part of RawReplay that finds the bases from which positions were measured.
#include "coordsys/earthcentred.h"
#include "job/replay/rawreplay.h"

namespace {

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
    const auto metres = [this](double length) { return m_state.units.toMetres(length); };
    (device == 1 ? m_baseAntenna : m_roverAntenna) = {metres(measured), metres(toPhaseCentre)};
}

void RawReplay::readBase(Fields fields, GnssPosition &position)
{
    RecordedBase baseRecord{.antennaHeight = m_baseAntenna.toPhaseCentre, .measuredHeight = m_baseAntenna.measured};
    baseRecord.mark = geodeticOf(position, m_state.units);
    baseRecord.line = m_result.lines;
    QByteArrayView point;
    if (fields.text(1, "PN", point) && (point != "0" || (m_note && m_note->kind == ReplayNote::BacksightZero)))
        baseRecord.point = nameOf(point);
    position.base = {m_result.bases.add(baseRecord, m_baseNote.value_or(BaseNote())), true};
    m_baseNote.reset();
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
        *part = m_state.units.toMetres(*part);
    m_baseline = vector;
}

/// Returns the base's position from the statistics of the next GNSS point or, since some receivers report no more, from
/// the vector to the base; nullopt without either.
std::optional<GeodeticPosition> RawReplay::receivedBasePosition() const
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
        units.toMetres(mark.height) + m_roverAntenna.toPhaseCentre, {}};
    return shifted(antenna, {-m_baseline->x, -m_baseline->y, -m_baseline->z});
}

/// Returns the base of the position that belongs to the next point.
PositionBase RawReplay::findBase()
{
    if (m_state.position.base.isMark || m_reference.isEmpty())
        return m_state.position.base;
    const bool isTold = !m_reference.contains("RefLat=,") && m_reference.contains("RefLat=");
    if (!isTold || m_reference != m_lastReference.first) {
        const auto received = receivedBasePosition();
        m_lastReference = {m_reference, received ? m_result.bases.findBase(*received) : PositionBase::outsideProject};
    }
    m_reference.clear();
    return PositionBase{m_lastReference.second};
}

/// Moves all positions along with their bases, which may have been corrected since. Offsets are short enough to move
/// with them unchanged.
void RawReplay::carryPositions()
{
    if (m_result.bases.last() < 1) // a correction takes a second BP record
        return;
    for (GnssPosition &position : m_result.positions) {
        if (isDefined(position.latitude))
            position = m_result.bases.carried(position, m_state.units);
    }
}

/// Notes from which base a pair of the local transformation was measured: that of the last position. A pair that is
/// only repeated keeps its base.
void RawReplay::notePair(const QString &name, bool isRepeated)
{
    if (std::exchange(m_hasPosition, false) && !m_state.position.base.isMark)
        m_state.position.base = findBase();
    const PositionBase last = m_state.position.base;
    const auto known = m_result.basesOfPairs.constFind(name);
    if (known == m_result.basesOfPairs.cend())
        m_result.basesOfPairs.insert(name, last);
    else if (!isRepeated)
        m_result.basesOfPairs.insert(name, {last.baseRecord, last.isMark && known->isMark});
}
