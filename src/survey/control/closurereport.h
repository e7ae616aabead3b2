#pragma once

#include "survey/control/traverse.h"

#include <QStringList>

#include <array>

class CSurveyUtility;

/// How a traverse closes, in words.
class ClosureReport {
public:
    enum Row { Length, Legs, Linear, Direction, North, East, Angular, HorizontalRatio, Vertical, VerticalRatio, Rows };

    /// The scale factor is that of the project.
    ClosureReport(const Traverse &traverse, const CSurveyUtility &units, double scale);

    static QString label(Row row);
    const QString &value(Row row) const { return m_values[row]; }
    /// For the raw data file and the history, with what it closes on.
    QStringList lines(const TraverseClosing &closing) const;

private:
    const CSurveyUtility &m_units;
    std::array<QString, Rows> m_values;
};
