#include "uikit/ui/forms/formlayout.h"

#include "uikit/ui/theme/theme.h"

#include <QWidget>

FormLayout::FormLayout(QWidget *parent) : QLayout(parent) { setContentsMargins(0, 0, 0, 0); }

FormLayout::~FormLayout()
{
    for (const Item &item : std::as_const(m_items))
        delete item.item;
}

void FormLayout::add(QWidget *widget, bool isHalf)
{
    addWidget(widget);
    m_items.last().isHalf = isHalf;
}

QLayoutItem *FormLayout::itemAt(int index) const
{
    return index >= 0 && index < m_items.size() ? m_items[index].item : nullptr;
}

QLayoutItem *FormLayout::takeAt(int index)
{
    if (index < 0 || index >= m_items.size())
        return nullptr;
    QLayoutItem *item = m_items.takeAt(index).item;
    invalidate();
    return item;
}

QSize FormLayout::minimumSize() const
{
    int width = 0;
    for (const Item &item : m_items)
        if (!item.item->isEmpty())
            width = qMax(width, item.item->minimumSize().width());
    return {width, 0};
}

QSize FormLayout::sizeHint() const { return {464, place(464, nullptr)}; }

void FormLayout::setGeometry(const QRect &rect)
{
    QLayout::setGeometry(rect);
    const QPoint origin = rect.topLeft();
    place(rect.width(), &origin);
}

int FormLayout::place(int width, const QPoint *origin) const
{
    QList<Item> shown;
    for (const Item &item : m_items)
        if (!item.item->isEmpty())
            shown.append(item);
    const auto heightOf = [](QLayoutItem *item, int width) {
        const int height = item->hasHeightForWidth() ? item->heightForWidth(width) : item->sizeHint().height();
        return (height + 3) / 4 * 4;
    };

    int y = 0;
    const int half = (width - Theme::gap) / 2;
    const auto fitsHalf = [half](const Item &item) { return item.isHalf && item.item->sizeHint().width() <= half; };
    for (int i = 0; i < shown.size(); ++i) {
        const bool isPair
            = width >= twoColumnsFrom && i + 1 < shown.size() && fitsHalf(shown[i]) && fitsHalf(shown[i + 1]);
        const int height = isPair ? qMax(heightOf(shown[i].item, half), heightOf(shown[i + 1].item, half))
                                  : heightOf(shown[i].item, width);
        if (origin) {
            shown[i].item->setGeometry({origin->x(), origin->y() + y, isPair ? half : width, height});
            if (isPair)
                shown[i + 1].item->setGeometry({origin->x() + width - half, origin->y() + y, half, height});
        }
        i += isPair;
        y += height + Theme::gap;
    }
    return qMax(0, y - Theme::gap);
}
