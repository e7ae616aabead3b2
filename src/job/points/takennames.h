#pragma once

#include "job/points/formerpoints.h"
#include "job/points/pointnews.h"

#include <QHash>

class CSurveyUtility;
class CSvPnts;
struct JobState;

/// A point that gets a former one's name so near to it may be the same mark, measured or typed again.
double sameMarkWithin(const CSurveyUtility &units);

/// Who corrects a point may delete it, or rename it, and store it anew, or give its name to the right one beside it.
class TakenNames {
public:
    /// Both borrowed.
    TakenNames(CSvPnts &points, const JobState &job) : m_points(points), m_job(job) { }

    struct Taken {
        std::shared_ptr<const Pnt> before; ///< where the point lay that had the name
        /// Whether it corrects that one. Points may only have got other numbers, or a new one a number that was free.
        bool isSure = true;
        bool isAtPlace = false; ///< it is back, exactly where it was
        explicit operator bool() const { return before != nullptr; }
    };
    /// By this point, which lies elsewhere than the one that had its name; nothing for the usual news.
    Taken taken(const PointNews &news);
    /// Until the point that has the name now is taken back.
    void forget(const QString &name);
    void clear();

private:
    void recall();

    CSvPnts &m_points;
    const JobState &m_job;
    struct Former {
        std::shared_ptr<const Pnt> place;
        bool isRenamed = false; // else the point was deleted
        bool isEarlier = false; // on an earlier day
        bool isSettled = false; // with the point that has the name now
    };
    QHash<QString, Former> m_former; // by names that were given up
    NamesBefore m_names;
    bool m_areNamesExchanged = false; // by a list, since then: the records tell
    bool m_recalls = false; // also those of earlier days
};
