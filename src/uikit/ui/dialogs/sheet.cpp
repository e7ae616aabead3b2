#include "uikit/ui/dialogs/sheet.h"

#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/dialogs/buttonbar.h"
#include "uikit/ui/theme/icons.h"

#include <QLabel>
#include <QPainter>
#include <QProgressBar>

static int heightOf(QWidget *piece, int width)
{
    const auto whole = [](int height) { return (height + 3) / 4 * 4; };
    if (const auto *scroll = qobject_cast<const TouchScroll *>(piece))
        return whole(scroll->widget()->heightForWidth(width));
    if (qobject_cast<const QLabel *>(piece))
        return whole(piece->heightForWidth(width));
    if (qobject_cast<const QProgressBar *>(piece))
        return 16;
    return whole(qMax(piece->sizeHint().height(), int(Theme::smallestTarget)));
}

sheet::Place sheet::place(QWidget &page, ButtonBar &buttons, const QList<QWidget *> &pieces, QWidget *corner)
{
    page.setAttribute(Qt::WA_OpaquePaintEvent, false); // so that the dimmed page behind the sheet is painted as well
    constexpr int gap = Theme::gap;
    constexpr int inset = 24;
    const int bar = buttons.isHidden() ? 0 : ButtonBar::barHeight();
    const int tile = Theme::current().screen() == Theme::Tablet ? 72 : 56;
    const int left = 16 + tile + 16;
    const int width = page.width() - left - 16 - (corner ? Theme::smallestTarget : 0);

    QList<std::pair<QWidget *, int>> rows;
    int total = 0;
    for (QWidget *piece : pieces) {
        const auto *label = qobject_cast<const QLabel *>(piece);
        if (piece->isHidden() || (label && label->text().isEmpty()))
            continue;
        rows.append({piece, heightOf(piece, width)});
        total += rows.last().second + gap;
    }
    total = qMax(0, total - gap);
    // If the pieces are too high for the screen, the text that can scroll gets less height.
    const int excess = total + 2 * inset + bar - page.height() * 9 / 10;
    for (auto &[piece, height] : rows)
        if (excess > 0 && qobject_cast<TouchScroll *>(piece)) {
            const int shorter = qMax(48, (height - excess) / 4 * 4);
            total -= height - shorter;
            height = shorter;
        }

    const int tall = (qMax(total, tile) + 2 * inset + bar + 3) / 4 * 4;
    Place place;
    place.sheet = QRect(0, page.height() - tall, page.width(), tall);
    place.tile = QRect(16, place.sheet.y() + inset, tile, tile);
    if (corner)
        corner->setGeometry(left + width + gap, place.sheet.y() + gap, Theme::smallestTarget, Theme::smallestTarget);
    // Centres a short text beside the icon.
    int y = place.sheet.y() + inset + qMax(0, (tile - total) / 2 / 4 * 4);
    for (const auto &[piece, height] : std::as_const(rows)) {
        piece->setGeometry(left, y, width, height);
        y += height + gap;
    }
    buttons.setGeometry(0, page.height() - bar, page.width(), bar);
    buttons.arrange();
    return place;
}

void sheet::paint(QWidget &page, const Place &place, const QString &icon, Tone tile)
{
    const Theme &theme = Theme::current();
    QPainter painter(&page);
    painter.fillRect(page.rect(), QColor(0, 0, 0, theme.isDark() ? 150 : 128));
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(theme.colour(Tone::Line), 2));
    painter.setBrush(theme.colour(Tone::Surface));
    painter.drawRoundedRect(QRectF(place.sheet).adjusted(-2, 1, 2, 16), Theme::radius, Theme::radius);
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme.colour(tile));
    painter.drawRoundedRect(place.tile, Theme::radius, Theme::radius);
    const int size = place.tile.width() * 5 / 8;
    const int inset = (place.tile.width() - size) / 2;
    const QColor ink = theme.colour(tile == Tone::Amber ? Tone::OnAmber : Tone::Text);
    painter.drawPixmap(
        place.tile.topLeft() + QPoint(inset, inset), icons::pixmap(icon, size, ink, page.devicePixelRatioF()));
}
