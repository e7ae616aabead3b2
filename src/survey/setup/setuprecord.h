#pragma once

#include "job/orientate.h"
#include "job/reduction.h"

#include <QStringList>

#include <utility>
#include <vector>

struct JobState;

/// What the instrument's circle should read on the backsight.
enum class CircleChoice { Azimuth = 0, Zero = 1, KeepReading = 2 };

/// A set-up that is being made. Distances are ground distances.
struct SetupRecord {
    COrientate orientation;
    bool isByAzimuth = false; // no backsight point, only an azimuth
    CircleChoice circle = CircleChoice::KeepReading;

    // How the backsight shot fits the points; the differences are measured minus known.
    double computedDistance = undefined;
    double distanceDifference = undefined;
    double backsightElevation = undefined;
    double elevationDifference = undefined;
    double heightDifference = undefined; // measured, from the station's mark to the backsight's
    double distanceInPlan = undefined; // known, or else measured

    // Whether the station is the end of the last traverse leg, and the backsight its start
    bool isTraverseStation = false;
    // stores the station again, with the mean of the height differences there and back
    bool storesTraversePoint = false;
    Shot reciprocal = {}; // the leg's shot from its start, with that mean height difference
};

/// Returns the set-up to propose: with the given points, or else on the next station of a traverse, or else the present
/// one.
SetupRecord proposedSetup(const JobState &job, const QString &occupied = {}, const QString &backsight = {});

/// Computes how well the backsight shot fits the points, and enters the results in `setup`.
void ComputeOrientationResult(SetupRecord &setup, const JobState &job);

using LabelledValues = std::vector<std::pair<QString, QString>>;
/// Returns the lines of the backsight report for the raw data file: labels and values. The value is empty where it is
/// unknown.
LabelledValues backsightReport(const SetupRecord &setup, const JobState &job);

/// Returns what the circle should read on the backsight, in face 1. As an azimuth, it counts like those of the project.
double wantedReading(const SetupRecord &setup, const CSurveyUtility &units);

/// Returns how far the elevation of a mark may be off, if the vertical angle to it may be off by `seconds`.
double elevationTolerance(double distanceInPlan, double seconds);

/// Returns the end of the line that shows the direction to a backsight without a point: at the edge of the box from
/// `low` to `high`, but at least `minLength` away.
PntXYZ directionLineEnd(const PntXYZ &station, double azimuth, const PntXYZ &low, const PntXYZ &high, double minLength);
