#include "survey/setup/circlesetting.h"

#include "foundation/text.h"
#include "text_setup.h"

namespace {

constexpr double sameDirectionDegrees = 0.02;

bool isSameDirection(double a, double b) { return std::abs(difazm(a, b)) < sameDirectionDegrees; }

} // namespace

std::optional<CircleFailure> setCircleFor(SetupRecord &setup, const CSurveyUtility &units, const Circle &circle)
{
    Shot &shot = setup.orientation.backsightShot;
    const std::optional<double> before = circle.read();
    if (!before)
        return CircleFailure{{CLoadStr(text::SetupAnglesNotRead)}};
    if (!isSameDirection(shot.horizontal, *before))
        return CircleFailure{{CLoadStr(text::SetupInstrumentTurned)}};
    // The telescope may have moved a little since the shot. That must not become part of the orientation.
    const double moved = difazm(shot.horizontal, *before);
    const double onBacksight = normang(wantedReading(setup, units) + (shot.zenith > 180 ? 180 : 0));
    const double wanted = normang(onBacksight + moved);
    if (circle.set(wanted)) {
        shot.horizontal = onBacksight;
        return std::nullopt;
    }
    const std::optional<double> after = circle.read();
    if (after && isSameDirection(wanted, *after)) {
        shot.horizontal = normang(*after - moved);
        return std::nullopt;
    }
    if (after && isSameDirection(*before, *after))
        return CircleFailure{{CLoadStr(text::SetupCircleNotSet)}};
    return CircleFailure{{CLoadStr(text::SetupCircleUnknown)}, true};
}
