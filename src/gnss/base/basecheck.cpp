#include "gnss/base/basecheck.h"

#include "coordsys/projectconverter.h"
#include "gnss/profile/g2config.h"

namespace {

constexpr double sameHeightMetres = 0.0005;
constexpr double samePlaceMetres = 10; // to within a position without corrections
constexpr double sameMarkMetres = 0.001; // more than the rounding of stored coordinates
// A transformation that was measured from the base misses its point by this much at most. The base must not follow it,
// or all that is measured from then on would be off by what the pairs were.
constexpr double residualMetres = 0.05;

bool isAnswered(const BaseDoubt &doubt, const std::vector<BaseDoubt> &answered)
{
    return std::ranges::any_of(answered, [&](const BaseDoubt &before) {
        return before.kind == doubt.kind && std::abs(before.misfit.distance - doubt.misfit.distance) <= samePlaceMetres
            && std::abs(before.misfit.rise - doubt.misfit.rise) <= samePlaceMetres;
    });
}

/// Another geoid for instance, which no measurement from the base can have caused.
bool isSameSystem(const BaseSite &site, const GnssHost &host)
{
    const PntXYZ now = gridOf(site.mark, host);
    const double shift = std::hypot(now.x - site.grid.x, now.y - site.grid.y, now.z - site.grid.z);
    return !(shift > sameMarkMetres); // also when one of them is not known
}

} // namespace

bool SiteNews::isFar() const { return !(distance <= samePlaceMetres); }

bool isSameMark(const GeodeticPosition &one, const GeodeticPosition &other)
{
    return metresBetween(one, other) <= sameMarkMetres;
}

std::optional<GnssHost::StoredPoint> pointOf(const BaseSite &site, const GnssHost &host)
{
    return site.point && site.project == host.ProjectFolder() ? host.FindPoint(*site.point) : std::nullopt;
}

PntXYZ gridOf(const GeodeticPosition &mark, const GnssHost &host)
{
    const auto converter = host.Converter();
    const GridPosition grid
        = converter ? converter->toGrid(mark.latitude, mark.longitude, mark.height) : GridPosition();
    return {grid.east, grid.north, grid.elevation};
}

SiteNews newsOf(const BaseSite &site, const GnssHost &host)
{
    if (!(site.point || site.place) || site.project != host.ProjectFolder() || !host.Converter())
        return {};
    SiteNews news;
    KnownPosition now;
    bool isMeasuredThere = false;
    if (site.point) {
        const auto stored = pointOf(site, host);
        if (!stored)
            return {SiteNews::Gone};
        news.point = stored->record;
        now = KnownPosition::ofPoint(host, stored->record, stored->measured);
        if (!stored->record.IsNear(*site.point, sameMarkMetres))
            news.kind = SiteNews::Corrected;
        else if (const auto &own = stored->measured; own && !site.place)
            isMeasuredThere = isSameMark(site.mark, geodeticOf(host, *own));
    } else {
        now = KnownPosition::ofPlace(host, *site.place);
    }
    if (!now.hasGeodetic())
        return {site.point ? SiteNews::Gone : SiteNews::None};
    news.mark = now.geodetic;
    news.distance = metresBetween(now.geodetic, site.mark);
    if (news.distance <= sameMarkMetres || (site.declined && isSameMark(now.geodetic, *site.declined)))
        return {};
    if (news.kind == SiteNews::Corrected)
        return news;
    if (isMeasuredThere || (news.distance <= residualMetres && isSameSystem(site, host)))
        return {};
    news.kind = SiteNews::Reckoned;
    return news;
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

bool BaseCheck::hasHeightOf(const BaseSite &site) const { return isHeight(site.antennaHeight); }

bool BaseCheck::isHeight(double metres) const
{
    return std::abs(metres - m_config.GetAntennaHeight(HeightToPhaseCentre)) <= sameHeightMetres;
}
