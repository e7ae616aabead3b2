#pragma once

/// How a point joins a figure.
enum LineCommand { NoLineCommand = 0, DrawLine = 2332, DrawSpline = 2333, DrawArcThrough = 2334, DrawArcAbout = 2336 };

/// A point that is stored with such a command counts as the point of a curve.
inline bool drawsCurve(int command) { return command == DrawSpline || command == DrawArcThrough; }
