#include "app/ui/splashdlg.h"

#include "app/version.h"
#include "text_command_bar.h"
#include "text_foundation.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/forms/form.h"

CSplashDlg::CSplashDlg(const QString &overlay, QWidget *parent) : CXGDialog(parent)
{
    SetTitle(CLoadStr(text::ProgramName) + "  " + programVersion());
    SetHelpPage(QStringLiteral("project_manager.htm"));
    SetHeaderStyle(NoButtons);
    setZone(CXGHeader::Logo, true);
    form()->addHeading(CLoadStr(text::SplashVersion) + "  " + programVersion());
    // A build without an overlay may pass one of these two names.
    if (!overlay.isEmpty() && overlay != u"SPLASH_OVERLAY" && overlay != u"SKIP_SPLASH_OVERLAY")
        form()->addWidget(new CStaticEx(overlay, 28, 700, Tone::Bad));
    constexpr std::tuple<Choice, int, const char *> choices[] = {{NewProject, text::SplashNewProject, "plus-lg"},
        {OpenProject, text::SplashOpenProject, "folder2-open"}, {Exit, text::SplashExit, "box-arrow-right"}};
    for (const auto &[choice, caption, icon] : choices) {
        CBtn *button = form()->addButtons({{CLoadStr(caption), icon}}).first();
        connect(button, &CBtn::clicked, this, [this, choice = choice] { EndDialog(choice); });
    }
    m_newBrowser = form()->addSwitch(CLoadStr(text::SplashNewBrowser));
}

bool CSplashDlg::GetUseNewBrowse() const { return m_newBrowser->isChecked(); }
