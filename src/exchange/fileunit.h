#pragma once

#include "foundation/failure.h"

#include <QString>

#include <variant>

class CSurveyUtility;
class JobQuestions;

/// From the numbers of a file that says no unit, and has metres by its kind, to those of the project, whose units are
/// given. In a project in feet the surveyor is asked. `file` is its name as he knows it.
double askForFileUnit(const CSurveyUtility &units, JobQuestions &questions, const QString &title, const QString &file);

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

/// After an import that takes the numbers of a file as they stand.
QString remarkOnTakenUnit(const CSurveyUtility &units);

/// For the report of an export whose format holds no unit.
QString remarkOnUnit(const CSurveyUtility &units);
