#include "coordsys/ui/systemrows.h"

#include "uikit/ui/theme/theme.h"

#include <QPainter>

QSize SystemRows::sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    return {QStyledItemDelegate::sizeHint(option, index).width(), Theme::current().rowHeight()};
}

void SystemRows::paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const
{
    const Theme &theme = Theme::current();
    const bool isSelected = option.state & QStyle::State_Selected;
    const QRect row = option.rect;
    painter->fillRect(row, theme.colour(isSelected ? Tone::AccentSoft : Tone::Surface));
    painter->fillRect(row.x(), row.bottom(), row.width(), 1, theme.colour(Tone::Divider));
    if (isSelected)
        painter->fillRect(row.x(), row.y(), 6, row.height() - 1, theme.colour(Tone::Accent));

    const auto draw = [&](const QRect &place, int alignment, const QFont &font, Tone tone, const QString &text) {
        painter->setFont(font);
        painter->setPen(theme.colour(tone));
        painter->drawText(place, alignment, painter->fontMetrics().elidedText(text, Qt::ElideRight, place.width()));
    };
    const int middle = row.height() * 11 / 20;
    draw(row.adjusted(16, 0, -16, middle - row.height()), Qt::AlignBottom, theme.font(18, 700), Tone::Text,
        index.data().toString());
    draw(row.adjusted(16, middle, -16, 0), Qt::AlignTop, theme.font(16), isSelected ? Tone::Text : Tone::Soft,
        index.data(m_detailRole).toString());
}
