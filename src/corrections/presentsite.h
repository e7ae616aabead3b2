#pragma once

#include "job/notes/sitemove.h"

#include <QStringList>

#include <map>

/// The record only takes its point along with the site, and gives it no place of its own.
bool isMovedWithSite(const QStringList &lines, qsizetype line);

/// The records of a site that was turned, shifted or raised since some of them were written. What they tell of marks
/// and stations only compares with later ones where both lie alike.
class PresentSite {
public:
    explicit PresentSite(const QStringList &recorded);

    const QStringList &recorded() const { return m_recorded; }
    /// With the elevations that they would tell now. The moves themselves are left out.
    const QStringList &lines() const { return m_lines; }
    bool hasMoved() const { return m_hasMoved; }
    /// Where what was seen by the sight to a benchmark in this line lies now, in plan.
    PntXYZ placeNow(qsizetype sight, const PntXYZ &place) const;
    /// By how much the benchmark in this line was raised since.
    double riseSince(qsizetype sight) const;

private:
    void leaveOut(qsizetype line, const QString &point);

    const QStringList m_recorded;
    QStringList m_lines;
    bool m_hasMoved = false;
    std::map<qsizetype, SiteMove> m_moves; // since a sight
    std::map<qsizetype, double> m_rises; // of its benchmark
};
