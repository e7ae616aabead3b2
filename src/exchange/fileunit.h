#pragma once

#include "foundation/failure.h"
#include "units/unitcodes.h"

#include <QString>

#include <variant>
#include <vector>

class CSurveyUtility;
struct JobState;

/// The factors from the numbers of a file to those of the project.
struct NumberFactors {
    double plan = 1;
    double height = 1;
    QString unit = {}; // name of the file's length unit if the numbers are converted, else empty
};
/// Returns the factors for the length unit that the .prj file beside `path` states; without one, for `unstated`. Fails
/// if the .prj file says that the coordinates are latitudes and longitudes.
std::variant<NumberFactors, Failure> factorsOfFile(
    const CSurveyUtility &units, const QString &path, int unstated = unit::Display);

/// Returns the length units that the surveyor can choose for the numbers of a file, with their names.
std::vector<std::pair<int, QString>> unitsOfFiles();
/// Returns the length units for drawings: those of unitsOfFiles(), and smaller ones for drawings of buildings.
std::vector<std::pair<int, QString>> unitsOfDrawings();

/// Returns the length unit with the project's coordinate system, such as "metres, ETRS89 / UTM zone 32N (EPSG 25832)".
/// Without a coordinate system, returns the unit alone.
QString unitAndSystem(const JobState &job, int lengthUnit);
