#pragma once

#include "datamodel/points/pointorigin.h"
#include "datamodel/samecode.h"

#include <QHash>
#include <QSet>

#include <optional>

class CgPoint;
class CQuillmarkDoc;
class ProjectCoding;
class StakingListQM;

/// Unless the surveyor has said of this point whether it is ground, that follows from its code and from how it came to
/// be.
bool isGroundByCode(const CgPoint &point);
/// What is or was to be staked out says where something is to be, unless it was there before: measured, or control that
/// is looked for.
bool isInPlace(const CgPoint &point, StakingListQM &list);
/// Of a point that is computed between these: ground where all of them are.
PointOrigin::Elevation elevationBetween(const QStringList &points, CQuillmarkDoc &project, ProjectCoding &coding);

/// Once a surface was made, points of these kinds that came later, a midpoint for instance, stay out until the surveyor
/// chooses again. The project keeps it beside the display of that surface.
enum SettledGround { SettledComputed = 0x4000, SettledKnown = 0x8000, SettledAll = SettledComputed | SettledKnown };
/// How points of this role are settled; 0 for measured ones, which are ground wherever their code is.
int settledKind(int role);

/// Which codes the surveyor has taken in.
struct GroundCodes {
    QHash<QString, bool> isIn = {}; // of measured points, by codeKey
    QSet<QString> passedOver = {}; // of these, new ones that stayed out as they were offered: he may not have looked
    bool takesLater = false; // those that no point had then
    QSet<QString> ofTyped = {}; // of typed and imported points; those without a code are chosen one by one
    QSet<QString> ofDesign = {}; // of points to be staked out, where the surface is made of such

    bool contains(const QString &code) const { return isIn.value(codeKey(code), takesLater); }
    /// As the project keeps them; nothing before the surveyor has chosen.
    static std::optional<GroundCodes> fromText(const QString &text);
    QString text() const;
};

/// Which points the surface is made of.
class GroundRule {
public:
    /// Both borrowed. For a comparison, `said` tells of some points by name whether they are ground.
    GroundRule(CQuillmarkDoc &project, ProjectCoding &coding, QHash<QString, bool> said = {});

    /// A line runs on the ground where its points do, whatever their codes say of points.
    bool isGround(const CgPoint &point) const;
    /// With an elevation it is a corner of the surface.
    bool includes(const CgPoint &point) const;
    /// It came after the ground was chosen, and nobody has said whether it belongs to it.
    bool waits(const CgPoint &point) const;
    /// A surface was made, so somebody relies on its points.
    bool isSettled() const { return m_settled != 0 || m_codes; }
    /// For a comparison, whether it is ground; else nothing.
    std::optional<bool> saidOf(const CgPoint &point) const;
    /// Unless anything is said of the single point. The role is one of EnumSurveyRoleType.
    bool isGround(int role, const QString &code) const;

private:
    bool isLikeStakesTakenIn(const CgPoint &point) const;

    CQuillmarkDoc &m_project;
    ProjectCoding &m_coding;
    QHash<QString, bool> m_said;
    int m_settled; // which kinds, see SettledGround
    std::optional<GroundCodes> m_codes; // once the surveyor has chosen among them
    mutable std::optional<QSet<QString>> m_stakesTakenIn; // their codes, once somebody asks
};
