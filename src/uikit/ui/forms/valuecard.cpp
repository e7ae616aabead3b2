#include "uikit/ui/forms/valuecard.h"

#include "uikit/ui/forms/formlayout.h"
#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QPainter>
#include <QRegularExpression>

#include <algorithm>

// Returns the row as it is painted: a unit at the end of the value moves to the column of units, and a missing value is
// a dash.
static ValueCard::Row asShown(ValueCard::Row row)
{
    static const QRegularExpression withUnit(QStringLiteral("^([-+]?[0-9.]+) ?(m|mm|ft|ftUS|gon|ha|m²|m³)$"));
    if (const auto match = withUnit.match(row.value); row.unit.isEmpty() && match.hasMatch()) {
        row.value = match.captured(1);
        row.unit = match.captured(2);
    }
    row.value = withSpacedUnits(row.value);
    if (row.value.isEmpty())
        row.value = QStringLiteral("–");
    return row;
}

ValueCard::ValueCard(const QVector<Row> &rows, QWidget *parent) : QWidget(parent), m_rows(rows)
{
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    Theme::current().follow(*this);
}

int ValueCard::addRow(const Row &row)
{
    m_rows.append(row);
    updateGeometry();
    update();
    return m_rows.size() - 1;
}

void ValueCard::setValue(int row, const QString &value)
{
    if (m_rows[row].value == value)
        return;
    Row changed = m_rows[row];
    changed.value = value;
    change(row, changed);
}

void ValueCard::setRow(int row, const Row &content) { change(row, content); }

void ValueCard::change(int row, const Row &content)
{
    const int height = heightForWidth(width());
    m_rows[row] = content;
    if (heightForWidth(width()) != height)
        updateGeometry();
    update();
}

void ValueCard::setRows(const QVector<Row> &rows)
{
    m_rows = rows;
    updateGeometry();
    update();
}

QSize ValueCard::sizeHint() const { return {224, heightForWidth(224)}; }

int ValueCard::heightForWidth(int width) const
{
    const int columns = columnsIn(width);
    return (int(m_rows.size()) + columns - 1) / columns * rowHeight(width / columns);
}

/// Returns whether each label fits into one line beside its value.
bool ValueCard::fitsInLines(int width) const
{
    const Theme &theme = Theme::current();
    const QFontMetrics small(theme.font(18)), large(theme.font(22, 700));
    // A missing value gets the room of a usual one, so that nothing moves when it arrives.
    const int defaultWidth = large.horizontalAdvance(QStringLiteral("0000000.000"));
    return std::ranges::all_of(m_rows, [&](const Row &each) {
        const Row row = asShown(each);
        const int value = qMax(defaultWidth, large.horizontalAdvance(row.value));
        const int words = small.horizontalAdvance(row.label) + small.horizontalAdvance(row.unit);
        return words + value + 16 + 8 + 8 + 16 <= width;
    });
}

int ValueCard::columnsIn(int width) const
{
    const bool hasRoom = m_rows.size() > 1 && width >= Theme::current().textSize(FormLayout::twoColumnsFrom);
    return hasRoom && fitsInLines(width / 2) ? 2 : 1;
}

int ValueCard::rowHeight(int width) const
{
    const int forTwoLines = Theme::current().valueRowHeight();
    return fitsInLines(width) ? forTwoLines - 8 : forTwoLines;
}

QRect ValueCard::cell(int row, int columns) const
{
    const int wide = width() / columns, tall = rowHeight(wide);
    const int rows = (int(m_rows.size()) + columns - 1) / columns;
    return {row / rows * wide, row % rows * tall, wide, tall};
}

ValueCard::Place ValueCard::place(int index, const QRect &cell) const
{
    const Theme &theme = Theme::current();
    const Row row = asShown(m_rows[index]);
    const int tall = cell.height();
    const int top = cell.top();
    const int left = cell.left() + 16;
    const QFontMetrics small(theme.font(18));
    Place place;
    int right = cell.left() + cell.width() - 16;
    if (!row.unit.isEmpty()) {
        const int unit = small.horizontalAdvance(row.unit);
        place.unit = QRect(right - unit, top, unit + 1, tall);
        right -= unit + 8;
    }
    int value = 0;
    const int room = right - left;
    for (const int size : {22, 18, 16}) {
        place.valueFont = theme.font(size, 700);
        value = QFontMetrics(place.valueFont).horizontalAdvance(row.value);
        if (value <= room - 72)
            break;
    }
    place.value = QRect(right - value, top, value + 1, tall);
    place.label = QRect(left, top, right - value - 8 - left, tall);
    const QRect needed = small.boundingRect(place.label, Qt::TextWordWrap, row.label);
    place.fits = place.value.left() >= left && needed.width() <= place.label.width() && needed.height() <= tall;
    return place;
}

QString ValueCard::cutText() const
{
    const int columns = columnsIn(width());
    for (int i = 0; i < m_rows.size(); ++i)
        if (!place(i, cell(i, columns)).fits)
            return m_rows[i].label + ' ' + m_rows[i].value;
    return {};
}

void ValueCard::mapTexts(const std::function<QString(const QString &)> &change)
{
    for (Row &row : m_rows)
        row.label = change(row.label);
    updateGeometry();
    update();
}

void ValueCard::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    theme.paintCard(painter, rect());
    const int columns = columnsIn(width());
    if (columns > 1)
        painter.fillRect(width() / 2, 8, 1, height() - 16, theme.colour(Tone::Divider));
    for (int i = 0; i < m_rows.size(); ++i) {
        const Place at = place(i, cell(i, columns));
        const Row row = asShown(m_rows[i]);
        painter.setFont(theme.font(18));
        painter.setPen(theme.colour(Tone::Soft));
        painter.drawText(at.label, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextWordWrap, row.label);
        painter.drawText(at.unit, Qt::AlignVCenter | Qt::AlignRight, row.unit);
        painter.setFont(at.valueFont);
        painter.setPen(theme.colour(m_rows[i].isWarning ? Tone::Bad : Tone::Text));
        painter.drawText(at.value, Qt::AlignVCenter | Qt::AlignRight, row.value);
    }
}
