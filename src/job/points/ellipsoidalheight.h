#pragma once

#include <QSet>
#include <QStringList>

#include <optional>
#include <vector>

class CSurveyUtility;
class CSvPnts;
class CgPointQM;
struct JobState;

/// Neither a geoid nor a site fit has made an elevation of the height that a receiver measured.
bool isEllipsoidal(double elevation, double heightMetres, const CSurveyUtility &units);
bool isEllipsoidal(const CgPointQM &point, const CSurveyUtility &units);

/// Ellipsoidal heights lie up to 100 m from elevations, so no number may join both without a word.
struct HeightKinds {
    int ellipsoidal = 0;
    int elevations = 0;

    bool areMixed() const { return ellipsoidal > 0 && elevations > 0; }
    /// With the way out; none where they are not mixed.
    QStringList remarks(const JobState &job) const;
};

/// The points with ellipsoidal heights: measured so, or shot and computed from such.
class EllipsoidalPoints {
public:
    /// Both borrowed.
    EllipsoidalPoints(CSvPnts &points, const CSurveyUtility &units) : m_points(points), m_units(units) { }

    bool contains(const CgPointQM &point);
    /// Points without a height don't count.
    HeightKinds kindsOf(const std::vector<const CgPointQM *> &points);
    HeightKinds kindsOf(const QStringList &names);

private:
    const QSet<QString> &restingOnMeasured();

    CSvPnts &m_points;
    const CSurveyUtility &m_units;
    QSet<QString> m_resting;
    std::optional<quint64> m_revision; // of the points, for which these were found
};
