#include "uikit/ui/forms/valuecard.h"

#include "uikit/ui/theme/theme.h"
#include "units/shownunits.h"

#include <QPainter>
#include <QRegularExpression>

// A formatted length brings its unit along; it is shown like one that was given apart. A missing value is a dash.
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
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    connect(&Theme::current(), &Theme::changed, this, [this] {
        updateGeometry();
        update();
    });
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
    m_rows[row].value = value;
    update();
}

void ValueCard::setRow(int row, const Row &content)
{
    m_rows[row] = content;
    update();
}

void ValueCard::setRows(const QVector<Row> &rows)
{
    m_rows = rows;
    updateGeometry();
    update();
}

QSize ValueCard::sizeHint() const { return {224, int(m_rows.size()) * Theme::current().valueRowHeight()}; }

ValueCard::Place ValueCard::place(int index) const
{
    const Theme &theme = Theme::current();
    const Row row = asShown(m_rows[index]);
    const int tall = theme.valueRowHeight();
    const int top = index * tall;
    const QFontMetrics small(theme.font(18));
    Place place;
    int right = width() - 16;
    if (!row.unit.isEmpty()) {
        const int unit = small.horizontalAdvance(row.unit);
        place.unit = QRect(right - unit, top, unit + 1, tall);
        right -= unit + 8;
    }
    int value = 0;
    const int room = right - 16;
    for (const int size : {22, 18, 16}) {
        place.valueFont = theme.font(size, 700);
        value = QFontMetrics(place.valueFont).horizontalAdvance(row.value);
        if (value <= room - 72)
            break;
    }
    place.value = QRect(right - value, top, value + 1, tall);
    place.label = QRect(16, top, right - value - 8 - 16, tall);
    const QRect needed = small.boundingRect(place.label, Qt::TextWordWrap, row.label);
    place.fits = place.value.left() >= 16 && needed.width() <= place.label.width() && needed.height() <= tall;
    return place;
}

QString ValueCard::cutText() const
{
    for (int i = 0; i < m_rows.size(); ++i)
        if (!place(i).fits)
            return m_rows[i].label + ' ' + m_rows[i].value;
    return {};
}

void ValueCard::mapTexts(const std::function<QString(const QString &)> &change)
{
    for (Row &row : m_rows)
        row.label = change(row.label);
    update();
}

void ValueCard::paintEvent(QPaintEvent *)
{
    const Theme &theme = Theme::current();
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    theme.paintCard(painter, rect());
    for (int i = 0; i < m_rows.size(); ++i) {
        const Place at = place(i);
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
