#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

class CSurveyUtility;

/// A report of results in the project's units, for the history. A line whose number is missing is left out.
///     Report(units, title).point(from, a).point(to, b).direction(azimuth, azm(a, b)).text()
class Report {
public:
    /// Borrows `units`.
    Report(const CSurveyUtility &units, const QString &heading) : m_units(units), m_lines{heading} { }

    Report &line(const QString &text = {});
    Report &value(const QString &label, const QString &text);
    Report &distance(const QString &label, double length);
    Report &station(const QString &label, double station);
    Report &area(const QString &label, double squareUnits);
    /// `azimuth` is in degrees from north. It is shown in the project's direction type.
    Report &direction(const QString &label, double azimuth);
    Report &angle(const QString &label, double degrees);
    /// Adds the name of a point, and on the next line its coordinates in the project's order.
    Report &point(const QString &label, const Pnt &point);

    /// Returns the report, with the heading as its first line.
    QString text() const { return m_lines.join(u'\n'); }

private:
    const CSurveyUtility &m_units;
    QStringList m_lines;
};

/// Returns coordinates in the project's order, such as "N 5000.000m  E 1000.000m  Z 12.000m". Missing ones are left
/// out.
QString coordinatesText(const CSurveyUtility &units, const PntXYZ &place);
/// Returns a direction as the project shows it. `azimuth` is in degrees from north.
QString directionText(const CSurveyUtility &units, double azimuth);
