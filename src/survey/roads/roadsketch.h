#pragma once

#include "datamodel/roads/joints.h"
#include "drawing/ndcmodel.h"

#include <QStringList>

class AlignmentQM;
class GradeSurfaceQM;
class ProfAlignQM;
class RoadStaking;
class Zone;

// What the road editors and the staking of roads show. Each drawing goes into a segment and returns the box that should
// be in view.

/// For each element its kind, length and end station. The kind names a missing geometry, or a gap before the element.
QList<QStringList> describeElements(const AlignmentQM &road);

/// The whole line.
scene::Box sketchCentreLine(NDCModel &model, scene::Key segment, const CoordGeom &line, bool isStrong = false);
/// Elements that follow each other, strong, with a mark at each joint and the radii of curves.
scene::Box sketchElements(NDCModel &model, scene::Key segment, const std::vector<const CoordGeomType *> &elements);
void sketchMark(NDCModel &model, scene::Key segment, const PntXYZ &place, scene::Colour colour);

/// With a mark at a distance along the road, and at both ends of the curve of one element (from 0, or -1).
scene::Box sketchProfile(NDCModel &model, scene::Key segment, const ProfAlignQM &profile, double distance, int element);

/// Offset against height, at a station that the surveyor reads or else as each zone begins. The outer edge of one zone
/// (or null) on one side is marked.
scene::Box sketchTemplate(NDCModel &model, scene::Key segment, const GradeSurfaceQM &roadTemplate,
    std::optional<double> station, const Zone *zone, int side);

/// Offset against elevation, with the point of the section and, where that is another one, the design point.
scene::Box sketchStakeSection(NDCModel &model, scene::Key segment, const RoadStaking &staking);
/// The line of the section, and the way from the centre line to the design point.
scene::Box sketchStakePlan(NDCModel &model, scene::Key segment, const RoadStaking &staking);
