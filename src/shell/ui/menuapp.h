#pragma once

#include <QObject>

#include <functional>
#include <vector>

class CMenuPage;

/// The main menu: one page that leads to six others. The program adds the entries whose tools it has; a page without
/// entries is not offered. An entry that opens a tool on the map closes the menu, and the menu comes back when the tool
/// ends.
class CMenuApp : public QObject {
    Q_OBJECT

public:
    enum Page { Main, Settings, Survey, Calculations, Staking, Data, Exchange, pageCount };
    /// What follows an entry's action.
    enum Then { Stays, Closes, ClosesForTool };
    using Action = std::function<Then()>;

    explicit CMenuApp(QObject *parent = nullptr);

    void add(Page page, int caption, const QString &icon, Action action);
    /// Leads from the main page to another one, in the order of the calls.
    void addPage(Page page, int caption, const QString &icon, const QString &helpPage);
    /// What the way out of the main page does; true ends the menu.
    void setExit(std::function<bool()> confirmExit) { m_confirmExit = std::move(confirmExit); }
    void setShortcuts(bool areOn) { m_hasShortcuts = areOn; }
    void setProjectName(const QString &name) { m_projectName = name; }

    void ShowMainMenu();
    /// A tool on the map has ended: the menu comes back if it had opened it.
    void toolEnded();
    /// The next tool that ends does not bring the menu back.
    void SetSuppressReturn(bool isSuppressed) { m_isReturnSuppressed = isSuppressed; }
    bool IsReturnSuppressed() const { return m_isReturnSuppressed; }

private:
    struct Entry {
        int caption;
        QString icon;
        Action action;
    };
    struct Place {
        int caption = 0;
        QString helpPage;
        std::vector<Entry> entries;
    };
    Then runPage(Page page);
    Then run(const Entry &entry);

    Place m_pages[pageCount];
    std::function<bool()> m_confirmExit;
    QString m_projectName;
    bool m_hasShortcuts = true;
    bool m_returns = false;
    bool m_isReturnSuppressed = false;
};
