#include "survey/surfaces/groundchoice.h"

#include "datamodel/samecode.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "project/projectcoding.h"
#include "project/projectsession.h"
#include "survey/surfaces/earlierground.h"
#include "survey/surfaces/measuredground.h"
#include "text_survey_surfaces.h"

#include <QSet>

#include <map>

namespace {

using Role = EnumSurveyRoleType;
using Dtm = EnumDTMAttributeType;

template <class Tell> void eachWithElevation(CQuillmarkDoc &project, const Tell &tell)
{
    if (const CgPointsQM *all = project.points().collection())
        for (const CgPoint *point : all->points())
            if (isDefined(point->getElevation()))
                tell(*point);
}

PntXYZ placeOf(const CgPoint &point) { return {point.getEasting(), point.getNorthing(), point.getElevation()}; }

bool isOfStaking(const CgPoint &point)
{
    const int role = point.getRole();
    return role == Role::toStakeOut || role == Role::stakedOut || role == Role::storedDuringStakeOut;
}

/// The places of stakes. A design that came in as typed points is known by them once it is staked.
class Stakes {
public:
    explicit Stakes(CQuillmarkDoc &project)
        : m_beside(project.job().units.ConvertDistance(0.1, unit::Metre, unit::Display))
    {
        eachWithElevation(project, [this](const CgPoint &point) {
            if (isOfStaking(point) && point.getRole() != Role::toStakeOut)
                m_places.push_back({point.getEasting(), point.getNorthing(), 0});
        });
        std::ranges::sort(m_places, {}, &PntXYZ::x);
    }
    bool isStaked(const CgPoint &point) const
    {
        const PntXYZ place{point.getEasting(), point.getNorthing(), 0};
        auto stake = std::ranges::lower_bound(m_places, place.x - m_beside, {}, &PntXYZ::x);
        while (stake != m_places.end() && stake->x <= place.x + m_beside && !(dist(*stake, place) <= m_beside))
            ++stake;
        return stake != m_places.end() && stake->x <= place.x + m_beside;
    }

private:
    double m_beside;
    std::vector<PntXYZ> m_places; // from west to east
};

/// Tells points apart by how they came to be, by their code, by whether they stand off the ground, and known ones by
/// whether they are left out of it so far: the inverts of a new drain are no ground because others before them are.
class Grouping {
public:
    using Key = std::tuple<int, QString, bool, bool>;

    Grouping(CQuillmarkDoc &project, ProjectCoding &coding) : m_list(coding.stakingList()), m_rule(project, coding)
    {
        findOff(project);
    }
    Key keyOf(const CgPoint &point) const
    {
        const int role = isStake(point) ? int(Role::storedDuringStakeOut) : m_list.roleBefore(point);
        return {role, codeKey(point.getCode()), m_off.contains(point.getName()),
            settledKind(role) != 0 && isLeftOut(point)};
    }
    static Key keyOf(const GroundGroup &group)
    {
        return {group.role, codeKey(group.code), group.standsOff, group.isLeftOut};
    }

private:
    /// They came after the surveyor had chosen, or he has said so. What was staked tells of its like, too.
    bool isLeftOut(const CgPoint &point) const
    {
        return m_rule.waits(point) || (point.getDTMAttribute() == Dtm::donotinclude && !isOfStaking(point));
    }
    /// Stakes are asked about apart from the ground that was measured with their code. A file takes one for a point
    /// that was staked out, but its own mark tells it from a measured one that was looked for.
    bool isStake(const CgPoint &point) const
    {
        return point.getRole() == Role::storedDuringStakeOut
            || (point.getRole() == Role::stakedOut && !isGroundByCode(point)
                && m_list.roleBefore(point) == Role::measured);
    }

    /// A stake may stand on the ground or carry a batter board high above it.
    MeasuredGround measuredGround(CQuillmarkDoc &project) const
    {
        std::vector<PntXYZ> measured, known;
        eachWithElevation(project, [&](const CgPoint &point) {
            if (!isStake(point))
                (m_list.roleBefore(point) == Role::measured ? measured : known).push_back(placeOf(point));
        });
        return {
            std::move(measured), std::move(known), project.job().units.ConvertDistance(1, unit::Metre, unit::Display)};
    }

    /// Known and computed points far off the ground. And whatever is ground meets that around it, as a heap does at its
    /// toe: where no point of a code lies on the measured ground, and half of them beside it, they are the corners of a
    /// plan. Without a code they may be anything.
    void findOff(CQuillmarkDoc &project)
    {
        struct Alike {
            bool meetsGround = false;
            QStringList all = {}, off = {};
        };
        const MeasuredGround ground = measuredGround(project);
        std::map<std::pair<int, QString>, Alike> known;
        const auto take = [this](const QStringList &names) { m_off.unite(QSet(names.begin(), names.end())); };
        eachWithElevation(project, [&](const CgPoint &point) {
            const int role = m_list.roleBefore(point);
            if (settledKind(role) == 0)
                return;
            if (ground.isFarFrom(placeOf(point)))
                return take({point.getName()});
            Alike &alike = known[{role, codeKey(point.getCode())}];
            const MeasuredGround::Stand stand = ground.standOf(placeOf(point));
            alike.meetsGround |= stand == MeasuredGround::On;
            alike.all << point.getName();
            if (stand == MeasuredGround::Off)
                alike.off << point.getName();
        });
        for (const auto &[key, alike] : known) {
            const bool isPlan = !key.second.isEmpty() && 2 * alike.off.size() >= alike.all.size();
            if (!alike.meetsGround && (isPlan || key.second.isEmpty()))
                take(isPlan ? alike.all : alike.off);
        }
    }

    StakingListQM &m_list;
    GroundRule m_rule;
    QSet<QString> m_off; // by name
};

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
    emit project.groundChosen();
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
    const Grouping grouping(project, coding);
    const auto chosen = GroundCodes::fromText(project.settings().surfaces.groundCodes);
    std::map<Grouping::Key, GroundGroup> groups;
    bool hasMeasured = false;
    const Stakes stakes(project);
    eachWithElevation(project, [&](const CgPoint &point) {
        const Grouping::Key key = grouping.keyOf(point);
        GroundGroup &group = groups[key];
        std::tie(group.role, std::ignore, group.standsOff, group.isLeftOut) = key;
        if (group.count == 0)
            group.code = coding.codes().asListed(point.getCode());
        ++group.count;
        const bool isUsed = rule.includes(point), isMeasured = group.role == Role::measured;
        if (isUsed && group.used == 0)
            group.names.clear();
        if ((isUsed || group.used == 0) && group.names.size() <= mostNames)
            group.names << point.getName();
        group.used += isUsed;
        const bool isOfDesign = settledKind(group.role) == SettledKnown || group.standsOff; // perhaps
        const bool isKnown = isUsed && isOfDesign && isGroundByCode(point)
            && (group.standsOff || !(chosen && chosen->ofTyped.contains(codeKey(group.code))));
        group.isToStake |= isOfStaking(point)
            && (!StakingListQM::isInPlace(group.role) || point.getDTMAttribute() == Dtm::donotinclude);
        group.isDesign |= isKnown && group.role == Role::userEnteredPoint && stakes.isStaked(point);
        group.isOpen |= isKnown;
        group.isNew |= isMeasured && chosen && rule.waits(point);
        hasMeasured |= isMeasured || group.role == Role::storedDuringStakeOut;
    });
    std::vector<GroundGroup> all;
    for (auto &[key, group] : groups) {
        group.isOpen &= hasMeasured || group.standsOff;
        group.isIn = group.used > 0 && !(group.isOpen && (group.standsOff || group.isDesign));
        all.push_back(std::move(group));
    }
    std::ranges::stable_sort(all, [](const GroundGroup &a, const GroundGroup &b) {
        return std::pair(!a.standsOff, -a.count) < std::pair(!b.standsOff, -b.count);
    });
    return all;
}

QString GroundGroup::whyOut() const
{
    if (isIn)
        return {};
    return CLoadStr(standsOff       ? text::GroundPointsOff
            : isToStake || isDesign ? text::GroundPointsStaked
                                    : text::GroundPointsLeftOut);
}

bool isGroundOpen(CQuillmarkDoc &project, ProjectCoding &coding)
{
    const std::vector<GroundGroup> groups = groundGroups(project, coding);
    if (std::ranges::any_of(groups, [](const GroundGroup &group) { return group.isOpen || group.isNew; }))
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
    const Grouping grouping(project, coding);
    std::map<Grouping::Key, GroundGroup> chosen;
    for (const GroundGroup &group : groups)
        chosen[Grouping::keyOf(group)] = group;
    const GroundRule before(project, coding);
    const EarlierGround earlier(project, coding);
    GroundCodes codes{.takesLater = takesLaterCodes};
    for (const GroundGroup &group : groups) {
        if (group.role == Role::measured)
            codes.isIn[codeKey(group.code)] |= group.isIn;
        if (group.isNew && !group.isIn)
            codes.passedOver << codeKey(group.code);
        if (group.role != Role::userEnteredPoint || !group.isIn || group.code.isEmpty())
            continue;
        codes.ofTyped << codeKey(group.code);
        if (group.isToStake)
            codes.ofDesign << codeKey(group.code);
    }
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
        const auto found = chosen.find(grouping.keyOf(point));
        if (found == chosen.end())
            return;
        const GroundGroup &group = found->second;
        if (group.role == Role::measured && !group.code.isEmpty() && isGroundByCode(point))
            return; // it follows its code, also once that is corrected
        const bool belongs = before.includes(point);
        // Its code is ticked, but it stands on a roof.
        const bool wouldBelong
            = group.role == Role::userEnteredPoint && codes.ofTyped.contains(codeKey(point.getCode()));
        const bool wasOutAlone
            = group.used > 0 && !belongs && point.getDTMAttribute() == Dtm::donotinclude && !before.waits(point);
        // One that is out already, as it is yet to be staked, must not be called ground in a file either.
        const auto *stored = dynamic_cast<const CgPointQM *>(&point);
        if (!group.isIn && (belongs || wouldBelong || (stored && stored->dtmAttributeInFile() == Dtm::ground)))
            out << point.getName();
        else if (group.isIn && !wasOutAlone && (!belongs || (settledKind(group.role) != 0 && isGroundByCode(point))))
            in << point.getName();
    });
    auto failure = mark(project, in, Dtm::ground);
    if (!failure)
        failure = mark(project, out, Dtm::donotinclude);
    if (failure)
        return failure;
    project.settings().surfaces.groundCodes = codes.text();
    QString &grounds = project.settings().surfaces.earlierGrounds;
    grounds = withEarlierGround(grounds, earlier);
    project.settings().surfaces.keptGround = 0; // old ground is another question now, or was kept by mistake
    project.settings().surfaces.formerLines.clear(); // or left out by mistake
    settle(project, SettledAll);
    return std::nullopt;
}
