#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

/// Large buttons for choosing what to do: one column if all fit, else two, read downwards. What comes in and what goes
/// out, or another such pair, can have a column each.
///     CMenuPage menu(CLoadStr(text::MainMenu), projectName);
///     menu.addEntry(CLoadStr(text::Projects), "folder2-open", ProjectsCommand);
///     switch (menu.DoModal()) { case ProjectsCommand: ... }
class CMenuPage : public CXGDialog {
    Q_OBJECT
public:
    explicit CMenuPage(const QString &title = {}, const QString &subtitle = {}, QWidget *parent = nullptr);

    /// An entry that ends the page with its command.
    CBtn *addEntry(const QString &caption, const QString &icon, int command);
    /// An entry that does something and comes back to the page.
    void standRight(const CBtn *entry) { m_right.insert(entry); }
    /// The keys 1 to 9 and A to C press the entries.
    void setMenuShortcuts(bool areOn);
    const QList<CBtn *> &entries() const { return m_entries; }

    bool PreTranslateMessage(QKeyEvent *key) override;

protected:
    void arrange() override;

private:
    CBtn *add(const QString &caption, const QString &icon);
    void placeEntries();
    bool walk(int arrow);

    QWidget *m_page;
    QList<CBtn *> m_entries;
    QSet<const CBtn *> m_right; // in the second column; the others are in the first then
    bool m_hasShortcuts = true;
};
