#include "gnss/base/baseposition.h"

#include "foundation/text.h"
#include "gnss/data/epochclock.h"
#include "gnss/measure/gnssreading.h"
#include "job/replay/gnssbases.h"
#include "text_gnss.h"
#include "text_gnss_base.h"
#include "units/unitcodes.h"

namespace {

constexpr double fitMetres = 0.001; // more than the rounding of stored coordinates

} // namespace

GeodeticPosition geodeticAt(double latitude, double longitude, double heightMetres)
{
    GeodeticPosition position;
    position.latitude = latitude;
    position.longitude = longitude;
    position.height = heightMetres;
    return position;
}

KnownPosition KnownPosition::ofGeodetic(const GnssHost &host, double latitude, double longitude, double heightMetres)
{
    KnownPosition position;
    if (!(std::abs(latitude) <= 90 && std::abs(longitude) <= 180 && isDefined(heightMetres)))
        return position;
    position.geodetic = geodeticAt(latitude, longitude, heightMetres);
    if (const auto found = positionsOf(host).toProject(latitude, longitude, heightMetres);
        found.result != PositionFailed)
        position.place = found.point;
    return position;
}

KnownPosition KnownPosition::ofPlace(const GnssHost &host, const PntXYZ &place)
{
    KnownPosition position{{}, place, true};
    if (!position.hasPlace())
        return position;
    if (const GeodeticPosition found = positionsOf(host).toWgs84(place); found.result != PositionFailed)
        position.geodetic = found;
    return position;
}

KnownPosition KnownPosition::ofPoint(
    const GnssHost &host, const PntXYZ &place, const std::optional<GnssPosition> &measured)
{
    if (!measured)
        return ofPlace(host, place);
    const auto metres = [&](double length) { return host.Units().toMetres(length); };
    const GeodeticPosition there = geodeticOf(*measured, host.Units());
    const KnownPosition stored = ofGeodetic(host, there.latitude, there.longitude, there.height);
    const double misfit = std::hypot(stored.place.x - place.x, stored.place.y - place.y, stored.place.z - place.z);
    return metres(misfit) <= fitMetres ? KnownPosition{stored.geodetic, place} : ofPlace(host, place);
}

std::optional<BaseMisfit> misfitOf(const GeodeticPosition &given, const std::optional<G2Data> &receiver)
{
    if (!receiver || !receiver->Position.IsMeasured || receiver->Position.SolutionType < SOLUTION_AUTONOMOUS)
        return std::nullopt;
    const G2DataPosGeod &own = receiver->Position.Geodetic;
    const GeodeticPosition here = geodeticAt(own.Latitude, own.Longitude, own.Height);
    return BaseMisfit{metresBetween(here, given), given.height - own.Height};
}

BaseAverage::BaseAverage(const structToleranceG2 &limits) : m_limits(limits)
{
    m_limits.Solution = SOLUTION_AUTONOMOUS;
    m_limits.StdDevHorz = m_limits.StdDevVert = 1000;
}

QString BaseAverage::take(const G2Data &epoch)
{
    if (!epoch.Position.IsMeasured)
        return CLoadStr(text::BaseTellsGivenPosition);
    if (!epoch.Position.IsMeasuredSince(m_begunMs))
        return CLoadStr(text::WaitsForNewPositions);
    EpochConditions conditions;
    conditions.isReference = true;
    if (const QString refusal = epochRejectionReason(epoch, m_limits, conditions); !refusal.isEmpty())
        return refusal;
    const G2DataPosGeod &position = epoch.Position.Geodetic;
    if (m_count++ == 0)
        m_first = position;
    m_sum.Latitude += position.Latitude - m_first.Latitude;
    m_sum.Longitude += std::remainder(position.Longitude - m_first.Longitude, 360);
    m_sum.Height += position.Height - m_first.Height;
    return {};
}

void BaseAverage::RestartAveraging()
{
    m_begunMs = EpochClock::nowMs();
    m_count = 0;
    m_sum = {};
}

GeodeticPosition BaseAverage::mean() const
{
    GeodeticPosition mean;
    if (m_count == 0)
        return mean;
    mean.latitude = m_first.Latitude + m_sum.Latitude / m_count;
    mean.longitude = std::remainder(m_first.Longitude + m_sum.Longitude / m_count, 360);
    mean.height = m_first.Height + m_sum.Height / m_count;
    return mean;
}
