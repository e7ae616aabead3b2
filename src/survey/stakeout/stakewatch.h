#pragma once

#include "job/points/pointstore.h"
#include "survey/stakeout/stakereport.h"

class StakedPoints;
class StakingListQM;

/// A stake stands where it was driven, whatever is corrected later. After each step that gives stakes or their design
/// points another place, tells which of them stand off since and has them staked again; those that stand right again
/// are done with. So no correction of a set-up, a height, a base or a local transformation can forget its stakes.
class StakeWatch : public QObject {
    Q_OBJECT

public:
    struct Project {
        CSvPnts &points;
        StakingListQM &list;
        StakedPoints &staked;
        const CSurveyUtility &units;
        JobQuestions &questions;
        std::function<StakeSources()> sources;
        std::function<double()> tolerance; ///< in the project's unit
    };
    /// All borrowed; they outlive this object.
    explicit StakeWatch(Project project);

private:
    struct Former {
        PntXYZ place;
        bool wasStaked = false;
        bool isMovedByHand = false;
    };

    void note(const std::vector<PointNews> &news);
    void check();
    PntXYZ moveOf(const QString &name, const QHash<QString, Former> &moved) const;
    bool isNews(const LastStake &stake, const QHash<QString, Former> &moved);
    bool isDone(const QString &design) const;
    bool standsAgain(const LastStake &stake, const QHash<QString, Former> &moved) const;
    void tell(const std::vector<LastStake> &wrong) const;

    Project m_project;
    QHash<QString, Former> m_moved; // since the last check, if stakes or their design points were among them
    QHash<QString, double> m_toldHeights; // of stakes that were only recorded, by their design points
    bool m_isDue = false;
};
