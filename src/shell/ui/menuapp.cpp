#include "shell/ui/menuapp.h"

#include "text_app_ui.h"
#include "uikit/ui/dialogs/menupage.h"

#include <algorithm>

namespace {

constexpr int firstCommand = 50000; // above the results of a dialog's own buttons
constexpr MenuEntry mainPage{
    MenuId::MainPage, MenuId::MainPage, text::MainMenu, "", MenuFollowUp::Stays, "Main_Menu_Button.htm"};

const MenuEntry &entryOf(MenuId id) { return *std::ranges::find(menuTable(), id, &MenuEntry::id); }

} // namespace

void CMenuApp::bind(MenuId id, std::function<void()> action)
{
    const MenuFollowUp then = entryOf(id).then;
    bindWithFollowUp(id, [action = std::move(action), then] {
        action();
        return then;
    });
}

bool CMenuApp::isOffered(MenuId id) const
{
    const auto isOnPage = [&](const MenuEntry &entry) { return entry.page == id && isOffered(entry.id); };
    return m_actions.contains(id) || std::ranges::any_of(menuTable(), isOnPage);
}

const MenuEntry *CMenuApp::choose(const MenuEntry &page, int &result) const
{
    CMenuPage menu(CLoadStr(page.caption), m_projectName);
    menu.SetHelpPage(page.helpPage);
    const auto table = menuTable();
    for (std::size_t i = 0; i < table.size(); ++i) {
        if (table[i].page == page.id && isOffered(table[i].id))
            menu.addEntry(CLoadStr(table[i].caption), table[i].icon, firstCommand + int(i));
    }
    if (page.id == MenuId::MainPage) {
        menu.SetHeaderStyle(CXGDialog::OkCancel);
        menu.SetOkButton(CLoadStr(text::BackToMap), "map");
        menu.SetCancelButton(CLoadStr(text::ExitProgram), "box-arrow-right");
    } else {
        menu.SetHeaderStyle(CXGDialog::BackOnly);
    }
    result = menu.DoModal();
    return result >= firstCommand ? &table[std::size_t(result - firstCommand)] : nullptr;
}

MenuFollowUp CMenuApp::run(const MenuEntry &entry)
{
    if (const auto action = m_actions.find(entry.id); action != m_actions.end())
        return action->second();
    while (!m_isClosing()) {
        int result = 0;
        const MenuEntry *chosen = choose(entry, result);
        const MenuFollowUp then = chosen ? run(*chosen) : MenuFollowUp::Stays;
        if (then != MenuFollowUp::StaysOnPage)
            return then;
    }
    return MenuFollowUp::Stays;
}

void CMenuApp::RunMainMenu(const MenuEntry *page)
{
    while (!m_isClosing()) {
        int result = 0;
        const MenuEntry *chosen = page ? std::exchange(page, nullptr) : choose(mainPage, result);
        if (!chosen && (m_isClosing() || result == CXGDialog::Ok || !m_confirmExit || m_confirmExit()))
            return;
        m_isReturnSuppressed = false;
        const MenuFollowUp then = chosen ? run(*chosen) : MenuFollowUp::Stays;
        if (then != MenuFollowUp::Stays) {
            m_returns = then != MenuFollowUp::Closes;
            m_returnPage = then == MenuFollowUp::ClosesForToolOfPage ? chosen : nullptr;
            return;
        }
    }
}

void CMenuApp::ShowMainMenu()
{
    m_returns = false;
    RunMainMenu();
}

void CMenuApp::runEntry(MenuId id)
{
    if (isOffered(id))
        run(entryOf(id));
}

bool CMenuApp::RunStakingCommandMenu()
{
    using enum MenuId;
    CMenuPage menu(CLoadStr(entryOf(StakingPage).caption), m_projectName);
    menu.SetHelpPage(entryOf(StakingPage).helpPage);
    menu.SetHeaderStyle(CXGDialog::BackOnly);
    for (const MenuId id : {StakePoints, StakeLine, StakeElevation, StakingList, CutSheet})
        menu.addEntry(CLoadStr(entryOf(id).caption), entryOf(id).icon, firstCommand + int(id));
    const int result = menu.DoModal();
    if (result < firstCommand)
        return false;
    const auto chosen = MenuId(result - firstCommand);
    runEntry(chosen);
    m_returns = chosen == StakingList;
    m_returnPage = nullptr;
    return true;
}

void CMenuApp::becameIdle()
{
    if (std::exchange(m_returns, false) && !m_isReturnSuppressed)
        RunMainMenu(m_returnPage);
}
