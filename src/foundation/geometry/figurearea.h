#pragma once

#include "foundation/geometry/arcs.h"

/// Computes the area, the perimeter and the centroid of a figure, edge by edge.
class FigureArea {
public:
    enum Edge { Refused = -1, Open = 0, Closed = 1 }; // Closed: the edge came back to the first point
    struct Result {
        double area = 0; // ground units
        double perimeter = 0; // ground units
        double centroidEasting = undefined; // undefined if the area is 0
        bool clockwise = true;
    };

    explicit FigureArea(double scale = 1.0) : m_scale(scale) { }

    void cogoArea_init(const PntXYZ &first);
    Edge cogoArea_addLine(const PntXYZ &p);
    /// Adds the arc about a centre; for `longArc` and `direction` see arcTurn(). Returns Refused if an end is on the
    /// centre.
    Edge cogoArea_addArc(const PntXYZ &centre, const PntXYZ &end, bool longArc, int direction = 0);
    /// Adds the arc through a point on the curve, or a straight edge if the three points give no arc.
    Edge cogoArea_add3ptArc(const PntXYZ &poc, const PntXYZ &end);
    /// Closes the figure with a straight edge and starts a new one at its last point.
    Result area_closeArea();

private:
    Edge moveTo(const PntXYZ &p);
    void addChord(const PntXYZ &p);

    double m_scale;
    PntXYZ m_first;
    PntXYZ m_last;
    double m_area = 0; // clockwise positive, in coordinate units
    double m_moment = 0; // of the area about the first point's easting
    double m_perimeter = 0; // in coordinate units
};
