#pragma once

#include "coordsys/localtransformation.h"

#include <QSet>
#include <QStringList>

class CGPSPosition;
class CQuillmarkDoc;
class PositionConverter;
class ReprocessingConverter;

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
    std::optional<PntXYZ> moveAtSite() const;
    /// The point that these grid coordinates were probably measured for; empty when none is near.
    QString suggestedPoint(const PntXYZ &source) const;

    /// Sets the scale that turns grid lengths into ground lengths there. False when the system has no scale factor.
    bool scaleAt(const CGPSPosition &positions, double latitude, double longitude, double height);
    /// Writes nothing when nothing has changed.
    [[nodiscard]] std::optional<Failure> recordParameters();
    /// Points that a transformation had moved to the site, and that stay there although it is another one by now.

    /// What apply() would do.
    struct Effect {
        int movedPoints = 0;
        double largestMove = 0; // in space
        bool movesInPlan = false;
        QStringList computed; // from points that move, and stay
        QStringList ofOtherBases; // GNSS points that the transformation does not fit, so they stay

        /// What the surveyor should know of those that stay; empty when all move.
        QString remarks() const;
    };
    [[nodiscard]] std::optional<Failure> preview(const CGPSPosition &positions, Effect &effect) const;
    /// The GNSS points that lie elsewhere than the transformation puts them by now.
    int pointsToApply(const CGPSPosition &positions) const;
    /// Converts the GNSS points anew and recomputes what was shot from them. The instrument's set-up ends.
    [[nodiscard]] std::optional<Failure> apply(const CGPSPosition &positions);

private:
    std::optional<Pnt> FindPoint(const QString &name) const override;
    std::vector<Pnt> AllPoints() const override;

    ReprocessingConverter converter(const CGPSPosition &positions) const;
    /// The GNSS points that lie elsewhere than their positions.
    QStringList pointsElsewhere(PositionConverter &present) const;

    CQuillmarkDoc &m_project;
    LocalTransformation m_parameters; // the project has them once they are recorded
    CLTParam m_transformation;
    QString m_scaleNote;
    QSet<QString> m_control; // of its pairs when the surveyor began
};
