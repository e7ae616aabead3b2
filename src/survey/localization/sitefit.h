#pragma once

#include "coordsys/localtransformation.h"
#include "coordsys/projectsystem.h"

class CGPSPosition;
class CQuillmarkDoc;

/// The open project's local transformation while the surveyor works on it. Changed pairs are recorded at once. Changed
/// parameters are recorded by recordParameters(), and only then take effect.
class SiteFit : private ControlPoints {
public:
    explicit SiteFit(CQuillmarkDoc &project);

    /// Returns the options that the surveyor chose last in this project.
    SolveOptions options() const;
    void setOptions(const SolveOptions &options);

    CLTParam &transformation() { return m_transformation; }
    const std::vector<structPntPairs> &pairs() const { return m_transformation.pairs(); }
    bool hasPair(const QString &name) const;

    /// Adds or changes the pair of the point `name`, and records it.
    [[nodiscard]] std::optional<Failure> storePair(const QString &name, const PntXYZ &source, int usage);
    [[nodiscard]] std::optional<Failure> deletePair(const QString &name);
    /// Writes all pairs with their residuals to the raw data file, for the office.
    [[nodiscard]] std::optional<Failure> recordPairs();
    /// Returns the transformed grid coordinates minus the known coordinates.
    PntXYZ residualOf(const structPntPairs &pair) const;
    /// Returns by how much the transformation moves a position in the middle of the pairs; nullopt without pairs. The
    /// parameters do not show that: their shift alone may read like thousands of kilometres.
    std::optional<PntXYZ> shiftAtSite() const;
    /// Returns the point for which these grid coordinates were probably measured, the nearest one; empty if none is
    /// near.
    QString suggestedPoint(const PntXYZ &source) const;

    /// Computes the transformation from the pairs. A single pair that is a base on its point only shifts it.
    [[nodiscard]] std::optional<Failure> solve(const SolveOptions &options, QString *remark = nullptr);
    /// Shifts the transformation so that it puts the base's position on the known point, with the scale of lengths on
    /// the ground. The other pairs are no longer used.
    [[nodiscard]] std::optional<Failure> tie(
        const QString &point, const CGPSPosition &positions, const GeodeticPosition &base);
    /// Sets the scale that turns grid lengths into ground lengths at this position. Returns false if the system has no
    /// scale factor there.
    bool scaleAt(const CGPSPosition &positions, double latitude, double longitude, double height);
    /// Records the parameters, so that they take effect. Writes nothing if they have not changed.
    [[nodiscard]] std::optional<Failure> recordParameters();

    /// Converts the GNSS points again and recomputes what was measured from them. CQuillmarkDoc::recomputed() tells
    /// what has become of them.
    [[nodiscard]] std::optional<Failure> apply(const CGPSPosition &positions);

private:
    std::optional<Pnt> FindPoint(const QString &name) const override;
    std::vector<Pnt> AllPoints() const override;
    void onlyShift(const LocalTransformation &before);

    CQuillmarkDoc &m_project;
    LocalTransformation m_parameters; // passed to the project when they are recorded
    CLTParam m_transformation;
    QString m_scaleNote;
};
