#pragma once

#include <QStringList>

#include <vector>

class AlignmentQM;
class LXDocQM;

/// The roads of a design, whichever set they lie in.
std::vector<AlignmentQM *> allRoads(const LXDocQM &design);
/// Its roads and surfaces that no survey point is part of: they stay where the points of the project are moved.
QStringList namesApartFromPoints(const LXDocQM &design);
