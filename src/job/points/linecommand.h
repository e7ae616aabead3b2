#pragma once

/// How a point joins a line.
enum LineCommand { NoLineCommand = 0, DrawLine = 2332, DrawSpline = 2333, DrawArcThrough = 2334, DrawArcAbout = 2336 };

/// The figure that a point joins, and how.
struct LineJoin {
    int command = NoLineCommand; // one of LineCommand; without one, the point joins no line
    int figure = 0; // the figure's identifier; 0 begins a new figure
};

/// Returns whether a point stored with this command counts as a point of a curve.
inline bool drawsCurve(int command) { return command == DrawSpline || command == DrawArcThrough; }
