#pragma once

#include "job/orientate.h"
#include "job/reduction.h"

#include <QStringList>

#include <utility>
#include <vector>

struct JobState;

/// What the instrument's circle is to read on the backsight.
enum class CircleChoice { Azimuth = 0, Zero = 1, KeepReading = 2 };

/// A set-up in the making. Distances are on the ground.
struct SetupRecord {
    COrientate orientation;
    bool isByAzimuth = false; // there is no backsight point
    QStringList azimuthPoints = {}; // between which the azimuth was taken; none for a typed one
    CircleChoice circle = CircleChoice::KeepReading;

    // How the backsight shot fits the points; the differences are measured minus known.
    double computedDistance = undefined;
    double distanceDifference = undefined;
    double backsightElevation = undefined;
    double elevationDifference = undefined;
    double heightDifference = undefined; // measured, from the station's mark to the backsight's
    double distanceInPlan = undefined; // known, or else measured

    // The station is the end of the last traverse leg, and the backsight its start.
    bool isTraverseStation = false;
    bool storesTraversePoint = false; // with the mean of the height differences there and back
    Shot reciprocal = {}; // the leg with that mean
};

/// What a new set-up begins with: the points given, else the next station of a traverse, else the present set-up.
SetupRecord proposedSetup(const JobState &job, const QString &occupied = {}, const QString &backsight = {});

/// Fills in how the backsight shot fits.
void ComputeOrientationResult(SetupRecord &setup, const JobState &job);

using LabelledValues = std::vector<std::pair<QString, QString>>;
/// How the backsight shot fits, as the raw data file tells it: the label of each line, and what follows it. Without a
/// value where nothing is known.
LabelledValues backsightReport(const SetupRecord &setup, const JobState &job);

/// What the circle will read on the backsight, on face 1.
double wantedReading(const SetupRecord &setup);

/// What a mark's elevation may be off by, where the vertical angle to it may by so many seconds.
double elevationTolerance(double distanceInPlan, double seconds);

/// The end of the line that shows a backsight without a point: at the edge of the box, and at least `shortest` away.
PntXYZ directionLineEnd(const PntXYZ &station, double azimuth, const PntXYZ &low, const PntXYZ &high, double shortest);
