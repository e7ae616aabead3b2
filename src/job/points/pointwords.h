#pragma once

#include "datamodel/points/pointrecords.h"

#include <QStringList>

class CSurveyUtility;

/// The texts for a point's values in lists and dialogs, in the project's units and the surveyor's language.
class PointWords : public PointFieldFormatter {
public:
    /// Borrows the units.
    explicit PointWords(const CSurveyUtility &units) : m_units(units) { }

    QString distance(double length) const override;
    QString latitude(double degrees) const override;
    QString longitude(double degrees) const override;
    QString dtmAttribute(int value) const override;
    QString role(int value) const override;

private:
    const CSurveyUtility &m_units;
};
