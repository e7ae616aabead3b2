#pragma once

#include "foundation/failure.h"

class CSvPnts;
class CgPointQM;
class JobQuestions;

/// Looks up points by the names in a file. Keeps the reason why the last refused text cannot be a point's name.
class PointLookup {
public:
    /// Borrows the points, which must outlive this object.
    explicit PointLookup(const CSvPnts &points) : m_points(points) { }

    /// Returns nullptr if there is no such point. Stored points are found even if their names no longer follow the
    /// rules.
    const CgPointQM *point_lookup(const QString &name);
    /// Shows the surveyor the reason that was kept, if there is one.
    void lookup_showError(JobQuestions &questions, const QString &title) const;

private:
    void point_takeErrorTexts(const QString &name, const Failure &refusal);

    const CSvPnts &m_points;
    QStringList m_errorTexts;
};
