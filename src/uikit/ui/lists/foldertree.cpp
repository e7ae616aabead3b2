#include "uikit/ui/lists/foldertree.h"

#include "uikit/filechoice.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/kitservices.h"
#include "uikit/ui/lists/focusring.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"

#include <QDir>
#include <QDirIterator>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStandardItemModel>
#include <QStyledItemDelegate>

namespace {

enum Role { PathRole = Qt::UserRole + 1, LoadedRole, IconRole };
constexpr int indentStep = 20;
constexpr int chevronWidth = 44; // from the left edge of a row to its icon
constexpr int folderIconSize = 24;
constexpr auto folders = QDir::Dirs | QDir::NoDotAndDotDot;

int depthOf(QModelIndex index)
{
    int depth = 0;
    while ((index = index.parent()).isValid())
        ++depth;
    return depth;
}

class FolderRows : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return {0, 56}; }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const Theme &theme = Theme::current();
        const QRect row = option.rect;
        const bool isSelected = option.state & QStyle::State_Selected;
        const QColor ink = theme.colour(Tone::Text);
        const qreal ratio = painter->device()->devicePixelRatio();
        painter->fillRect(row, theme.colour(isSelected ? Tone::AccentSoft : Tone::Surface));
        painter->fillRect(row.x(), row.bottom(), row.width(), 1, theme.colour(Tone::Divider));
        if (isSelected)
            painter->fillRect(row.x(), row.y(), 6, row.height() - 1, theme.colour(Tone::Accent));
        // Limits the indentation, so that the names of deep folders have room.
        const int left = row.x() + qMin(depthOf(index) * indentStep, row.width() / 3);
        const int top = row.center().y() - folderIconSize / 2;
        const bool isOpen = option.state & QStyle::State_Open;
        if (index.model()->hasChildren(index))
            painter->drawPixmap(left + 12, top,
                icons::pixmap(QLatin1String(isOpen ? "chevron-down" : "chevron-right"), 20, ink, ratio));
        const QString own = index.data(IconRole).toString();
        const QString folder = QLatin1String(isOpen ? "folder2-open" : "folder");
        painter->drawPixmap(
            left + chevronWidth, top, icons::pixmap(own.isEmpty() ? folder : own, folderIconSize, ink, ratio));
        const QRect text(left + chevronWidth + folderIconSize + 12, row.y(),
            row.right() - left - chevronWidth - folderIconSize - 20, row.height());
        painter->setPen(ink);
        painter->setFont(theme.font(18, isSelected ? 700 : 500));
        painter->drawText(text, Qt::AlignLeft | Qt::AlignVCenter,
            painter->fontMetrics().elidedText(index.data().toString(), Qt::ElideMiddle, text.width()));
    }
};

} // namespace

FolderTree::FolderTree(QWidget *parent) : QTreeView(parent), m_folders(new QStandardItemModel(this))
{
    setModel(m_folders);
    setItemDelegate(new FolderRows(this));
    setHeaderHidden(true);
    setIndentation(0);
    setItemsExpandable(false);
    setExpandsOnDoubleClick(false);
    setUniformRowHeights(true);
    setEditTriggers(NoEditTriggers);
    setFrameShape(NoFrame);
    new FocusRing(*this);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollByDragging(*this);
    connect(
        this, &QTreeView::expanded, this, [this](const QModelIndex &index) { load(m_folders->itemFromIndex(index)); });
    connect(this, &QTreeView::doubleClicked, this,
        [this](const QModelIndex &index) { emit folderChosen(index.data(PathRole).toString()); });

    for (const filechoice::Place &place : filechoice::places(KitServices::current().GetProjectsFolder())) {
        QStandardItem *item = makeItem(place.folder, place.name);
        item->setData(QString::fromLatin1(place.icon), IconRole);
        m_folders->appendRow(item);
    }
}

// Returns the place with the longest path that contains `path`.
QStandardItem *FolderTree::placeOf(const QString &path) const
{
    QStandardItem *nearest = m_folders->item(m_folders->rowCount() - 1);
    for (int row = 0; row < m_folders->rowCount(); ++row) {
        const QString place = m_folders->item(row)->data(PathRole).toString();
        if (path.startsWith(place) && place.size() > nearest->data(PathRole).toString().size())
            nearest = m_folders->item(row);
    }
    return nearest;
}

QStandardItem *FolderTree::makeItem(const QString &path, const QString &name) const
{
    auto *item = new QStandardItem(name);
    item->setData(path, PathRole);
    // A placeholder child shows that the folder can be opened; load() replaces it.
    if (QDirIterator(path, folders).hasNext())
        item->appendRow(new QStandardItem);
    return item;
}

void FolderTree::load(QStandardItem *item)
{
    if (!item || item->data(LoadedRole).toBool())
        return;
    item->setData(true, LoadedRole);
    const QString path = item->data(PathRole).toString();
    item->removeRows(0, item->rowCount());
    QList<QStandardItem *> children;
    for (const QString &name : QDir(path).entryList(folders, QDir::Name | QDir::IgnoreCase))
        children.append(makeItem(path + name + QLatin1Char('/'), name));
    item->appendRows(children);
}

void FolderTree::showFolder(const QString &path)
{
    const QString whole = QDir(path).absolutePath() + QLatin1Char('/');
    QStandardItem *item = placeOf(whole);
    const QString way = whole.mid(item->data(PathRole).toString().size());
    for (const QString &name : way.split(QLatin1Char('/'), Qt::SkipEmptyParts)) {
        load(item);
        QStandardItem *next = nullptr;
        for (int row = 0; row < item->rowCount() && !next; ++row)
            if (item->child(row)->text() == name)
                next = item->child(row);
        // Hidden folders are not listed, but one is added if the path leads through it.
        const QString folder = item->data(PathRole).toString() + name + QLatin1Char('/');
        if (!next && QDir(folder).exists())
            item->appendRow(next = makeItem(folder, name));
        if (!next)
            break;
        expand(item->index());
        item = next;
    }
    if (item->parent()) // a place stays closed, so that the other places remain visible
        expand(item->index());
    setCurrentIndex(item->index());
    scrollToTop(); // keeps sticks and cards visible if there is room
    bringIntoView(item->index());
}

/// Scrolls to a folder. If it is open, its first subfolders become visible too, so that it looks open.
void FolderTree::bringIntoView(const QModelIndex &index)
{
    if (const int inside = isExpanded(index) ? m_folders->rowCount(index) : 0)
        scrollTo(m_folders->index(std::min(inside, 2) - 1, 0, index));
    scrollTo(index);
}

QString FolderTree::folder() const { return currentIndex().data(PathRole).toString(); }

void FolderTree::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTreeView::currentChanged(current, previous);
    if (current.isValid())
        emit folderSelected(folder());
}

void FolderTree::toggle(const QModelIndex &index)
{
    setExpanded(index, !isExpanded(index));
    bringIntoView(index);
}

void FolderTree::mouseReleaseEvent(QMouseEvent *event)
{
    QTreeView::mouseReleaseEvent(event);
    const QPoint at = event->position().toPoint();
    const QModelIndex index = indexAt(at);
    if (!index.isValid() || index != currentIndex())
        return;
    if (at.x() < depthOf(index) * indentStep + chevronWidth)
        return toggle(index);
    expand(index);
    bringIntoView(index);
}

void FolderTree::resizeEvent(QResizeEvent *event)
{
    QTreeView::resizeEvent(event);
    if (currentIndex().isValid())
        bringIntoView(currentIndex());
}

void FolderTree::keyPressEvent(QKeyEvent *event)
{
    const QModelIndex index = currentIndex();
    if (event->key() == Qt::Key_Space && index.isValid())
        toggle(index);
    else if (event->key() == Qt::Key_Right && index.isValid() && !isExpanded(index))
        expand(index);
    else if (event->key() == Qt::Key_Left && index.isValid() && isExpanded(index))
        collapse(index);
    else
        QTreeView::keyPressEvent(event);
}
