#pragma once

#include "foundation/failure.h"

#include <QHash>
#include <QStringList>

#include <optional>
#include <vector>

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

/// Once a surface was made, points of these kinds that came later, a midpoint for instance, stay out until the surveyor
/// chooses again. The project keeps it beside the display of that surface.
enum SettledGround { SettledComputed = 0x4000, SettledKnown = 0x8000, SettledAll = SettledComputed | SettledKnown };

/// Which codes of measured points the surveyor has taken in.
struct GroundCodes {
    QHash<QString, bool> isIn = {}; // by code in small letters
    bool takesLater = false; // those that no point had then

    bool contains(const QString &code) const { return isIn.value(code.toCaseFolded(), takesLater); }
};

/// Which points the surface is made of.
class GroundRule {
public:
    /// Both borrowed.
    GroundRule(CQuillmarkDoc &project, ProjectCoding &coding);

    /// A line runs on the ground where its points do, whatever their codes say of points.
    bool isGround(const CgPoint &point) const;
    /// With an elevation it is a corner of the surface.
    bool includes(const CgPoint &point) const;
    /// It would be one if it had been there when the ground was chosen.
    bool waits(const CgPoint &point) const;

private:
    ProjectCoding &m_coding;
    int m_settled; // which kinds, see SettledGround
    std::optional<GroundCodes> m_codes; // once the surveyor has chosen among them
};

/// The points that came to be in one way and have one code.
struct GroundGroup {
    int role = 0; // one of EnumSurveyRoleType, as it was before any staking
    QString code = {};
    int count = 0, used = 0; // those with an elevation, and of these the ones in the surface
    QStringList names = {}; // of those in the surface, if any are: as many as a message has room for
    /// Known points, of which the surveyor has not said whether they are ground, amid more measured ones: their marks
    /// may stand on walls and pillars, or far from the site.
    bool isDoubtful = false;
    bool isIn = false; // as the surveyor wants it; doubtful ones are not proposed
};

/// How many points with an elevation are in the surface, and how many there are.
std::pair<int, int> countGround(CQuillmarkDoc &project, ProjectCoding &coding);
/// Doubtful ones first, then the large ones.
std::vector<GroundGroup> groundGroups(CQuillmarkDoc &project, ProjectCoding &coding);
/// The surface is about to be made of what is ground by itself, which nobody doubts.
[[nodiscard]] std::optional<Failure> keepGround(CQuillmarkDoc &project, ProjectCoding &coding);
/// Whether codes that no point has yet are ground, too, as the surveyor said when he chose. Not before that: then all
/// measured points are the ground, but once he chooses, what he did not tick must not change a volume.
bool takesLaterCodes(CQuillmarkDoc &project);
/// Takes in and leaves out what `isIn` says. That holds for points to come with these codes, too, and `takesLaterCodes`
/// for all others that are measured.
[[nodiscard]] std::optional<Failure> chooseGround(CQuillmarkDoc &project, ProjectCoding &coding,
    const std::vector<GroundGroup> &groups, bool takesLaterCodes = false);
