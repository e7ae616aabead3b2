#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

class CSurveyUtility;

/// What a calculation found, in the project's units, for the history. A missing number leaves its line out.
///     Report(units, title).point(from, a).point(to, b).direction(azimuth, azm(a, b)).text()
class Report {
public:
    /// The units are borrowed.
    Report(const CSurveyUtility &units, const QString &heading) : m_units(units), m_lines{heading} { }

    Report &line(const QString &text = {});
    Report &value(const QString &label, const QString &text);
    Report &distance(const QString &label, double length);
    Report &station(const QString &label, double station);
    Report &area(const QString &label, double squareUnits);
    /// Degrees from north; shown as the project counts directions.
    Report &direction(const QString &label, double azimuth);
    Report &angle(const QString &label, double degrees);
    /// Its name, then its coordinates in the project's order.
    Report &point(const QString &label, const Pnt &point);

    /// The heading is its first line.
    QString text() const { return m_lines.join(u'\n'); }

private:
    const CSurveyUtility &m_units;
    QStringList m_lines;
};

/// "N 5000.000m  E 1000.000m  Z 12.000m", in the project's order; without what is missing.
QString coordinatesText(const CSurveyUtility &units, const PntXYZ &place);
/// Degrees from north, as the project shows directions.
QString directionText(const CSurveyUtility &units, double azimuth);
