#pragma once

#include "survey/stakeout/navigation.h"

#include <array>

class CSurveyUtility;

/// What the first two rows of the read-out tell.
enum class StakeDisplay { Angles = 0, Move = 1, Polar = 2, Station = 3, StationToGo = 4, Elevations = 5 };

struct ReadoutRow {
    enum Verdict { Unjudged, Outside, Within };

    QString label = {};
    QString value = {}; // empty when it is not known
    Verdict verdict = Unjudged;
    QString icon = QStringLiteral("dash-lg");
    QString unit = {}; // of a length; angles, and feet and inches, have their marks in the value
};

struct ReadoutRules {
    const CSurveyUtility &units;
    StakeDisplay display = StakeDisplay::Move;
    Reference::Mode reference = Reference::North;
    double tolerance = 0; // project unit
    bool isSouthOriented = false; // the coordinates grow towards south and west
    // Of a total station, in degrees
    double designAngle = undefined;
    double measuredAngle = undefined;
    double angleTolerance = 0;
};

/// Two rows for the plan and one for cut or fill.
std::array<ReadoutRow, 3> FormatReadout(const Navigation &way, const StakeTarget &target, const ReadoutRules &rules);

/// In the words that the read-out uses while the surveyor faces as these rules say.
QString displayCaption(StakeDisplay display, const ReadoutRules &rules);

/// The displays to choose from; surfaces and elevations have only one.
std::vector<StakeDisplay> displaysFor(const StakeTarget &target, bool offersAngles);

/// What is being staked, in a few words.
QString stakeTitle(const StakeTarget &target, const CSurveyUtility &units);
/// How far it is, or why that is not known.
QString stakeProgress(const Navigation &way, const StakeTarget &target, double tolerance, const CSurveyUtility &units);

/// "1+230.000 right 5.000m"
QString stationOffsetText(const StationOffset &place, const CSurveyUtility &units);
