#include "uikit/ui/lists/optiontree.h"

#include "text_uikit.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/keypadsheet.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/lists/celleditor.h"
#include "uikit/ui/lists/focusring.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/paintstext.h"
#include "units/shownunits.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QPlainTextEdit>
#include <QStyledItemDelegate>
#include <QTimer>

namespace {

constexpr int labelLeft = 54;
constexpr int optionMargin = 16;
constexpr int optionIconSize = 24;

COptionTreeItem *itemOf(const QModelIndex &index) { return static_cast<COptionTreeItem *>(index.internalPointer()); }

/// Returns whether the row is a check box. If it heads a group, a tap on its value switches it, and one on its label
/// opens or closes the group.
bool isSwitch(const QModelIndex &index) { return itemOf(index)->GetItemType() == COptionTreeItem::CheckBox; }

QString valueOf(const COptionTreeItem &item) { return withSpacedUnits(item.valueText()); }

class OptionRows : public QStyledItemDelegate, public PaintsText {
public:
    OptionRows(COptionTreeModel &model, QTreeView *list) : QStyledItemDelegate(list), m_list(*list), m_model(model) { }

    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &index) const override
    {
        const auto *edit = dynamic_cast<const COptionTreeItemEdit *>(itemOf(index));
        const bool isTall = edit && (edit->options() & COptionTreeItemEdit::MultiLine);
        return {0, Theme::current().rowHeight() * (isTall ? 3 : 1)};
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const Theme &theme = Theme::current();
        const COptionTreeItem &item = *itemOf(index);
        const QRect row = option.rect;
        const bool isSelected = option.state & QStyle::State_Selected;
        const qreal ratio = painter->device()->devicePixelRatio();
        painter->fillRect(row, theme.colour(isSelected ? Tone::AccentSoft : Tone::Surface));
        painter->fillRect(row.x(), row.bottom(), row.width(), 1, theme.colour(Tone::Divider));
        if (isSelected)
            painter->fillRect(row.x(), row.y(), 6, row.height() - 1, theme.colour(Tone::Accent));

        if (index.model()->hasChildren(index)) {
            const bool isOpen = option.state & QStyle::State_Open;
            painter->drawPixmap(row.x() + optionMargin, row.center().y() - optionIconSize / 2,
                icons::pixmap(QLatin1String(isOpen ? "chevron-down" : "chevron-right"), optionIconSize,
                    theme.colour(Tone::Text), ratio));
        }
        Places places = placesOf(index, row);
        if (m_list.indexWidget(index)) // the value would show through its open editor
            places.label.setRight(qMin(places.label.right(), OptionTreeList::valuePlace(row).left() - Theme::gap));
        else
            paintValue(*painter, item, places, ratio);
        painter->setFont(labelFont(item, isHeading(index), isSelected, places.label));
        painter->setPen(theme.colour(item.IsReadOnly() ? Tone::Soft : Tone::Text));
        drawWrapped(*painter, places.label, Qt::AlignLeft, item.GetLabelText());
    }

    QString cutText() const override { return cutTextBelow({}); }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &index) const override
    {
        COptionTreeItem *item = itemOf(index);
        if (auto *list = dynamic_cast<COptionTreeItemComboBox *>(item)) {
            auto *combo = new CComboEx(parent);
            combo->setBare(true);
            for (int i = 0; i < list->entries().size(); ++i)
                combo->AddItem(list->entries()[i], i);
            combo->setCurrentIndex(list->selected());
            auto *self = const_cast<OptionRows *>(this);
            connect(combo, &QComboBox::activated, self, [self, combo] {
                emit self->commitData(combo);
                emit self->closeEditor(combo);
            });
            QTimer::singleShot(0, combo, &QComboBox::showPopup);
            return combo;
        }
        const auto *text = dynamic_cast<const COptionTreeItemEdit *>(item);
        if (!text)
            return nullptr;
        if (text->options() & COptionTreeItemEdit::MultiLine)
            return new QPlainTextEdit(parent);
        auto *edit = new CEditEx(parent);
        edit->Init(text->options() & COptionTreeItemEdit::PointName ? CEditEx::FromKeyPad | CEditEx::FromDatabase
                                                                    : CEditEx::FromKeyPad);
        edit->setAccessibleName(text->GetLabelText());
        edit->setUnit(text->unit());
        edit->setMovesOn(false);
        edit->setAlignment(Qt::AlignRight);
        edit->SetPassword(text->options() & COptionTreeItemEdit::Password);
        if (text->options() & COptionTreeItemEdit::DigitsOnly)
            edit->setTyping(CEditEx::DigitsOnly);
        else if ((text->options() & COptionTreeItemEdit::Number) || !text->unit().isEmpty())
            edit->setTyping(CEditEx::Numbers);
        if (text->reader())
            connect(edit, &QLineEdit::textEdited, edit, [edit, reader = text->reader()](const QString &typed) {
                KeyPadSheet::setReading(*edit, reader(typed));
            });
        return edit;
    }

    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        const auto *text = dynamic_cast<const COptionTreeItemEdit *>(itemOf(index));
        if (auto *edit = qobject_cast<QLineEdit *>(editor); edit && text) {
            edit->setText(text->GetEditText());
            edit->selectAll();
        } else if (auto *lines = qobject_cast<QPlainTextEdit *>(editor); lines && text) {
            lines->setPlainText(text->GetEditText());
        }
    }

    void setModelData(QWidget *editor, QAbstractItemModel *, const QModelIndex &index) const override
    {
        CEditEx::finishTyping(editor);
        COptionTreeItem *item = itemOf(index);
        if (const auto *combo = qobject_cast<const QComboBox *>(editor))
            m_model.enter(item, combo->currentIndex());
        else if (const auto *edit = qobject_cast<const QLineEdit *>(editor))
            m_model.enter(item, edit->text());
        else if (const auto *lines = qobject_cast<const QPlainTextEdit *>(editor))
            m_model.enter(item, lines->toPlainText());
    }

    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option, const QModelIndex &) const override
    {
        const QRect place = OptionTreeList::valuePlace(option.rect);
        editor->setGeometry(place.adjusted(0, 4, -8, -5));
    }

protected:
    // Keeps the editor open while its value is fetched in another dialog.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        return !isFetchingElsewhere(watched, event) && QStyledItemDelegate::eventFilter(watched, event);
    }

private:
    static bool fits(const QFont &font, const QRect &place, const QString &text)
    {
        const QRect needed = QFontMetrics(font).boundingRect(place, Qt::TextWordWrap, text);
        return text.isEmpty() || (needed.height() <= place.height() && needed.width() <= place.width());
    }

    static void drawWrapped(QPainter &painter, const QRect &place, Qt::Alignment side, const QString &text)
    {
        const bool isWhole = fits(painter.font(), place, text);
        painter.drawText(place, int(side | Qt::AlignVCenter) | (isWhole ? int(Qt::TextWordWrap) : 0),
            isWhole ? text : painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
    }

    static QFont labelFont(const COptionTreeItem &item, bool isHeading, bool isSelected, const QRect &place)
    {
        const int weight = isHeading || isSelected ? 700 : 400;
        const QFont font = Theme::current().font(isHeading ? 20 : 18, weight);
        return fits(font, place, item.GetLabelText()) ? font : Theme::current().font(16, qMin(weight, 500));
    }

    static QFont valueFont(const QString &value, const QRect &place)
    {
        const QFont font = Theme::current().font(18, 700);
        return fits(font, place, value) ? font : Theme::current().font(16, 700);
    }

    static const char *iconOf(const COptionTreeItem &item)
    {
        return item.IsReadOnly() ? "lock" : item.GetItemType() == COptionTreeItem::ComboBox ? "chevron-down" : nullptr;
    }

    static bool isHeading(const QModelIndex &index)
    {
        return !index.parent().isValid() && itemOf(index)->GetItemType() == COptionTreeItem::Plain;
    }

    /// Where the parts of a row are painted. A part that the row does not have is empty.
    struct Places {
        QRect icon;
        QRect box;
        QRect value;
        QRect label;
    };

    static Places placesOf(const QModelIndex &index, const QRect &row)
    {
        const COptionTreeItem &item = *itemOf(index);
        Places places;
        int right = row.right() + 1 - optionMargin;
        const auto take = [&](QSize size) {
            const QRect place(QPoint(right - size.width(), row.center().y() - size.height() / 2), size);
            right = place.x() - 12;
            return place;
        };
        if (iconOf(item) && !isHeading(index))
            places.icon = take({optionIconSize, optionIconSize});
        if (const auto *check = dynamic_cast<const COptionTreeItemCheckBox *>(&item); check && check->drawsBox())
            places.box = take(SwitchBtn::switchSize());
        const int left = row.x() + labelLeft;
        if (const QString value = valueOf(item); !value.isEmpty()) {
            const QFontMetrics bold(Theme::current().font(18, 700));
            // A short label leaves more room for the value.
            const int room = qMax(row.width() / 2 - (row.right() - right),
                right - left - bold.horizontalAdvance(item.GetLabelText()) - 2 * Theme::gap);
            const int width = qMin(bold.horizontalAdvance(value) + 2, room);
            right -= width;
            places.value = QRect(right, row.y(), width, row.height() - 1);
        }
        places.label = QRect(left, row.y(), right - left - Theme::gap, row.height() - 1);
        return places;
    }

    static void paintValue(QPainter &painter, const COptionTreeItem &item, const Places &places, qreal ratio)
    {
        const Theme &theme = Theme::current();
        if (!places.icon.isEmpty())
            painter.drawPixmap(places.icon.topLeft(),
                icons::pixmap(QLatin1String(iconOf(item)), optionIconSize, theme.colour(Tone::Text), ratio));
        if (!places.box.isEmpty())
            SwitchBtn::paintSwitch(
                painter, places.box, static_cast<const COptionTreeItemCheckBox &>(item).GetCheck(), !item.IsReadOnly());
        painter.setFont(valueFont(valueOf(item), places.value));
        painter.setPen(theme.colour(item.IsReadOnly() ? Tone::Soft : Tone::Text));
        drawWrapped(painter, places.value, Qt::AlignRight, valueOf(item));
    }

    // Returns the first text below `above` that does not fit, also in closed groups. Checks only labels and the chosen
    // entries of lists, since other values may have any length.
    QString cutTextBelow(const QModelIndex &above) const
    {
        for (int row = 0; row < m_model.rowCount(above); ++row) {
            const QModelIndex index = m_model.index(row, 0, above);
            const COptionTreeItem &item = *itemOf(index);
            const Places places
                = placesOf(index, QRect(0, 0, m_list.viewport()->width(), sizeHint({}, index).height()));
            if (!fits(labelFont(item, isHeading(index), true, places.label), places.label, item.GetLabelText()))
                return item.GetLabelText();
            const bool isChoice = item.GetItemType() == COptionTreeItem::ComboBox;
            if (isChoice && !fits(valueFont(valueOf(item), places.value), places.value, valueOf(item)))
                return valueOf(item);
            if (const QString cut = cutTextBelow(index); !cut.isEmpty())
                return cut;
        }
        return {};
    }

    const QTreeView &m_list;
    COptionTreeModel &m_model;
};

} // namespace

// ---- OptionTreeList

OptionTreeList::OptionTreeList(COptionTree *tree) : QTreeView(tree), m_tree(*tree)
{
    setModel(&tree->model());
    setItemDelegate(new OptionRows(tree->model(), this));
    setHeaderHidden(true);
    setIndentation(0);
    setRootIsDecorated(false);
    setItemsExpandable(false);
    setExpandsOnDoubleClick(false);
    setEditTriggers(NoEditTriggers);
    setFrameShape(NoFrame);
    new FocusRing(*this);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    scrollByDragging(*this);
}

QRect OptionTreeList::valuePlace(const QRect &row) { return row.adjusted(row.width() / 2, 0, 0, 0); }

void OptionTreeList::toggle(const QModelIndex &index)
{
    COptionTreeItem *item = itemOf(index);
    if (m_tree.m_mayExpand && !m_tree.m_mayExpand(item))
        return;
    setExpanded(index, !isExpanded(index));
    // Scrolls until the rows of the opened group are visible. At the lower edge the group would look empty.
    int last = isExpanded(index) ? model()->rowCount(index) - 1 : -1;
    while (last >= 0 && isRowHidden(last, index))
        --last;
    if (last >= 0)
        scrollTo(model()->index(last, 0, index));
    scrollTo(index);
}

void OptionTreeList::startEditing(const QModelIndex &index)
{
    COptionTreeItem *item = index.isValid() ? itemOf(index) : nullptr;
    if (!item || item->IsReadOnly())
        return;
    if (auto *check = dynamic_cast<COptionTreeItemCheckBox *>(item))
        m_tree.model().enter(item, !check->GetCheck());
    else if (item->GetItemType() == COptionTreeItem::ComboBox || item->GetItemType() == COptionTreeItem::Edit)
        edit(index);
}

void OptionTreeList::finishEditing()
{
    QWidget *editor = state() == EditingState ? indexWidget(currentIndex()) : nullptr;
    if (!editor)
        return;
    commitData(editor);
    closeEditor(editor, QAbstractItemDelegate::NoHint);
}

// The arrow keys skip rows that are locked.
QModelIndex OptionTreeList::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    QModelIndex index = QTreeView::moveCursor(action, modifiers);
    if (action != MoveUp && action != MoveDown)
        return index;
    while (index.isValid() && itemOf(index)->IsReadOnly() && !model()->hasChildren(index))
        index = action == MoveUp ? indexAbove(index) : indexBelow(index);
    return index.isValid() ? index : currentIndex();
}

// Only remembers what was pressed. A tap selects, opens or edits when it ends in the same place; a drag scrolls.
void OptionTreeList::mousePressEvent(QMouseEvent *event)
{
    m_pressed = indexAt(event->position().toPoint());
    m_pressedAt = event->position().toPoint();
    setFocus(Qt::MouseFocusReason);
}

void OptionTreeList::mouseReleaseEvent(QMouseEvent *event)
{
    const QPoint at = event->position().toPoint();
    const QModelIndex index = indexAt(at);
    if (!index.isValid() || index != m_pressed || (at - m_pressedAt).manhattanLength() > 16)
        return;
    setCurrentIndex(index);
    const bool isOnValue = valuePlace(visualRect(index)).contains(at);
    if (model()->hasChildren(index) && !(isOnValue && isSwitch(index)))
        toggle(index);
    else if (isOnValue)
        startEditing(index);
    if (auto *editor = qobject_cast<CEditEx *>(state() == EditingState ? indexWidget(currentIndex()) : nullptr))
        editor->takeTap();
}

void OptionTreeList::keyPressEvent(QKeyEvent *event)
{
    if (state() == EditingState) {
        // Enter has ended the editing of this row; continue with the next one.
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            QMetaObject::invokeMethod(
                this, [this] { setCurrentIndex(indexBelow(currentIndex())); }, Qt::QueuedConnection);
        return;
    }
    const QModelIndex index = currentIndex();
    const bool hasChildren = index.isValid() && model()->hasChildren(index);
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        if (hasChildren && !isSwitch(index))
            toggle(index);
        else
            startEditing(index);
        return;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (hasChildren && isExpanded(index) == (event->key() == Qt::Key_Left)) {
            toggle(index);
            return;
        }
        setCurrentIndex(event->key() == Qt::Key_Left ? indexAbove(index) : indexBelow(index));
        return;
    default:
        QTreeView::keyPressEvent(event);
    }
}

void OptionTreeList::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QTreeView::currentChanged(current, previous);
    if (m_tree.m_list != this)
        return; // the tree is still being constructed
    m_tree.showInfo();
    emit m_tree.selectionChanged(current.isValid() ? itemOf(current) : nullptr);
}

// ---- COptionTree

COptionTree::COptionTree(QWidget *parent)
    : QWidget(parent),
      m_list(nullptr),
      m_infoTitle(new CStaticEx({}, 20, 700, Tone::Text, this)),
      m_info(new CStaticEx({}, 18, 400, Tone::Text, this))
{
    m_list = new OptionTreeList(this);
    m_infoTitle->setWordWrap(true);
    m_info->setWordWrap(true);
    m_info->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    connect(&m_model, &COptionTreeModel::committed, this, [this](COptionTreeItem *item) {
        m_wasEdited = true;
        emit committed(item);
    });
    connect(&m_model, &COptionTreeModel::hiddenChanged, this, [this](COptionTreeItem *item) {
        m_list->setRowHidden(item->row(), m_model.parent(m_model.indexOf(item)), item->IsHidden());
    });
    connect(&Theme::current(), &Theme::changed, this, [this] {
        m_list->doItemsLayout();
        arrange();
        update();
    });
}

COptionTreeItem *COptionTree::addGroup(const QString &label, bool isOpen)
{
    COptionTreeItem *group = InsertItem(std::make_unique<COptionTreeItem>(), nullptr, label);
    m_list->setExpanded(m_model.indexOf(group), isOpen);
    return group;
}

COptionTreeItemStatic *COptionTree::addText(
    COptionTreeItem *group, const QString &label, const QString &text, const QString &info)
{
    auto *item = InsertItem(std::make_unique<COptionTreeItemStatic>(), group, label);
    item->SetStaticText(text);
    item->SetInfoText(info);
    return item;
}

COptionTreeItemCheckBox *COptionTree::addCheck(
    COptionTreeItem *group, const QString &label, bool isOn, const QString &info)
{
    auto *item = InsertItem(std::make_unique<COptionTreeItemCheckBox>(), group, label);
    item->CreateCheckBoxItem(isOn);
    item->SetInfoText(info);
    return item;
}

COptionTreeItemComboBox *COptionTree::addCombo(
    COptionTreeItem *group, const QString &label, const QStringList &entries, int selected, const QString &info)
{
    auto *item = InsertItem(std::make_unique<COptionTreeItemComboBox>(), group, label);
    item->CreateComboBoxItem();
    for (int i = 0; i < entries.size(); ++i)
        item->AddItem(entries[i], i);
    item->select(selected);
    item->SetInfoText(info);
    return item;
}

COptionTreeItemEdit *COptionTree::addEdit(
    COptionTreeItem *group, const QString &label, const QString &value, const QString &info, int options)
{
    auto *item = InsertItem(std::make_unique<COptionTreeItemEdit>(), group, label);
    item->CreateEditItem(options);
    item->SetEditText(value);
    item->SetInfoText(info);
    return item;
}

COptionTreeItem *COptionTree::GetSelectedItem() const { return m_model.item(m_list->currentIndex()); }

void COptionTree::SetSelectedItem(COptionTreeItem *item)
{
    if (item)
        EnsureVisible(item);
    m_list->setCurrentIndex(m_model.indexOf(item));
}

void COptionTree::EnsureVisible(COptionTreeItem *item)
{
    for (QModelIndex above = m_model.indexOf(item).parent(); above.isValid(); above = above.parent())
        m_list->expand(above);
    m_list->scrollTo(m_model.indexOf(item));
}

void COptionTree::ExpandAll() { m_list->expandAll(); }

void COptionTree::ExpandItem(COptionTreeItem *item)
{
    m_list->expandRecursively(m_model.indexOf(item));
    m_list->scrollTo(m_model.indexOf(item), QAbstractItemView::PositionAtTop);
}

bool COptionTree::isExpanded(COptionTreeItem *item) const { return m_list->isExpanded(m_model.indexOf(item)); }

void COptionTree::finishEditing() { m_list->finishEditing(); }

void COptionTree::refuse(COptionTreeItem *item)
{
    finishEditing();
    SetSelectedItem(item);
    m_list->setFocus();
    if (item->GetItemType() == COptionTreeItem::Edit)
        m_list->startEditing(m_model.indexOf(item));
}

void COptionTree::showInfo()
{
    const COptionTreeItem *item = GetSelectedItem();
    const bool isHeading = !item || item->GetItemType() == COptionTreeItem::Plain;
    m_infoTitle->setText(item ? item->GetLabelText() : CLoadStr(text::NoItemSelected));
    m_info->setText(isHeading ? CLoadStr(text::SelectItemForInfo) : item->GetInfoText());
    arrange();
}

bool COptionTree::hasInfoBelow(const QModelIndex &above) const
{
    for (int row = 0; row < m_model.rowCount(above); ++row) {
        const QModelIndex index = m_model.index(row, 0, above);
        if (!m_model.item(index)->GetInfoText().isEmpty() || hasInfoBelow(index))
            return true;
    }
    return false;
}

void COptionTree::arrange()
{
    constexpr int gap = Theme::gap;
    const bool isShown = hasInfoBelow({});
    const bool isBeside = width() >= 700, isWide = width() >= 1000;
    QRect list = rect();
    m_infoPlace = {};
    if (isShown && isBeside) {
        const int room = isWide ? 400 : 304;
        m_infoPlace = QRect(width() - room, 0, room, height());
        list.setWidth(width() - room - gap);
    } else if (isShown) {
        const int tall = Theme::current().rowHeight() * 2;
        m_infoPlace = QRect(0, height() - tall, width(), tall);
        list.setHeight(height() - tall - gap);
    }
    m_list->setGeometry(list);
    // Below the list no title is needed, since the selected row stands right above.
    m_infoTitle->setVisible(isShown && isBeside);
    m_info->setVisible(isShown);
    const int inset = isWide ? 24 : 12;
    const QRect inner = m_infoPlace.adjusted(inset, inset, -inset, -inset);
    const int title = isShown && isBeside ? m_infoTitle->heightForWidth(inner.width()) + 4 : 0;
    m_infoTitle->setGeometry(inner.x(), inner.y(), inner.width(), title);
    m_info->setGeometry(inner.x(), inner.y() + title, inner.width(), inner.height() - title);
    update();
}

void COptionTree::showEvent(QShowEvent *)
{
    // A row that was selected before the tree had its final size may have scrolled the list too far.
    m_list->scrollToTop();
    m_list->scrollTo(m_list->currentIndex());
}

void COptionTree::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Theme::current().colour(Tone::Surface));
    if (!m_infoPlace.isEmpty())
        painter.drawRoundedRect(m_infoPlace, Theme::radius, Theme::radius);
}
