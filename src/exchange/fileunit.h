#pragma once

#include "foundation/failure.h"

#include <QString>

#include <variant>
#include <vector>

class CSurveyUtility;
class JobQuestions;
struct JobState;

/// The unit of a file that says none: unit::Metre, unit::Foot or unit::UsFoot. The surveyor is asked, unless the file
/// has metres by its kind and the project too. `file` is its name as he knows it.
int askForUnit(const CSurveyUtility &units, JobQuestions &questions, const QString &title, const QString &file,
    bool isUsuallyInMetres = false);

/// Of a file that has feet and does not tell which.
int askWhichFeet(JobQuestions &questions, const QString &title);

/// From the numbers of a file to those of the project.
struct NumberFactors {
    double plan = 1;
    double height = 1;
    QString unit = {}; // of the file, where it is not the project's
};
/// As the .prj file beside it says. Without one any unit is possible, so the surveyor is asked. Latitudes and
/// longitudes are refused.
std::variant<NumberFactors, Failure> factorsOfFile(
    const CSurveyUtility &units, JobQuestions &questions, const QString &title, const QString &path);

/// The units that a file's numbers may have, for the surveyor to choose from, and how he calls them.
std::vector<std::pair<int, QString>> unitsOfFiles();
/// Those that a drawing's numbers may have, which may be as small as a house.
std::vector<std::pair<int, QString>> unitsOfDrawings();

/// For the report of an export whose format holds no unit.
QString remarkOnUnit(const CSurveyUtility &units);
/// For the report of an export whose format names no coordinate system. Empty in a project without one.
QString remarkOnSystem(const JobState &job);
