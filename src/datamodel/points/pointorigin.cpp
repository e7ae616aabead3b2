#include "datamodel/points/pointorigin.h"

#include "datamodel/xml/enumerations.h"

namespace {

using Role = EnumSurveyRoleType;

struct Rule {
    int role;
    bool joinsLine;
    bool isGround;
    bool movesNextName;
};

Rule ruleOf(PointOrigin origin)
{
    switch (origin) {
    case PointOrigin::Measured:
        return {Role::measured, true, true, true};
    case PointOrigin::MeasuredAloft:
        return {Role::measured, true, false, true};
    case PointOrigin::SetUp:
        return {Role::measured, false, true, true};
    case PointOrigin::Typed:
        return {Role::userEnteredPoint, false, true, true};
    case PointOrigin::Computed:
        return {Role::calculated, false, true, true};
    case PointOrigin::ComputedInPlan:
        return {Role::calculated, false, false, true};
    case PointOrigin::Staked:
        return {Role::storedDuringStakeOut, false, false, false};
    case PointOrigin::Unknown:
        break;
    }
    return {Role::null, false, true, true};
}

} // namespace

int roleOf(PointOrigin origin) { return ruleOf(origin).role; }

PointOrigin originOf(int role)
{
    switch (role) {
    case Role::measured:
        return PointOrigin::Measured;
    case Role::userEnteredPoint:
        return PointOrigin::Typed;
    case Role::calculated:
        return PointOrigin::Computed;
    case Role::storedDuringStakeOut:
        return PointOrigin::Staked;
    default:
        return PointOrigin::Unknown;
    }
}

bool joinsLine(PointOrigin origin) { return ruleOf(origin).joinsLine; }

int surfaceUseOf(PointOrigin origin)
{
    return ruleOf(origin).isGround ? EnumDTMAttributeType::determinebyfeature : EnumDTMAttributeType::donotinclude;
}

bool movesNextName(PointOrigin origin) { return ruleOf(origin).movesNextName; }
