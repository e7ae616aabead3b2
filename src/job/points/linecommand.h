#pragma once

/// How a point joins a figure.
enum LineCommand { NoLineCommand = 0, DrawLine = 2332, DrawSpline = 2333, DrawArcThrough = 2334, DrawArcAbout = 2336 };

/// The figure that a point joins, and how.
struct LineJoin {
    int command = NoLineCommand; // none: the point stays beside all lines
    int figure = 0; // by its id; 0 begins a new one
};

/// A point that is stored with such a command counts as the point of a curve.
inline bool drawsCurve(int command) { return command == DrawSpline || command == DrawArcThrough; }
