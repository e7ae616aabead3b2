#include "datamodel/points/pointorigin.h"

#include "datamodel/xml/enumerations.h"

namespace {

using Role = EnumSurveyRoleType;

constexpr int asStored = -1, asGiven = -2; // of a role

} // namespace

struct PointOrigin::Rule {
    Kind kind;
    int role;
    bool joinsLine;
    bool isGround; // unless its elevation is another's
    bool canBeTakenBack;
};

const PointOrigin::Rule &PointOrigin::rule() const
{
    static constexpr Rule rules[] = {
        // kind, role, joins line, ground, can be taken back
        {Measured, Role::measured, true, true, true},
        {Aside, Role::measured, false, true, true},
        {Leg, Role::measured, false, true, true},
        {Scanned, Role::measured, false, true, true},
        {Station, Role::measured, false, false, true}, // may stand in a pit
        {Taped, Role::measured, true, false, true},
        {Staked, Role::storedDuringStakeOut, false, true, true},
        {Typed, Role::userEnteredPoint, true, true, true},
        {Designed, asGiven, false, false, true},
        {Computed, Role::calculated, false, true, true},
        {LaidOut, Role::userEnteredPoint, false, true, true},
        {Imported, asGiven, false, true, false},
        {Edited, asStored, false, true, true},
        {Adjusted, asStored, false, true, true},
        {Replayed, asGiven, false, true, false},
    };
    return rules[m_kind];
}

int PointOrigin::role() const
{
    const int role = rule().role;
    return role == asGiven ? m_role : role == asStored ? int(Role::null) : role;
}

int PointOrigin::surfaceUse() const
{
    if (isStoredPoint())
        return 0;
    const bool isPlanned = m_role == Role::toStakeOut || m_role == Role::stakedOut;
    const bool isGround = rule().isGround && m_elevation == OfGround && !isPlanned;
    return isGround ? EnumDTMAttributeType::determinebyfeature : EnumDTMAttributeType::donotinclude;
}

bool PointOrigin::isOfTheField(int role)
{
    return role == Role::measured || role == Role::calculated || role == Role::storedDuringStakeOut;
}

bool PointOrigin::joinsLine() const { return rule().joinsLine; }
bool PointOrigin::canBeTakenBack() const { return rule().canBeTakenBack; }
