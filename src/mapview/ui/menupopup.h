#pragma once

#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/lists/gridview.h"

#include <QMenu>
#include <QStringList>

class Object;
class ObjectGrid;

/// A small menu with up to 16 texts, for choosing one of several things under the finger.
class CMenuPopup {
public:
    static constexpr int maxEntries = 16;

    /// If `hasTitle` is true, the first text is a title that cannot be chosen. Indices of entries do not count the
    /// title.
    void BuildMenu(const QStringList &texts, bool hasTitle = false, int checkedIndex = -1);
    /// Shows the menu inside `owner` at a place in screen coordinates. A negative coordinate means the middle of the
    /// owner. Returns the index of the chosen entry, or -1.
    int Track(int x, int y, QWidget *owner);

    const QMenu &menu() const { return m_menu; }
    /// Returns the upper left corner of the menu: it is beside `at` and centred on its height, but does not leave
    /// `owner`.
    static QPoint place(QPoint at, QSize menu, const QRect &owner);

private:
    QMenu m_menu;
};

/// Lets the surveyor choose a row of a table or one of a few large buttons:
///     CSmartMenu menu;
///     menu.Create(set, rows, &model, CLoadStr(text::Points));
///     if (menu.DoModal() == CXGDialog::Ok) use(menu.SelectedRow());
class CSmartMenu : public CXGDialog {
    Q_OBJECT
public:
    /// The result of DoModal() for the first of the buttons.
    static constexpr int firstEntry = 3;

    explicit CSmartMenu(QWidget *parent = nullptr);

    /// Sets up a list. A tap on a row calls the owner's OnGridClick() with `rows`, which knows the objects of the rows.
    void Create(Object *owner, ObjectGrid *rows, QAbstractItemModel *table, const QString &title);
    void SetRowToSelect(int row) { m_rowToSelect = row; }
    int SelectedRow() const { return m_list->selectedRow(); }
    GridView *list() const { return m_list; }

    /// Sets up buttons. The first text is the title; `icons` are names for icons.h.
    void SetEntries(const QStringList &titleAndEntries, const QStringList &icons = {});

    /// Returns Ok or Cancel for a list. For buttons, returns firstEntry plus the index of the chosen one, or Cancel.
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
