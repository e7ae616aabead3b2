#pragma once

#include "survey/stakeout/navigation.h"

#include <array>

class CSurveyUtility;

/// What the first two rows of the read-out show.
enum class StakeDisplay { Angles = 0, Move = 1, Polar = 2, Station = 3, StationToGo = 4, Elevations = 5 };

struct ReadoutRow {
    enum Verdict { Unjudged, Outside, Within };

    QString label = {};
    QString value = {}; // empty if unknown
    Verdict verdict = Unjudged;
    QString icon = QStringLiteral("dash-lg");
    QString unit = {}; // of a length; angles, and feet and inches, have their unit marks in `value`
};

struct ReadoutRules {
    const CSurveyUtility &units;
    StakeDisplay display = StakeDisplay::Move;
    Reference::Mode reference = Reference::North;
    double tolerance = 0; // project unit
    bool isSouthOriented = false; // coordinates increase to the south and west
    // Horizontal circle readings of a total station, in degrees
    double designAngle = undefined;
    double measuredAngle = undefined;
    double angleTolerance = 0;
};

/// Returns the rows of the read-out: two for the horizontal position, and one for cut or fill.
std::array<ReadoutRow, 3> FormatReadout(const Navigation &way, const StakeTarget &target, const ReadoutRules &rules);

/// Returns the name of a display for the list, in the words that the read-out uses with the same rules, such as "North,
/// east".
QString displayCaption(StakeDisplay display, const ReadoutRules &rules);

/// Returns the displays that the surveyor can choose from. `offersAngles` adds the circle readings, for points only.
std::vector<StakeDisplay> displaysFor(const StakeTarget &target, bool offersAngles);

/// Returns a short title for the target, such as "Stake 26 KERB".
QString stakeTitle(const StakeTarget &target, const CSurveyUtility &units);
/// Returns the distance to the target as a text, or why it is unknown. Returns an empty text for elevations, and above
/// or below a surface.
QString stakeProgress(const Navigation &way, const StakeTarget &target, double tolerance, const CSurveyUtility &units);

/// Returns a place beside a line as a text, such as "1+230.000 right 5.000m".
QString stationOffsetText(const StationOffset &place, const CSurveyUtility &units);
