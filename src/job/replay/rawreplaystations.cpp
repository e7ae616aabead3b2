// The part of RawReplay that computes stations from their sights: free stations, and those with an elevation from a
// benchmark or from a leg that was observed in both directions.
#include "job/replay/rawreplay.h"

#include "job/raw/rawlines.h"
#include "job/reduction.h"
#include "job/replay/replaypoints.h"

#include <cmath>
#include <map>

namespace {

/// Smaller differences come from rounded readings and coordinates in the records.
constexpr double rounding = 0.002;

/// Returns how a free station uses its next sight, if this comment says so; else nullopt.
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

/// Computes a free station again from its sights, with the present places of the known points. The recorded place stays
/// if it cannot be computed, or if it differs only by rounding.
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

/// Computes the elevation of a station from its benchmark again: the benchmark or the heights may have been corrected.
/// In files of earlier versions, the recorded elevation of a measured benchmark counts: its own may come from this
/// station, whose new elevation also holds for the time before.
void RawReplay::followBenchmark(Pnt &station) const
{
    if (!m_benchmark || m_benchmark->station != station.name)
        return;
    const bool mayComeFromHere = isNoted(ReplayNote::Benchmark, station.name) && m_points->isObserved(m_benchmarkPoint);
    const auto mark = mayComeFromHere ? std::nullopt : m_points->pointRecord(m_benchmarkPoint);
    const double elevation = (mark && isDefined(mark->z) ? mark->z : m_benchmark->elevation) - m_benchmark->rise;
    if (std::abs(elevation - station.z) > rounding)
        station.z = elevation;
}

/// Computes the mean elevation of a traverse station again, from the leg and the sight back. The recorded place stays
/// if it differs only by rounding.
void RawReplay::followMean()
{
    const COrientate &setup = m_state.orientation;
    const auto leg = std::exchange(m_meanLeg, std::nullopt);
    const auto station = setup.GetOccupiedPoint(), start = setup.GetBacksightPoint();
    if (!leg || !station || !start || station->name != leg->name)
        return;
    const double byBacksight = start->z - riseToBacksight(setup, reductionRules(m_state));
    const PntXYZ place{leg->x, leg->y, (leg->z + byBacksight) / 2};
    if (isDefined(place.z) && !Pnt(m_points->observedPlace(leg->name)).IsNear(place, rounding))
        m_points->correctObserved(leg->name, place);
}
