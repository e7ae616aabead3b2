#include "gnss/drivers/nmea/nmeadeviations.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace {

constexpr int dayMs = 86400000;
constexpr int sameEpochMs = 10;
constexpr int longestValidMs = 2000;
constexpr int maxMisses = 2; // one damaged sentence does not show that GST was switched off

/// Returns the time from one to the other, the shorter way across midnight.
int since(int earlier, int later) { return (later - earlier + dayMs + dayMs / 2) % dayMs - dayMs / 2; }

} // namespace

bool NmeaDeviations::isSameEpoch(int time, int other) { return std::abs(since(time, other)) < sameEpochMs; }

bool NmeaDeviations::awaitsGst(int time)
{
    m_positionTime = time;
    if (m_gstTime && isSameEpoch(*m_gstTime, time)) {
        m_missesLeft = 0; // this receiver sends GST before the position
        return false;
    }
    return m_missesLeft > 0 && (!m_gstTime || std::abs(since(*m_gstTime, time)) > m_intervalMs - sameEpochMs);
}

void NmeaDeviations::missed() { m_missesLeft = std::max(0, m_missesLeft - 1); }

void NmeaDeviations::addGst(int time, std::optional<Sigmas> sigmas)
{
    const bool followsPosition = m_positionTime && isSameEpoch(*m_positionTime, time);
    if (m_gstTime && !isSameEpoch(*m_gstTime, time)) {
        // A single long gap means that a GST was lost. Only two in a row change the interval.
        const int gapMs = since(*m_gstTime, time);
        m_intervalMs = std::min(gapMs, std::exchange(m_lastGapMs, gapMs));
    }
    if (followsPosition)
        m_missesLeft = maxMisses;
    m_gstTime = time;
    m_sigmas = sigmas;
    m_solutionType = followsPosition ? std::optional(m_lastSolutionType) : std::nullopt;
}

std::optional<NmeaDeviations::Sigmas> NmeaDeviations::of(int time, int solutionType)
{
    m_lastSolutionType = solutionType;
    if (!m_gstTime)
        return std::nullopt;
    if (isSameEpoch(*m_gstTime, time))
        m_solutionType = solutionType;
    else if (m_solutionType != solutionType || std::abs(since(*m_gstTime, time)) > longestValidMs)
        m_sigmas.reset();
    return m_sigmas;
}
