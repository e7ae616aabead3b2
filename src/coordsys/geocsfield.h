#pragma once

#include "coordsys/geocoordsys.h"
#include "units/surveyutility.h"

/// One parameter of a definition as the surveyor reads and types it.
class CGeocsField {
public:
    CGeocsField(const CSurveyUtility &utility, const ParameterRow &row);

    int id() const { return m_row.id; }
    const QString &label() const { return m_row.label; }
    ValueKind kind() const { return m_row.kind; }
    double value() const { return m_row.value; }
    bool HasValue() const { return isDefined(m_row.value); }
    void SetValue(double value) { m_row.value = value; }

    QString GetText() const;
    /// False, and nothing changes, for a text that cannot be read. The text that the field shows keeps the value with
    /// all its digits; an empty one takes the value away.
    bool SetText(const QString &text);

    /// The flattening follows from the two axes; without both there is none.
    void UpdateFromAxes(double semiMajorAxis, double semiMinorAxis);

private:
    std::optional<double> parsed(const QString &text) const;

    const CSurveyUtility &m_utility; // borrowed: the program outlives this object
    ParameterRow m_row;
};
