#include "gnss/base/basecheck.h"

#include "gnss/profile/g2config.h"

namespace {

constexpr double sameMarkMetres = 0.001; // more than the rounding of stored coordinates

} // namespace

bool isSameMark(const GeodeticPosition &one, const GeodeticPosition &other)
{
    return metresBetween(one, other) <= sameMarkMetres;
}

BaseCheck::BaseCheck(const CGPSConfig &config, const G2DriverState &state, const std::optional<G2Data> &epoch,
    const std::optional<GeodeticPosition> &mark)
    : m_config(config),
      m_given(state.Given),
      m_epoch(epoch),
      m_mark(mark),
      m_isLinkUp(state.Responding && state.LinkState != LinkIsClosed
          && (config.Profile.CorrectionMode != LinkInternet || state.Internet == InternetState::Working))
{
}

std::optional<BaseMisfit> BaseCheck::misfitOf(const GeodeticPosition &mark) const { return ::misfitOf(mark, m_epoch); }

bool BaseCheck::isOutdated() const
{
    if (!m_given)
        return false;
    const G2DataPosGeod &given = m_given->Mark;
    const bool isOnMark = !m_mark || isSameMark(*m_mark, geodeticAt(given.Latitude, given.Longitude, given.Height));
    return !isOnMark || m_given->AntennaId != m_config.Profile.Antenna.AntModel || !isHeight(m_given->AntennaHeight);
}

bool BaseCheck::isHeight(double metres) const
{
    return std::abs(metres - m_config.GetAntennaHeight(HeightToPhaseCentre)) <= sameHeightMetres;
}
