#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

/// A page of large buttons for choosing what to do. They stand in one column if all fit, else in two, which are read
/// downwards. If the setting for menu keys is on, the keys 1 to 9 and A to C press them.
///     CMenuPage menu(CLoadStr(text::MainMenu), projectName);
///     menu.addEntry(CLoadStr(text::Projects), "folder2-open", ProjectsCommand);
///     switch (menu.DoModal()) { case ProjectsCommand: ... }
class CMenuPage : public CXGDialog {
    Q_OBJECT
public:
    explicit CMenuPage(const QString &title = {}, const QString &subtitle = {}, QWidget *parent = nullptr);

    /// Adds a button that ends the page with `command` as its result.
    CBtn *addEntry(const QString &caption, const QString &icon, int command);
    const QList<CBtn *> &entries() const { return m_entries; }

    bool PreTranslateMessage(QKeyEvent *key) override;

protected:
    void arrange() override;

private:
    void placeEntries();
    bool walk(int arrow);

    QWidget *m_page;
    QList<CBtn *> m_entries;
    const bool m_hasShortcuts;
};
