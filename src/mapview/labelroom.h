#pragma once

#include "mapview/maphost.h"

#include <QFontMetricsF>

#include <array>
#include <cstdint>

/// Hands out the room of a window to texts, first come first served. Texts that overlap or are cut by the window's edge
/// would read as other numbers, so they get none.
class LabelRoom {
public:
    /// Texts keep `spacing` pixels from each other.
    LabelRoom(const QSizeF &window, const QFont &font, double spacing);

    void keepFree(const QRectF &area);
    /// A quick test: when false, no text beside that point can fit.
    bool hasRoomAt(const QPointF &point) const;
    /// Nothing of what is kept free lies under the text.
    bool isClear(const MapLabel &label) const { return isFree(boundsOf(label)); }
    bool isInWindow(const std::vector<MapLabel> &labels) const;
    /// Takes the room for all of them, or for none.
    bool take(const std::vector<MapLabel> &labels);

private:
    QRectF boundsOf(const MapLabel &label) const;
    QRect cellsOf(const QRectF &area) const;
    bool isFree(const QRectF &area) const;

    QRectF m_window;
    QFontMetricsF m_metrics;
    double m_spacing;
    QRect m_cells;
    std::vector<std::uint8_t> m_isTaken; // by cell, row after row
    mutable std::array<double, 256> m_widths{}; // of the common characters, measured when first needed
};
