#pragma once

#include "foundation/failure.h"
#include "job/points/pointtostore.h"
#include "survey/setup/setuprecord.h"

class COrientate;
class CSvPnts;
class RawWriter;
struct JobState;

/// What a method found before the set-up, such as a free station and its observations.
struct SetupSources {
    std::vector<PointToStore> points = {};
    // writes the method's records, before those of the set-up
    std::function<void(RawWriter &records)> writeRecords = {};
    bool hasLeftBacksight = false; // the telescope has turned away from the backsight, so the circle can't be set there
};

/// Stores the points in `sources`, then records the set-up and puts it in force, converted to face 1.
[[nodiscard]] std::optional<Failure> activateSetup(
    SetupRecord &setup, const SetupSources &sources, CSvPnts &points, JobState &job);

/// Writes the heights, the station and its backsight.
void writeSetup(
    RawWriter &records, const COrientate &orientation, const Pnt &occupied, const std::optional<Pnt> &backsight);

/// Writes comments that say how well the backsight shot fits the points.
void writeBacksightReport(RawWriter &records, const SetupRecord &setup, const JobState &job, bool isBacksightNew);

/// Ends the set-up, also for the next time that the project is opened.
void endSetup(CSvPnts &points, JobState &job);

/// Reads the state of the traverse from the raw data file.
void reloadTraverse(CSvPnts &points, JobState &job);
/// Updates the state of the traverse after the last step stored its leg to the point `end`. Usually reads only that
/// step.
void updateTraverseAfterLeg(CSvPnts &points, JobState &job, const QString &end);
