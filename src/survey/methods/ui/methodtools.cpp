#include "survey/methods/ui/methodtools.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "shell/ui/workbench.h"
#include "survey/methods/ui/modes.h"
#include "text_methods.h"

namespace {

/// Returns whether the instrument goes with the surveyor. Trilateration only needs tapes, so it is offered with a
/// rover, too.
bool isMobile(Instrument &instrument) { return instrument.kind() != InstrumentKind::GnssReference; }

class MethodModes : public MeasureModeGroup {
public:
    explicit MethodModes(CSetupManager &manager) : MeasureModeGroup(manager)
    {
        using enum MeasureMode;
        const auto add = [this](MeasureMode mode, std::unique_ptr<MeasureTool> tool, int title, const char *icon) {
            MeasureModeGroup::add(mode, std::move(tool), {CLoadStr(title), icon, isOrientedStation});
        };
        add(AngleOffset, makeAngleOffsetTool(manager, AngleOffset), text::AngleOffsetTitle, "tree");
        add(RemoteHeight, makeAngleOffsetTool(manager, RemoteHeight), text::RemoteHeightTitle, "arrow-up");
        add(DistanceOffset, makeDistanceOffsetTool(manager), text::DistOffsetTitle, "arrows-move");
        add(ManualDistance, makeManualDistanceTool(manager), text::ManualDistanceTitle, "rulers");
        add(LineIntersection, makeLineTool(manager, LineIntersection), text::LineIntersectTitle, "x-lg");
        add(LineAngleOffset, makeLineTool(manager, LineAngleOffset), text::LineAngleTitle, "slash-lg");
        add(LineDistanceOffset, makeLineTool(manager, LineDistanceOffset), text::LineDistTitle, "arrow-left-right");
        add(LinePerpendicular, makeLineTool(manager, LinePerpendicular), text::LinePerpTitle, "foot");
        add(PlanarProjection, makePlanarTool(manager), text::PlaneTitle, "bricks");
        MeasureModeGroup::add(Trilateration, makeTrilaterationTool(manager),
            {.title = CLoadStr(text::TrilatTitle), .icon = "triangle", .isOffered = isMobile, .isCommand = true});
        bindKey(KeyId::DistanceOffset, DistanceOffset);
        bindKey(KeyId::AngleOffset, AngleOffset);
    }
};

} // namespace

void installMethodTools(CSetupManager &manager) { manager.bench().subjects.make<MethodModes>(manager); }
