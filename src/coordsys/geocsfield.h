#pragma once

#include "coordsys/geocoordsys.h"
#include "units/surveyutility.h"

/// A parameter of a definition, as the surveyor reads and types it.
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
    /// Sets the value from a typed text; an empty text removes it. Returns false, and changes nothing, if the text
    /// cannot be read. If the text is the one shown, the value keeps all its digits.
    bool SetText(const QString &text);

    /// Sets the value to the flattening that follows from the two axes; undefined if one of them is missing.
    void UpdateFromAxes(double semiMajorAxis, double semiMinorAxis);

private:
    std::optional<double> parsed(const QString &text) const;

    const CSurveyUtility &m_utility; // borrowed: the program outlives this object
    ParameterRow m_row;
};
