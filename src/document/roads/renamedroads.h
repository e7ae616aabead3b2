#pragma once

#include "datamodel/roads/alignmentgeometry.h"

#include <QString>

#include <utility>
#include <vector>

class LXDocQM;

/// A road by its name, and where it runs or ran under that.
struct NamedRoad {
    QString name;
    AlignmentGeometry line;
};
std::vector<NamedRoad> namedRoads(const LXDocQM &design);

/// The former name of a road and its new one.
using RoadRenaming = std::pair<QString, QString>;
/// As "Track" and "Track rev B" are, and "Kerb" and "Pipe" are not.
bool areAlike(const RoadRenaming &names);

/// Offices write the version into a road's name. So a new road may be the next version of one whose name is gone: it
/// runs the same way, and not farther from it than that. Of several the one that has not moved is meant, then the one
/// whose name is most alike, then the nearest. Where that leaves two, nobody can tell.
std::vector<RoadRenaming> findRenamedRoads(
    const std::vector<NamedRoad> &gone, const std::vector<NamedRoad> &added, double farthest);
