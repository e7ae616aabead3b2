#include "survey/surfaces/groundchoice.h"

#include "foundation/somenames.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"

#include <map>

namespace {

using Role = EnumSurveyRoleType;
using Dtm = EnumDTMAttributeType;

using GroupKey = std::pair<int, QString>;

GroupKey keyOf(const CgPoint &point, StakingListQM &list) { return {list.roleBefore(point), point.getCode()}; }

bool isKnown(int role) { return role == Role::controlPoint || role == Role::userEnteredPoint; }

template <class Tell> void eachWithElevation(CQuillmarkDoc &project, const Tell &tell)
{
    if (const CgPointsQM *all = project.points().collection())
        for (const CgPoint *point : all->points())
            if (isDefined(point->getElevation()))
                tell(*point);
}

} // namespace

bool isGroundByCode(const CgPoint &point)
{
    const int attribute = point.getDTMAttribute();
    return attribute == 0 || attribute == Dtm::determinebyfeature;
}

bool isGround(const CgPoint &point, StakingListQM &list)
{
    if (!isGroundByCode(point))
        return point.getDTMAttribute() != Dtm::donotinclude;
    return PointOrigin::imported(point.getRole()).surfaceUse() != Dtm::donotinclude
        || StakingListQM::isInPlace(list.roleBefore(point));
}

bool belongsToSurface(const CgPoint &point, ProjectCoding &coding)
{
    return isGround(point, coding.stakingList())
        && !(isGroundByCode(point) && coding.codes().staysOutOfSurfaces(point.getCode()));
}

std::pair<int, int> countGround(CQuillmarkDoc &project, ProjectCoding &coding)
{
    std::pair<int, int> usedAndAll;
    eachWithElevation(project, [&](const CgPoint &point) {
        usedAndAll.first += belongsToSurface(point, coding);
        ++usedAndAll.second;
    });
    return usedAndAll;
}

std::vector<GroundGroup> groundGroups(CQuillmarkDoc &project, ProjectCoding &coding)
{
    std::map<GroupKey, GroundGroup> groups;
    int measured = 0, doubtful = 0;
    eachWithElevation(project, [&](const CgPoint &point) {
        const GroupKey key = keyOf(point, coding.stakingList());
        GroundGroup &group = groups[key];
        group.role = key.first;
        group.code = key.second;
        ++group.count;
        if (group.names.size() <= mostNames)
            group.names << point.getName();
        const bool isUsed = belongsToSurface(point, coding);
        group.used += isUsed;
        const bool isUndecided = isUsed && isKnown(group.role) && isGroundByCode(point);
        group.isDoubtful = group.isDoubtful || isUndecided;
        doubtful += isUndecided;
        measured += group.role == Role::measured;
    });
    std::vector<GroundGroup> all;
    for (auto &[key, group] : groups) {
        group.isDoubtful = group.isDoubtful && measured > doubtful;
        group.isIn = group.used > 0 && !group.isDoubtful;
        all.push_back(std::move(group));
    }
    std::ranges::stable_sort(all, [](const GroundGroup &a, const GroundGroup &b) {
        return std::pair(!a.isDoubtful, -a.count) < std::pair(!b.isDoubtful, -b.count);
    });
    return all;
}

std::optional<Failure> chooseGround(
    CQuillmarkDoc &project, ProjectCoding &coding, const std::vector<GroundGroup> &groups)
{
    std::map<GroupKey, GroundGroup> chosen;
    for (const GroundGroup &group : groups)
        chosen[{group.role, group.code}] = group;
    QStringList in, out;
    for (const GroundGroup &group : groups) {
        AutomapObjectQM *code = group.role == Role::measured ? coding.codes().automap().find(group.code) : nullptr;
        if (code && group.isIn != group.used > 0)
            if (auto failure = code->SetExcludeFromSurface(!group.isIn))
                return failure;
    }
    eachWithElevation(project, [&](const CgPoint &point) {
        const auto found = chosen.find(keyOf(point, coding.stakingList()));
        if (found == chosen.end())
            return;
        const GroundGroup &group = found->second;
        const bool belongs = belongsToSurface(point, coding);
        const bool wasOutAlone = group.used > 0 && !belongs && point.getDTMAttribute() == Dtm::donotinclude;
        if (!group.isIn && belongs)
            out << point.getName();
        else if (group.isIn && !wasOutAlone && (!belongs || (isKnown(group.role) && isGroundByCode(point))))
            in << point.getName();
    });
    for (const auto &[names, attribute] : {std::pair(in, int(Dtm::ground)), {out, int(Dtm::donotinclude)}})
        if (!names.isEmpty())
            if (auto failure = project.points().EditPoints(
                    names, [attribute](CgPointQM &point) { point.setDTMAttribute(attribute); }))
                return failure;
    return std::nullopt;
}
