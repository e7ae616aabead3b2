#pragma once

#include "foundation/failure.h"

#include <QString>

#include <variant>
#include <vector>

class CSurveyUtility;
struct JobState;

/// From the numbers of a file to those of the project.
struct NumberFactors {
    double plan = 1;
    double height = 1;
    QString unit = {}; // of the file, where it is not the project's
};
/// As the .prj file beside it says; without one they count as they stand. Latitudes and longitudes are refused.
std::variant<NumberFactors, Failure> factorsOfFile(const CSurveyUtility &units, const QString &path);

/// The units that a file's numbers may have, for the surveyor to choose from, and how he calls them.
std::vector<std::pair<int, QString>> unitsOfFiles();
/// Those that a drawing's numbers may have, which may be as small as a house.
std::vector<std::pair<int, QString>> unitsOfDrawings();

/// Of a file's coordinates in the project's system: "metres, ETRS89 / UTM zone 32N (EPSG 25832)".
QString unitAndSystem(const JobState &job, int lengthUnit);
