#pragma once

#include "foundation/failure.h"

class CSvPnts;
class CgPointQM;
class JobQuestions;

/// Looks up the names that a file gives, and keeps the reason why the last one that is refused can be no point's name.
class PointLookup {
public:
    /// Borrowed.
    explicit PointLookup(const CSvPnts &points) : m_points(points) { }

    /// Null when there is no such point. A stored point is found whatever the rules for names say by now.
    const CgPointQM *point_lookup(const QString &name);
    /// Tells the reason that was kept, if there is one.
    void lookup_showError(JobQuestions &questions, const QString &title) const;

private:
    void point_takeErrorTexts(const QString &name, const Failure &refusal);

    const CSvPnts &m_points;
    QStringList m_errorTexts;
};
