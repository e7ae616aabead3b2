#pragma once

#include "coding/path.h"
#include "foundation/geometry/figurearea.h"

#include <optional>

class CSurveyUtility;
class Report;

/// Returns the remark that lengths and areas are ground values. It is empty if the scale factor is 1, since they then
/// equal those of the coordinates.
QString groundNote(double scale);
/// Returns the remark that values are map values. `example` tells how much they differ from the ground. The remark is
/// empty if a scale factor is in use, or without an example.
QString mapNote(double scale, const QString &example);

/// Computes direction and distances of connected legs, and the area once they return to their start.
class InverseRun {
public:
    struct Leg {
        QString summary; // one line
        QString report; // on the ground, then on the grid
        double azimuth = undefined; // of an arc: its chord
        double length = undefined; // on the ground
    };

    /// Borrows `units`, which must outlive this object.
    InverseRun(const CSurveyUtility &units, double scale, const PntXYZ &start);

    /// Adds a leg and returns its results. `segment` is a straight line or one arc, and must begin where the last leg
    /// ended.
    Leg add(const Path &segment);

private:
    /// The ground or the grid half of a report. `factor` converts horizontal ground lengths into those of this half.
    struct Pass {
        int heading;
        double factor;
        bool isGround;
    };
    Leg InverseLine(const Pnt &from, const Pnt &to);
    Leg InverseArc(const Pnt &from, const PathVertex &middle, const Pnt &to);
    std::array<Pass, 2> passes() const;
    /// Returns the clockwise angle from the previous leg, seen backwards, to this one. For the first leg, returns its
    /// direction.
    double turnedAngle(double azimuth) const;
    QString groundLength(double length) const;
    void AreaText(Report &report);

    const CSurveyUtility &m_units;
    double m_scale;
    FigureArea m_area;
    std::optional<double> m_previousAzimuth;
    double m_totalLength = 0;
};
