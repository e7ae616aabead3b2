#include "survey/surfaces/groundchoice.h"

#include "datamodel/samecode.h"
#include "foundation/somenames.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"

#include <QSet>

#include <map>

namespace {

using Role = EnumSurveyRoleType;
using Dtm = EnumDTMAttributeType;

using GroupKey = std::pair<int, QString>;

GroupKey keyOf(int role, const QString &code) { return {role, codeKey(code)}; }
GroupKey keyOf(const CgPoint &point, StakingListQM &list) { return keyOf(list.roleBefore(point), point.getCode()); }

template <class Tell> void eachWithElevation(CQuillmarkDoc &project, const Tell &tell)
{
    if (const CgPointsQM *all = project.points().collection())
        for (const CgPoint *point : all->points())
            if (isDefined(point->getElevation()))
                tell(*point);
}

std::optional<Failure> mark(CQuillmarkDoc &project, const QStringList &names, int attribute)
{
    const auto change = [attribute](CgPointQM &point) { point.setDTMAttribute(attribute); };
    return names.isEmpty() ? std::nullopt : project.points().EditPoints(names, change);
}

void settle(CQuillmarkDoc &project, int kinds)
{
    int &kept = project.settings().surfaces.pointsDisplay;
    kept = (kept & ~SettledAll) | kinds;
    project.SaveProjectIni();
}

} // namespace

bool takesLaterCodes(CQuillmarkDoc &project)
{
    return GroundCodes::fromText(project.settings().surfaces.groundCodes).value_or(GroundCodes()).takesLater;
}

std::pair<int, int> countGround(CQuillmarkDoc &project, ProjectCoding &coding)
{
    const GroundRule rule(project, coding);
    std::pair<int, int> usedAndAll;
    eachWithElevation(project, [&](const CgPoint &point) {
        usedAndAll.first += rule.includes(point);
        ++usedAndAll.second;
    });
    return usedAndAll;
}

std::vector<GroundGroup> groundGroups(CQuillmarkDoc &project, ProjectCoding &coding)
{
    const GroundRule rule(project, coding);
    const auto chosen = GroundCodes::fromText(project.settings().surfaces.groundCodes);
    std::map<GroupKey, GroundGroup> groups;
    int measured = 0, doubtful = 0;
    eachWithElevation(project, [&](const CgPoint &point) {
        const GroupKey key = keyOf(point, coding.stakingList());
        GroundGroup &group = groups[key];
        group.role = key.first;
        if (group.count == 0)
            group.code = coding.codes().asListed(point.getCode());
        ++group.count;
        const bool isUsed = rule.includes(point);
        if (isUsed && group.used == 0)
            group.names.clear();
        if ((isUsed || group.used == 0) && group.names.size() <= mostNames)
            group.names << point.getName();
        group.used += isUsed;
        const bool isUndecided = isUsed && settledKind(group.role) == SettledKnown && isGroundByCode(point);
        group.isDoubtful = group.isDoubtful || isUndecided;
        doubtful += isUndecided;
        measured += group.role == Role::measured;
        group.isNew = group.isNew
            || (group.role == Role::measured && chosen && !chosen->isIn.contains(key.second) && rule.waits(point));
    });
    std::vector<GroundGroup> all;
    for (auto &[key, group] : groups) {
        group.isDoubtful = group.isDoubtful && measured > doubtful;
        group.isIn = group.isNew || (group.used > 0 && !group.isDoubtful);
        all.push_back(std::move(group));
    }
    std::ranges::stable_sort(all, [](const GroundGroup &a, const GroundGroup &b) {
        return std::pair(!a.isDoubtful, -a.count) < std::pair(!b.isDoubtful, -b.count);
    });
    return all;
}

bool isGroundOpen(CQuillmarkDoc &project, ProjectCoding &coding)
{
    const std::vector<GroundGroup> groups = groundGroups(project, coding);
    if (std::ranges::any_of(groups, [](const GroundGroup &group) { return group.isDoubtful || group.isNew; }))
        return true;
    QSet<QString> codes;
    for (const GroundGroup &group : groups)
        if (group.used > 0)
            codes << codeKey(group.code);
    return codes.size() > 1 && !GroundCodes::fromText(project.settings().surfaces.groundCodes);
}

std::optional<Failure> keepGround(CQuillmarkDoc &project, ProjectCoding &coding)
{
    const GroundRule rule(project, coding);
    QStringList computed;
    int settled = SettledAll;
    eachWithElevation(project, [&](const CgPoint &point) {
        const int kind
            = isGroundByCode(point) && rule.includes(point) ? settledKind(coding.stakingList().roleBefore(point)) : 0;
        if (kind == SettledComputed)
            computed << point.getName();
        else if (kind == SettledKnown) // they are the ground here
            settled = SettledComputed;
    });
    auto failure = mark(project, computed, Dtm::ground);
    if (!failure)
        settle(project, settled);
    return failure;
}

std::optional<Failure> takeOutOfGround(CQuillmarkDoc &project, const QStringList &names)
{
    return mark(project, names, Dtm::donotinclude);
}

std::optional<Failure> chooseGround(
    CQuillmarkDoc &project, ProjectCoding &coding, const std::vector<GroundGroup> &groups, bool takesLaterCodes)
{
    std::map<GroupKey, GroundGroup> chosen;
    for (const GroundGroup &group : groups)
        chosen[keyOf(group.role, group.code)] = group;
    const GroundRule before(project, coding);
    QStringList in, out;
    for (const GroundGroup &group : groups) {
        if (group.role != Role::measured || group.code.isEmpty() || group.isIn == group.used > 0)
            continue;
        const AutomapCollectionQM &codes = coding.codes().automap();
        std::optional<Failure> failure;
        if (!group.isIn && !codes.find(group.code)) // only the list can keep it
            failure = coding.codes().addToList(group.code);
        if (AutomapObjectQM *code = codes.find(group.code); code && !failure)
            failure = code->SetExcludeFromSurface(!group.isIn);
        if (failure)
            return failure;
    }
    eachWithElevation(project, [&](const CgPoint &point) {
        const auto found = chosen.find(keyOf(point, coding.stakingList()));
        if (found == chosen.end())
            return;
        const GroundGroup &group = found->second;
        if (group.role == Role::measured && !group.code.isEmpty() && isGroundByCode(point))
            return; // it follows its code, also once that is corrected
        const bool belongs = before.includes(point);
        const bool wasOutAlone = group.used > 0 && !belongs && point.getDTMAttribute() == Dtm::donotinclude;
        // One that is out already, as it is yet to be staked, must not be called ground in a file either.
        const auto *stored = dynamic_cast<const CgPointQM *>(&point);
        if (!group.isIn && (belongs || (stored && stored->dtmAttributeInFile() == Dtm::ground)))
            out << point.getName();
        else if (group.isIn && !wasOutAlone && (!belongs || (settledKind(group.role) != 0 && isGroundByCode(point))))
            in << point.getName();
    });
    auto failure = mark(project, in, Dtm::ground);
    if (!failure)
        failure = mark(project, out, Dtm::donotinclude);
    if (failure)
        return failure;
    GroundCodes codes{.takesLater = takesLaterCodes};
    for (const GroundGroup &group : groups)
        if (group.role == Role::measured)
            codes.isIn[codeKey(group.code)] |= group.isIn;
    project.settings().surfaces.groundCodes = codes.text();
    settle(project, SettledAll);
    return std::nullopt;
}
