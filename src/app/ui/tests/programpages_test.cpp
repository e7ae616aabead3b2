#include "app/ui/splashdlg.h"
#include "app/ui/starttipsdlg.h"
#include "shell/settings/adminmode.h"
#include "shell/ui/subjects/admindlg.h"
#include "shell/ui/subjects/keymapdlg.h"
#include "shell/ui/subjects/settingsdlg.h"
#include "support/screencheck.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

#include <gtest/gtest.h>

TEST(ProgramPages, FitEveryScreen)
{
    ProgramSettings settings;
    const CSurveyUtility units;
    SettingsSheet sheet(settings, {}, units, {});
    for (const SettingsPage page : {SettingsPage::AllBranches, SettingsPage::Staking, SettingsPage::Labels}) {
        const QString name = QStringLiteral("settings%1").arg(int(page));
        EXPECT_EQ(screencheck::run(name, [&] { CSettingsDlg(sheet, page).DoModal(); }), QStringList());
    }
    AdminMode admin(settings.program.adminPassword, false);
    EXPECT_EQ(screencheck::run("administrator", [&] { CAdminDlg(admin, [] {}).DoModal(); }), QStringList());
    const KeyMap keys(settings.shortcuts);
    EXPECT_EQ(screencheck::run("keys", [&] { CKeyMapDlg(keys, settings.shortcuts).DoModal(); }), QStringList());
    EXPECT_EQ(screencheck::run("splash", [] { CSplashDlg("Beta").DoModal(); }), QStringList());
    const auto askWithHelp = [] {
        CPrompt question("Take back the last point");
        question.SetHelpPage("Undo_Point.htm");
        question.AskYesNo("Point 1042 was stored last. Delete it, and bring back the one that it replaced?");
    };
    EXPECT_EQ(screencheck::run("prompt-with-help", askWithHelp), QStringList());
    int number = 1;
    EXPECT_EQ(screencheck::run("tip",
                  [&] {
                      CStartTipsDlg(
                          {"A number can be typed in any unit: 12.5 ft, 3' 6\", or a sum such as 12.4+0.35."}, number)
                          .DoModal();
                  }),
        QStringList());
}
