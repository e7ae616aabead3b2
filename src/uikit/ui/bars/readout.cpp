#include "uikit/ui/bars/readout.h"

#include "foundation/text.h"
#include "text_uikit.h"
#include "uikit/ui/theme/icons.h"

#include <QPainter>

static int widthOf(const QFont &font, const QString &text)
{
    return text.isEmpty() ? 0 : QFontMetrics(font).horizontalAdvance(text) + 1;
}

static void paintTile(QPainter &painter, const QRect &tile, Tone tone, Tone ink, const QString &icon)
{
    const Theme &theme = Theme::current();
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme.colour(tone));
    painter.drawRoundedRect(tile, 6, 6);
    const int size = tile.width() * 5 / 8;
    const int inset = (tile.width() - size) / 2;
    painter.drawPixmap(tile.topLeft() + QPoint(inset, inset),
        icons::pixmap(icon, size, theme.colour(ink), painter.device()->devicePixelRatio()));
}

// ---- Readout

Readout::Readout(QWidget *parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Theme::current().follow(*this);
}

void Readout::setCells(const QVector<Cell> &cells)
{
    const QSize before = sizeHint();
    m_cells = cells;
    if (!hasTiles())
        chooseLine();
    if (sizeHint() != before)
        updateGeometry();
    update();
}

bool Readout::isStacked() const { return Theme::current().screen() == Theme::Portrait; }

bool Readout::hasTiles() const
{
    return std::any_of(m_cells.begin(), m_cells.end(), [](const Cell &cell) { return cell.state != NoTile; });
}

QSize Readout::sizeHint() const
{
    const bool isWide = Theme::current().screen() == Theme::Tablet;
    if (isStacked())
        return {464, hasTiles() ? 8 + int(m_cells.size()) * 64 : 12 + int(m_cells.size()) * 36};
    return {784, hasTiles() ? (isWide ? 104 : 72) : (isWide ? 72 : 56)};
}

Readout::Place Readout::place(int index) const
{
    const Theme &theme = Theme::current();
    const Cell &cell = m_cells[index];
    const int count = int(m_cells.size());
    const bool tiles = hasTiles();
    const bool isWide = theme.screen() == Theme::Tablet;
    Place at;
    at.labelFont = theme.font(tiles ? 18 : isStacked() ? 18 : 18, tiles ? 500 : 400);
    at.labelText = cell.label;
    const QFont unitFont = theme.font(18);
    const int unit = widthOf(unitFont, cell.unit);

    if (isStacked()) {
        const int tall = tiles ? 64 : 36;
        const int top = tiles ? 8 + index * tall : 6 + index * tall;
        if (tiles)
            at.tile = QRect(8, top, 56, 56);
        const int right = width() - 16;
        const int height = tiles ? 56 : tall;
        at.unit = QRect(right - unit, top, unit, height);
        const int left = tiles ? 80 : 16;
        for (const int size : tiles ? QList<int>{52, 44, 36, 28} : QList<int>{28, 22}) {
            at.valueFont = theme.font(size, 700);
            const int value = widthOf(at.valueFont, cell.value);
            at.value = QRect(at.unit.left() - 12 - value, top, value, height);
            at.label = QRect(left, top, at.value.left() - 8 - left, height);
            at.fits = widthOf(at.labelFont, at.labelText) <= at.label.width();
            if (at.fits)
                break;
        }
        return at;
    }

    const int cellWidth = (width() - 8) / count;
    const int left = 8 + index * cellWidth;
    if (tiles) {
        const int tile = isWide ? 88 : 56;
        at.tile = QRect(left, 8, tile, tile);
        const int x = left + tile + (isWide ? 16 : 8);
        const int room = cellWidth - (x - left) - 8;
        at.label = QRect(x, isWide ? 8 : 6, room, isWide ? 28 : 22);
        const int top = at.label.bottom() + 1;
        for (const int size : isWide ? QList<int>{52, 44, 36, 28} : QList<int>{36, 28, 22, 18}) {
            at.valueFont = theme.font(size, 700);
            const int value = widthOf(at.valueFont, cell.value);
            at.value = QRect(x, top, value, height() - top - 4);
            at.fits = value + 8 + unit <= room;
            if (at.fits)
                break;
        }
        at.unit = QRect(at.value.right() + 9, top + (isWide ? 12 : 6), unit, at.value.height() - (isWide ? 12 : 6));
        at.fits = at.fits && widthOf(at.labelFont, at.labelText) <= room;
        return at;
    }
    at.valueFont = theme.font(m_lineSize, 700);
    at.labelText = m_usesShortLabels && !cell.shortLabel.isEmpty() ? cell.shortLabel : cell.label;
    const int label = widthOf(at.labelFont, at.labelText);
    const int value = widthOf(at.valueFont, cell.value);
    at.label = QRect(left + 8, 0, label, height());
    at.value = QRect(at.label.right() + 9, 0, value, height());
    at.unit = QRect(at.value.right() + 9, 0, unit, height());
    at.fits = at.unit.right() < left + cellWidth;
    return at;
}

// Chooses how cells without tiles are shown in one line: with the largest figures for which all cells have room, and
// with short labels if the full ones do not fit. All cells look the same.
void Readout::chooseLine()
{
    for (const int size : {28, 22, 20})
        for (const bool isShort : {false, true}) {
            m_lineSize = size;
            m_usesShortLabels = isShort;
            if (cutText().isEmpty())
                return;
        }
}

QString Readout::cutText() const
{
    for (int i = 0; i < m_cells.size(); ++i)
        if (!place(i).fits)
            return m_cells[i].label + ' ' + m_cells[i].value;
    return {};
}

void Readout::mapTexts(const std::function<QString(const QString &)> &change)
{
    for (Cell &cell : m_cells)
        cell.label = change(cell.label);
    chooseLine();
    update();
}

void Readout::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(rect(), theme.colour(Tone::Surface));
    painter.fillRect(0, height() - 1, width(), 1, theme.colour(Tone::Divider));
    for (int i = 0; i < m_cells.size(); ++i) {
        const Cell &cell = m_cells[i];
        const Place at = place(i);
        if (cell.state == Unjudged)
            paintTile(painter, at.tile, Tone::Divider, Tone::Text, cell.icon);
        else if (cell.state != NoTile)
            paintTile(painter, at.tile, cell.state == On ? Tone::Good : Tone::Bad, Tone::Surface,
                cell.state == On ? QStringLiteral("check-lg") : cell.icon);
        painter.setFont(at.labelFont);
        painter.setPen(theme.colour(cell.state == NoTile ? Tone::Soft : Tone::Text));
        painter.drawText(at.label, Qt::AlignLeft | Qt::AlignVCenter, at.labelText);
        painter.setFont(at.valueFont);
        painter.setPen(theme.colour(Tone::Text));
        painter.drawText(at.value, Qt::AlignRight | Qt::AlignVCenter, cell.value);
        painter.setFont(theme.font(18));
        painter.setPen(theme.colour(Tone::Soft));
        painter.drawText(at.unit, Qt::AlignRight | Qt::AlignVCenter, cell.unit);
    }
    if (hasFocus()) {
        painter.setPen(QPen(theme.colour(Tone::Text), 3));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(QRectF(rect()).adjusted(1.5, 1.5, -1.5, -1.5));
    }
}

// ---- StatusCell

StatusCell::StatusCell(const QString &label, QWidget *parent) : QWidget(parent), m_label(label)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    Theme::current().follow(*this);
}

void StatusCell::setLabel(const QString &label)
{
    m_label = label;
    update();
}

void StatusCell::setValue(const QString &value, State state)
{
    if (value == m_value && state == m_state)
        return;
    m_value = value;
    m_state = state;
    update();
}

QFont StatusCell::valueFont() const
{
    const Theme &theme = Theme::current();
    const int room = width() - 16 - (m_state == Plain ? widthOf(theme.font(16), m_label) + 4 : 30);
    const QFont full = theme.font(18, 700);
    return widthOf(full, m_value) <= room ? full : theme.font(16, 700);
}

QString StatusCell::cutText() const
{
    const int room = width() - 16 - (m_state == Plain ? widthOf(Theme::current().font(16), m_label) + 4 : 30);
    const int wraps = m_state == Plain ? 0 : int(Qt::TextWordWrap);
    const QRect needed = QFontMetrics(valueFont()).boundingRect(QRect(0, 0, room, height()), wraps, m_value);
    return needed.width() > room || needed.height() > height() ? m_label + ' ' + m_value : QString();
}

void StatusCell::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    constexpr Tone grounds[] = {Tone::Ground, Tone::GoodSoft, Tone::WarnSoft, Tone::BadSoft};
    painter.setBrush(theme.colour(grounds[m_state]));
    painter.drawRoundedRect(rect(), Theme::radius, Theme::radius);
    const QRect inner = rect().adjusted(8, 0, -8, 0);
    painter.setFont(valueFont());
    painter.setPen(theme.colour(Tone::Text));
    if (m_state == Plain) {
        painter.drawText(inner, (m_label.isEmpty() ? Qt::AlignHCenter : Qt::AlignRight) | Qt::AlignVCenter, m_value);
        painter.setFont(theme.font(16));
        painter.setPen(theme.colour(Tone::Soft));
        painter.drawText(inner, Qt::AlignLeft | Qt::AlignVCenter, m_label);
        return;
    }
    const char *icon = m_state == Good ? "check-circle-fill" : "exclamation-triangle-fill";
    const Tone ink = m_state == Good ? Tone::Good : m_state == Bad ? Tone::Bad : Tone::Text;
    painter.drawPixmap(
        inner.x(), (height() - 22) / 2, icons::pixmap(QLatin1String(icon), 22, theme.colour(ink), devicePixelRatioF()));
    painter.drawText(inner.adjusted(30, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter | Qt::TextWordWrap, m_value);
}

// ---- ProgressCard

ProgressCard::ProgressCard(QWidget *parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    Theme::current().follow(*this);
}

void ProgressCard::setTexts(const QString &heading, const QString &detail, const QString &icon)
{
    m_heading = heading;
    m_detail = detail;
    m_icon = icon;
    update();
}

void ProgressCard::setProgress(int done, int total)
{
    const bool resizes = (total > 0) != (m_total > 0);
    m_done = done;
    m_total = total;
    if (resizes)
        updateGeometry();
    update();
}

void ProgressCard::setReady(bool isReady, bool isImprecise)
{
    m_isReady = isReady;
    m_isImprecise = isImprecise;
    update();
}

QSize ProgressCard::sizeHint() const { return {464, m_total > 0 ? 120 : 72}; }

QRect ProgressCard::textPlace() const { return {88, 8, width() - 88 - 16, 56 + (m_total > 0 ? 16 : 0)}; }

QString ProgressCard::cutText() const
{
    const Theme &theme = Theme::current();
    const int room = textPlace().width();
    if (widthOf(theme.font(18, 700), m_heading) > room)
        return m_heading;
    return widthOf(theme.font(16), m_detail) > room ? m_detail : QString();
}

void ProgressCard::mapTexts(const std::function<QString(const QString &)> &change)
{
    m_heading = change(m_heading);
    m_detail = change(m_detail);
    update();
}

// Paints the number of finished steps in large type where the card has spare height, since the surveyor watches this
// figure.
void ProgressCard::paintLargeCount(QPainter &painter, const QRect &room) const
{
    const Theme &theme = Theme::current();
    const QString total = CLoadStr(text::ProgressOf).arg(QString(), QString::number(m_total)).trimmed();
    const QFont large = theme.font(110, 700);
    const QFont small = theme.font(36);
    const QString done = QString::number(m_done);
    const int left = room.center().x() - (widthOf(large, done) + 16 + widthOf(small, total)) / 2;
    const int baseline = room.center().y() + QFontMetrics(large).capHeight() / 2;
    painter.setFont(large);
    painter.setPen(theme.colour(Tone::Text));
    painter.drawText(left, baseline, done);
    painter.setFont(small);
    painter.setPen(theme.colour(Tone::Soft));
    painter.drawText(left + widthOf(large, done) + 16,
        baseline - (QFontMetrics(large).capHeight() - QFontMetrics(small).capHeight()) / 2, total);
}

void ProgressCard::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    theme.paintCard(painter, rect());
    const QRect tile(16, m_total > 0 ? 16 : 8, 56, 56);
    if (m_isReady)
        paintTile(painter, tile, m_isImprecise ? Tone::Amber : Tone::Good,
            m_isImprecise ? Tone::OnAmber : Tone::Surface, QStringLiteral("check-lg"));
    else
        paintTile(painter, tile, Tone::AccentSoft, Tone::Text, m_icon);

    const QRect text = textPlace();
    const QFont heading = theme.font(widthOf(theme.font(20, 700), m_heading) <= text.width() ? 20 : 18, 700);
    const int headingHeight = QFontMetrics(heading).height();
    const int detailHeight = QFontMetrics(theme.font(16)).height();
    const int top = tile.center().y() - (headingHeight + detailHeight) / 2;
    painter.setFont(heading);
    painter.setPen(theme.colour(Tone::Text));
    painter.drawText(QRect(text.x(), top, text.width(), headingHeight), Qt::AlignLeft | Qt::AlignVCenter, m_heading);
    painter.setFont(theme.font(16));
    painter.setPen(theme.colour(Tone::Soft));
    painter.drawText(
        QRect(text.x(), top + headingHeight, text.width(), detailHeight), Qt::AlignLeft | Qt::AlignVCenter, m_detail);
    if (m_total <= 0)
        return;
    const QRect bar(16, height() - 32, width() - 32, 16);
    if (height() >= 280)
        paintLargeCount(painter, {16, tile.bottom() + 1, width() - 32, bar.y() - tile.bottom()});
    painter.setPen(Qt::NoPen);
    painter.setBrush(theme.colour(Tone::Divider));
    painter.drawRoundedRect(bar, 8, 8);
    painter.setClipRect(
        bar.x(), bar.y(), int(qint64(bar.width()) * qBound(0, m_done, m_total) / m_total), bar.height());
    painter.setBrush(theme.colour(Tone::Accent));
    painter.drawRoundedRect(bar, 8, 8);
}
