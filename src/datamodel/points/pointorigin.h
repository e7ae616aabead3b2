#pragma once

/// How a point came to be. What may happen to it by itself follows from that here, and nowhere else: whoever stores a
/// point says its origin and asks. The surveyor may still choose otherwise for a single point.
enum class PointOrigin {
    Unknown, ///< imported, or stored for another reason than its own sake
    Measured, ///< on the ground
    MeasuredAloft, ///< its elevation is not the ground's there: remote heights, trilateration
    SetUp, ///< a station or a backsight, stored for the instrument: free stations too
    Typed,
    Computed, ///< with an elevation of its own
    ComputedInPlan, ///< its elevation is borrowed from another point: intersections, patterns
    Staked, ///< where the pole stood when a stake was stored
};

/// One of EnumSurveyRoleType: what the project keeps of the origin.
int roleOf(PointOrigin origin);
/// What a role still tells of it. Control points and those to be staked out may have come in any way.
PointOrigin originOf(int role);

/// Whether it joins the line that is being drawn, and takes the line's code. The line goes on after any other point.
bool joinsLine(PointOrigin origin);
/// One of EnumDTMAttributeType: whether surfaces leave it out, or its code decides.
int surfaceUseOf(PointOrigin origin);
/// Whether the next ordinary name counts on from its name, as 57 follows 56. Stakes are named after their design
/// points.
bool movesNextName(PointOrigin origin);
