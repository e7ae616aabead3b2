#include "survey/stakeout/stakewatch.h"

#include "coding/stakinglist.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/stakeresult.h"
#include "text_stakeout.h"
#include "units/surveyutility.h"

namespace {

bool isOfStaking(int role)
{
    using Role = EnumSurveyRoleType;
    return role == Role::toStakeOut || role == Role::stakedOut || role == Role::storedDuringStakeOut;
}

} // namespace

StakeWatch::StakeWatch(Project project) : m_project(std::move(project))
{
    connect(&m_project.points, &CSvPnts::pointsChanged, this, &StakeWatch::note);
}

// Not checked at once: others are still to hear of the change.
void StakeWatch::note(const std::vector<PointNews> &news)
{
    bool isDue = news.empty(); // recomputing moved no point, but perhaps stakes that were only recorded
    for (const PointNews &point : news) {
        if (point.kind != PointNews::Changed || !(isOfStaking(point.role) || isOfStaking(point.roleBefore)))
            continue;
        const auto now = m_project.points.pointRecord(point.name);
        if (!now || isAtPlace(*point.before, *now))
            continue;
        isDue = true;
        if (!m_moved.contains(point.name))
            m_moved.insert(point.name, {*point.before, point.roleBefore == EnumSurveyRoleType::stakedOut});
    }
    if (isDue && !std::exchange(m_isDue, true))
        QMetaObject::invokeMethod(this, &StakeWatch::check, Qt::QueuedConnection);
}

bool StakeWatch::isDone(const QString &design) const
{
    const CgPointQM *point = m_project.points.FindPoint(design);
    return point && (point->getRole() == EnumSurveyRoleType::stakedOut || m_project.staked.isDone(design));
}

/// What the surveyor has listed to be staked anew stays listed when it only moves together with its stake.
bool StakeWatch::standsAgain(const LastStake &stake, const QHash<QString, Former> &moved) const
{
    const auto design = moved.constFind(stake.design), peg = moved.constFind(stake.name);
    const bool hasDesignMoved = design != moved.cend(), hasMoved = peg != moved.cend();
    if (stake.isOff(m_project.tolerance()) || !(hasDesignMoved || hasMoved))
        return false;
    if (!stake.hasSameHeight || !(stake.standsAsSet || (hasMoved && isGoodStake(stake.offBy, m_project.tolerance()))))
        return false;
    const auto moveOf = [&](const QString &name, auto former) {
        const Pnt now = m_project.points.pointRecord(name).value_or(Pnt());
        return former == moved.cend()
            ? PntXYZ{0, 0, 0}
            : PntXYZ{now.x - former->place.x, now.y - former->place.y, now.z - former->place.z};
    };
    return (hasDesignMoved && design->wasStaked) || !isAtPlace(moveOf(stake.design, design), moveOf(stake.name, peg));
}

/// One that was only recorded moves without a sign.
bool StakeWatch::isNews(const LastStake &stake, const QHash<QString, Former> &moved)
{
    if (!stake.name.isEmpty())
        return moved.contains(stake.name);
    return isDone(stake.design)
        && (stake.isOff(m_project.tolerance())
            || std::exchange(m_toldHeights[stake.design], stake.raisedBy) != stake.raisedBy);
}

void StakeWatch::check()
{
    m_isDue = false;
    const QHash<QString, Former> moved = std::exchange(m_moved, {});
    std::vector<LastStake> stakes;
    if (readLastStakes(m_project.points, m_project.units, m_project.sources(), stakes))
        return;
    const double tolerance = m_project.tolerance();
    std::vector<LastStake> wrong;
    QStringList again, right;
    for (const LastStake &stake : stakes) {
        const CgPointQM *design = m_project.points.FindPoint(stake.design);
        const bool isOff = stake.isOff(tolerance);
        if ((isOff || std::abs(stake.raisedBy) > tolerance) && isNews(stake, moved)) {
            wrong.push_back(stake);
            if (isOff)
                m_project.staked.stakeAgain(stake.design);
            if (isOff && design && design->getRole() == EnumSurveyRoleType::stakedOut)
                again << stake.design;
        }
        if (design && standsAgain(stake, moved)) {
            m_project.staked.standsAgain(design->NewPnt());
            if (design->getRole() == EnumSurveyRoleType::toStakeOut)
                right << stake.design;
        }
    }
    m_project.list.StakeAgain(again);
    m_project.list.MarkStaked(right);
    if (!wrong.empty())
        tell(wrong);
}

void StakeWatch::tell(const std::vector<LastStake> &wrong) const
{
    QStringList off, inHeight;
    for (const LastStake &stake : wrong) {
        const QString name = stake.design.isEmpty() ? CLoadStr(text::StkStakeNamed).arg(stake.name) : stake.design;
        const bool isOff = stake.isOff(m_project.tolerance());
        const double by = isOff ? stake.offBy : std::abs(stake.raisedBy);
        (isOff ? off : inHeight) << CLoadStr(text::StkOffEntry).arg(name, m_project.units.FormatDistance(by));
    }
    QStringList parts;
    if (!off.isEmpty())
        parts << CLoadStr(text::StkNowOff).arg(shortList(off, mostNames));
    if (!inHeight.isEmpty())
        parts << CLoadStr(text::StkNowOffInHeight).arg(shortList(inHeight, mostNames));
    m_project.questions.tell(CLoadStr(text::StkNowOffTitle), parts.join(QStringLiteral("\n\n")));
}
