#pragma once

#include "foundation/failure.h"
#include "job/points/pointtostore.h"
#include "survey/setup/setuprecord.h"

class COrientate;
class CSvPnts;
class RawWriter;
struct JobState;

/// What a method found on its way to a set-up, such as a free station and its observations.
struct SetupSources {
    std::vector<PointToStore> points = {};
    std::function<void(RawWriter &records)> writeRecords = {}; // they stand before those of the set-up
    bool hasLeftBacksight = false; // the telescope has turned on, so the circle keeps its reading
};

/// Puts the set-up in force, on face 1. Its points are stored before.
[[nodiscard]] std::optional<Failure> activateSetup(
    SetupRecord &setup, const SetupSources &sources, CSvPnts &points, JobState &job);

/// The heights, the station and its backsight.
void writeSetup(
    RawWriter &records, const COrientate &orientation, const Pnt &occupied, const std::optional<Pnt> &backsight);

/// The comments with that.
void writeBacksightReport(RawWriter &records, const SetupRecord &setup, const JobState &job, bool isBacksightNew);

/// The instrument is set up no longer, now and after reopening.
void endSetup(CSvPnts &points, JobState &job);

/// The job knows the traverse as its records tell it.
void reloadTraverse(CSvPnts &points, JobState &job);
/// After the last step has stored the leg to this point: follows it without reading all that was recorded before.
void updateTraverseAfterLeg(CSvPnts &points, JobState &job, const QString &end);
