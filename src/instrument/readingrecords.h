#pragma once

#include "instrument/reading.h"
#include "job/raw/rawfilestate.h"

class CSurveyUtility;
class RawWriter;
struct JobState;

/// The records that say how a point was measured: those of a GNSS position, or a shot from the present station as a
/// side shot or a traverse leg. A reading that has neither is recorded by its coordinates.
/// The shot must reduce to the point: a tool that moves the place corrects the shot or takes it out.
void writeReading(
    RawWriter &records, const JobState &job, const Pnt &point, const Reading &reading, bool isTraverse = false);

/// The point's own place on the earth, with lengths in the project's unit; nothing for a shot.
std::optional<GnssPosition> positionOf(const Reading &reading, const CSurveyUtility &units);

/// A receiver's reading as it would have been with another antenna height. Both heights are metres.
Reading withAntennaHeight(Reading reading, double measured, double toPhaseCentre, const CSurveyUtility &units);
