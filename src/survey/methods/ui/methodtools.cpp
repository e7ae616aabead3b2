#include "survey/methods/ui/methodtools.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "shell/barmodes.h"
#include "shell/keymap.h"
#include "shell/ui/workbench.h"
#include "survey/methods/ui/modes.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_methods.h"

namespace {

/// Two tapes reach wherever the surveyor goes, with a rover as well.
bool isInTheField(Instrument &instrument) { return instrument.kind() != InstrumentKind::GnssReference; }

/// Owns the modes, and takes them off the bar when the program ends.
class MethodModes {
public:
    explicit MethodModes(CSetupManager &manager) : m_instruments(manager.instruments())
    {
        using enum MeasureMode;
        add(AngleOffset, makeAngleOffsetTool(manager, AngleOffset), text::AngleOffsetTitle, "tree");
        add(RemoteHeight, makeAngleOffsetTool(manager, RemoteHeight), text::RemoteHeightTitle, "arrow-up");
        add(DistanceOffset, makeDistanceOffsetTool(manager), text::DistOffsetTitle, "arrows-move");
        add(ManualDistance, makeManualDistanceTool(manager), text::ManualDistanceTitle, "rulers");
        add(LineIntersection, makeLineTool(manager, LineIntersection), text::LineIntersectTitle, "x-lg");
        add(LineAngleOffset, makeLineTool(manager, LineAngleOffset), text::LineAngleTitle, "slash-lg");
        add(LineDistanceOffset, makeLineTool(manager, LineDistanceOffset), text::LineDistTitle, "arrow-left-right");
        add(LinePerpendicular, makeLineTool(manager, LinePerpendicular), text::LinePerpTitle, "arrow-bar-down");
        add(PlanarProjection, makePlanarTool(manager), text::PlaneTitle, "bricks");
        m_instruments.addTool(Trilateration, *m_tools.emplace_back(makeTrilaterationTool(manager)),
            {.title = CLoadStr(text::TrilatTitle), .icon = "triangle", .isOffered = isInTheField, .isCommand = true});
    }
    ~MethodModes()
    {
        m_instruments.SetMeasureMode(MeasureMode::Idle);
        for (const auto &tool : m_tools)
            m_instruments.removeTool(*tool);
    }

private:
    void add(MeasureMode mode, std::unique_ptr<MeasureTool> tool, int title, const char *icon)
    {
        m_instruments.addTool(mode, *m_tools.emplace_back(std::move(tool)), {CLoadStr(title), icon, isOrientedStation});
    }

    Instruments &m_instruments;
    std::vector<std::unique_ptr<MeasureTool>> m_tools;
};

void bindKey(CSetupManager &manager, KeyId key, MeasureMode mode)
{
    manager.bench().keys.bind(key, [&instruments = manager.instruments(), mode](int barMode, int) {
        if (!isStation(instruments.current()) || !isRestingMode(barMode) || IsStoreMode(instruments.mode()))
            return false;
        instruments.OnModeCommand(mode);
        return true;
    });
}

} // namespace

void installMethodTools(CSetupManager &manager)
{
    manager.bench().subjects.make<MethodModes>(manager);
    bindKey(manager, KeyId::DistanceOffset, MeasureMode::DistanceOffset);
    bindKey(manager, KeyId::AngleOffset, MeasureMode::AngleOffset);
}
