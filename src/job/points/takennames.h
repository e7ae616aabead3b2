#pragma once

#include "job/points/pointnews.h"

#include <QHash>

class CSvPnts;
struct JobState;

/// Who corrects a point may delete it, or rename it, and store it anew, or give its name to the right one beside it.
class TakenNames {
public:
    /// Both borrowed.
    TakenNames(CSvPnts &points, const JobState &job) : m_points(points), m_job(job) { }

    /// Where the point lay that this one corrects by taking its name; nothing for the usual news.
    std::shared_ptr<const Pnt> placeBefore(const PointNews &news);
    void forget(const QString &name) { m_former.remove(name); }
    void clear();

private:
    void recall();
    bool isBack(const PointNews &renamed);

    CSvPnts &m_points;
    const JobState &m_job;
    struct Former {
        std::shared_ptr<const Pnt> place;
        bool isFree = false; // the point has another name, or was deleted on an earlier day
    };
    QHash<QString, Former> m_former; // by names that were given up
    QHash<QString, QStringList> m_namesBefore; // of renamed points, by their present names
    bool m_recalls = false; // also those of earlier days
};
