#include "survey/roads/roadstaking.h"

#include "survey/roads/roadstations.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double samePlace = 0.0001;

/// Converts a slope in percent to run over rise. If it is undefined, the staking settings apply.
double runToRise(double percent) { return isDefined(percent) && percent != 0 ? 100 / std::abs(percent) : undefined; }

} // namespace

RoadStaking::RoadStaking(const AlignmentQM &road, Source source, const std::optional<RoadStakeChoice> &earlier)
    : m_name(road.getName()),
      m_road(road),
      m_source(std::move(source)),
      m_choice(earlier.value_or(RoadStakeChoice{.corner = SectionPoint()}))
{
    if (m_source.kind == ElevationSource::CrossSections && road.crossSects())
        for (const CrossSectQM *each : road.crossSects()->CrossSectList())
            if (each->hasValue_Sta())
                m_stored.push_back(
                    {line().stations().internalToDistance(each->getSta()), each->FindSurface(m_source.sectionSurface)});
    std::ranges::stable_sort(m_stored, {}, &StoredSection::distance);

    // The road may have been edited since the earlier choice.
    const auto isChosen = [this](double distance) { return std::abs(distance - m_choice.distance) <= samePlace; };
    const std::vector<double> sections = sectionDistances();
    if (!sections.empty() && !(earlier && std::ranges::any_of(sections, isChosen)))
        setDistance(sections.front());
    else if (earlier && std::ranges::any_of(line().stations().distancesAtStation(m_choice.station), isChosen))
        loadSection();
    // the station was chosen; its distance may have changed with the road
    else if (!earlier || !setStation(m_choice.station))
        setDistance(m_choice.distance);
    if (!earlier && m_section)
        chooseCorner(0);
}

// Along the road

bool RoadStaking::setStation(double station)
{
    const double distance = distanceOfStation(line().stations(), station);
    if (!isDefined(distance))
        return false;
    setDistance(distance);
    m_choice.station = station; // the place of a station equation has two stations
    return true;
}

void RoadStaking::setDistance(double distance)
{
    m_choice.distance = distance;
    m_choice.station = line().stations().DistanceToStation(distance);
    loadSection();
}

void RoadStaking::stepStation(int direction, double interval)
{
    if (m_source.kind == ElevationSource::CrossSections)
        stepSection(direction);
    else if (interval > 0)
        stepInterval(direction, interval);
}

/// Steps by the interval. Beyond a station equation, the steps continue as if there was none in between, so that round
/// stations stay round.
void RoadStaking::stepInterval(int direction, double interval)
{
    const StationNumbers &stations = line().stations();
    const double from = m_choice.distance, plain = from + direction * interval;
    const double steps = (stations.DistanceToStation(plain) - m_choice.station) / interval;
    double shortest = 2 * interval, station = undefined;
    // The place of an equation has two stations. A step back leads to the one that applies beyond the equation.
    for (const double whole : {double(direction), std::floor(steps + 1e-9), std::ceil(steps - 1e-9)}) {
        const double candidate = m_choice.station + whole * interval;
        for (const double distance : stations.distancesAtStation(candidate))
            if (const double way = direction * (distance - from); way > samePlace && way < shortest)
                std::tie(shortest, station) = std::pair(way, candidate);
    }
    const double wanted = isDefined(station) ? from + direction * shortest : plain;
    setDistance(std::clamp(wanted, 0.0, line().length()));
    if (isDefined(station) && m_choice.distance == wanted)
        m_choice.station = station;
}

void RoadStaking::stepSection(int direction)
{
    const StoredSection *nearest = nullptr;
    for (const StoredSection &each : m_stored)
        if (direction * (each.distance - m_choice.distance) > samePlace && (!nearest || direction < 0))
            nearest = &each;
    if (nearest && nearest->surface)
        setDistance(nearest->distance);
}

std::vector<double> RoadStaking::sectionDistances() const
{
    std::vector<double> distances;
    for (const StoredSection &each : m_stored)
        if (each.surface)
            distances.push_back(each.distance);
    return distances;
}

bool RoadStaking::isOnRoad() const
{
    return m_choice.distance >= -samePlace && m_choice.distance <= line().length() + samePlace;
}

// Across the road

void RoadStaking::loadSection()
{
    m_section = nullptr;
    if (m_source.kind == ElevationSource::Template && m_source.roadTemplate) {
        m_built = m_source.roadTemplate->buildSectionAt(m_choice.distance);
        m_section = m_built.surface;
    }
    for (const StoredSection &each : m_stored)
        if (!m_section && std::abs(each.distance - m_choice.distance) <= samePlace)
            m_section = each.surface;
    if (m_section && m_section->getCount() == 0)
        m_section = nullptr;
    loadCorners();
    takeCorner();
}

void RoadStaking::loadCorners()
{
    m_corners.clear();
    for (int i = 0; m_section && i < m_section->getCount(); ++i) {
        const auto pair = m_section->getOffsetElevAt(i);
        m_corners.push_back({{pair->offset, pair->elevation}});
    }
    const auto sideOf = [](double position) { return position < -samePlace ? -1 : position > samePlace ? 1 : 0; };
    if (m_section && m_section == m_built.surface) {
        for (std::size_t i = 0; i < m_corners.size(); ++i)
            m_corners[i].point = {sideOf(m_built.strips[i]), std::abs(m_built.strips[i])};
        return;
    }
    if (!m_corners.empty() && m_corners.front().offset > m_corners.back().offset) // in the order of some files
        std::ranges::reverse(m_corners);
    auto left = int(std::ranges::count_if(m_corners, [&](const Corner &each) { return sideOf(each.offset) < 0; }));
    int centre = 0, right = 0;
    for (Corner &each : m_corners) {
        const int side = sideOf(each.offset);
        each.point = {side, side < 0 ? left-- : side > 0 ? ++right : centre++};
    }
}

int RoadStaking::cornerIndex() const
{
    const auto found
        = m_choice.corner ? std::ranges::find(m_corners, *m_choice.corner, &Corner::point) : m_corners.end();
    return found == m_corners.end() ? -1 : int(found - m_corners.begin());
}

const RoadStaking::Corner *RoadStaking::corner() const
{
    const int index = cornerIndex();
    return index < 0 ? nullptr : &m_corners[std::size_t(index)];
}

void RoadStaking::chooseCorner(int index)
{
    m_choice.corner = m_corners[std::size_t(index)].point;
    takeCorner();
}

void RoadStaking::takeCorner()
{
    if (const Corner *chosen = corner()) {
        m_choice.side = chosen->offset < 0 ? -1 : 1;
        m_choice.offset = std::abs(chosen->offset);
    }
}

void RoadStaking::setOffset(double offset)
{
    m_choice.side = offset < 0 ? -1 : 1;
    m_choice.offset = std::abs(offset);
    m_choice.corner.reset();
    if (const int index = cornerAt(offset); index >= 0)
        chooseCorner(index);
}

int RoadStaking::cornerAt(double offset) const
{
    int found = -1;
    for (int i = 0; i < int(m_corners.size()); ++i) {
        const Corner &each = m_corners[std::size_t(i)];
        if (std::abs(each.offset - offset) < samePlace
            && (found < 0 || each.point.number < m_corners[std::size_t(found)].point.number))
            found = i;
    }
    return found;
}

void RoadStaking::stepOffset(int direction)
{
    if (m_corners.empty()) {
        m_choice.side = direction;
        m_choice.corner.reset();
        return;
    }
    const int last = int(m_corners.size()) - 1;
    int next = cornerIndex();
    if (const Corner *from = corner()) {
        // A strip of the road without a width has two corners in one place.
        const auto isSame
            = [&](const Corner &each) { return each.offset == from->offset && each.elevation == from->elevation; };
        do
            next += direction;
        while (next > 0 && next < last && isSame(m_corners[std::size_t(next)]));
    } else {
        const auto onTheLeft = std::ranges::count_if(
            m_corners, [this](const Corner &each) { return each.offset < m_choice.side * m_choice.offset; });
        next = int(onTheLeft) - (direction < 0 ? 1 : 0);
    }
    chooseCorner(std::clamp(next, 0, last));
}

std::vector<SectionCorner> RoadStaking::sectionCorners() const
{
    std::vector<SectionCorner> corners(m_corners.begin(), m_corners.end());
    if (m_source.kind == ElevationSource::Surface)
        for (double offset = -m_source.halfWidth; offset <= m_source.halfWidth; ++offset)
            corners.push_back({offset, surfaceElevationAt(offset)});
    return corners;
}

CrossSectSurfQM::SideSlopes RoadStaking::sideSlopes() const
{
    if (!m_section)
        return {};
    return m_choice.side < 0 ? m_section->leftSlopes : m_section->rightSlopes;
}

double RoadStaking::cutSlope() const { return runToRise(sideSlopes().cutSlope); }
double RoadStaking::fillSlope() const { return runToRise(sideSlopes().fillSlope); }

// Elevations

double RoadStaking::profileElevation() const { return m_road.placeAt(m_choice.distance, 0).value_or(PntXYZ()).z; }

double RoadStaking::surfaceElevationAt(double signedOffset) const
{
    const auto place = placeAt(signedOffset);
    return place && m_source.surface ? m_source.surface(place->x, place->y) : undefined;
}

/// Returns the outermost point of the section on the chosen side if it lies closer to the centre than `offset`;
/// otherwise nullptr.
const RoadStaking::Corner *RoadStaking::outermostBefore(double offset) const
{
    const double wanted = m_choice.side * offset;
    const int side = wanted < 0 ? -1 : 1;
    const Corner *end = m_corners.empty() ? nullptr : side < 0 ? &m_corners.front() : &m_corners.back();
    return end && side * (wanted - end->offset) > 0 ? end : nullptr;
}

bool RoadStaking::isBeyondSection() const
{
    return !corner() && outermostBefore(m_choice.totalOffset())
        && !isDefined(m_section->getOffsetElev(m_choice.side * m_choice.totalOffset()));
}

double RoadStaking::elevationOffset() const
{
    if (m_source.kind == ElevationSource::Profile)
        return 0;
    if (corner())
        return m_choice.offset;
    return std::abs(isBeyondSection() ? outermostBefore(m_choice.totalOffset())->offset : m_choice.totalOffset());
}

double RoadStaking::elevationAt(double offset) const
{
    if (m_source.kind == ElevationSource::Profile)
        return profileElevation();
    if (m_source.kind == ElevationSource::Surface)
        return surfaceElevationAt(m_choice.side * offset);
    if (const Corner *chosen = corner())
        return chosen->elevation;
    if (const int index = cornerAt(m_choice.side * offset); index >= 0)
        return m_corners[std::size_t(index)].elevation;
    const double between = m_section ? m_section->getOffsetElev(m_choice.side * offset) : undefined;
    const Corner *outermost = outermostBefore(offset);
    return !isDefined(between) && outermost ? outermost->elevation : between;
}

// Targets

std::optional<PntXYZ> RoadStaking::ComputeTemplatePoint() const
{
    const CrossSectSurf::Pair from = hinge();
    auto place = placeAt(from.offset);
    if (place)
        place->z = from.elevation + m_choice.verticalOffset;
    return place;
}

std::optional<StakeTarget> RoadStaking::pointTarget() const
{
    auto target = StakeTarget::onLine(
        StakeLine::ofAlignment(line(), m_choice.distance), m_choice.station, m_choice.side * m_choice.totalOffset());
    if (target) {
        target->design.code = m_name; // identifies the road in the cut sheet
        target->design.z = designElevation();
        target->isRoad = true;
        target->section = sectionCorners();
    }
    return target;
}

std::optional<StakeTarget> RoadStaking::slopeTarget() const
{
    const auto hinge = ComputeTemplatePoint();
    if (!hinge || !isDefined(hinge->z))
        return std::nullopt;
    double centre = profileElevation();
    if (!isDefined(centre))
        centre = m_section ? m_section->getOffsetElev(0) : surfaceElevationAt(0);
    StakeTarget target = StakeTarget::ofSlope(StakeLine::ofAlignment(line(), m_choice.distance), m_choice.station,
        {.hinge = *hinge,
            .side = m_choice.side,
            .cutSlope = cutSlope(),
            .fillSlope = fillSlope(),
            .hubOffset = m_choice.adjustment,
            .centreElevation = centre});
    target.design.code = m_name;
    target.section = sectionCorners();
    return target;
}
