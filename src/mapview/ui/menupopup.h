#pragma once

#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/lists/gridview.h"

#include <QMenu>
#include <QStringList>

class Object;
class ObjectGrid;

/// A small menu of at most 16 texts at a place of the screen, for choosing one of several things under a finger.
class CMenuPopup {
public:
    static constexpr int maxEntries = 16;

    /// With a title the first text heads the menu and cannot be chosen. Entries are counted without it.
    void BuildMenu(const QStringList &texts, bool hasTitle = false, int checkedIndex = -1);
    /// Shows it at a place of the screen, inside its owner; below 0 means the owner's middle. The index of the chosen
    /// entry, or -1.
    int Track(int x, int y, QWidget *owner);

    const QMenu &menu() const { return m_menu; }
    /// The upper left corner: beside the place and centred on its height, but not over the owner's edges.
    static QPoint place(QPoint at, QSize menu, const QRect &owner);

private:
    QMenu m_menu;
};

/// Lets the surveyor choose one row of a table, or one of a few large buttons.
///     CSmartMenu menu;
///     menu.Create(set, rows, &model, CLoadStr(text::Points));
///     if (menu.DoModal() == CXGDialog::Ok) use(menu.SelectedRow());
class CSmartMenu : public CXGDialog {
    Q_OBJECT
public:
    /// What DoModal answers for the first of the buttons.
    static constexpr int firstEntry = 3;

    explicit CSmartMenu(QWidget *parent = nullptr);

    /// A list. A tap on a row goes to the owner's OnGridClick, with the grid that knows the objects of the rows.
    void Create(Object *owner, ObjectGrid *rows, QAbstractItemModel *table, const QString &title);
    void SetRowToSelect(int row) { m_rowToSelect = row; }
    int SelectedRow() const { return m_list->selectedRow(); }
    GridView *list() const { return m_list; }

    /// Buttons. The first text is the title; icons are names for icons.h.
    void SetEntries(const QStringList &titleAndEntries, const QStringList &icons = {});

    /// Ok or Cancel for a list; firstEntry plus the index of the chosen button, or Cancel.
    int DoModal() override;

protected:
    void OnInitDialog() override;

private:
    void rowTapped(const QModelIndex &cell);

    GridView *m_list;
    Object *m_owner = nullptr; // borrowed for the run
    ObjectGrid *m_rows = nullptr;
    int m_rowToSelect = -1;
    QStringList m_entries;
    QStringList m_icons;
};
