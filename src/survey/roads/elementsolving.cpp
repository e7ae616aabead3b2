#include "survey/roads/elementsolving.h"

#include "text_survey_roads.h"

namespace {

constexpr int fromTangent = Curve::fromStart | Curve::fromRot | Curve::fromDirStart;

constexpr CurveCombination combinations[] = {
    {text::CurveByRadiusDelta, fromTangent | Curve::fromRadius | Curve::fromDelta},
    {text::CurveByRadiusChord, fromTangent | Curve::fromRadius | Curve::fromChord},
    {text::CurveByRadiusLength, fromTangent | Curve::fromRadius | Curve::fromLength},
    {text::CurveByDegArcDelta, fromTangent | Curve::fromDegArc | Curve::fromDelta},
    {text::CurveByDegArcChord, fromTangent | Curve::fromDegArc | Curve::fromChord},
    {text::CurveByDegArcLength, fromTangent | Curve::fromDegArc | Curve::fromLength},
    {text::CurveByDegChordDelta, fromTangent | Curve::fromDegChord | Curve::fromDelta},
    {text::CurveByDegChordChord, fromTangent | Curve::fromDegChord | Curve::fromChord},
    {text::CurveByDegChordLength, fromTangent | Curve::fromDegChord | Curve::fromLength},
    {text::CurveByDeltaChord, fromTangent | Curve::fromDelta | Curve::fromChord},
    {text::CurveByDeltaLength, fromTangent | Curve::fromDelta | Curve::fromLength},
    {text::CurveByPoints, Curve::fromPoints},
    {text::CurveByCentreDelta, fromTangent | Curve::fromCenter | Curve::fromDelta},
    {text::CurveByCentreChord, fromTangent | Curve::fromCenter | Curve::fromChord},
    {text::CurveByCentreLength, fromTangent | Curve::fromCenter | Curve::fromLength},
};

bool hasGivenValues(const Curve &curve)
{
    const auto has = [](const PointType *point) { return crds_xyDefined(planPlaceOf(point)); };
    const std::pair<int, bool> values[]
        = {{Curve::fromStart, has(curve.getStart())}, {Curve::fromCenter, has(curve.getCenter())},
            {Curve::fromEnd, has(curve.getEnd())}, {Curve::fromRadius, curve.getRadius() > 0},
            {Curve::fromLength, curve.getStoredLength() > 0}, {Curve::fromChord, curve.getChord() > 0},
            {Curve::fromDegArc, curve.degArc > 0}, {Curve::fromDegChord, curve.degChord > 0},
            {Curve::fromDelta, curve.getDelta() > 0}, {Curve::fromDirStart, curve.hasValue_DirStart()}};
    for (const auto &[given, isThere] : values)
        if ((curve.calcMask & given) && !isThere)
            return false;
    return true;
}

template <class Curved> void startAfter(Curved &element, const CoordGeomType &before)
{
    const Joint joint = endOf(before);
    setPlanPlace(*element.getStart(), joint.place);
    element.setDirStart(joint.direction);
}

} // namespace

std::span<const CurveCombination> curveCombinations() { return combinations; }

Solution solveCurve(Curve &curve)
{
    if (!hasGivenValues(curve))
        return Solution::Incomplete;
    if (!curve.CalcCurv() || curve.pieces().empty())
        return Solution::Impossible;
    // The tangents of a half circle don't meet.
    if (!curve.hasValue_Tangent()) {
        curve.setPI(nullptr);
    } else if (!curve.getPI()) {
        const PntXYZ corner = traversed(planPlaceOf(curve.getStart()), curve.getDirStart(), curve.getTangent());
        setPlanPlace(*curve.setPI(std::make_unique<POI>()), corner);
    }
    return Solution::Solved;
}

Solution solveSpiral(Spiral &spiral)
{
    if (spiral.getRadiusStart() == 0 || spiral.getRadiusEnd() == 0 || !(spiral.getLength() > 0))
        return Solution::Incomplete;
    spiral.calcMask = Spiral::fromLengthAndRadius;
    return spiral.CalcSpiral() && !spiral.pieces().empty() ? Solution::Solved : Solution::Impossible;
}

Solution TransitionGroup::solve(Spiral &entry, Curve &curve, Spiral &exit) const
{
    if (!(entryLength > 0 && exitLength > 0 && radius > 0 && curveLength > 0))
        return Solution::Incomplete;
    entry.setRot(rotation);
    entry.setRadiusStartInfinite(true);
    entry.setRadiusEnd(radius);
    entry.setLength(entryLength);
    if (const Solution solution = solveSpiral(entry); solution != Solution::Solved)
        return solution;

    startAfter(curve, entry);
    curve.calcMask = Curve::fromRadiusAndLength;
    curve.setRot(rotation);
    curve.setRadius(radius);
    curve.setLength(curveLength);
    if (const Solution solution = solveCurve(curve); solution != Solution::Solved)
        return solution;

    startAfter(exit, curve);
    exit.setRot(rotation);
    exit.setRadiusStart(radius);
    exit.setRadiusEndInfinite(true);
    exit.setLength(exitLength);
    return solveSpiral(exit);
}
