#include "project/groundrule.h"

#include "project/projectcoding.h"

#include <QUrl>

using Role = EnumSurveyRoleType;
using Dtm = EnumDTMAttributeType;

static const QString laterCodes(u'*');

int settledKind(int role)
{
    switch (role) {
    case Role::calculated:
    case Role::assistancePoint:
        return SettledComputed;
    case Role::controlPoint:
    case Role::userEnteredPoint:
        return SettledKnown;
    default:
        return 0;
    }
}

/// Such as ",.heap,.,-tree,?toe,+gr,*,": points with the first code and those without any, no trees, no toes as nobody
/// ticked them, typed points of the code GR, points to be staked out of the code SLAB ("/slab"), and all codes to come.
std::optional<GroundCodes> GroundCodes::fromText(const QString &text)
{
    if (text.isEmpty())
        return std::nullopt;
    GroundCodes codes;
    for (const QString &entry : text.split(u',', Qt::SkipEmptyParts)) {
        const QString code = QUrl::fromPercentEncoding(entry.sliced(1).toLatin1());
        if (entry == laterCodes)
            codes.takesLater = true;
        else if (entry.startsWith(u'+'))
            codes.ofTyped << code;
        else if (entry.startsWith(u'/'))
            codes.ofDesign << code;
        else
            codes.isIn[code] |= entry.startsWith(u'.');
        if (entry.startsWith(u'?'))
            codes.passedOver << code;
    }
    return codes;
}

QString GroundCodes::text() const
{
    QStringList entries;
    for (const auto &[code, isGround] : isIn.asKeyValueRange()) {
        const QChar mark = isGround ? u'.' : passedOver.contains(code) ? u'?' : u'-';
        entries << mark + QString::fromLatin1(QUrl::toPercentEncoding(code));
    }
    for (const auto &[mark, codes] : {std::pair(u'+', &ofTyped), {u'/', &ofDesign}})
        for (const QString &code : *codes)
            entries << mark + QString::fromLatin1(QUrl::toPercentEncoding(code));
    entries.sort();
    if (takesLater)
        entries << laterCodes;
    return u',' + entries.join(u',') + u',';
}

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

PointOrigin::Elevation elevationBetween(const QStringList &points, CQuillmarkDoc &project, ProjectCoding &coding)
{
    const bool isGround = std::ranges::all_of(points, [&](const QString &name) {
        const CgPoint *point = project.points().FindPoint(name);
        return !point || isInPlace(*point, coding.stakingList());
    });
    return isGround ? PointOrigin::OfGround : PointOrigin::OffGround;
}

GroundRule::GroundRule(CQuillmarkDoc &project, ProjectCoding &coding, QHash<QString, bool> said)
    : m_project(project),
      m_coding(coding),
      m_said(std::move(said)),
      m_settled(project.settings().surfaces.pointsDisplay & SettledAll),
      m_codes(GroundCodes::fromText(project.settings().surfaces.groundCodes))
{
}

std::optional<bool> GroundRule::saidOf(const CgPoint &point) const
{
    const auto said = m_said.isEmpty() ? m_said.cend() : m_said.constFind(point.getName());
    return said == m_said.cend() ? std::nullopt : std::optional(*said);
}

bool GroundRule::isGround(const CgPoint &point) const
{
    if (const auto said = saidOf(point))
        return *said;
    StakingListQM &list = m_coding.stakingList();
    if (!isInPlace(point, list))
        return false;
    return (m_settled == 0 && !m_codes) || !isGroundByCode(point) || isGround(list.roleBefore(point), point.getCode());
}

bool GroundRule::isGround(int role, const QString &code) const
{
    if (role == Role::measured)
        return !m_codes || m_codes->contains(code);
    return !(m_settled & settledKind(role))
        || (role == Role::userEnteredPoint && m_codes && m_codes->ofTyped.contains(codeKey(code)));
}

bool GroundRule::includes(const CgPoint &point) const
{
    if (const auto said = saidOf(point))
        return *said;
    return isGround(point) && !(isGroundByCode(point) && m_coding.codes().staysOutOfSurfaces(point.getCode()));
}

/// A layer that is checked against the one below consists of stakes, and the surveyor has taken in the first ones.
bool GroundRule::isLikeStakesTakenIn(const CgPoint &point) const
{
    const auto isStake = [](const CgPoint &each, int attribute) {
        return each.getRole() == Role::storedDuringStakeOut && each.getDTMAttribute() == attribute;
    };
    if (!isStake(point, Dtm::donotinclude))
        return false;
    if (!m_stakesTakenIn) {
        m_stakesTakenIn.emplace();
        for (const CgPoint *each : m_project.points().collection()->points()) {
            if (isStake(*each, Dtm::ground))
                m_stakesTakenIn->insert(codeKey(each->getCode()));
        }
    }
    return m_stakesTakenIn->contains(codeKey(point.getCode()));
}

bool GroundRule::waits(const CgPoint &point) const
{
    if (isLikeStakesTakenIn(point))
        return true;
    const bool isDecided = m_codes && m_codes->isIn.contains(codeKey(point.getCode()))
        && m_coding.stakingList().roleBefore(point) == Role::measured;
    return isGroundByCode(point) && !isDecided && !isGround(point) && isInPlace(point, m_coding.stakingList())
        && !m_coding.codes().staysOutOfSurfaces(point.getCode());
}
