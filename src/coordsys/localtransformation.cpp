#include "coordsys/localtransformation.h"

#include "coordsys/gpsposition.h"
#include "coordsys/projectconverter.h"
#include "foundation/text.h"
#include "text_coordsys.h"

#include <algorithm>
#include <cmath>

structPntPairs newPair(const QString &name)
{
    structPntPairs pair;
    pair.point.name = name;
    pair.sourceNorth = pair.sourceEast = pair.sourceElevation = undefined;
    pair.usage = PairBoth;
    return pair;
}

bool isValid(const structPntPairs &pair)
{
    return isDefined(pair.point.x + pair.point.y + pair.sourceNorth + pair.sourceEast + pair.sourceElevation);
}

structPntPairs &pairOf(std::vector<structPntPairs> &pairs, const QString &name)
{
    const auto found = std::find_if(pairs.begin(), pairs.end(), [&](const auto &p) { return p.point.name == name; });
    return found != pairs.end() ? *found : pairs.emplace_back(newPair(name));
}

CLTParam::CLTParam(const ControlPoints &points, LocalTransformation &parameters, std::vector<structPntPairs> &pairs)
    : m_points(points),
      m_parameters(parameters),
      m_pairs(pairs)
{
}

void CLTParam::SetParameters(const LocalTransformation &parameters)
{
    m_parameters = parameters;
    m_isModified = true;
}

void CLTParam::ResetTransformation()
{
    m_pairs.clear();
    m_parameters = {};
}

std::optional<Failure> CLTParam::SolveFromPairs(SolveOptions options, QString *remark)
{
    ComputeResiduals();
    LocalSolution solution;
    if (auto failure = SolvePairs(m_pairs, options, solution))
        return failure;
    SetParameters(solution.parameters);
    ComputeResiduals();
    if (remark)
        *remark = solution.remark;
    return std::nullopt;
}

void CLTParam::ComputeResiduals()
{
    for (structPntPairs &pair : m_pairs) {
        pair.point = m_points.FindPoint(pair.point.name).value_or(newPair(pair.point.name).point);
        pair.planResidual = 0;
        pair.heightResidual = 0;
        if (!isValid(pair))
            continue;
        const PntXYZ local = TransformPoint(sourceOf(pair));
        pair.planResidual = std::hypot(local.x - pair.point.x, local.y - pair.point.y);
        pair.heightResidual = local.z - pair.point.z; // undefined if the point has no elevation
    }
}

void CLTParam::SetPairUsage(const QString &name, int usage) { pairOf(m_pairs, name).usage = usage; }

void CLTParam::SetPairSourceCoords(const QString &name, double north, double east, double elevation)
{
    structPntPairs &pair = pairOf(m_pairs, name);
    pair.sourceNorth = north;
    pair.sourceEast = east;
    pair.sourceElevation = elevation;
}

Pnt CLTParam::FindNearestPoint(const Pnt &position, double maximumDistance) const
{
    Pnt nearest;
    double shortest = maximumDistance;
    for (const Pnt &point : m_points.AllPoints()) {
        const double distance = std::hypot(point.x - position.x, point.y - position.y);
        if (point.name == position.name || !(distance <= shortest) || (distance == shortest && !nearest.name.isEmpty()))
            continue;
        nearest = point;
        shortest = distance;
    }
    return nearest;
}

std::optional<QString> CLTParam::SetCombinedScaleFactor(
    const CGPSPosition &positions, double latitude, double longitude, double height)
{
    const auto converter = positions.Converter();
    const double factor = converter ? 1 / converter->scaleAt(latitude, longitude, height) : undefined;
    if (!isDefined(factor))
        return std::nullopt;
    m_parameters.scale = factor;
    m_isModified = true;
    const double gridFactor = positions.GridToEllipsoidFactor(latitude, longitude);
    return CLoadStr(text::CombinedScaleNote).arg(factor / gridFactor, 0, 'f', 9).arg(gridFactor, 0, 'f', 9);
}
