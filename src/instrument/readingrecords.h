#pragma once

#include "instrument/reading.h"
#include "job/raw/rawfilestate.h"

class CSurveyUtility;
class RawWriter;
struct JobState;

/// Writes how a point was measured: the records of a GNSS position, or a shot from the current station as a side shot
/// or a traverse leg. A reading with neither is recorded by its coordinates.
/// The shot must reduce to the point: a tool that moves the place corrects the shot or removes it.
void writeReading(
    RawWriter &records, const JobState &job, const Pnt &point, const Reading &reading, bool isTraverse = false);

/// Returns the geodetic position of the reading's place, with lengths in the project's unit; nullopt if it is not a
/// receiver's.
std::optional<GnssPosition> positionOf(const Reading &reading, const CSurveyUtility &units);

/// Returns a receiver's reading corrected to another antenna height. `measured` is the height as the surveyor measures
/// it, `toPhaseCentre` the height of the phase centre, both in metres.
Reading withAntennaHeight(Reading reading, double measured, double toPhaseCentre, const CSurveyUtility &units);
