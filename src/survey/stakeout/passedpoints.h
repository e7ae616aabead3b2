#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/points/pointnews.h"

#include <QHash>
#include <QSet>

class CFigures;
class CSurveyUtility;
class CSvPnts;
struct LastStake;

/// A revised list may have a point between two that a line runs through, such as that of a lowered kerb or a new
/// boundary mark. The line runs past it until it is drawn anew, and so does the design of its stakes.
class PassedPoints {
public:
    /// What was stored in one step. Only a list that has points of the project again tells what is new between them.
    void note(const std::vector<PointNews> &news, const CSvPnts &points);
    bool isEmpty() const { return m_added.isEmpty(); }

    struct Change {
        QStringList passed; ///< the points
        double aside = 0, up = 0; ///< so far the line would lie elsewhere beside the stake if it ran through them
    };
    /// Nothing where that is no more than what lists round.
    std::optional<Change> changeAt(const LastStake &stake, const CSvPnts &points, const CSurveyUtility &units) const;

    /// Those past which the lines run.
    QStringList besideLines(const CFigures &figures, const CSurveyUtility &units) const;

    /// Beside the straight between two neighbours.
    struct Place {
        QString name;
        double along, aside, up;
    };

private:
    std::vector<Place> addedBeside(const Pnt &from, const Pnt &to, double farthest) const;
    std::vector<Place> addedBetween(const Pnt &from, const Pnt &to, const CSurveyUtility &units) const;

    QHash<QString, std::vector<Pnt>> m_added; // by codeKey, in the order of the list
    QSet<QString> m_again; // points of these codes that the list has as well
};
