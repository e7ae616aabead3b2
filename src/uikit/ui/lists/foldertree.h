#pragma once

#include <QTreeView>

class QStandardItem;
class QStandardItemModel;

/// The places where files are kept, and the folders in them. Each folder is read when it is opened.
class FolderTree : public QTreeView {
    Q_OBJECT
public:
    explicit FolderTree(QWidget *parent = nullptr);

    /// Opens the tree as far as `path` and selects that folder. If it no longer exists, selects its nearest existing
    /// parent.
    void showFolder(const QString &path);
    QString folder() const;

signals:
    void folderSelected(const QString &path);
    void folderChosen(const QString &path);

protected:
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void drawBranches(QPainter *, const QRect &, const QModelIndex &) const override { }
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    QStandardItem *makeItem(const QString &path, const QString &name) const;
    QStandardItem *placeOf(const QString &path) const;
    void load(QStandardItem *item);
    void toggle(const QModelIndex &index);
    void bringIntoView(const QModelIndex &index);

    QStandardItemModel *m_folders;
};
