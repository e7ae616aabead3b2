#include "gnss/base/basecheck.h"

#include "gnss/profile/g2config.h"

namespace {

constexpr double sameHeightMetres = 0.0005;
constexpr double samePlaceMetres = 10; // to within a position without corrections

bool isAnswered(const BaseDoubt &doubt, const std::vector<BaseDoubt> &answered)
{
    return std::ranges::any_of(answered, [&](const BaseDoubt &before) {
        return before.kind == doubt.kind && std::abs(before.misfit.distance - doubt.misfit.distance) <= samePlaceMetres
            && std::abs(before.misfit.rise - doubt.misfit.rise) <= samePlaceMetres;
    });
}

} // namespace

BaseCheck::BaseCheck(const CGPSConfig &config, const G2DriverState &state, const std::optional<G2Data> &epoch)
    : m_config(config),
      m_given(state.Given),
      m_epoch(epoch),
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
    return m_given && (m_given->AntennaId != m_config.Profile.Antenna.AntModel || !isHeight(m_given->AntennaHeight));
}

bool BaseCheck::hasHeightOf(const BaseSite &site) const { return isHeight(site.antennaHeight); }

bool BaseCheck::isHeight(double metres) const
{
    return std::abs(metres - m_config.GetAntennaHeight(HeightToPhaseCentre)) <= sameHeightMetres;
}
