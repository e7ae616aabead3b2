#pragma once

#include "datamodel/roads/joints.h"
#include "drawing/ndcmodel.h"

#include <QStringList>

class AlignmentQM;
class GradeSurfaceQM;
class ProfAlignQM;
class RoadStaking;
class Zone;

// Drawings for the road editors and for staking a road. Each function draws into a segment, and returns the area that
// should be in view.

/// Returns the kind, length and end station of each element. The kind also says if its geometry is missing, or if there
/// is a gap before it.
QList<QStringList> describeElements(const AlignmentQM &road);
/// Returns the distance along the road at which its centre line has the first gap; undefined without one.
double distanceOfGap(const AlignmentQM &road);

/// Draws the whole line.
scene::Box sketchCentreLine(NDCModel &model, scene::Key segment, const CoordGeom &line, bool isStrong = false);
/// Draws elements that follow each other with a thick line, marks at their ends, and the radii of curves.
scene::Box sketchElements(NDCModel &model, scene::Key segment, const std::vector<const CoordGeomType *> &elements);
void sketchMark(NDCModel &model, scene::Key segment, const PntXYZ &place, scene::Colour colour);

/// Draws the profile with a mark at a distance along the road, and marks at both ends of the vertical curve of one
/// element (from 0, or -1).
scene::Box sketchProfile(NDCModel &model, scene::Key segment, const ProfAlignQM &profile, double distance, int element);

/// Draws the template as offset against height, at a station or, without one, as each zone begins. Marks the outer edge
/// of one zone on one side, unless `zone` is nullptr.
scene::Box sketchTemplate(NDCModel &model, scene::Key segment, const GradeSurfaceQM &roadTemplate,
    std::optional<double> station, const Zone *zone, int side);

/// Draws the section as offset against elevation, with the chosen point and, if it differs, the design point.
scene::Box sketchStakeSection(NDCModel &model, scene::Key segment, const RoadStaking &staking);
/// Draws the line of the section on the plan, and the way from the centre line to the design point.
scene::Box sketchStakePlan(NDCModel &model, scene::Key segment, const RoadStaking &staking);
