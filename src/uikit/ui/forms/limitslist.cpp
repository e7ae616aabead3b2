#include "uikit/ui/forms/limitslist.h"

#include "foundation/undefined.h"
#include "uikit/ui/theme/icons.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QPainter>

static constexpr int highRow = 96;

static LimitsList::Row asShown(LimitsList::Row row)
{
    row.limit = withSpacedUnits(row.limit);
    row.value = withSpacedUnits(row.value);
    return row;
}

LimitsList::State LimitsList::stateOf(double difference, double limit)
{
    return !isDefined(difference) ? Unlimited : std::abs(difference) < limit ? Good : Bad;
}

LimitsList::LimitsList(QWidget *parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    Theme::current().follow(*this);
}

void LimitsList::setLarge()
{
    m_isLarge = true;
    updateGeometry();
}

int LimitsList::addRow(const Row &row)
{
    m_rows.append(asShown(row));
    updateGeometry();
    return int(m_rows.size()) - 1;
}

void LimitsList::setRow(int row, const Row &content)
{
    m_rows[row] = asShown(content);
    update();
}

void LimitsList::setValue(int row, const QString &text, State state)
{
    const QString value = withSpacedUnits(text);
    if (m_rows[row].value == value && m_rows[row].state == state)
        return;
    m_rows[row].value = value;
    m_rows[row].state = state;
    update();
}

QSize LimitsList::sizeHint() const
{
    return {m_isLarge ? 224 : 464, int(m_rows.size()) * (m_isLarge ? highRow : Theme::current().rowHeight())};
}

/// Returns the largest text size at which all names and limits fit beside their values. All values get the same size,
/// since a larger one would seem more important.
int LimitsList::figureSize(int room) const
{
    const Theme &theme = Theme::current();
    const auto fits = [&](const Row &row, int size) {
        const int name = QFontMetrics(theme.font(18, 500)).horizontalAdvance(row.name);
        const int limit = QFontMetrics(theme.font(16)).horizontalAdvance(row.limit);
        return std::max(name, limit) + QFontMetrics(theme.font(size, 700)).horizontalAdvance(row.value) + 2 <= room;
    };
    for (const int size : {36, 28, 22, 18}) {
        if (std::ranges::all_of(m_rows, [&](const Row &row) { return fits(row, size); }))
            return size;
    }
    return 16;
}

// Returns where the parts of a row are painted. High rows have larger figures, and the limit below the name.
LimitsList::Place LimitsList::place(int index) const
{
    const Theme &theme = Theme::current();
    const Row &row = m_rows[index];
    const int tall = height() / int(m_rows.size()) / 4 * 4;
    const int top = index * tall;
    const bool isHigh = tall >= highRow;
    const int icon = isHigh ? 48 : 28;
    Place place;
    place.icon = QRect(isHigh ? 24 : 12, top + (tall - icon) / 2, icon, icon);
    const bool hasIcons = std::ranges::any_of(m_rows, [](const Row &each) { return each.state != Unlimited; });
    const int left = hasIcons ? place.icon.right() + 1 + (isHigh ? 20 : 12) : place.icon.left();
    const int right = width() - (isHigh ? 24 : 16);
    const QFontMetrics small(theme.font(16));
    const QFontMetrics medium(theme.font(18, 500));
    const int limit = small.horizontalAdvance(row.limit) + 1;
    const int name = medium.horizontalAdvance(row.name) + 1;
    place.valueFont = theme.font(isHigh ? figureSize(right - 16 - left) : 22, 700);
    const int value = QFontMetrics(place.valueFont).horizontalAdvance(row.value) + 1;
    place.value = QRect(right - value, top, value, tall);
    const int room = place.value.left() - 16 - left;
    // The limits form a column of their own if name and limit fit side by side.
    const int column = right - 112;
    const bool isBeside = !isHigh && name + 12 + limit <= qMin(room, column - 16 - left);
    if (isBeside || row.limit.isEmpty()) {
        place.limit = QRect(qMin(column, place.value.left()) - 16 - limit, top, limit, tall);
        // The name gets all the width up to the limit, because it may need slightly more than was measured.
        place.name = QRect(left, top, isBeside ? place.limit.left() - 8 - left : room, tall);
    } else {
        const int height = medium.height() + small.height();
        place.name = QRect(left, top + (tall - height) / 2, room, medium.height());
        place.limit = QRect(left, place.name.bottom() + 1, room, small.height());
    }
    const QRect needed = medium.boundingRect(place.name, Qt::TextWordWrap, row.name);
    const bool isNameWhole = name <= place.name.width()
        || (needed.width() <= place.name.width() && needed.height() <= place.name.height());
    place.fits = isNameWhole && limit <= place.limit.width();
    return place;
}

QString LimitsList::cutText() const
{
    for (int i = 0; i < m_rows.size(); ++i)
        if (!place(i).fits)
            return m_rows[i].name;
    return {};
}

void LimitsList::mapTexts(const std::function<QString(const QString &)> &change)
{
    for (Row &row : m_rows)
        row.name = change(row.name);
    update();
}

void LimitsList::paintIcon(QPainter &painter, const QRect &place, State state) const
{
    if (state == Unlimited)
        return;
    const char *icon = state == Good ? "check-circle-fill"
        : state == Bad               ? "exclamation-triangle-fill"
                                     : "hourglass-split";
    const Tone tone = state == Good ? Tone::Good : state == Bad ? Tone::Bad : Tone::Soft;
    painter.drawPixmap(place.topLeft(),
        icons::pixmap(QLatin1String(icon), place.width(), Theme::current().colour(tone), devicePixelRatioF()));
}

void LimitsList::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    theme.paintCard(painter, rect());
    for (int i = 0; i < m_rows.size(); ++i) {
        const Row &row = m_rows[i];
        const Place at = place(i);
        paintIcon(painter, at.icon, row.state);
        painter.setPen(theme.colour(Tone::Text));
        painter.setFont(theme.font(18, 500));
        painter.drawText(at.name, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextWordWrap, row.name);
        painter.setFont(at.valueFont);
        painter.drawText(at.value, Qt::AlignRight | Qt::AlignVCenter, row.value);
        painter.setPen(theme.colour(Tone::Soft));
        painter.setFont(theme.font(16));
        painter.drawText(at.limit, Qt::AlignLeft | Qt::AlignVCenter, row.limit);
        if (i + 1 < m_rows.size())
            painter.fillRect(0, at.value.bottom(), width(), 1, theme.colour(Tone::Divider));
    }
}
