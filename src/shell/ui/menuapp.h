#pragma once

#include "shell/menutable.h"

#include <QString>

#include <functional>
#include <map>

/// The main menu: one page that leads to six others. Each subject binds its entries; what is not bound is not shown,
/// nor is a page without entries. An entry that opens a tool closes the menu, which comes back when the tool has ended.
class CMenuApp {
public:
    /// Binds the action of an entry. menuTable() says what follows it.
    void bind(MenuId id, std::function<void()> action);
    /// Binds an action that returns itself what follows it.
    void bindWithFollowUp(MenuId id, std::function<MenuFollowUp()> action) { m_actions[id] = std::move(action); }
    bool isOffered(MenuId id) const;

    /// Sets what the exit button of the main page does. If the function returns true, the menu ends.
    void setExit(std::function<bool()> confirmExit) { m_confirmExit = std::move(confirmExit); }
    void setProjectName(const QString &name) { m_projectName = name; }

    void ShowMainMenu();
    /// Runs one entry without the menu, which does not come back afterwards.
    void runEntry(MenuId id);
    /// Shows the short staking menu of the command bar. Returns false if the surveyor leaves it without a choice.
    bool RunStakingCommandMenu();
    /// Called when no tool and no dialog is open any more. Shows the menu again if the tool was opened from it.
    void becameIdle();
    /// Prevents the menu from coming back after the current tool, whose result is to be seen on the map.
    void SetSuppressReturn(bool isSuppressed) { m_isReturnSuppressed = isSuppressed; }
    /// Sets a function that returns whether the main window is closing. The menu then does not open again.
    void setClosing(std::function<bool()> isClosing) { m_isClosing = std::move(isClosing); }

private:
    /// Shows a page. Returns nullptr if the surveyor leaves it; `result` is then the button that he used.
    const MenuEntry *choose(const MenuEntry &page, int &result) const;
    MenuFollowUp run(const MenuEntry &entry);
    /// Shows the main menu, beginning with `page` unless that is nullptr.
    void RunMainMenu(const MenuEntry *page = nullptr);

    std::map<MenuId, std::function<MenuFollowUp()>> m_actions;
    std::function<bool()> m_confirmExit;
    QString m_projectName;
    bool m_returns = false;
    const MenuEntry *m_returnPage = nullptr; // the page with which the menu comes back; nullptr for the main page
    bool m_isReturnSuppressed = false;
    std::function<bool()> m_isClosing = [] { return false; };
};
