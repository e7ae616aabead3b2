#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/transformrecords.h"

#include <optional>
#include <vector>

/// The project's points, as far as the local transformation needs them.
class ControlPoints {
public:
    virtual ~ControlPoints() = default;
    virtual std::optional<Pnt> FindPoint(const QString &name) const = 0;
    virtual std::vector<Pnt> AllPoints() const = 0;
};

/// What a point pair is used for. PairDeleted occurs only in records.
enum PairUsage : int { PairDeleted = 0, PairNotUsed = 1, PairVertical = 2, PairHorizontal = 3, PairBoth = 4 };

inline bool usesPlan(int usage) { return usage == PairHorizontal || usage == PairBoth; }
inline bool usesHeight(int usage) { return usage == PairVertical || usage == PairBoth; }
inline PairUsage usageOf(bool plan, bool height)
{
    return plan ? (height ? PairBoth : PairHorizontal) : (height ? PairVertical : PairNotUsed);
}

/// Returns a pair without coordinates, which is used in plan and in height.
structPntPairs newPair(const QString &name);
inline PntXYZ sourceOf(const structPntPairs &pair) { return {pair.sourceEast, pair.sourceNorth, pair.sourceElevation}; }
/// Returns whether the point exists in plan and all three grid coordinates are defined.
bool isValid(const structPntPairs &pair);
/// Returns the pair of the point `name`; adds one if there is none.
structPntPairs &pairOf(std::vector<structPntPairs> &pairs, const QString &name);

/// Transforms grid coordinates to local ones by a rotation and a scale about an origin, a shift, and a tilted plane for
/// the heights. An undefined elevation stays undefined.
PntXYZ TransformPoint(const LocalTransformation &parameters, const PntXYZ &grid);
/// Transforms local coordinates to grid coordinates; nullopt if the scale is not above 0.
std::optional<PntXYZ> TransformPointBack(const LocalTransformation &parameters, const PntXYZ &local);
bool IsIdentity(const LocalTransformation &parameters);

/// The least-squares solution of point pairs.
struct LocalSolution {
    LocalTransformation parameters;
    QString remark; // what the pairs could not determine; empty if they have determined everything
};
struct SolveOptions {
    bool fixesScale = false;
    bool shiftsHeightsOnly = false;
};
/// Computes the transformation from the pairs; invalid ones are ignored. Fails if the pairs cannot determine what they
/// are used for.
[[nodiscard]] std::optional<Failure> SolvePairs(
    const std::vector<structPntPairs> &pairs, SolveOptions options, LocalSolution &solution);

/// The project's local transformation: its parameters, and the point pairs behind them. Belongs to the window's thread;
/// other threads take a copy of the parameters.
class CLTParam {
public:
    /// Borrows all three from the project, which must outlive this object.
    CLTParam(const ControlPoints &points, LocalTransformation &parameters, std::vector<structPntPairs> &pairs);

    const LocalTransformation &parameters() const { return m_parameters; }
    void SetParameters(const LocalTransformation &parameters);

    PntXYZ TransformPoint(const PntXYZ &grid) const { return ::TransformPoint(m_parameters, grid); }
    bool HasTransformation() const { return !IsIdentity(m_parameters); }
    /// Removes the pairs and resets the parameters, so that points are not changed.
    void ResetTransformation();

    /// Computes the parameters from the pairs. If this fails, the old ones stay.
    [[nodiscard]] std::optional<Failure> SolveFromPairs(SolveOptions options, QString *remark = nullptr);
    void ComputeResiduals();

    /// Sets what the pair of a point is used for. Like the next function, adds a pair if the point has none.
    void SetPairUsage(const QString &name, int usage);
    void SetPairSourceCoords(const QString &name, double north, double east, double elevation);
    const std::vector<structPntPairs> &pairs() const { return m_pairs; }

    /// Returns the project point that is nearest in plan, except the one with the same name as `position`. Returns a
    /// point without a name if none is within `maximumDistance`.
    Pnt FindNearestPoint(const Pnt &position, double maximumDistance) const;

    /// Sets the scale that turns grid lengths into ground lengths. Returns a text with its two factors, or nullopt,
    /// without a change, if they cannot be computed.
    std::optional<QString> SetCombinedScaleFactor(
        const class CGPSPosition &positions, double latitude, double longitude, double height);

    /// Returns whether the parameters differ from those in the raw data file.
    bool isModified() const { return m_isModified; }
    void SetModified(bool isModified) { m_isModified = isModified; }

private:
    const ControlPoints &m_points;
    LocalTransformation &m_parameters;
    std::vector<structPntPairs> &m_pairs;
    bool m_isModified = false;
};
