#include "job/resection.h"

#include "foundation/geometry/intersections.h"
#include "foundation/text.h"
#include "job/notes/recordwords.h"
#include "job/raw/rawwriter.h"
#include "job/raw/recordnumbers.h"
#include "text_control.h"
#include "units/surveyutility.h"

#include <algorithm>

namespace {

constexpr double distanceDeviationMetres = 0.03;
constexpr double angleDeviationRadians = degToRad(1.0 / 60);
constexpr double confidenceFactor = 2.45; // 95 percent in two dimensions
constexpr double convergence = 0.0001;
constexpr int maxCorrections = 20;
// If the roundness is lower, the error ellipse is over 10,000 times as long as it is wide: the station lies on the
// circle through its points.
constexpr double minRoundness = 1e-8;

/// An observation reduced to face one and to the grid.
struct Sight {
    Pnt point;
    double reading;
    double distance;
};
using ReducedSights = std::vector<Sight>;

Sight sightOf(const ResectionObs &observation, const ReductionRules &rules)
{
    return {observation.point, onFaceOne(observation.shot).horizontal,
        std::abs(rules.scale * reduceSight(observation.shot, rules).horizontal)};
}

/// Returns the observed minus the computed angle between two sights, in degrees, from -180 to 180.
double angleMisclosure(const PntXYZ &station, const Sight &sight, const Sight &reference)
{
    return difazm(
        normang(azm(station, sight.point) - azm(station, reference.point)), normang(sight.reading - reference.reading));
}

struct NormalEquations {
    double ee = 0, en = 0, nn = 0;
    double east = 0, north = 0;
    double squares = 0; // sum of the squared misclosures, weighted

    void add(double byEast, double byNorth, double misclosure, double deviation)
    {
        const double weight = 1 / (deviation * deviation);
        ee += weight * byEast * byEast;
        en += weight * byEast * byNorth;
        nn += weight * byNorth * byNorth;
        east += weight * byEast * misclosure;
        north += weight * byNorth * misclosure;
        squares += weight * misclosure * misclosure;
    }
    double determinant() const { return ee * nn - en * en; }
    bool isSolvable() const { return determinant() > minRoundness * (ee + nn) * (ee + nn); }
};

NormalEquations equationsAt(const PntXYZ &station, const ReducedSights &sights, double distanceDeviation)
{
    NormalEquations equations;
    const Sight &reference = sights.front();
    const double toEast = reference.point.x - station.x, toNorth = reference.point.y - station.y;
    const double toSquared = toEast * toEast + toNorth * toNorth;
    for (const Sight &sight : sights) {
        const double east = sight.point.x - station.x, north = sight.point.y - station.y;
        const double length = std::hypot(east, north), squared = length * length;
        if (isDefined(sight.distance))
            equations.add(-east / length, -north / length, sight.distance - length, distanceDeviation);
        if (&sight != &reference)
            equations.add(toNorth / toSquared - north / squared, east / squared - toEast / toSquared,
                degToRad(angleMisclosure(station, sight, reference)), angleDeviationRadians);
    }
    return equations;
}

ReducedSights distinctPoints(const ReducedSights &sights, bool needsDistance)
{
    ReducedSights distinct;
    for (const Sight &sight : sights) {
        const auto isSame = [&](const Sight &other) { return other.point.name == sight.point.name; };
        if ((!needsDistance || isDefined(sight.distance)) && std::ranges::none_of(distinct, isSame))
            distinct.push_back(sight);
    }
    return distinct;
}

std::vector<PntXYZ> StartFromDistances(const ReducedSights &all)
{
    const ReducedSights sights = distinctPoints(all, true);
    std::vector<PntXYZ> starts;
    for (std::size_t second = 1; second < sights.size(); ++second) {
        const Sight &a = sights.front(), &b = sights[second];
        if (const auto found = resect_twoPnt({a.reading, 90, a.distance}, {b.reading, 90, b.distance},
                {a.point.x, a.point.y, 0}, {b.point.x, b.point.y, 0}))
            starts.push_back(found->station);
    }
    return starts;
}

/// Cassini's solution: the station is the foot of the perpendicular from the first point on the line between the points
/// that lie opposite it on the two circles of equal angle.
PntXYZ threePointStation(const Sight &a, const Sight &b, const Sight &c)
{
    const double alpha = std::tan(degToRad(b.reading - a.reading)), beta = std::tan(degToRad(c.reading - a.reading));
    const double eastB = b.point.x - a.point.x, northB = b.point.y - a.point.y;
    const double eastC = c.point.x - a.point.x, northC = c.point.y - a.point.y;
    const double z = northB - eastB / alpha, l = northB / alpha + eastB;
    const double m = (eastC / beta - northC + z) / (-northC / beta - eastC + l);
    const double r = z - m * l;
    return {a.point.x - r * m / (1 + m * m), a.point.y + r / (1 + m * m)};
}

/// Returns approximate stations, one for each triple of sights with the first. There are several because three points
/// may lie in line, or on a circle with the station, where others do not.
std::vector<PntXYZ> StartFromDirections(const ReducedSights &all)
{
    const ReducedSights sights = distinctPoints(all, false);
    std::vector<PntXYZ> starts;
    for (std::size_t third = 2; third < sights.size(); ++third) {
        for (std::size_t second = 1; second < third; ++second) {
            if (const PntXYZ start = threePointStation(sights[0], sights[second], sights[third]); crds_xyDefined(start))
                starts.push_back(start);
        }
    }
    return starts;
}

/// Moves the station to the solution, by least squares with the Gauss-Newton method. Returns 0, or the text that says
/// why there is no solution.
int iterate(PntXYZ &station, const ReducedSights &sights, double distanceDeviation)
{
    for (int pass = 0; pass < maxCorrections; ++pass) {
        const NormalEquations normal = equationsAt(station, sights, distanceDeviation);
        if (!normal.isSolvable())
            return text::ResectionSingular;
        const double east = (normal.nn * normal.east - normal.en * normal.north) / normal.determinant();
        const double north = (normal.ee * normal.north - normal.en * normal.east) / normal.determinant();
        station.x += east;
        station.y += north;
        if (std::abs(east) < convergence && std::abs(north) < convergence)
            return 0;
    }
    return text::ResectionDiverges;
}

} // namespace

QString ResectionObs::useText() const
{
    using namespace recordWords;
    return (useForPosition ? forPosition : notForPosition) + QLatin1Char(' ')
        + (useForElevation ? forElevation : notForElevation);
}

void CResection::AddObservation(const Pnt &point, const Shot &shot)
{
    observations.push_back({.point = point, .shot = shot, .useAsReference = observations.empty()});
}

const ResectionObs *CResection::FindReference() const
{
    const auto found = std::ranges::find(observations, true, &ResectionObs::useAsReference);
    return found == observations.end() ? nullptr : &*found;
}

void CResection::ClearReferenceFlags()
{
    for (ResectionObs &observation : observations)
        observation.useAsReference = false;
}

void CResection::chooseReference(ResectionObs *chosen)
{
    ClearReferenceFlags();
    if (chosen)
        chosen->useAsReference = true;
    isReferenceChosen = true;
}

void CResection::ensureReference()
{
    if (isReferenceChosen || observations.empty())
        return;
    ClearReferenceFlags();
    const auto used = std::ranges::find(observations, true, &ResectionObs::useForPosition);
    (used == observations.end() ? observations.front() : *used).useAsReference = true;
}

std::vector<ResectionObs> CResection::usedPoints() const
{
    std::vector<ResectionObs> used;
    for (const ResectionObs &observation : observations) {
        const auto isSame = [&](const ResectionObs &other) { return other.point.name == observation.point.name; };
        if (observation.isUsed() && std::ranges::none_of(used, isSame))
            used.push_back(observation);
    }
    return used;
}

static const QString &pointOf(const ResectionObs &sight) { return sight.point.name; }

int CResection::numberOf(const ResectionObs &sight) const
{
    return 1 + int(std::ranges::count(observations.data(), &sight, pointOf(sight), pointOf));
}

QString CResection::nameOf(const ResectionObs &sight) const
{
    return std::ranges::count(observations, pointOf(sight), pointOf) < 2
        ? pointOf(sight)
        : CLoadStr(text::ResectionNthSight).arg(pointOf(sight)).arg(numberOf(sight));
}

bool CResection::Compute(const ReductionRules &rules)
{
    ensureReference();
    ReducedSights sights;
    for (ResectionObs &observation : observations) {
        observation.angleResidual = observation.distanceResidual = observation.heightResidual = undefined;
        if (observation.useForPosition)
            sights.push_back(sightOf(observation, rules));
    }
    const auto distances = std::ranges::count_if(sights, [](const Sight &sight) { return isDefined(sight.distance); });
    const auto redundancy = distances + std::ssize(sights) - 1 - 2;
    const double deviation = rules.units.fromMetres(distanceDeviationMetres);
    int problem = redundancy < 1 ? text::ResectionTooFew : text::ResectionNoStart;
    if (redundancy >= 1) {
        std::vector<PntXYZ> starts = StartFromDistances(sights);
        std::ranges::copy(StartFromDirections(sights), std::back_inserter(starts));
        for (const PntXYZ &start : starts) {
            m_station = start;
            problem = iterate(m_station, sights, deviation);
            if (!problem)
                break;
        }
    }
    if (problem) {
        m_station = {};
        precisionEasting = precisionNorthing = undefined;
        message = CLoadStr(problem);
        return result = false;
    }
    const NormalEquations normal = equationsAt(m_station, sights, deviation);
    const double variance = normal.squares / double(redundancy);
    precisionEasting = confidenceFactor * std::sqrt(variance * normal.nn / normal.determinant());
    precisionNorthing = confidenceFactor * std::sqrt(variance * normal.ee / normal.determinant());
    computeElevation(rules);
    computeResiduals(rules);
    message = CLoadStr(text::ResectionPrecision)
                  .arg(rules.units.FormatDistance(precisionNorthing), rules.units.FormatDistance(precisionEasting));
    return result = true;
}

void CResection::computeElevation(const ReductionRules &rules)
{
    double sum = 0;
    int count = 0;
    for (const ResectionObs &observation : observations) {
        const double elevation = observation.point.z - reduceSight(observation.shot, rules).vertical
            + observation.shot.targetHeight - instrumentHeight;
        if (observation.useForElevation && isDefined(elevation)) {
            sum += elevation;
            ++count;
        }
    }
    m_station.z = count ? sum / count : undefined;
}

void CResection::computeResiduals(const ReductionRules &rules)
{
    const ResectionObs &reference = *std::ranges::find(observations, true, &ResectionObs::useForPosition);
    for (ResectionObs &observation : observations) {
        const Sight sight = sightOf(observation, rules);
        if (&observation != &reference)
            observation.angleResidual = angleMisclosure(m_station, sight, sightOf(reference, rules));
        observation.distanceResidual = dist(m_station, sight.point) - sight.distance;
        observation.heightResidual = sight.point.z - m_station.z
            - (reduceSight(observation.shot, rules).vertical - observation.shot.targetHeight + instrumentHeight);
    }
}

QString CResection::precisionText(const CSurveyUtility &units) const
{
    return CLoadStr(text::ResectionPrecisionNote)
        .arg(units.FormatDistance(precisionNorthing), units.FormatDistance(precisionEasting));
}

void CResection::writeRecords(RawWriter &records, const CSurveyUtility &units) const
{
    records.WriteLine(CLoadStr(text::ResectionNote));
    for (const ResectionObs &known : usedPoints()) {
        // The known points are repeated for other readers of the file. The note tells a replay that they have not
        // changed.
        records.WriteNote({ReplayNote::Keep, known.point.name});
        records.WriteStorePointOf(known.point);
        if (asRecordText(known.point.code) != known.point.code)
            records.WriteNote({ReplayNote::Code, known.point.name, known.point.code});
    }
    bool isFirst = true; // the first sight has its heights recorded even if they equal the last ones
    for (const ResectionObs &observation : observations) {
        if (!observation.isUsed())
            continue;
        records.WriteLine(observation.useText());
        records.WriteHeights(instrumentHeight, observation.shot.targetHeight, std::exchange(isFirst, false));
        // Without a distance, the record has no zenith angle to tell the face, so the reading is converted to face one.
        records.WriteResectionObs(
            observation.point.name, isDefined(observation.shot.slope) ? observation.shot : onFaceOne(observation.shot));
    }
    records.WriteLine(precisionText(units));
}
