#include "coordsys/localtransformation.h"

#include "foundation/text.h"
#include "text_coordsys.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>

namespace {

using Plane = std::complex<double>; // easting, northing

constexpr double radians = std::numbers::pi / 180;

Plane sourceInPlan(const structPntPairs &pair) { return {pair.sourceEast, pair.sourceNorth}; }
Plane targetInPlan(const structPntPairs &pair) { return {pair.point.x, pair.point.y}; }

std::vector<const structPntPairs *> usedFor(const std::vector<structPntPairs> &pairs, int usage)
{
    std::vector<const structPntPairs *> used;
    for (const structPntPairs &pair : pairs)
        if (isValid(pair) && (pair.usage == usage || pair.usage == PairBoth))
            used.push_back(&pair);
    return used;
}

QString namesOf(const std::vector<const structPntPairs *> &pairs)
{
    QStringList names;
    for (const structPntPairs *pair : pairs)
        names.append(pair->point.name);
    return names.join(QStringLiteral(", "));
}

template <typename Value> auto meanOf(const std::vector<const structPntPairs *> &pairs, Value value)
{
    decltype(value(*pairs.front())) sum{};
    for (const structPntPairs *pair : pairs)
        sum += value(*pair);
    return sum / double(pairs.size());
}

/// Computes the similarity transformation that fits best by least squares (Helmert). With points as complex numbers,
/// counted from their means, the transformation is a single factor, the quotient of two sums: its length is the scale,
/// its angle the rotation.
std::optional<Failure> solvePlan(
    const std::vector<const structPntPairs *> &pairs, bool fixesScale, LocalTransformation &parameters, QString &remark)
{
    if (pairs.empty())
        return std::nullopt;
    const Plane source = meanOf(pairs, sourceInPlan);
    const Plane target = meanOf(pairs, targetInPlan);
    parameters.originEast = source.real();
    parameters.originNorth = source.imag();
    parameters.shiftEast = target.real();
    parameters.shiftNorth = target.imag();
    if (pairs.size() == 1) {
        remark = CLoadStr(text::OnePairShiftsOnly).arg(pairs.front()->point.name);
        return std::nullopt;
    }

    Plane product = 0;
    double sourceSquares = 0;
    double targetSquares = 0;
    for (const structPntPairs *pair : pairs) {
        const Plane from = sourceInPlan(*pair) - source;
        const Plane to = targetInPlan(*pair) - target;
        product += std::conj(from) * to;
        sourceSquares += std::norm(from);
        targetSquares += std::norm(to);
    }
    // Points that lie within millimetres of each other determine no direction.
    constexpr double samePlace = 1e-4;
    if (!(sourceSquares > samePlace) || !(targetSquares > samePlace)
        || !(std::abs(product) > 1e-3 * std::sqrt(sourceSquares * targetSquares)))
        return Failure{CLoadStr(text::PairsAtOnePlace).arg(namesOf(pairs))};
    parameters.scale = fixesScale ? 1 : std::abs(product) / sourceSquares;
    parameters.rotation = normang(-std::arg(product) / radians);
    return std::nullopt;
}

double heightDifference(const structPntPairs &pair) { return pair.point.z - pair.sourceElevation; }

/// Fits a plane through the height differences. Computes it about the centre of the points, where its slopes do not
/// affect its height.
std::optional<Failure> solveHeights(
    const std::vector<const structPntPairs *> &pairs, bool shiftsOnly, LocalTransformation &parameters, QString &remark)
{
    if (pairs.empty())
        return std::nullopt;
    for (const structPntPairs *pair : pairs)
        if (!isDefined(pair->point.z))
            return Failure{CLoadStr(text::PairWithoutElevation).arg(pair->point.name)};
    parameters.heightShift = meanOf(pairs, heightDifference);
    if (shiftsOnly)
        return std::nullopt;
    if (pairs.size() < 3) {
        if (remark.isEmpty())
            remark = CLoadStr(text::FewPairsShiftHeights);
        return std::nullopt;
    }

    const Plane middle = meanOf(pairs, sourceInPlan);
    double ee = 0, en = 0, nn = 0, ez = 0, nz = 0;
    for (const structPntPairs *pair : pairs) {
        const Plane offset = sourceInPlan(*pair) - middle;
        const double rise = heightDifference(*pair) - parameters.heightShift;
        ee += offset.real() * offset.real();
        en += offset.real() * offset.imag();
        nn += offset.imag() * offset.imag();
        ez += offset.real() * rise;
        nz += offset.imag() * rise;
    }
    // The smallest accepted ratio of the points' spread across their longest extent to that along it. In a narrower
    // strip, measuring errors would determine the tilt across it.
    constexpr double minSpreadRatio = 0.01;
    const double determinant = ee * nn - en * en;
    const double largerSpread = (ee + nn) / 2 + std::hypot((ee - nn) / 2, en);
    if (!(determinant > minSpreadRatio * minSpreadRatio * largerSpread * largerSpread))
        return Failure{CLoadStr(text::HeightPairsInLine).arg(namesOf(pairs))};
    parameters.eastSlope = (ez * nn - nz * en) / determinant;
    parameters.northSlope = (nz * ee - ez * en) / determinant;
    parameters.heightShift -= parameters.eastSlope * (middle.real() - parameters.originEast)
        + parameters.northSlope * (middle.imag() - parameters.originNorth);
    return std::nullopt;
}

} // namespace

PntXYZ TransformPoint(const LocalTransformation &parameters, const PntXYZ &grid)
{
    const Plane offset(grid.x - parameters.originEast, grid.y - parameters.originNorth);
    const Plane turned = std::polar(parameters.scale, -parameters.rotation * radians) * offset;
    return {parameters.shiftEast + turned.real(), parameters.shiftNorth + turned.imag(),
        grid.z + parameters.heightShift + parameters.eastSlope * offset.real() + parameters.northSlope * offset.imag()};
}

std::optional<PntXYZ> TransformPointBack(const LocalTransformation &parameters, const PntXYZ &local)
{
    if (!(parameters.scale > 0))
        return std::nullopt;
    const Plane turned(local.x - parameters.shiftEast, local.y - parameters.shiftNorth);
    const Plane offset = turned * std::polar(1 / parameters.scale, parameters.rotation * radians);
    return PntXYZ{parameters.originEast + offset.real(), parameters.originNorth + offset.imag(),
        local.z - parameters.heightShift - parameters.eastSlope * offset.real()
            - parameters.northSlope * offset.imag()};
}

bool IsIdentity(const LocalTransformation &p)
{
    return p.originEast == 0 && p.originNorth == 0 && p.shiftEast == 0 && p.shiftNorth == 0 && p.rotation == 0
        && p.scale == 1 && p.heightShift == 0 && p.eastSlope == 0 && p.northSlope == 0;
}

std::optional<Failure> SolvePairs(
    const std::vector<structPntPairs> &pairs, SolveOptions options, LocalSolution &solution)
{
    LocalSolution found;
    if (auto failure = solvePlan(usedFor(pairs, PairHorizontal), options.fixesScale, found.parameters, found.remark))
        return failure;
    if (auto failure
        = solveHeights(usedFor(pairs, PairVertical), options.shiftsHeightsOnly, found.parameters, found.remark))
        return failure;
    solution = found;
    return std::nullopt;
}
