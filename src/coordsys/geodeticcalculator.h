#pragma once

#include "coordsys/gpsposition.h"
#include "units/surveyutility.h"

/// Converts a position between two coordinate systems, each with a geoid of its own.
class GeodeticCalculator {
public:
    enum Side { First = 0, Second = 1 };
    enum Coordinate { FirstCoordinate = 0, SecondCoordinate = 1, Height = 2 };

    /// Borrows `positions` and `utility`, which must outlive this object.
    GeodeticCalculator(CGPSPosition &positions, CSurveyUtility &utility, const CalculatorSystems &systems);
    ~GeodeticCalculator();

    const CalculatorSystems &systems() const { return m_systems; }
    /// Returns whether both systems are known and both geoids are chosen.
    bool isReady() const;
    /// Changes the systems and clears both positions.
    void setSystems(const CalculatorSystems &systems);
    const QString &key(Side side) const { return side == First ? m_systems.system1 : m_systems.system2; }

    /// Returns a coordinate as text, in the project's unit and order, or as latitude and longitude in a geographic
    /// system. Empty if it is missing.
    QString text(Side side, Coordinate coordinate) const;
    QString label(Side side, Coordinate coordinate) const;
    /// Sets a coordinate from typed text; an empty text removes it. Returns false, and changes nothing, if the text
    /// cannot be read.
    bool setText(Side side, Coordinate coordinate, const QString &text);

    bool hasPosition(Side side) const;
    struct Outcome {
        bool isConverted = false;
        QString remark; // why it failed, or that the position lies outside the target's useful range
    };
    /// Converts the position of `side` to the other system. Does nothing without a position.
    Outcome convertFrom(Side side);

    /// Returns the description of the system, with the scale factor and convergence at the position if they can be
    /// computed.
    QString information(Side side) const;

private:
    struct Point {
        double north = undefined; // or latitude
        double east = undefined; // or longitude
        double height = undefined;
    };

    CGPSPosition &m_positions;
    CSurveyUtility &m_utility;
    CalculatorSystems m_systems;
    Point m_points[2];
    bool m_isGeographic[2] = {};
};
