#include "job/points/takennames.h"

#include "datamodel/xml/enumerations.h"
#include "job/jobstate.h"
#include "job/points/formerpoints.h"
#include "job/points/pointstore.h"

double sameMarkWithin(const CSurveyUtility &units) { return units.ConvertDistance(5, unit::Metre, unit::Display); }

void TakenNames::clear()
{
    m_former.clear();
    m_names = {};
    m_areNamesExchanged = m_recalls = false;
}

void TakenNames::forget(const QString &name)
{
    if (const auto former = m_former.find(name); former != m_former.end())
        former->isSettled = true;
}

/// On which another name was given up, or a point deleted, the records tell.
void TakenNames::recall()
{
    if (std::exchange(m_recalls, true))
        return;
    const auto earlier = readFormerPoints(m_points, &(m_names = {}));
    for (const auto &[name, point] : earlier.asKeyValueRange()) {
        if (point.reason != FormerPoint::TakenBack && !m_former.contains(name))
            m_former.insert(
                name, {std::make_shared<const Pnt>(point.place), point.reason == FormerPoint::Renamed, true});
    }
}

TakenNames::Taken TakenNames::taken(const PointNews &news)
{
    const bool isRenamed = news.kind == PointNews::Renamed, isDeleted = news.kind == PointNews::Deleted;
    if (isRenamed || (isDeleted && !news.isUndo))
        m_former.insert(news.oldName(), {news.before, isRenamed});
    else if (const auto former = m_former.find(news.name); isDeleted && former != m_former.end())
        former->isSettled = false;
    if (isDeleted)
        m_names.remove(news.name);
    if (news.isRenumbered)
        m_areNamesExchanged = true;
    else if (isRenamed && std::exchange(m_areNamesExchanged, false))
        readFormerPoints(m_points, &(m_names = {}));
    else if (isRenamed)
        m_names.rename(news.oldName(), news.name);
    const bool takesName = news.kind == PointNews::Added || isRenamed;
    if (takesName)
        recall();
    if (news.isRenumbered) {
        m_former.remove(news.oldName());
        m_former.remove(news.name);
    }
    // It may have been corrected since, with all that rests on it.
    if (isRenamed && (m_names.isBack(news.name) || m_names.areExchanged(news.name)))
        m_former.remove(news.name);
    const Former former = m_former.value(news.name);
    if (!takesName || !former.place || former.isSettled)
        return {};
    const auto now = m_points.pointRecord(news.name);
    const bool isStake = !isRenamed && news.role == EnumSurveyRoleType::storedDuringStakeOut,
               isNewShot = isStake || (!isRenamed && news.role == EnumSurveyRoleType::measured);
    const bool isBack = now && isAtPlace(*former.place, *now);
    if (!now || isBack || (isStake && former.isRenamed)) {
        forget(news.name);
        return isBack ? Taken{former.place, true, true} : Taken();
    }
    const bool isFar = !(dist(*former.place, *now) < sameMarkWithin(m_job.units));
    const bool isFree = former.isRenamed || former.isEarlier;
    const bool isOtherMark = isRenamed || isNewShot; // beside the renamed one, though maybe of the same peg
    return {former.place, !isOtherMark ? !isFar || !isFree : !isFar && !former.isRenamed};
}
