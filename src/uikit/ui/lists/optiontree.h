#pragma once

#include "uikit/optiontreemodel.h"

#include <QTreeView>

class CStaticEx;
class OptionTreeList;

/// A settings tree: headings that open and close, and below them rows with a label and a value, which is edited in
/// place. The description of the selected row stands beside the list, or below it on a narrow screen.
///     auto *tree = new COptionTree;
///     auto *names = tree->addGroup(CLoadStr(text::PointNames));
///     auto *letters = tree->addCheck(names, CLoadStr(text::LettersInNames), true, CLoadStr(text::LettersInNamesInfo));
///     auto *lowest = tree->addEdit(names, CLoadStr(text::LowestNumber), "1");
///     dialog.setContent(tree);
class COptionTree : public QWidget {
    Q_OBJECT
public:
    explicit COptionTree(QWidget *parent = nullptr);

    COptionTreeItem *addGroup(const QString &label, bool isOpen = true);
    COptionTreeItemStatic *addText(
        COptionTreeItem *group, const QString &label, const QString &text, const QString &info = {});
    COptionTreeItemCheckBox *addCheck(
        COptionTreeItem *group, const QString &label, bool isOn, const QString &info = {});
    COptionTreeItemComboBox *addCombo(COptionTreeItem *group, const QString &label, const QStringList &entries,
        int selected = 0, const QString &info = {});
    COptionTreeItemEdit *addEdit(
        COptionTreeItem *group, const QString &label, const QString &value, const QString &info = {}, int options = 0);

    /// Adds a row of any kind. The functions above are enough for the kinds of the kit.
    template <class Item> Item *InsertItem(std::unique_ptr<Item> item, COptionTreeItem *parent, const QString &label)
    {
        Item *added = item.get();
        m_model.InsertItem(std::move(item), parent, label);
        return added;
    }
    void DeleteItem(COptionTreeItem *item) { m_model.DeleteItem(item); }
    void DeleteAllItems() { m_model.DeleteAllItems(); }

    COptionTreeItem *GetSelectedItem() const;
    void SetSelectedItem(COptionTreeItem *item);
    /// Opens all headings above the row, and scrolls to it.
    void EnsureVisible(COptionTreeItem *item);
    void ExpandAll();
    /// Opens the row and everything below it, and scrolls to it.
    void ExpandItem(COptionTreeItem *item);
    bool isExpanded(COptionTreeItem *item) const;
    COptionTreeModel &model() { return m_model; }
    OptionTreeList *list() const { return m_list; }

    /// Sets a function that is called before a heading opens or closes. If it returns false, the heading stays as it
    /// is.
    void setExpandQuestion(std::function<bool(COptionTreeItem *)> question) { m_mayExpand = std::move(question); }

    /// Stores what is being typed into a row. Call it before reading the values.
    void finishEditing();
    /// Selects a row whose value was refused. If it is a text, opens it for editing.
    void refuse(COptionTreeItem *item);
    bool wasEdited() const { return m_wasEdited; }

signals:
    /// Emitted when the surveyor has changed the value of a row.
    void committed(COptionTreeItem *item);
    void selectionChanged(COptionTreeItem *item);

protected:
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void showEvent(QShowEvent *) override;
    void paintEvent(QPaintEvent *) override;

private:
    friend class OptionTreeList;
    void arrange();
    void showInfo();
    bool hasInfoBelow(const QModelIndex &above) const;

    COptionTreeModel m_model;
    OptionTreeList *m_list;
    CStaticEx *m_infoTitle;
    CStaticEx *m_info;
    QRect m_infoPlace;
    bool m_wasEdited = false;
    std::function<bool(COptionTreeItem *)> m_mayExpand;
};

/// The list inside COptionTree.
class OptionTreeList : public QTreeView {
    Q_OBJECT
public:
    explicit OptionTreeList(COptionTree *tree);

    /// Returns the part of a row where a tap edits the value. To the left of it, a tap only selects the row.
    static QRect valuePlace(const QRect &row);
    void startEditing(const QModelIndex &index);
    void toggle(const QModelIndex &index);
    void finishEditing();

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void drawBranches(QPainter *, const QRect &, const QModelIndex &) const override { }

private:
    COptionTree &m_tree;
    QPersistentModelIndex m_pressed;
    QPoint m_pressedAt;
};
