#include "gnss/base/basecheck.h"

#include "gnss/profile/g2config.h"

namespace {

constexpr double samePlaceMetres = 10; // to within a position without corrections
constexpr double sameMarkMetres = 0.001; // more than the rounding of stored coordinates

bool isAnswered(const BaseDoubt &doubt, const std::vector<BaseDoubt> &answered)
{
    return std::ranges::any_of(answered, [&](const BaseDoubt &before) {
        return before.kind == doubt.kind && std::abs(before.misfit.distance - doubt.misfit.distance) <= samePlaceMetres
            && std::abs(before.misfit.rise - doubt.misfit.rise) <= samePlaceMetres;
    });
}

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

std::vector<BaseDoubt> BaseCheck::doubtsAbout(
    const GeodeticPosition &mark, const std::vector<BaseDoubt> &answered) const
{
    std::vector<BaseDoubt> doubts;
    const std::optional<BaseMisfit> misfit = misfitOf(mark);
    if (!misfit)
        doubts.push_back({BaseDoubt::NoOwnPosition, {}});
    else if (misfit->isTooFar())
        return {{BaseDoubt::TooFar, *misfit}};
    if (misfit && misfit->isFar())
        doubts.push_back({BaseDoubt::Far, *misfit});
    if (misfit && misfit->isHeightDoubtful())
        doubts.push_back({BaseDoubt::HeightDiffers, *misfit});
    std::erase_if(doubts, [&](const BaseDoubt &doubt) { return isAnswered(doubt, answered); });
    return doubts;
}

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
