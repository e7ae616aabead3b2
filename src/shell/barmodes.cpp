#include "shell/barmodes.h"

#include <algorithm>

namespace {

bool needsInstrument(const BarSituation &now)
{
    switch (now.mode) {
    case TopoMode:
    case StakeMode:
    case MapToolbarMode:
    case SectionViewMode:
    case ResectionMode:
        return true;
    case CompactTopoMode:
        return now.compactShowsInstrumentBar;
    default:
        return false;
    }
}

bool canMeasure(const BarSituation &now)
{
    using enum InstrumentKind;
    if (now.instrumentKind == None)
        return false;
    return !(now.measuresDistancesOnly && (now.instrumentKind == TotalStation || now.instrumentKind == DistanceMeter));
}

} // namespace

ShownBars barsFor(const BarSituation &now)
{
    ShownBars bars;
    if (now.mode >= TopoMode && now.mode < barModeCount && now.mode != NoBarMode)
        bars.tool = now.mode == SectionViewMode ? int(StakeMode) : now.mode;
    bars.sectionView = now.mode == SectionViewMode;
    bars.viewControl = now.mode != SectionViewMode && (now.mode != CompactTopoMode || now.compactShowsViewBar);
    bars.instrument = needsInstrument(now) && canMeasure(now);
    bars.observation = now.wantsObservationBar;
    if (now.hidesTopoBar && isIdleMode(now.mode) && bars.instrument)
        bars.tool = 0;
    if (!now.isProjectOpen) {
        bars.viewControl = bars.instrument = false;
        if (bars.tool == TopoMode)
            bars.tool = 0;
    }
    return bars;
}

bool BarModes::isOpen(int tool) const { return std::ranges::find(m_open, tool) != m_open.end(); }

void BarModes::set(int mode)
{
    if (!isIdle())
        m_open.pop_back();
    show(mode);
}

void BarModes::show(int tool)
{
    if (isIdleMode(tool)) {
        m_open = {tool};
        return;
    }
    hide(tool);
    m_open.push_back(tool);
}

void BarModes::hide(int tool) { m_open.erase(std::find(m_open.begin() + 1, m_open.end(), tool), m_open.end()); }

const char *barHelpPage(int mode)
{
    static const char *const pages[barModeCount] = {"display_toolbar.htm", "Robotic_Instrument_Toolbar.htm",
        "GPS_Toolbar.htm", "Topo_Toolbar.htm", "Mini_Toolbar_Control.htm", "Point_Toolbar.htm", "Line_Toolbar.htm",
        "Point_Staking_Toolbar.htm", "Traverse_Intersect.htm", "Point_Chooser.htm", "Select_Line_Toolbar.htm",
        "Offset_Intersection.htm", "Offset_Tool.htm", "3D_View_Toolbar.htm", "Add_Invert.htm", nullptr, "Draw_Tool.htm",
        "Point_Patterns.htm", "Inverse.htm", "Map_Select_Toolbar.htm", "Parcels_(XML).htm", nullptr,
        "Alignment_Slope_Staking.htm", "Area.htm", "Baseline_Offset.htm", "Volume_Calculation.htm",
        "measurement-mode-reference-point.htm", "partition.htm", "template-export.htm", "template-import.htm"};
    return mode >= 0 && mode < barModeCount ? pages[mode] : nullptr;
}
