#pragma once

#include "coordsys/localtransformation.h"

class CGPSPosition;
class CQuillmarkDoc;

/// The open project's local transformation while the surveyor works on it. Pairs go to the raw data file as they
/// change, parameters with recordParameters(): only then are they in force.
class SiteFit : private ControlPoints {
public:
    explicit SiteFit(CQuillmarkDoc &project);

    /// As the surveyor last set them in this project.
    SolveOptions options() const;
    void setOptions(const SolveOptions &options);

    CLTParam &transformation() { return m_transformation; }
    const std::vector<structPntPairs> &pairs() const { return m_transformation.pairs(); }
    bool hasPair(const QString &name) const;

    /// Adds the pair of that point, or changes it.
    [[nodiscard]] std::optional<Failure> storePair(const QString &name, const PntXYZ &source, int usage);
    [[nodiscard]] std::optional<Failure> deletePair(const QString &name);
    /// All pairs with their residuals, for the office.
    [[nodiscard]] std::optional<Failure> recordPairs();
    /// Transformed source minus known coordinates.
    PntXYZ residualOf(const structPntPairs &pair) const;
    /// How far the transformation moves a position in the middle of the pairs, where its shift may read like thousands
    /// of kilometres. Nothing without pairs.
    std::optional<PntXYZ> shiftAtSite() const;
    /// The point that these grid coordinates were probably measured for; empty when none is near.
    QString suggestedPoint(const PntXYZ &source) const;

    /// Sets the scale that turns grid lengths into ground lengths there. False when the system has no scale factor.
    bool scaleAt(const CGPSPosition &positions, double latitude, double longitude, double height);
    /// Writes nothing when nothing has changed.
    [[nodiscard]] std::optional<Failure> recordParameters();

    /// Converts the GNSS points anew and recomputes what was shot from them. The project knows what became of them.
    [[nodiscard]] std::optional<Failure> apply(const CGPSPosition &positions);

private:
    std::optional<Pnt> FindPoint(const QString &name) const override;
    std::vector<Pnt> AllPoints() const override;

    CQuillmarkDoc &m_project;
    LocalTransformation m_parameters; // the project has them once they are recorded
    CLTParam m_transformation;
    QString m_scaleNote;
};
