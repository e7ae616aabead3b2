#pragma once

#include <QString>

#include <vector>

class CSurveyUtility;
class CSvPnts;

/// How many points the project has, where they lie, and which numbers are used and free as names.
QString DescribePointSet(const CSvPnts &points, const CSurveyUtility &units);

/// Runs of numbers, one a line: those used, and those free from 1 on. The numbers come in their order.
struct NumberRuns {
    QString used;
    QString free;
};
NumberRuns describeNumbers(const std::vector<int> &numbers);
