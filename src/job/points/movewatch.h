#pragma once

#include "job/points/pointstore.h"

/// Tells after a step what rests on the old places of its points, unless the surveyor was asked before. So no way of
/// storing a point can forget it.
class MoveWatch : public QObject {
    Q_OBJECT

public:
    /// All borrowed; they outlive this object.
    MoveWatch(CSvPnts &points, JobState &job, JobQuestions &questions);

private:
    void note(const std::vector<PointNews> &news);
    bool isControlElsewhere(const PointNews &point);
    void tell();

    CSvPnts &m_points;
    JobState &m_job;
    JobQuestions &m_questions;
    std::vector<Pnt> m_moved; // not told yet; where they lay before
    QStringList m_turning; // of them, those that were not only lifted
    qint64 m_since = 0;
    QHash<QString, Pnt> m_deletedControl; // of the local transformation
    bool m_isOfFit = false; // one of these, stored anew elsewhere
};
