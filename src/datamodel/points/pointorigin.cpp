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
    bool movesNextName;
    bool canBeTakenBack;
};

const PointOrigin::Rule &PointOrigin::rule() const
{
    static constexpr Rule rules[] = {
        // kind, role, joins line, ground, moves next name, can be taken back
        {Measured, Role::measured, true, true, true, true},
        {Aside, Role::measured, false, true, true, true},
        {Leg, Role::measured, false, true, true, true},
        {Scanned, Role::measured, false, true, true, true},
        {Station, Role::measured, false, false, false, true}, // begins no row of details, and may stand in a pit
        {Taped, Role::measured, true, false, true, true},
        {Staked, Role::storedDuringStakeOut, false, true, false, true},
        {Typed, Role::userEnteredPoint, true, true, true, true},
        {Designed, asGiven, false, false, true, true},
        {Computed, Role::calculated, false, true, true, true},
        {LaidOut, Role::userEnteredPoint, false, true, true, true},
        {Imported, asGiven, false, true, true, false},
        {Edited, asStored, false, true, false, true},
        {Adjusted, asStored, false, true, false, false},
        {Replayed, asGiven, false, true, false, false},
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
bool PointOrigin::movesNextName() const
{
    return m_kind == Replayed ? m_role != Role::storedDuringStakeOut : rule().movesNextName;
}

bool PointOrigin::canBeTakenBack() const { return rule().canBeTakenBack; }
