#include "units/targetheights.h"

#include <gtest/gtest.h>

TEST(TargetHeights, KeepWhatIsSensible)
{
    CTH_Data heights;
    EXPECT_EQ(heights.GetHeight(2), 0.25);
    EXPECT_EQ(heights.GetHeight(0), 0);
    EXPECT_EQ(heights.GetHeight(4), 0);
    EXPECT_EQ(heights.SetHeight(2, undefined), 1);
    EXPECT_EQ(heights.SetHeight(2, storedUndefined + 0.0005), 1);
    EXPECT_EQ(heights.GetHeight(2), 0.25);
    EXPECT_EQ(heights.SetHeight(2, 1.3), 0);
    EXPECT_EQ(heights.GetHeight(2), 1.3);
    heights.SetType(3);
    heights.SetType(4);
    heights.SetType(-1);
    EXPECT_EQ(heights.GetType(), 3);
    heights.SetEnabled(2);
    EXPECT_TRUE(heights.IsEnabled());
}

TEST(TargetHeights, ApplyThemselvesInPointStakeOut)
{
    CTH_Data heights;
    EXPECT_TRUE(heights.IsEnabled(1, 2));
    EXPECT_TRUE(heights.IsEnabled(1, 5));
    EXPECT_FALSE(heights.IsEnabled(1, 1));
    heights.SetType(1);
    EXPECT_FALSE(heights.IsEnabled(1, 2));
    EXPECT_TRUE(heights.IsEnabled(0));
    heights.SetEnabled(0);
    EXPECT_FALSE(heights.IsEnabled(0));
}

TEST(TargetHeights, ShowInTheProjectsUnit)
{
    CSurveyUtility utility;
    CTH_Data heights;
    EXPECT_EQ(heights.GetHeightText(1, utility), "Height 1: 0.100m");
    utility.SetDistanceUnits(unit::Foot);
    EXPECT_EQ(heights.GetHeightText(3, utility), "Height 3: 1.640'");
    EXPECT_EQ(heights.GetHeightText(0, utility), "Target height: automatic");
    heights.SetEnabled(0);
    EXPECT_EQ(heights.GetHeightText(0, utility), "Target height: off");
}
