#pragma once

#include <QHash>
#include <QList>
#include <QRect>

/// Columns of a grid that share rows of two lines where the screen is too narrow to hold them side by side. The first
/// one, with the row's icon or box, carries the others.
class TwoLines {
public:
    TwoLines(const QList<int> &upper = {}, const QList<int> &lower = {}) : m_upper(upper), m_lower(lower) { }

    bool isUsed() const { return m_isUsed; }
    bool isUpper(int column) const { return m_upper.contains(column); }
    bool isLower(int column) const { return m_lower.contains(column); }
    bool holds(int column) const { return isUpper(column) || isLower(column); }
    bool carries(int column) const { return m_isUsed && column == m_upper.first(); }
    bool isFirstOfLine(int column) const { return column == m_upper.first() || column == m_lower.first(); }
    bool isLastOfLine(int column) const { return column == m_upper.last() || column == m_lower.last(); }
    /// Upper line first, each from left to right.
    QList<int> columns() const { return m_upper + m_lower; }

    /// The texts' widths by column; `lead` is what stands before both lines. They are used when the texts, each with
    /// `around` beside it, are wider than the room.
    void fit(const QList<int> &widths, int lead, int around, int room);
    /// Within the cell that carries them.
    QRect placeOf(int column, const QRect &cell) const;
    /// The nearest one.
    int columnAt(const QPoint &at, const QRect &cell) const;

private:
    struct Span {
        int left = 0, width = 0;
    };
    void spread(const QList<int> &columns, const QList<int> &widths, int left, int room, int takers);

    QList<int> m_upper, m_lower;
    QHash<int, Span> m_spans;
    bool m_isUsed = false;
};
