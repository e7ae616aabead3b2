#include "corrections/resection.h"

#include "foundation/geometry/intersections.h"
#include "foundation/text.h"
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
constexpr int mostCorrections = 20;
// An error ellipse 10,000 times as long as it is wide: the station lies on the circle through its points.
constexpr double leastRoundness = 1e-8;

/// An observation on face 1 and on the grid.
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

/// Observed minus computed, within half a turn.
double angleMisclosure(const PntXYZ &station, const Sight &sight, const Sight &reference)
{
    return difazm(
        normang(azm(station, sight.point) - azm(station, reference.point)), normang(sight.reading - reference.reading));
}

struct NormalEquations {
    double ee = 0, en = 0, nn = 0;
    double east = 0, north = 0;
    double squares = 0; // of the weighted misclosures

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
    bool isSolvable() const { return determinant() > leastRoundness * (ee + nn) * (ee + nn); }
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

/// Three points can lie in line or on one circle with the station where a fourth does not, so there are several.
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

/// Least squares by the Gauss-Newton method. Moves the station to the solution. Returns the text that says why there is
/// none, else 0.
int iterate(PntXYZ &station, const ReducedSights &sights, double distanceDeviation)
{
    for (int pass = 0; pass < mostCorrections; ++pass) {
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

QString ResectionObs::useInWords() const
{
    return CLoadStr(useForPosition ? text::ResectionForPosition : text::ResectionNoPosition) + u' '
        + CLoadStr(useForElevation ? text::ResectionForElevation : text::ResectionNoElevation);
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

void CResection::settleReference()
{
    if (isReferenceChosen || observations.empty())
        return;
    ClearReferenceFlags();
    const auto used = std::ranges::find(observations, true, &ResectionObs::useForPosition);
    (used == observations.end() ? observations.front() : *used).useAsReference = true;
}

double CResection::zeroWithoutReference() const
{
    const ResectionObs *reference = result ? FindReference() : nullptr;
    double east = 0, north = 0; // the sum of the directions
    for (const ResectionObs &observation : observations) {
        if (!reference || !observation.useForPosition || observation.point.name == reference->point.name)
            continue;
        const double zero = degToRad(azm(m_station, observation.point) - onFaceOne(observation.shot).horizontal);
        east += std::sin(zero);
        north += std::cos(zero);
    }
    return std::hypot(east, north) > 0 ? normang(cogo_radToDeg(std::atan2(east, north))) : undefined;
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

bool CResection::isReplaced(const ResectionObs &sight) const
{
    return !sight.isUsed() && std::ranges::any_of(observations, [&](const ResectionObs &other) {
        return other.isUsed() && pointOf(other) == pointOf(sight);
    });
}

bool CResection::Compute(const ReductionRules &rules)
{
    settleReference();
    ReducedSights sights;
    for (ResectionObs &observation : observations) {
        observation.angleResidual = observation.distanceResidual = observation.heightResidual = undefined;
        if (observation.useForPosition)
            sights.push_back(sightOf(observation, rules));
    }
    const auto distances = std::ranges::count_if(sights, [](const Sight &sight) { return isDefined(sight.distance); });
    const auto redundancy = distances + std::ssize(sights) - 1 - 2;
    const double deviation = rules.units.ConvertDistance(distanceDeviationMetres, unit::Metre, unit::Display);
    int problem = redundancy < 1 ? text::ResectionTooFew : text::ResectionNoStart;
    if (redundancy >= 1) {
        for (const PntXYZ &start : distances >= 2 ? StartFromDistances(sights) : StartFromDirections(sights)) {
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

/// Angles are against the first sight; against their mean it has its own share of what is wrong.
double CResection::meanAngleResidual() const
{
    double sum = 0, count = 0;
    for (const ResectionObs &observation : observations) {
        sum += observation.useForPosition ? orZero(observation.angleResidual) : 0;
        count += observation.useForPosition;
    }
    return sum / count;
}

/// In position or in elevation, whichever it is used for.
double CResection::missOf(const ResectionObs &observation) const
{
    const double turned = orZero(observation.angleResidual) - meanAngleResidual();
    const double aside = dist(m_station, observation.point) * degToRad(turned);
    const double inPlan = observation.useForPosition ? std::hypot(aside, orZero(observation.distanceResidual)) : 0;
    return std::max(inPlan, observation.useForElevation ? std::abs(orZero(observation.heightResidual)) : 0);
}

double CResection::worstMiss() const
{
    double worst = 0;
    for (const ResectionObs &observation : observations)
        worst = std::max(worst, missOf(observation));
    return worst;
}

/// How far a sight that counts there misses this station, which does without it.
double CResection::missOfLeft(std::size_t sight, const CResection &with) const
{
    ResectionObs left = observations[sight];
    left.useForPosition = with.observations[sight].useForPosition;
    left.useForElevation = with.observations[sight].useForElevation;
    return missOf(left);
}

/// How far a point's sights miss this station, which does without them. One sight alone is to blame where the others to
/// the point are far better.
CResection::Misfit CResection::misfitOfLeft(const QString &point, const CResection &with, double tolerance) const
{
    Misfit worst{point, 0};
    double next = 0;
    int count = 0;
    for (std::size_t i = 0; i < observations.size(); ++i) {
        if (observations[i].point.name != point || !with.observations[i].isUsed())
            continue;
        const double miss = missOfLeft(i, with);
        next = std::max(next, std::min(miss, worst.length));
        if (miss > worst.length)
            worst = {point, miss, numberOf(observations[i])};
        ++count;
    }
    if (count < 2 || next >= std::min(tolerance, worst.length / 2))
        worst.sight = 0;
    return worst;
}

CResection CResection::without(const QString &point) const
{
    CResection rest = *this;
    for (ResectionObs &observation : rest.observations) {
        if (observation.point.name == point)
            observation.useForPosition = observation.useForElevation = false;
    }
    return rest;
}

// The least squares spread a wrong point over all sights, and its own often miss by less than those to the good ones.
std::vector<CResection::Misfit> CResection::misfits(double tolerance, const ReductionRules &rules) const
{
    std::vector<Misfit> wrong;
    CResection rest = *this;
    while (rest.result && rest.worstMiss() >= tolerance) {
        struct Trial {
            Misfit left;
            double worst;
            CResection rest;
        };
        std::vector<Trial> trials;
        for (const ResectionObs &known : rest.usedPoints()) {
            CResection trial = rest.without(known.point.name);
            if (!trial.Compute(rules))
                continue;
            const Misfit left = trial.misfitOfLeft(known.point.name, rest, tolerance);
            const double worst = trial.worstMiss();
            trials.push_back({left, worst, std::move(trial)});
        }
        if (trials.empty())
            break;
        std::ranges::stable_sort(trials, {}, &Trial::worst);
        for (const Trial &trial : trials) {
            if (&trial == &trials.front() || trial.worst < tolerance)
                wrong.push_back(trial.left);
        }
        rest = std::move(trials.front().rest);
    }
    if (!rest.result || rest.worstMiss() < tolerance)
        return wrong;
    wrong.clear();
    for (const ResectionObs &known : usedPoints())
        wrong.push_back({known.point.name});
    return wrong;
}

const CResection::Misfit *CResection::misfitOf(const ResectionObs &sight, const std::vector<Misfit> &misfits) const
{
    const auto found = std::ranges::find_if(misfits, [&](const Misfit &misfit) {
        return misfit.point == sight.point.name && (!misfit.sight || misfit.sight == numberOf(sight));
    });
    return found != misfits.end() && sight.isUsed() ? &*found : nullptr;
}

void CResection::replaceMisfits(double tolerance, const ReductionRules &rules)
{
    ResectionObs &latest = observations.back();
    if (!isDefined(latest.shot.slope))
        return; // an angle alone fits more easily
    const QString point = latest.point.name;
    CResection before = *this, renewed = without(point);
    before.observations.pop_back();
    renewed.observations.back() = latest;
    const auto isWrongIn = [&](CResection &resection) {
        return resection.Compute(rules)
            && std::ranges::count(resection.misfits(tolerance, rules), point, &Misfit::point) > 0;
    };
    if (!isWrongIn(before) || isWrongIn(renewed) || !renewed.result)
        return;
    for (std::size_t i = 0; i + 1 < observations.size(); ++i) {
        ResectionObs &earlier = observations[i];
        if (earlier.point.name != point || renewed.missOfLeft(i, *this) < tolerance)
            continue;
        earlier.useForPosition = earlier.useForElevation = false;
        latest.useAsReference |= std::exchange(earlier.useAsReference, false);
    }
}

StationControl CResection::control() const
{
    StationControl control;
    for (const ResectionObs &observation : observations) {
        if (observation.isUsed())
            control.add(observation.point, isDefined(observation.shot.slope));
    }
    return control;
}

QString CResection::precisionInWords(const CSurveyUtility &units) const
{
    return CLoadStr(text::ResectionPrecisionNote)
        .arg(units.FormatDistance(precisionNorthing), units.FormatDistance(precisionEasting));
}

void CResection::writeRecords(RawWriter &records, const CSurveyUtility &units) const
{
    records.WriteLine(CLoadStr(text::ResectionNote));
    for (const ResectionObs &known : usedPoints()) {
        // Repeated for the reader: to a replay the point stays the observation that it was.
        records.WriteNote({ReplayNote::Keep, known.point.name});
        records.WriteStorePointOf(known.point);
        if (inRecord(known.point.code) != known.point.code)
            records.WriteNote({ReplayNote::Code, known.point.name, known.point.code});
    }
    bool isFirst = true; // heights of its own, which may equal those before by chance
    for (const ResectionObs &observation : observations) {
        if (!observation.isUsed())
            continue;
        records.WriteLine(observation.useInWords());
        records.WriteHeights(instrumentHeight, observation.shot.targetHeight, std::exchange(isFirst, false));
        // Without a distance the record has no zenith angle that could tell the face.
        records.WriteResectionObs(
            observation.point.name, isDefined(observation.shot.slope) ? observation.shot : onFaceOne(observation.shot));
    }
    records.WriteLine(precisionInWords(units));
}
