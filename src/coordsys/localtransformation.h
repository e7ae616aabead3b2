#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/transformrecords.h"

#include <optional>
#include <vector>

/// The project's points, as far as the local transformation looks at them.
class ControlPoints {
public:
    virtual ~ControlPoints() = default;
    virtual std::optional<Pnt> FindPoint(const QString &name) const = 0;
    virtual std::vector<Pnt> AllPoints() const = 0;
};

/// How a point pair takes part. Only records know PairDeleted.
enum PairUsage : int { PairDeleted = 0, PairNotUsed = 1, PairVertical = 2, PairHorizontal = 3, PairBoth = 4 };

inline bool usesPlan(int usage) { return usage == PairHorizontal || usage == PairBoth; }
inline bool usesHeight(int usage) { return usage == PairVertical || usage == PairBoth; }
inline PairUsage usageOf(bool plan, bool height)
{
    return plan ? (height ? PairBoth : PairHorizontal) : (height ? PairVertical : PairNotUsed);
}

/// A pair without coordinates, used both ways.
structPntPairs newPair(const QString &name);
inline PntXYZ sourceOf(const structPntPairs &pair) { return {pair.sourceEast, pair.sourceNorth, pair.sourceElevation}; }
/// The point exists and all three source values are defined.
bool isValid(const structPntPairs &pair);
/// The pair of that point in the list; a new one is added when there is none.
structPntPairs &pairOf(std::vector<structPntPairs> &pairs, const QString &name);

/// Grid coordinates into local ones: rotation and scale about an origin, a shift, and a tilted plane for heights.
/// A missing elevation stays missing.
PntXYZ TransformPoint(const LocalTransformation &parameters, const PntXYZ &grid);
/// The way back; nothing with a scale of 0.
std::optional<PntXYZ> TransformPointBack(const LocalTransformation &parameters, const PntXYZ &local);
bool IsIdentity(const LocalTransformation &parameters);

/// The least-squares solution of point pairs.
struct LocalSolution {
    LocalTransformation parameters;
    QString remark; // what the pairs did not determine; empty when they determined everything
};
struct SolveOptions {
    bool fixesScale = false;
    bool shiftsHeightsOnly = false;
};
/// Invalid pairs take no part. Fails, and names the reason, when the pairs cannot determine what they are used for.
[[nodiscard]] std::optional<Failure> SolvePairs(
    const std::vector<structPntPairs> &pairs, SolveOptions options, LocalSolution &solution);

/// Works on the project's local transformation: its parameters, and the point pairs behind them. It belongs to the
/// window thread; a worker thread takes a copy of the parameters.
class CLTParam {
public:
    /// All three are the project's, which outlives this object.
    CLTParam(const ControlPoints &points, LocalTransformation &parameters, std::vector<structPntPairs> &pairs);

    const LocalTransformation &parameters() const { return m_parameters; }
    void SetParameters(const LocalTransformation &parameters);

    PntXYZ TransformPoint(const PntXYZ &grid) const { return ::TransformPoint(m_parameters, grid); }
    bool HasTransformation() const { return !IsIdentity(m_parameters); }
    /// Forgets the pairs and makes the parameters the identity.
    void ResetTransformation();

    /// New parameters from the pairs. On a failure the old ones stay.
    [[nodiscard]] std::optional<Failure> SolveFromPairs(SolveOptions options, QString *remark = nullptr);
    void ComputeResiduals();

    /// These change the pair of that point, or add one.
    void SetPairUsage(const QString &name, int usage);
    void SetPairSourceCoords(const QString &name, double north, double east, double elevation);
    const std::vector<structPntPairs> &pairs() const { return m_pairs; }

    /// The project point nearest in plan, other than the position's own; empty when it is farther than the distance.
    Pnt FindNearestPoint(const Pnt &position, double maximumDistance) const;

    /// Sets the scale that turns grid lengths into ground lengths; the text tells both factors. Nothing changes without
    /// factors.
    std::optional<QString> SetCombinedScaleFactor(
        const class CGPSPosition &positions, double latitude, double longitude, double height);

    /// The parameters differ from what the raw data file holds.
    bool isModified() const { return m_isModified; }
    void SetModified(bool isModified) { m_isModified = isModified; }

private:
    const ControlPoints &m_points;
    LocalTransformation &m_parameters;
    std::vector<structPntPairs> &m_pairs;
    bool m_isModified = false;
};
