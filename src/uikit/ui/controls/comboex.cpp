#include "uikit/ui/controls/comboex.h"

#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"

#include <QAbstractItemView>
#include <QPainter>
#include <QStyledItemDelegate>
#include <QWheelEvent>

namespace {

class TallItems : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const int width = QStyledItemDelegate::sizeHint(option, index).width() + 32;
        return {width, Theme::current().rowHeight() - 8};
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const Theme &theme = Theme::current();
        const bool isSelected = option.state & (QStyle::State_Selected | QStyle::State_MouseOver);
        painter->fillRect(option.rect, theme.colour(isSelected ? Tone::AccentSoft : Tone::Surface));
        painter->fillRect(option.rect.x(), option.rect.bottom(), option.rect.width(), 1, theme.colour(Tone::Divider));
        painter->setPen(theme.colour(Tone::Text));
        painter->setFont(theme.font(18, isSelected ? 700 : 500));
        const QRect text = option.rect.adjusted(16, 0, -16, 0);
        painter->drawText(text, Qt::AlignLeft | Qt::AlignVCenter,
            painter->fontMetrics().elidedText(index.data().toString(), Qt::ElideMiddle, text.width()));
    }
};

} // namespace

CComboEx::CComboEx(QWidget *parent) : QComboBox(parent)
{
    setFocusPolicy(Qt::StrongFocus);
    setItemDelegate(new TallItems(this));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Theme::current().follow(*this);
}

void CComboEx::setBare(bool bare)
{
    m_isBare = bare;
    update();
}

void CComboEx::SelectByData(int value, bool isExact)
{
    if (count() == 1) {
        // Reports the only item as if the surveyor had chosen it: once, and not before the window is visible.
        const bool tells = !m_isSingleReported && window()->isVisible();
        const bool changes = currentIndex() != 0;
        setCurrentIndex(0);
        if (tells) {
            m_isSingleReported = true;
            if (!changes)
                emit currentIndexChanged(0);
        }
        return;
    }
    int nearest = -1;
    qint64 smallest = 0;
    for (int i = 0; i < count(); ++i) {
        const qint64 distance = qAbs(qint64(itemData(i).toInt()) - value);
        if (nearest < 0 || distance < smallest) {
            nearest = i;
            smallest = distance;
        }
    }
    if (isExact && (nearest < 0 || smallest != 0))
        return;
    setCurrentIndex(nearest);
}

void CComboEx::SelectData(int value) { setCurrentIndex(qMax(0, findData(value))); }

int CComboEx::GetSelectedData() const { return currentIndex() < 0 ? -1 : currentData().toInt(); }

QSize CComboEx::minimumSizeHint() const { return {96, Theme::smallestTarget}; }

QSize CComboEx::sizeHint() const
{
    const QFontMetrics metrics(Theme::current().font(18, 500));
    int width = 0;
    for (int i = 0; i < count(); ++i)
        width = qMax(width, metrics.horizontalAdvance(itemText(i)));
    return {width + 72, Theme::current().rowHeight()};
}

void CComboEx::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (!m_isBare)
        theme.paintField(painter, *this);
    const int icon = theme.textSize(24);
    const int top = contentsMargins().top();
    const int right = width() - icon - (m_isBare ? 0 : 16);
    if (isEnabled())
        painter.drawPixmap(right, top + (height() - top - icon) / 2,
            icons::pixmap(QStringLiteral("chevron-down"), icon, theme.colour(Tone::Text), devicePixelRatioF()));
    if (isEditable())
        return;
    painter.setPen(theme.colour(isEnabled() ? Tone::Text : Tone::Soft));
    painter.setFont(theme.font(m_isBare ? 20 : 18, 500));
    const QRect text(m_isBare ? 0 : 16, top, right - 8 - (m_isBare ? 0 : 16), height() - top);
    painter.drawText(text, Qt::AlignVCenter | (m_isBare ? Qt::AlignRight : Qt::AlignLeft),
        painter.fontMetrics().elidedText(currentText(), Qt::ElideMiddle, text.width()));
}

void CComboEx::showPopup()
{
    view()->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    view()->setMinimumWidth(qMin(window()->width() - 16, qMax(width(), sizeHint().width())));
    scrollByDragging(*view());
    QComboBox::showPopup();
}

// Leaves the wheel to the form, which scrolls. The value under the pointer must not change in passing.
void CComboEx::wheelEvent(QWheelEvent *event) { event->ignore(); }
