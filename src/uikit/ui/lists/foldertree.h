#pragma once

#include <QTreeView>

class QStandardItem;
class QStandardItemModel;

/// The places where files are kept, and the folders in them; each one is read when it is opened.
class FolderTree : public QTreeView {
    Q_OBJECT
public:
    explicit FolderTree(QWidget *parent = nullptr);

    /// Opens the way to a folder and selects it; the nearest one above it when it is gone.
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
