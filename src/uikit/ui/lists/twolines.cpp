#include "uikit/ui/lists/twolines.h"

#include <algorithm>

void TwoLines::fit(const QList<int> &widths, int lead, int around, int room)
{
    int sideBySide = lead;
    for (const int column : columns())
        sideBySide += widths[column] + around;
    m_isUsed = !m_upper.isEmpty() && sideBySide > room;
    if (!m_isUsed)
        return;
    const int left = around / 2 + lead, inner = room - around - lead;
    // In the upper line all columns share the spare width, since a name may be longer than those that were measured. In
    // the lower line the first column gets none of it.
    spread(m_upper, widths, left, inner, int(m_upper.size()));
    spread(m_lower, widths, left, inner, int(m_lower.size()) - 1);
}

// Places the columns of one line from `left` to `left` + `room`. The last `takers` of them share the spare width.
void TwoLines::spread(const QList<int> &columns, const QList<int> &widths, int left, int room, int takers)
{
    const int count = int(columns.size()), gap = count > 1 ? 8 : 0;
    int spare = room - count * gap;
    for (const int column : columns)
        spare -= widths[column];
    int right = left + room;
    for (int i = count - 1; i > 0; --i) {
        // If the texts are too wide, all columns get narrower. Of two, the second one gives way first, because the
        // first is a name.
        const int maxWidth
            = count == 2 ? std::max(room / 4, room - widths[columns.first()] - gap) : (right - left) / (i + 1);
        const int wanted = widths[columns[i]] + gap + (takers > 0 ? std::max(spare, 0) / takers : 0);
        const int width = spare < 0 ? std::min(wanted, maxWidth) : wanted;
        m_spans[columns[i]] = {right - width, width};
        right -= width;
    }
    m_spans[columns.first()] = {left, right - left - gap};
}

QRect TwoLines::placeOf(int column, const QRect &cell) const
{
    const Span span = m_spans.value(column);
    constexpr int edge = 6; // moves the two lines closer together
    const int half = cell.height() / 2;
    return {cell.x() + span.left, isUpper(column) ? cell.y() + edge : cell.y() + half, span.width, half - edge};
}

int TwoLines::columnAt(const QPoint &at, const QRect &cell) const
{
    const QList<int> &line = at.y() < cell.center().y() ? m_upper : m_lower;
    int found = line.first();
    for (const int column : line) {
        if (at.x() >= placeOf(column, cell).x())
            found = column;
    }
    return found;
}
