#pragma once

#include "job/replay/gnssbases.h"

#include <QSet>

class CSurveyUtility;
class CSvPnts;
class CgPointQM;
struct GnssPointRecord;
struct ReplayResult;

/// Finds the points whose elevations are ellipsoidal heights: they were measured by GNSS, and neither a geoid nor the
/// local transformation has changed their height. An exception are points whose base was given an elevation: then the
/// rover's heights are elevations, too.
class EllipsoidalPoints {
public:
    /// Borrows both. For a project, use `points.ellipsoidal()`.
    EllipsoidalPoints(CSvPnts &points, const CSurveyUtility &units) : m_points(points), m_units(units) { }

    bool contains(const CgPointQM &point);
    /// The same without reading records, for use while painting. Call readNewBases() before.
    bool containsCached(const CgPointQM &point) const;
    void readNewBases();
    /// Returns all bases in the records. The records are only read again if they may have new ones.
    const GnssBases &bases()
    {
        if (hasNewBases())
            readBases();
        return m_bases;
    }
    /// Takes the bases from a replay of the whole project, so that the records need not be read again.
    void takeBases(const ReplayResult &replayed);
    /// Returns whether a measurement that is no point yet has an ellipsoidal height. `heightMetres` is the receiver's
    /// own height.
    bool contains(double elevation, double heightMetres, const GnssPointRecord &measured);

private:
    bool hasNewBases();
    void readBases();

    CSvPnts &m_points;
    const CSurveyUtility &m_units;
    QString m_file; // the raw data file, and how far it was searched for bases
    qint64 m_searched = 0;
    GnssBases m_bases;
    bool m_hasGrid = false; // one of the bases was given in project coordinates
    bool m_hasNewPositions = false; // positions were recorded since the bases were read
    QSet<QString> m_fromGrid; // points measured from a base that was given in project coordinates
};
