#pragma once

#include "uikit/ui/controls/typedfields.h"

/// A number without a unit: a scale or a slope.
class FactorField : public TypedField {
public:
    enum Kind { Scale, Slope };
    FactorField(const CSurveyUtility &units, Kind kind) : TypedField(units, FromCalculator), m_kind(kind) { }

protected:
    std::optional<double> read(const QString &text, QString *reason) const override;
    QString shown(double value) const override;

private:
    Kind m_kind;
};
