#include "foundation/baseapp.h"

#include <gtest/gtest.h>

namespace {

class TestApp : public CQMBaseApp {
public:
    int GetLibrarySet() const override { return 8; }
    double GetDisplayScale() const override { return scale; }
    void ShowErrorBox(const QString &message) override { shown = message; }
    double scale = 1;
    QString shown;
};

} // namespace

TEST(HiDpi, ScalesDesignPixels)
{
    TestApp app;
    CHiDpi &metrics = *app.GetHiDpi();
    EXPECT_EQ(metrics.ScaleX(-10), -10) << "nothing is scaled before the screen is known";
    metrics.InitScaling(192, 144);
    metrics.InitScaling(96, 96);
    EXPECT_EQ(metrics.ScaleX(-10), -20);
    EXPECT_EQ(metrics.ScaleY(1), 2);
    EXPECT_DOUBLE_EQ(metrics.ScaleX(10.0), 20);
    EXPECT_DOUBLE_EQ(metrics.ScaleY(10.0), 15.5);
    EXPECT_EQ(metrics.ScaleX2(7), 7);
    app.scale = 1.5;
    EXPECT_EQ(metrics.ScaleX(10), 30);
    EXPECT_EQ(metrics.ScaleX2(-7), -10);
}

TEST(BaseApp, ComparesVersionsFromTheirSecondPoint)
{
    EXPECT_TRUE(CQMBaseApp::CompareFileVersions("1.0.0.7", "2.5.0.7"));
    EXPECT_TRUE(CQMBaseApp::CompareFileVersions("7", "7"));
    EXPECT_FALSE(CQMBaseApp::CompareFileVersions("1.0", "1.1"));
    EXPECT_FALSE(CQMBaseApp::CompareFileVersions("4.2.0.15", "4.2.0.16"));
    const TestApp app;
    EXPECT_EQ(app.GetDllList(), QStringList{"tvresources.dll"});
    EXPECT_TRUE(app.GetDllVersion(app.GetDllList().front()));
    EXPECT_FALSE(app.GetDllVersion("/etc/hostname"));
}

TEST(BaseApp, ErrorBoxJoinsItsTexts)
{
    TestApp app;
    EXPECT_EQ(CQMBaseApp::Current(), &app);
    EXPECT_FALSE(err_box("", "", ""));
    EXPECT_TRUE(err_box("3-Pt Arc", "", "detail"));
    EXPECT_EQ(app.shown, "3-Pt Arc\ndetail");
    EXPECT_TRUE(err_box("3-Pt Arc", "", ""));
    EXPECT_EQ(app.shown, "3-Pt Arc\n");
}
