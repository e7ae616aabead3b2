#pragma once

#include "foundation/failure.h"

#include <QString>

#include <variant>

class CSurveyUtility;
class JobQuestions;

/// The unit of a file that says none: unit::Metre, unit::Foot or unit::UsFoot. The surveyor is asked, unless the file
/// has metres by its kind and the project too. `file` is its name as he knows it.
int askForUnit(const CSurveyUtility &units, JobQuestions &questions, const QString &title, const QString &file,
    bool isUsuallyInMetres = false);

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

/// For an import that takes the numbers of a file as they stand.
QString remarkOnTakenUnit(const CSurveyUtility &units);

/// For the report of an export whose format holds no unit.
QString remarkOnUnit(const CSurveyUtility &units);
