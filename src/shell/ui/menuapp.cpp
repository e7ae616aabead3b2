#include "shell/ui/menuapp.h"

#include "text_app_ui.h"
#include "uikit/ui/dialogs/menupage.h"

CMenuApp::CMenuApp(QObject *parent) : QObject(parent) { m_pages[Main] = {text::MainMenu, "Main_Menu_Button.htm", {}}; }

void CMenuApp::add(Page page, int caption, const QString &icon, Action action)
{
    m_pages[page].entries.push_back({caption, icon, std::move(action)});
}

void CMenuApp::addPage(Page page, int caption, const QString &icon, const QString &helpPage)
{
    m_pages[page].caption = caption;
    m_pages[page].helpPage = helpPage;
    add(Main, caption, icon, [this, page] { return runPage(page); });
}

CMenuApp::Then CMenuApp::run(const Entry &entry)
{
    const Then then = entry.action();
    if (then == ClosesForTool)
        m_returns = true;
    return then;
}

CMenuApp::Then CMenuApp::runPage(Page page)
{
    const Place &place = m_pages[page];
    for (;;) {
        CMenuPage menu(CLoadStr(place.caption), m_projectName);
        menu.SetHelpPage(place.helpPage);
        menu.setMenuShortcuts(m_hasShortcuts);
        constexpr int first = 50000;
        for (std::size_t i = 0; i < place.entries.size(); ++i)
            menu.addEntry(CLoadStr(place.entries[i].caption), place.entries[i].icon, first + int(i));
        if (page == Main) {
            menu.SetHeaderStyle(CXGDialog::OkCancel);
            menu.SetOkButton(CLoadStr(text::BackToMap), "map");
            menu.SetCancelButton(CLoadStr(text::ExitProgram), "box-arrow-right");
        } else {
            menu.SetHeaderStyle(CXGDialog::BackOnly);
        }
        const int choice = menu.DoModal();
        if (choice >= first) {
            const Then then = run(place.entries[std::size_t(choice - first)]);
            if (then != Stays || page != Main)
                return then;
        } else if (page != Main) {
            return Stays;
        } else if (choice == CXGDialog::Ok || !m_confirmExit || m_confirmExit()) {
            return Closes;
        }
    }
}

void CMenuApp::ShowMainMenu()
{
    m_returns = false;
    runPage(Main);
}

void CMenuApp::toolEnded()
{
    const bool returns = m_returns && !m_isReturnSuppressed;
    m_isReturnSuppressed = false;
    if (returns)
        ShowMainMenu();
}
