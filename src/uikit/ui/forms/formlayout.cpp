#include "uikit/ui/forms/formlayout.h"

#include "uikit/ui/forms/formfield.h"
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
    const auto put = [&](const Item &item, const QRect &place) {
        // An item that cannot grow stands at the top of its place, not in the middle.
        const QSize size(place.width(), qMin(place.height(), item.item->maximumSize().height()));
        if (origin)
            item.item->setGeometry({place.topLeft() + *origin, size});
    };
    const auto hasNeighbour = [&](int i) { return i + 1 < shown.size() && fitsHalf(shown[i + 1]); };
    for (int i = 0; i < shown.size(); ++i) {
        const Item &left = shown[i];
        const bool isPair = width >= twoColumnsFrom && fitsHalf(left) && hasNeighbour(i);
        const int leftHeight = heightOf(left.item, isPair ? half : width);
        int height = leftHeight;
        // An item that is more than half as high as the row is stretched to fill it.
        const auto filled = [&height](int own) { return height < 2 * own ? height : own; };
        // Beside a high item there may be room for several low ones.
        for (int top = 0; isPair && top < height;) {
            const Item &right = shown[++i];
            const int own = heightOf(right.item, half);
            const bool isLast = !hasNeighbour(i) || top + own + Theme::gap + heightOf(shown[i + 1].item, half) > height;
            height = qMax(height, top + own);
            put(right, {width - half, y + top, half, top == 0 ? filled(own) : own});
            top = isLast ? height : top + own + Theme::gap;
        }
        // Other widgets, such as figures, always grow to the height of the row.
        const bool isField = qobject_cast<FormField *>(left.item->widget());
        put(left, {0, y, isPair ? half : width, isField ? filled(leftHeight) : height});
        y += height + Theme::gap;
    }
    return qMax(0, y - Theme::gap);
}
