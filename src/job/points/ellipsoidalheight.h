#pragma once

#include "job/replay/gnssbases.h"

#include <QSet>

class CSurveyUtility;
class CSvPnts;
class CgPointQM;
struct GnssPointRecord;
struct ReplayResult;

/// The points with ellipsoidal heights: those measured by GNSS whose height neither a geoid nor a site fit has made an
/// elevation, unless their base stands at an elevation itself: then the rover's heights are elevations, too.
class EllipsoidalPoints {
public:
    /// Both borrowed. The points have their own: `points.ellipsoidal()`.
    EllipsoidalPoints(CSvPnts &points, const CSurveyUtility &units) : m_points(points), m_units(units) { }

    bool contains(const CgPointQM &point);
    /// The same for whoever paints: records are not read meanwhile, so readNewBases() comes before.
    bool containsCached(const CgPointQM &point) const;
    void readNewBases();
    /// All that the records say of bases. They are not read again for each point that is measured.
    const GnssBases &bases()
    {
        if (hasNewBases())
            readBases();
        return m_bases;
    }
    /// The project was just replayed, so its records need not be read again.
    void takeBases(const ReplayResult &replayed);
    /// What a receiver has measured, and is no point yet. Its height as the receiver has it.
    bool contains(double elevation, double heightMetres, const GnssPointRecord &measured);

private:
    bool hasNewBases();
    void readBases();

    CSvPnts &m_points;
    const CSurveyUtility &m_units;
    QString m_file; // of the records, and how far it was searched for bases
    qint64 m_searched = 0;
    GnssBases m_bases;
    bool m_hasGrid = false; // one of them has the project's coordinates
    bool m_hasNewPositions = false; // records have told positions since
    QSet<QString> m_fromGrid; // points that were measured from such a base
};
