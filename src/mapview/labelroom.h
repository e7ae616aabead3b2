#pragma once

#include "mapview/maphost.h"

#include <QFontMetricsF>

#include <array>
#include <cstdint>

/// Hands out the room of a window to texts, first come first served. Texts that overlap or are cut by the window's edge
/// would read as other numbers, so they get none.
class LabelRoom {
public:
    LabelRoom(const QSizeF &window, const QFont &font);

    /// Texts keep so many pixels from each other from now on.
    void setSpacing(double spacing) { m_spacing = spacing; }
    void keepFree(const QRectF &area);
    /// A point under another one's text gets none of its own: nobody could tell which is whose.
    bool isUnderText(const QPointF &point) const { return !isFree({point, QSizeF(0, 0)}); }
    /// A quick test for crowds: when false, hardly any text beside that point can fit.
    bool hasRoomAt(const QPointF &point) const { return isFree(spaced({point, QSizeF(0, 0)})); }
    /// Nothing of what is kept free lies under the text.
    bool isClear(const MapLabel &label) const { return isFree(boundsOf(label)); }
    bool isInWindow(const std::vector<MapLabel> &labels) const;
    /// Takes the room for all of them, or for none.
    bool take(const std::vector<MapLabel> &labels);

private:
    QRectF boundsOf(const MapLabel &label) const;
    /// Two numbers side by side need more between them than two above each other.
    QRectF spaced(const QRectF &area) const
    {
        return area.adjusted(-2 * m_spacing, -m_spacing / 2, 2 * m_spacing, m_spacing / 2);
    }
    QRect cellsOf(const QRectF &area) const;
    bool isFree(const QRectF &area) const;

    QRectF m_window;
    QFontMetricsF m_metrics;
    double m_spacing = 0;
    QRect m_cells;
    std::vector<std::uint8_t> m_isTaken; // by cell, row after row
    mutable std::array<double, 256> m_widths{}; // of the common characters, measured when first needed
};
