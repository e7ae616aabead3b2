#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

/// Large buttons for choosing what to do: one column if all fit, else two, read downwards. Where the surveyor wants it,
/// the keys 1 to 9 and A to C press them.
///     CMenuPage menu(CLoadStr(text::MainMenu), projectName);
///     menu.addEntry(CLoadStr(text::Projects), "folder2-open", ProjectsCommand);
///     switch (menu.DoModal()) { case ProjectsCommand: ... }
class CMenuPage : public CXGDialog {
    Q_OBJECT
public:
    explicit CMenuPage(const QString &title = {}, const QString &subtitle = {}, QWidget *parent = nullptr);

    /// An entry that ends the page with its command.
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
