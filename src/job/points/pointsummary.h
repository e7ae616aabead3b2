#pragma once

#include <QString>

#include <vector>

class CSurveyUtility;
class CSvPnts;

/// Returns a text on all points: their number, their extent, and which numbers are used and free as names.
QString DescribePointSet(const CSvPnts &points, const CSurveyUtility &units);

/// Ranges of numbers, one a line: those that are used, and those that are free, from 1 on. Pass the numbers in
/// ascending order.
struct NumberRuns {
    QString used;
    QString free;
};
NumberRuns describeNumbers(const std::vector<int> &numbers);
