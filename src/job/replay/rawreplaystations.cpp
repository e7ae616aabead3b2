// Stations that a replay computes from their sights: free ones, and those that a benchmark has raised.
#include "job/replay/rawreplay.h"

#include "job/raw/rawlines.h"
#include "job/reduction.h"
#include "job/replay/replaypoints.h"

#include <cmath>
#include <map>

namespace {

/// Records round readings and places.
constexpr double rounding = 0.002;

/// Of the comments that tell how a free station uses a sight, the one that stands here.
std::optional<ResectionObs> useIn(QByteArrayView comment)
{
    static const std::map<QString, ResectionObs> uses = [] {
        std::map<QString, ResectionObs> found;
        for (const int kind : {0, 1, 2, 3}) {
            const ResectionObs use{.useForPosition = (kind & 1) != 0, .useForElevation = (kind & 2) != 0};
            found.emplace(QStringLiteral("--") + use.useText(), use);
        }
        return found;
    }();
    const auto use = uses.find(recordText(comment));
    return use == uses.end() ? std::nullopt : std::optional(use->second);
}

} // namespace

void RawReplay::readUseOfSight(QByteArrayView comment)
{
    if (const auto use = recomputes() ? useIn(comment) : std::nullopt)
        m_use = *use;
}

void RawReplay::readSight(Fields fields)
{
    QByteArrayView name;
    double circle = 0, zenith = 0, slope = 0;
    if (!recomputes() || !fields.text(1, "PN", name) || !fields.number(2, "CR", circle))
        return;
    ResectionObs sight = std::exchange(m_use, {});
    sight.point.name = nameOf(name);
    sight.shot = {.horizontal = angle(circle), .targetHeight = m_result.memory.targetHeight};
    if (fields.number(3, "ZE", zenith) && fields.number(4, "SD", slope) && isDefined(fromStored(slope))) {
        sight.shot.zenith = angle(zenith);
        sight.shot.slope = slope;
    }
    m_sights.push_back(sight);
}

/// It lies where the known points put it by now.
void RawReplay::followSights(Pnt &station) const
{
    CResection resection;
    resection.instrumentHeight = m_result.memory.instrumentHeight;
    for (ResectionObs sight : m_sights) {
        const auto known = m_points->pointRecord(sight.point.name);
        if (!known || !crds_xyDefined(*known))
            return;
        static_cast<PntXYZ &>(sight.point) = *known;
        resection.observations.push_back(sight);
    }
    if (m_sights.empty() || !resection.Compute(reductionRules(m_state)))
        return;
    PntXYZ place = resection.GetStationPoint();
    place.z = isDefined(station.z) && isDefined(place.z) ? place.z : station.z;
    if (!station.IsNear(place, rounding))
        static_cast<PntXYZ &>(station) = place;
}

void RawReplay::readBenchmark(Fields fields)
{
    QByteArrayView station;
    double elevation = 0, zenith = 0, slope = 0;
    if (!recomputes() || !fields.text(1, "OP", station) || !fields.number(2, "FE", elevation)
        || !fields.number(3, "ZE", zenith) || !fields.number(4, "SD", slope))
        return;
    const RawFileState &heights = m_result.memory;
    const double rise = reduceSight({0, angle(zenith), slope}, reductionRules(m_state)).vertical
        + heights.instrumentHeight - heights.targetHeight;
    m_benchmark = Benchmark{nameOf(station), elevation, rise};
}

/// The benchmark may have another elevation by now, or the heights were corrected. One that was measured itself may
/// have its own from this station.
void RawReplay::followBenchmark(Pnt &station) const
{
    if (!m_benchmark || m_benchmark->station != station.name)
        return;
    const auto mark = m_points->isObserved(m_benchmarkPoint) ? std::nullopt : m_points->pointRecord(m_benchmarkPoint);
    const double elevation = (mark && isDefined(mark->z) ? mark->z : m_benchmark->elevation) - m_benchmark->rise;
    if (std::abs(elevation - station.z) > rounding)
        station.z = elevation;
}
