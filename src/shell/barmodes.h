#pragma once

#include "foundation/instrumentkind.h"

#include <vector>

/// The mode of the program's window, which decides which tool bar is shown. Each tool has its own mode; while none is
/// open, the mode is TopoMode or CompactTopoMode.
enum BarMode {
    TopoMode = 3,
    CompactTopoMode = 4,
    PointToolMode = 5,
    LineCommandMode = 6,
    StakeMode = 7,
    TraverseMode = 8,
    SelectPointMode = 9,
    SelectLineMode = 10,
    OffsetByMeasureMode = 11,
    OffsetMode = 12,
    View3DMode = 13,
    InvertMode = 14,
    NoBarMode = 15,
    DrawMode = 16,
    PatternMode = 17,
    InverseMode = 18,
    MapToolbarMode = 19,
    ParcelMode = 20,
    MapViewMode = 21,
    SectionViewMode = 22,
    AreaMode = 23,
    BaselineMode = 24,
    SurfaceMode = 25,
    ResectionMode = 26,
    LinePartitionMode = 27,
    TemplateSaveMode = 28,
    TemplateOpenMode = 29,
    barModeCount = 30
};

/// All conditions that decide which bars are shown.
struct BarSituation {
    int mode = TopoMode;
    bool isProjectOpen = false;
    InstrumentKind instrumentKind = InstrumentKind::None;
    bool measuresDistancesOnly = false; // the connected total station measures no angles
    bool wantsObservationBar = false;
    bool hidesTopoBar = false; // the next shot is not stored as a point, so it needs no name or code
    bool compactShowsViewBar = true; // the compact topo bar switches these two bars on and off
    bool compactShowsInstrumentBar = true;
};

struct ShownBars {
    int tool = 0; // the mode whose tool bar is shown; 0 for none
    bool viewControl = false;
    bool instrument = false; // the measuring bar beside the map
    bool observation = false; // the read-out above the map
    bool sectionView = false;
    bool operator==(const ShownBars &) const = default;
};

ShownBars barsFor(const BarSituation &situation);

/// The open tools, each over the one from which it was opened. Below them all is TopoMode or CompactTopoMode, the modes
/// without a tool.
class BarModes {
public:
    int mode() const { return m_open.back(); }
    bool isIdle() const { return m_open.size() == 1; }
    /// Returns whether a tool is open, even if another one lies over it.
    bool isOpen(int tool) const;
    /// Opens a tool in place of the current one, if there is one.
    void set(int mode);
    /// Opens a tool over the current one. If it is open already, ends the tools that lie over it instead. TopoMode and
    /// CompactTopoMode end all tools.
    void show(int tool);
    /// Ends a tool, and those that were opened from it.
    void hide(int tool);
    void hideAll() { m_open.resize(1); }

private:
    std::vector<int> m_open{TopoMode};
};

inline bool isIdleMode(int mode) { return mode == TopoMode || mode == CompactTopoMode; }

/// Returns the help page for the bar of a mode; nullptr if there is none.
const char *barHelpPage(int mode);
