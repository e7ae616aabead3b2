#pragma once

#include <QString>

class CSurveyUtility;
class JobQuestions;

/// From the numbers of a file that says no unit to those of the project, whose units are given. In a project in feet
/// the surveyor is asked whether they are metres. `file` is its name as he knows it.
double askForFileUnit(const CSurveyUtility &units, JobQuestions &questions, const QString &title, const QString &file);

/// For the report of an export whose format holds no unit.
QString remarkOnUnit(const CSurveyUtility &units);
