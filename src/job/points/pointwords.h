#pragma once

#include "datamodel/points/pointrecords.h"

#include <QStringList>

class CSurveyUtility;

/// What lists and dialogs say about a point, in the project's units and the surveyor's language.
class PointWords : public PointFieldFormatter {
public:
    /// The units are borrowed.
    explicit PointWords(const CSurveyUtility &units) : m_units(units) { }

    QString distance(double length) const override;
    QString latitude(double degrees) const override;
    QString longitude(double degrees) const override;
    QString dtmAttribute(int value) const override;
    QString role(int value) const override;

private:
    const CSurveyUtility &m_units;
};
