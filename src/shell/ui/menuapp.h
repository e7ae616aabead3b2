#pragma once

#include "shell/menutable.h"

#include <QString>

#include <functional>
#include <map>

/// The main menu: one page that leads to six others. Each subject binds its entries; what is not bound is not shown,
/// nor is a page without entries. An entry that opens a tool closes the menu, which comes back when the tool has ended.
class CMenuApp {
public:
    /// The table says what follows the action.
    void bind(MenuId id, std::function<void()> action);
    /// The action itself says what follows it.
    void bindWithFollowUp(MenuId id, std::function<MenuFollowUp()> action) { m_actions[id] = std::move(action); }
    bool isOffered(MenuId id) const;

    /// What the way out of the main page does; true ends the menu.
    void setExit(std::function<bool()> confirmExit) { m_confirmExit = std::move(confirmExit); }
    void setProjectName(const QString &name) { m_projectName = name; }

    void ShowMainMenu();
    /// One entry without the menu, which does not come back afterwards.
    void runEntry(MenuId id);
    /// The short page of the command bar. False when the surveyor leaves it without a choice.
    bool RunStakingCommandMenu();
    /// No tool and no dialog is open any more: the menu comes back if it had opened one.
    void becameIdle();
    /// The tool that is open does not bring the menu back, since it leaves something to see on the map.
    void SetSuppressReturn(bool isSuppressed) { m_isReturnSuppressed = isSuppressed; }
    /// Whether the window closes: what was open in it is cancelled, and no page comes back.
    void setClosing(std::function<bool()> isClosing) { m_isClosing = std::move(isClosing); }

private:
    /// Null when the surveyor leaves the page; `result` then tells by which button.
    const MenuEntry *choose(const MenuEntry &page, int &result) const;
    MenuFollowUp run(const MenuEntry &entry);
    /// Begins with that page, if there is one.
    void RunMainMenu(const MenuEntry *page = nullptr);

    std::map<MenuId, std::function<MenuFollowUp()>> m_actions;
    std::function<bool()> m_confirmExit;
    QString m_projectName;
    bool m_returns = false;
    const MenuEntry *m_returnPage = nullptr; // the main page, if there is none
    bool m_isReturnSuppressed = false;
    std::function<bool()> m_isClosing = [] { return false; };
};
