#include "job/points/ellipsoidalheight.h"

#include "job/points/pointstore.h"
#include "job/raw/gnsspointrecord.h"
#include "job/replay/rawreplay.h"

#include <cmath>

static bool isSameHeight(double elevation, double heightMetres, const CSurveyUtility &units)
{
    constexpr double roundingMetres = 0.001;
    return std::abs(units.toMetres(elevation) - heightMetres) < roundingMetres;
}

bool EllipsoidalPoints::contains(const CgPointQM &point)
{
    if (!point.hasGeodetic())
        return false;
    readNewBases();
    return containsCached(point);
}

bool EllipsoidalPoints::containsCached(const CgPointQM &point) const
{
    return point.hasGeodetic() && isSameHeight(point.getElevation(), point.getHeight(), m_units)
        && !m_fromGrid.contains(point.getName());
}

bool EllipsoidalPoints::contains(double elevation, double heightMetres, const GnssPointRecord &measured)
{
    if (!isSameHeight(elevation, heightMetres, m_units))
        return false;
    if (hasNewBases()) // the points that were measured from the bases do not matter here
        readBases();
    if (!m_hasGrid)
        return true;
    GnssBases bases = m_bases; // a copy: findBase() caches each position, which may differ by epoch
    const int base = bases.findBase(receivedBasePosition(measured));
    return base < 0 || !bases.now(base).isOnGrid;
}

/// Returns whether the record gives a position, or may rename a point that has one.
static bool isAboutPositions(QByteArrayView record)
{
    constexpr QByteArrayView beginnings[] = {"EP,", "BP,", "GS,", "GK,", "--QM:Rename,"};
    return std::ranges::any_of(beginnings, [&](QByteArrayView beginning) { return record.startsWith(beginning); });
}

/// Returns whether the records have new bases. Most projects have no bases, and then their many records are not read
/// again after each new point.
bool EllipsoidalPoints::hasNewBases()
{
    const CTDSRaw &raw = m_points.raw();
    if (raw.fileName() == m_file && raw.size() == m_searched)
        return false;
    const qint64 from = std::exchange(m_file, raw.fileName()) == m_file && m_searched < raw.size() ? m_searched : 0;
    bool hasNew = from == 0 && m_hasGrid;
    m_searched = raw.size();
    m_hasNewPositions |= from == 0;
    const auto search = [&](qint64, QByteArrayView record, bool) {
        hasNew |= record.startsWith("--Base,");
        m_hasNewPositions = m_hasNewPositions || (m_hasGrid && isAboutPositions(record));
    };
    return raw.readRecords(search, from).has_value() || hasNew;
}

void EllipsoidalPoints::readNewBases()
{
    if (hasNewBases() || (m_hasGrid && m_hasNewPositions))
        readBases();
}

void EllipsoidalPoints::readBases()
{
    ReplayResult replayed;
    std::ignore = m_points.raw().Replay(ReplayMode::RestoreState, replayed); // if this fails, no bases are known
    takeBases(replayed);
}

void EllipsoidalPoints::takeBases(const ReplayResult &replayed)
{
    m_file = m_points.raw().fileName();
    m_searched = m_points.raw().size();
    m_hasNewPositions = false;
    m_fromGrid.clear();
    m_hasGrid = false;
    m_bases = replayed.bases;
    for (const int base : m_bases.setups())
        m_hasGrid |= m_bases.now(base).isOnGrid;
    const auto take = [this](const QString &name, const PositionBase &base) {
        if (base.baseRecord >= 0 && m_bases.now(base.baseRecord).isOnGrid)
            m_fromGrid.insert(name);
    };
    for (auto position = replayed.positions.cbegin(); m_hasGrid && position != replayed.positions.cend(); ++position)
        take(position.key(), position->base);
    for (auto base = replayed.basesOfOffsets.cbegin(); base != replayed.basesOfOffsets.cend(); ++base)
        take(base.key(), *base);
}
