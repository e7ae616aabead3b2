#include "app/ui/starttipsdlg.h"
#include "shell/ui/subjects/keymapdlg.h"
#include "shell/ui/subjects/settingsdlg.h"
#include "uikit/ui/screencheck.h"

#include <gtest/gtest.h>

TEST(ProgramPages, FitEveryScreen)
{
    ProgramSettings settings;
    EXPECT_EQ(screencheck::run("settings", [&] { CSettingsDlg(settings, CSettingsDlg::AllBranches, {}).DoModal(); }),
        QStringList());
    EXPECT_EQ(
        screencheck::run("map-settings", [&] { CSettingsDlg(settings, CSettingsDlg::LabelBranch, {}).DoModal(); }),
        QStringList());
    const KeyMap keys(settings.shortcuts);
    EXPECT_EQ(screencheck::run("keys", [&] { CKeyMapDlg(keys, settings.shortcuts).DoModal(); }), QStringList());
    int number = 1;
    EXPECT_EQ(screencheck::run("tip",
                  [&] {
                      CStartTipsDlg(
                          {"A number can be typed in any unit: 12.5 ft, 3' 6\", or a sum such as 12.4+0.35."}, number)
                          .DoModal();
                  }),
        QStringList());
}
