#pragma once

#include "corrections/jobsofar.h"

/// What comes behind a record, for those that only these explain.
class RecordsAhead {
public:
    /// Borrowed.
    explicit RecordsAhead(const QStringList &lines);

    /// The next line that is no remark; that behind the last one if there is none.
    qsizetype next(qsizetype line) const { return m_next[line]; }
    /// Of heights, and of the two records behind them that begin a set-up; of a sight to a benchmark, which that is.
    HeightsFor heightsFor(qsizetype line) const;
    /// The record puts its point back where it was before the site was moved.
    bool isPuttingBack(qsizetype line) const;
    /// The point that was sighted for the station's elevation.
    QString benchmarkBehind(qsizetype line) const;

private:
    bool isThere(qsizetype line, const char *kind) const;

    const QStringList &m_lines;
    std::vector<qint32> m_next;
};
