#include "coordsys/localtransformation.h"

#include "coordsys/gpsposition.h"
#include "foundation/text.h"
#include "text_coordsys.h"

#include <cmath>

CLTParam::CLTParam(const ControlPoints &points) : m_points(points) { }

void CLTParam::LoadParameters(TscStat &station) { m_parameters = &station.localization; }

void CLTParam::SetParameters(const TscStat::Localization &parameters)
{
    *m_parameters = parameters;
    m_isModified = true;
}

void CLTParam::ResetTransformation(TscStat &station)
{
    m_pairs.clear();
    LoadParameters(station);
    *m_parameters = {};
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
        const auto point = m_points.FindPoint(pair.point.name);
        if (point)
            pair.point = *point;
        pair.isValid = point && isDefined(pair.sourceNorth) && isDefined(pair.sourceEast)
            && isDefined(pair.sourceElevation) && isDefined(pair.point.x) && isDefined(pair.point.y);
        pair.planResidual = 0;
        pair.heightResidual = 0;
        if (!pair.isValid)
            continue;
        const PntXYZ local = TransformPoint({pair.sourceEast, pair.sourceNorth, pair.sourceElevation});
        pair.planResidual = std::hypot(local.x - pair.point.x, local.y - pair.point.y);
        pair.heightResidual = local.z - pair.point.z; // missing when the point has no elevation
    }
}

structPntPairs &CLTParam::pairOf(const QString &name, int usageOfNewPair)
{
    for (structPntPairs &pair : m_pairs)
        if (pair.point.name == name)
            return pair;
    structPntPairs pair;
    pair.point.name = name;
    pair.usage = usageOfNewPair;
    m_pairs.push_back(pair);
    return m_pairs.back();
}

void CLTParam::SetPairUsage(const QString &name, int usage) { pairOf(name, usage).usage = usage; }

void CLTParam::SetPairSourceCoords(const QString &name, double north, double east, double elevation)
{
    structPntPairs &pair = pairOf(name, PairBoth);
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
    const double gridFactor = positions.GridToEllipsoidFactor(latitude, longitude);
    const double elevationFactor = CGPSPosition::EllipsoidToGroundFactor(latitude, longitude, height);
    if (!isDefined(gridFactor * elevationFactor))
        return std::nullopt;
    m_parameters->scale = gridFactor * elevationFactor;
    m_isModified = true;
    return CLoadStr(text::CombinedScaleNote).arg(elevationFactor, 0, 'f', 9).arg(gridFactor, 0, 'f', 9);
}
