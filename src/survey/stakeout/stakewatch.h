#pragma once

#include "job/points/pointnews.h"
#include "survey/stakeout/designedpoints.h"
#include "survey/stakeout/passedpoints.h"
#include "survey/stakeout/toldstakes.h"

class CFigures;
class CSurveyUtility;
class CSvPnts;
class JobQuestions;
class StakedPoints;
class StakingListQM;

/// What to do about stakes that are at fault.
QString adviceOn(const std::vector<LastStake> &wrong, double tolerance, const CSurveyUtility &units);

/// Of these, the ones that were set to a surface file whose points have other heights there by now; empty for none.
QString adviceOnSaved(const std::vector<LastStake> &stakes, const CSurveyUtility &units);

/// A stake stands where it was driven, whatever is corrected later. After each step that gives stakes or their design
/// another place, tells which of them stand off since and has them staked again; those that stand right again are done
/// with. So no correction of a set-up, a height, a base, a local transformation or a road can forget its stakes.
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
        QString told = {}; ///< what was given to `remember` last, also on an earlier day
        std::function<void(const QString &told)> remember = {};
        /// Tells apart the versions of the files from which designs were read, by letters and digits. Empty where there
        /// are none, or one is missing.
        QString files = {};
        const CFigures *figures = nullptr; ///< whose lines may run past new points of a list
        std::function<bool()> isBeingBuilt = {}; ///< what stakes are compared with; `goOn` follows
    };
    /// All borrowed; they outlive this object.
    explicit StakeWatch(Project project);

    /// Some road, drawing or line has been changed.
    void checkDesigns();
    /// The surface of the project's points has been changed. All records are read only where that may concern a stake.
    void checkGround();
    /// The same of a surface whose points are not the chosen ones any more.
    void checkEarlierGround();
    /// From now on, points are staked to this surface. Others are `alike`, made of the same points: nobody knows
    /// whether it takes their place or is another layer. Tells of the stakes with the elevations of those.
    void compareWithSurface(const QString &surface, const QStringList &alike);
    /// With what had to wait.
    void goOn();
    /// Nothing unless it lies where an earlier version of its design was, or its list lacks it by now.
    std::optional<LeftPoint> leftPoint(const QString &name) const;
    /// Whether it was computed from a point that lies elsewhere by now.
    bool isLeftBehind(const QString &name);

private:
    struct Former {
        PntXYZ place;
        bool wasStaked = false;
        bool wasMeasured = false;
        bool isInDoubt = false; ///< a mark that was measured under the name of another one, or maybe of itself
    };

    /// What has changed for the surveyor since he was told last.
    struct Advice {
        std::vector<LastStake> wrong, toldBefore;
        std::vector<LastStake> stillWithoutDesign, onSaved;
        bool isDesignBack = false; ///< of another one
        QStringList within, typed, aboveSurface, markedRight, leftPoints, leftOut, leftInGround, passed, besidePassed,
            passedByLines;
        QSet<QString> pointsTold; ///< whose stakes are among these
    };

    void note(const std::vector<PointNews> &news);
    void recallDeleted();
    bool mayBeOtherMark(const PointNews &now, const Former &former) const;
    void renameTold(const QString &before, const QString &now);
    void checkSoon();
    void check();
    void rememberTold();
    PntXYZ moveOf(const QString &name, const QHash<QString, Former> &moved) const;
    bool concerns(const LastStake &stake, const QHash<QString, Former> &moved) const;
    QStringList takeTyped(const LastStake &stake);
    bool takeSaved(const LastStake &stake);
    bool hasLeft(const LastStake &stake, const ToldStake &told, const QHash<QString, Former> &moved) const;
    bool judge(LastStake &stake, const QHash<QString, Former> &moved, Advice &advice);
    bool readStakes(std::vector<LastStake> &stakes, QHash<QString, Former> &moved);
    QStringList askForOtherMarks(const std::vector<LastStake> &stakes, const QHash<QString, Former> &moved);
    QStringList takeUnmarked();
    void takePassedPoints(const std::vector<LastStake> &stakes, Advice &advice);
    void takeLeftPoints(const std::vector<LastStake> &stakes, Advice &advice);
    bool hasStakesOnGround();
    bool standsAgain(const LastStake &stake, const QHash<QString, Former> &moved) const;

    Project m_project;
    QHash<QString, Former> m_moved; // since the last check
    QHash<QString, Former> m_deleted;
    PassedPoints m_passed; // since the last check
    QSet<QString> m_deletedStakes, m_returnedStakes; // since the last check
    std::optional<std::vector<SurfacePlace>> m_onGround; // the stakes there, unless others have been set since
    bool m_recallsDeleted = false; // also those of earlier days
    QHash<QString, ToldStake> m_told; // by stakes, or by what those mark that were only recorded
    QHash<QString, DesignMove> m_designMoves; // by LastStake::set, as the project had their designs last
    std::optional<QSet<QString>> m_leftBehind; // unless points have moved since
    bool m_isDue = false;
    bool m_isWaiting = false;
    bool m_hasNewDesigns = false; // since the last check
};
