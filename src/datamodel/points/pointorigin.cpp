#include "datamodel/points/pointorigin.h"

#include "datamodel/xml/enumerations.h"

namespace {

using Role = EnumSurveyRoleType;

constexpr int storedRole = -1, givenRole = -2; // special values of Rule::role

} // namespace

struct PointOrigin::Rule {
    Kind kind;
    int role;
    bool joinsLine;
    bool canBeUndone;
};

const PointOrigin::Rule &PointOrigin::rule() const
{
    static constexpr Rule rules[] = {
        // kind, role, joins line, can be taken back
        {Measured, Role::measured, true, true},
        {Auxiliary, Role::measured, false, true},
        {Staked, Role::storedDuringStakeOut, false, true},
        {Typed, Role::userEnteredPoint, true, true},
        {Designed, givenRole, false, true},
        {Computed, Role::calculated, false, true},
        {Generated, Role::userEnteredPoint, false, true},
        {Imported, givenRole, false, false},
        {Edited, storedRole, false, true},
        {Adjusted, storedRole, false, true},
        {Replayed, givenRole, false, false},
    };
    return rules[m_kind];
}

int PointOrigin::role() const
{
    const int role = rule().role;
    return role == givenRole ? m_role : role == storedRole ? int(Role::null) : role;
}

int PointOrigin::dtmAttribute() const
{
    if (isStoredPoint())
        return 0;
    return m_elevation == OnGround ? EnumDTMAttributeType::determinebyfeature : EnumDTMAttributeType::donotinclude;
}

bool PointOrigin::isFieldRole(int role)
{
    return role == Role::measured || role == Role::calculated || role == Role::storedDuringStakeOut;
}

bool PointOrigin::joinsLine() const { return rule().joinsLine; }
bool PointOrigin::canBeUndone() const { return rule().canBeUndone; }
