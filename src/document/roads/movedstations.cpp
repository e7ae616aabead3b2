#include "document/roads/movedstations.h"

#include "datamodel/roads/alignmentgeometry.h"
#include "datamodel/roads/profiles.h"

#include <algorithm>

namespace {

constexpr double samePlace = 0.01;
constexpr double farthestAside = 1;

/// A place of the former line, and the same one on the line as it is now; distances along them.
struct CommonPlace {
    double former, now, offset;
};

/// Nothing unless the other line runs on the same way from there.
std::optional<CommonPlace> findOn(
    const AlignmentGeometry &other, const AlignmentGeometry &line, double distance, double aside = farthestAside)
{
    constexpr double alike = 0.1;
    const double stretch = std::min(line.length(), other.length()) / 10;
    const double next = distance + (distance + stretch <= line.length() ? stretch : -stretch);
    const auto place = line.PointAtDistance(distance, 0, true), beyond = line.PointAtDistance(next, 0, true);
    const auto there = place && beyond ? other.DistanceOffsetOfPoint(*place, true) : std::nullopt;
    if (!there || std::abs(there->offset) > aside)
        return std::nullopt;
    const auto thereBeyond = other.DistanceOffsetOfPoint(*beyond, true);
    if (!thereBeyond || std::abs(thereBeyond->station - there->station - (next - distance)) > alike * stretch)
        return std::nullopt;
    return CommonPlace{distance, there->station, there->offset};
}

std::vector<double> jointsOf(const AlignmentGeometry &line)
{
    std::vector<double> joints;
    for (const AlignmentGeometry::Element &element : line.elements())
        for (int i = 0; i < element.pieceCount; ++i)
            joints.push_back(line.pieceStart(element.firstPiece + i));
    joints.push_back(line.length());
    return joints;
}

std::optional<CommonPlace> firstCommonJoint(const AlignmentGeometry &former, const AlignmentGeometry &now)
{
    const std::vector<double> joints = jointsOf(now);
    for (const double joint : jointsOf(former)) {
        const auto place = findOn(now, former, joint, samePlace);
        const auto next = place ? std::ranges::lower_bound(joints, place->now - samePlace) : joints.end();
        if (next != joints.end() && *next <= place->now + samePlace)
            return place;
    }
    return std::nullopt;
}

std::optional<CommonPlace> firstCommonPlace(const AlignmentGeometry &former, const AlignmentGeometry &now)
{
    const auto joint = firstCommonJoint(former, now);
    if (!joint && std::abs(former.length() - now.length()) <= samePlace)
        return std::nullopt; // it was moved as a whole, maybe along itself
    if (const auto place = findOn(now, former, 0))
        return place;
    if (const auto place = findOn(former, now, 0))
        return CommonPlace{place->now, place->former, place->offset};
    return joint;
}

} // namespace

double stationsMovedBy(const AlignmentGeometry &former, const AlignmentGeometry &now)
{
    constexpr double measuredAnew = 0.05; // a start point, and no other one
    const double numbered = now.stations().distanceToInternal(0) - former.stations().distanceToInternal(0);
    if (const auto place = firstCommonPlace(former, now)) {
        const double along = place->now - place->former;
        // A line that was moved obliquely begins where it did.
        const bool beginsElsewhere = std::abs(along) > std::max(measuredAnew, std::abs(place->offset));
        return beginsElsewhere ? numbered + along : numbered;
    }
    // One that begins elsewhere by another station may count as before.
    const auto start = numbered == 0 ? std::nullopt : former.PointAtDistance(0);
    const auto there = start ? now.DistanceOffsetOfPoint(*start) : std::nullopt;
    return there && std::abs(numbered + there->station) < std::abs(there->station) ? 0 : numbered;
}

bool isTurnedRound(const AlignmentGeometry &former, const AlignmentGeometry &now)
{
    const auto alongNow = [&](double share) {
        const auto place = former.PointAtDistance(share * former.length());
        const auto there = place ? now.DistanceOffsetOfPoint(*place, true) : std::nullopt;
        return there && std::abs(there->offset) <= farthestAside ? there->station : undefined;
    };
    return alongNow(0.55) < alongNow(0.45);
}

void moveStations(Profile &profile, double by)
{
    if (profile.hasValue_StaStart())
        profile.setStaStart(profile.getStaStart() + by);
    for (const ProfAlign *design : profile.profAlign())
        for (ProfileElement *element : design->PVIElements())
            element->setStation(element->getStation() + by);
    for (const ProfSurf *ground : profile.profSurf())
        for (PntList2D *pairs : ground->getPntList2D()) {
            std::vector<double> values = pairs->values();
            for (std::size_t i = 0; i < values.size(); i += 2)
                values[i] += by;
            pairs->setValues(std::move(values));
        }
}

void moveStations(CrossSects &sections, double by)
{
    for (CrossSect *section : sections.sections())
        if (section->hasValue_Sta())
            section->setSta(section->getSta() + by);
}
