#include "shell/barmodes.h"

#include <gtest/gtest.h>

TEST(Bars, FollowModeProjectAndInstrument)
{
    constexpr auto receiver = InstrumentKind::GnssRover, totalStation = InstrumentKind::TotalStation,
                   none = InstrumentKind::None;
    const struct {
        const char *name;
        BarSituation now;
        ShownBars bars;
    } rows[] = {
        {"no project", {.instrumentKind = receiver}, {}},
        {"a tool without a project", {.mode = InverseMode}, {.tool = InverseMode}},
        {"measuring", {.isProjectOpen = true, .instrumentKind = receiver},
            {.tool = TopoMode, .viewControl = true, .instrument = true}},
        {"no instrument", {.isProjectOpen = true, .instrumentKind = none}, {.tool = TopoMode, .viewControl = true}},
        {"a distance meter", {.isProjectOpen = true, .instrumentKind = totalStation, .measuresDistancesOnly = true},
            {.tool = TopoMode, .viewControl = true}},
        {"compact bar alone",
            {.mode = CompactTopoMode,
                .isProjectOpen = true,
                .instrumentKind = receiver,
                .compactShowsViewBar = false,
                .compactShowsInstrumentBar = false},
            {.tool = CompactTopoMode}},
        {"cross section", {.mode = SectionViewMode, .isProjectOpen = true, .instrumentKind = receiver},
            {.tool = StakeMode, .instrument = true, .sectionView = true}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        EXPECT_EQ(barsFor(row.now), row.bars);
    }
}

TEST(Bars, AToolGoesBackToWhereItWasCalled)
{
    BarModes modes;
    modes.show(CompactTopoMode);
    modes.show(InverseMode);
    modes.hide(InverseMode);
    EXPECT_EQ(modes.mode(), CompactTopoMode);
    modes.show(AreaMode);
    modes.show(AreaMode);
    modes.hide(AreaMode);
    EXPECT_EQ(modes.mode(), CompactTopoMode);
    // Two tools that open each other must still come to an end.
    modes.show(PointToolMode);
    modes.show(LineCommandMode);
    modes.show(PointToolMode);
    modes.hide(PointToolMode);
    EXPECT_TRUE(modes.isIdle());
}
