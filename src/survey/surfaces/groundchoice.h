#pragma once

#include "foundation/failure.h"
#include "project/groundrule.h"

#include <QStringList>

#include <optional>
#include <vector>

/// The points that came to be in one way and have one code.
struct GroundGroup {
    int role = 0; // one of EnumSurveyRoleType, as it was before any staking
    QString code = {};
    int count = 0, used = 0; // those with an elevation, and of these the ones in the surface
    QStringList names = {}; // of those in the surface, if any are: as many as a message has room for
    /// Known or computed points far above or below the measured ground around them, such as marks on pillars.
    bool standsOff = false;
    bool isLeftOut = false; // known and computed points that are no ground so far
    /// Known points beside measured ones, or any far off all others, of which the surveyor has not said whether they
    /// are ground.
    bool isOpen = false;
    /// Measured with a code that no point had when the surveyor chose, such as a heap that came later.
    bool isNew = false;
    bool isToStake = false; // or stakes, of which nobody knows that they lie on the ground
    bool isDesign = false; // some of these known points were staked
    bool isIn = false; // as the surveyor wants it, who finds ticked what was measured or typed

    /// For the surveyor, why it is not ticked; empty where it is.
    QString whyOut() const;
};

/// How many points with an elevation are in the surface, and how many there are.
std::pair<int, int> countGround(CQuillmarkDoc &project, ProjectCoding &coding);
/// Those that stand off first, then the large ones.
std::vector<GroundGroup> groundGroups(CQuillmarkDoc &project, ProjectCoding &coding);
/// Whether the surveyor has yet to say what is ground: there are known points beside measured ones, or a new code, or
/// several codes among which he has not chosen. Fence posts and corners of plots would make a believable wrong volume.
bool isGroundOpen(CQuillmarkDoc &project, ProjectCoding &coding);
/// The surface is about to be made of what is ground by itself, which nobody doubts.
[[nodiscard]] std::optional<Failure> keepGround(CQuillmarkDoc &project, ProjectCoding &coding);
/// Whether codes that no point has yet are ground, too, as the surveyor said when he chose. Not before that: then all
/// measured points are the ground, but once he chooses, what he did not tick must not change a volume.
bool takesLaterCodes(CQuillmarkDoc &project);
/// These points are no ground any more, whatever their code says.
[[nodiscard]] std::optional<Failure> takeOutOfGround(CQuillmarkDoc &project, const QStringList &names);
/// Takes in and leaves out what `isIn` says. That holds for points to come with these codes, too, and `takesLaterCodes`
/// for all others that are measured.
[[nodiscard]] std::optional<Failure> chooseGround(CQuillmarkDoc &project, ProjectCoding &coding,
    const std::vector<GroundGroup> &groups, bool takesLaterCodes = false);
