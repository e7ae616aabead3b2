#pragma once

#include <QHash>
#include <QList>
#include <QRect>

/// Columns of a grid that share rows of two lines where the screen is too narrow to show them side by side. The first
/// column contains the row's icon or check box, and the texts of all the others are painted in its cell.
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
    /// Returns the columns of the upper line and then those of the lower one, each from left to right.
    QList<int> columns() const { return m_upper + m_lower; }

    /// Decides whether two lines are needed, and places the columns in them. `widths` are those of the texts, by
    /// column. `lead` is the width of the icon or check box before both lines, and `around` that of the margins of a
    /// column side by side with others.
    void fit(const QList<int> &widths, int lead, int around, int room);
    /// Returns the place of a column within the cell that contains all of them.
    QRect placeOf(int column, const QRect &cell) const;
    /// Returns the column whose text is at `at`, or the nearest one in that line.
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
