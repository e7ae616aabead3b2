#pragma once

#include "foundation/instrumentkind.h"

#include <vector>

/// What the frame shows beside the map. Each tool has a mode; 3 is the resting mode.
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

/// Everything that decides which bars are shown.
struct BarSituation {
    int mode = TopoMode;
    bool isProjectOpen = false;
    InstrumentKind instrumentKind = InstrumentKind::None;
    bool measuresDistancesOnly = false; // the connected total station
    bool wantsObservationBar = false;
    bool hidesTopoBar = false; // the next shot is no point, and needs neither name nor code
    bool compactShowsViewBar = true; // chosen on the compact topo bar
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

/// The open tools, each over the one that it was opened from; below them all lies one of the two resting modes.
class BarModes {
public:
    int mode() const { return m_open.back(); }
    bool isIdle() const { return m_open.size() == 1; }
    /// Also while another tool lies over it.
    bool isOpen(int tool) const;
    /// In place of the present one.
    void set(int mode);
    /// A tool that is open already comes to the top, and those over it end.
    void show(int tool);
    /// Those over it end with it.
    void hide(int tool);
    void hideAll() { m_open.resize(1); }

private:
    std::vector<int> m_open{TopoMode};
};

inline bool isIdleMode(int mode) { return mode == TopoMode || mode == CompactTopoMode; }

/// The help page of the bar of a mode; null for none.
const char *barHelpPage(int mode);
