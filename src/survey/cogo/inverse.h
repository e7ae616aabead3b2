#pragma once

#include "coding/path.h"
#include "foundation/geometry/figurearea.h"

#include <optional>

class CSurveyUtility;
class Report;

/// Stands beside lengths and areas that differ from those of the coordinates; empty with the scale 1.
QString groundNote(double scale);
/// For values without that: they are those on the map. The example tells by how much it differs from the ground.
QString mapNote(double scale, const QString &example);

/// Direction and distances along legs that follow each other, and the area once they come back to their start.
class InverseRun {
public:
    struct Leg {
        QString summary; // one line
        QString report; // on the ground, then on the grid
        double azimuth = undefined; // of an arc: its chord
        double length = undefined; // on the ground
    };

    /// The units are borrowed.
    InverseRun(const CSurveyUtility &units, double scale, const PntXYZ &start);

    /// The segment is a straight line or one arc, and begins where the one before ended.
    Leg add(const Path &segment);

private:
    /// Ground and grid differ in the factor on every length along the ground.
    struct Pass {
        int heading;
        double factor;
        bool isGround;
    };
    Leg InverseLine(const Pnt &from, const Pnt &to);
    Leg InverseArc(const Pnt &from, const PathVertex &middle, const Pnt &to);
    std::array<Pass, 2> passes() const;
    /// Clockwise from the leg before, looking back; of the first leg its direction.
    double turnedAngle(double azimuth) const;
    QString groundLength(double length) const;
    void AreaText(Report &report);

    const CSurveyUtility &m_units;
    double m_scale;
    FigureArea m_area;
    std::optional<double> m_previousAzimuth;
    double m_totalLength = 0;
};
