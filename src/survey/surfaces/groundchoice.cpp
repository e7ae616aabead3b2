#include "survey/surfaces/groundchoice.h"

#include "foundation/somenames.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"

#include <QUrl>

#include <map>

namespace {

using Role = EnumSurveyRoleType;
using Dtm = EnumDTMAttributeType;

using GroupKey = std::pair<int, QString>;

GroupKey keyOf(const CgPoint &point, StakingListQM &list) { return {list.roleBefore(point), point.getCode()}; }

bool isKnown(int role) { return role == Role::controlPoint || role == Role::userEnteredPoint; }

/// How such points are settled; 0 for measured ones, which are ground wherever their code is.
int kindOf(int role)
{
    return role == Role::calculated || role == Role::assistancePoint ? SettledComputed
        : isKnown(role)                                              ? SettledKnown
                                                                     : 0;
}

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

const QString laterCodes(u'*');

QString entryOf(bool isIn, const QString &code)
{
    return (isIn ? u'.' : u'-') + QString::fromLatin1(QUrl::toPercentEncoding(code.toCaseFolded()));
}

/// Such as ",.heap,.,-tree,*,": points with the first code and those without any, no trees, but all codes to come.
std::optional<GroundCodes> codesFrom(const QString &text)
{
    if (text.isEmpty())
        return std::nullopt;
    GroundCodes codes;
    for (const QString &entry : text.split(u',', Qt::SkipEmptyParts)) {
        if (entry == laterCodes)
            codes.takesLater = true;
        else
            codes.isIn[QUrl::fromPercentEncoding(entry.sliced(1).toLatin1())] |= entry.startsWith(u'.');
    }
    return codes;
}

void settle(CQuillmarkDoc &project, int kinds)
{
    int &kept = project.settings().surfaces.pointsDisplay;
    kept = (kept & ~SettledAll) | kinds;
    project.SaveProjectIni();
}

} // namespace

bool isGroundByCode(const CgPoint &point)
{
    const int attribute = point.getDTMAttribute();
    return attribute == 0 || attribute == Dtm::determinebyfeature;
}

bool isInPlace(const CgPoint &point, StakingListQM &list)
{
    if (!isGroundByCode(point))
        return point.getDTMAttribute() != Dtm::donotinclude;
    return PointOrigin::imported(point.getRole()).surfaceUse() != Dtm::donotinclude
        || StakingListQM::isInPlace(list.roleBefore(point));
}

GroundRule::GroundRule(CQuillmarkDoc &project, ProjectCoding &coding)
    : m_coding(coding),
      m_settled(project.settings().surfaces.pointsDisplay & SettledAll),
      m_codes(codesFrom(project.settings().surfaces.groundCodes))
{
}

bool GroundRule::isGround(const CgPoint &point) const
{
    StakingListQM &list = m_coding.stakingList();
    if (!isInPlace(point, list))
        return false;
    if ((m_settled == 0 && !m_codes) || !isGroundByCode(point))
        return true;
    const int role = list.roleBefore(point);
    return role == Role::measured ? !m_codes || m_codes->contains(point.getCode()) : !(m_settled & kindOf(role));
}

bool GroundRule::includes(const CgPoint &point) const
{
    return isGround(point) && !(isGroundByCode(point) && m_coding.codes().staysOutOfSurfaces(point.getCode()));
}

bool GroundRule::waits(const CgPoint &point) const
{
    return isGroundByCode(point) && !isGround(point) && isInPlace(point, m_coding.stakingList())
        && !m_coding.codes().staysOutOfSurfaces(point.getCode());
}

bool takesLaterCodes(CQuillmarkDoc &project)
{
    return codesFrom(project.settings().surfaces.groundCodes).value_or(GroundCodes()).takesLater;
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
    std::map<GroupKey, GroundGroup> groups;
    int measured = 0, doubtful = 0;
    eachWithElevation(project, [&](const CgPoint &point) {
        const GroupKey key = keyOf(point, coding.stakingList());
        GroundGroup &group = groups[key];
        group.role = key.first;
        group.code = key.second;
        ++group.count;
        const bool isUsed = rule.includes(point);
        if (isUsed && group.used == 0)
            group.names.clear();
        if ((isUsed || group.used == 0) && group.names.size() <= mostNames)
            group.names << point.getName();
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

std::optional<Failure> keepGround(CQuillmarkDoc &project, ProjectCoding &coding)
{
    const GroundRule rule(project, coding);
    QStringList computed;
    int settled = SettledAll;
    eachWithElevation(project, [&](const CgPoint &point) {
        const int kind
            = isGroundByCode(point) && rule.includes(point) ? kindOf(coding.stakingList().roleBefore(point)) : 0;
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

std::optional<Failure> chooseGround(
    CQuillmarkDoc &project, ProjectCoding &coding, const std::vector<GroundGroup> &groups, bool takesLaterCodes)
{
    std::map<GroupKey, GroundGroup> chosen;
    for (const GroundGroup &group : groups)
        chosen[{group.role, group.code}] = group;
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
        else if (group.isIn && !wasOutAlone && (!belongs || (kindOf(group.role) != 0 && isGroundByCode(point))))
            in << point.getName();
    });
    auto failure = mark(project, in, Dtm::ground);
    if (!failure)
        failure = mark(project, out, Dtm::donotinclude);
    if (failure)
        return failure;
    QStringList codes;
    for (const GroundGroup &group : groups)
        if (group.role == Role::measured)
            codes << entryOf(group.isIn, group.code);
    if (takesLaterCodes)
        codes << laterCodes;
    project.settings().surfaces.groundCodes = u',' + codes.join(u',') + u',';
    settle(project, SettledAll);
    return std::nullopt;
}
