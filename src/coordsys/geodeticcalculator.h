#pragma once

#include "coordsys/gpsposition.h"
#include "units/surveyutility.h"

/// One position in two coordinate systems, each with a geoid of its own.
class GeodeticCalculator {
public:
    enum Side { First = 0, Second = 1 };
    enum Coordinate { FirstCoordinate = 0, SecondCoordinate = 1, Height = 2 };

    /// The utility's current coordinates are used while texts are made.
    GeodeticCalculator(CGPSPosition &positions, CSurveyUtility &utility, const CalculatorSystems &systems);
    ~GeodeticCalculator();

    const CalculatorSystems &systems() const { return m_systems; }
    /// Both systems are known and both geoids are named.
    bool isReady() const;
    /// Empties the coordinates.
    void setSystems(const CalculatorSystems &systems);
    const QString &key(Side side) const { return side == First ? m_systems.system1 : m_systems.system2; }

    /// In the project's unit and order, latitude and longitude in a geographic system. Empty for a missing value.
    QString text(Side side, Coordinate coordinate) const;
    QString label(Side side, Coordinate coordinate) const;
    /// False, and nothing changes, when the text cannot be read. An empty text takes the value away.
    bool setText(Side side, Coordinate coordinate, const QString &text);

    bool hasPosition(Side side) const;
    struct Outcome {
        bool isConverted = false;
        QString remark; // why not, or that the position lies outside the target's useful range
    };
    /// From this side to the other. Without a position nothing happens.
    Outcome convertFrom(Side side);

    /// The system's description, with scale factor and convergence at the side's position when there are some.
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
