#pragma once

#include "survey/control/traverse.h"

#include <QStringList>

#include <array>

class CSurveyUtility;

/// The closure of a traverse as texts, one for each row of the report.
class ClosureReport {
public:
    enum Row { Length, Legs, Linear, Direction, North, East, Angular, HorizontalRatio, Vertical, VerticalRatio, Rows };

    /// `scale` is the scale factor of the project.
    ClosureReport(const Traverse &traverse, const CSurveyUtility &units, double scale);

    static QString label(Row row);
    const QString &value(Row row) const { return m_values[row]; }
    /// Returns the report for the raw data file and the history, including what the traverse closes on.
    QStringList lines(const TraverseClosing &closing) const;

private:
    const CSurveyUtility &m_units;
    std::array<QString, Rows> m_values;
};
