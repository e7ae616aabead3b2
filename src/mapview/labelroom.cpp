#include "mapview/labelroom.h"

#include <algorithm>
#include <cmath>
#include <cstring>

static constexpr double cellPixels = 2;

LabelRoom::LabelRoom(const QSizeF &window, const QFont &font)
    : m_window(QPointF(0, 0), window),
      m_metrics(font),
      m_cells(
          0, 0, std::max(0, int(window.width() / cellPixels) + 1), std::max(0, int(window.height() / cellPixels) + 1)),
      m_isTaken(std::size_t(m_cells.width()) * m_cells.height())
{
}

QRectF LabelRoom::boundsOf(const MapLabel &label) const
{
    double width = 0;
    for (const QChar character : label.text) {
        double uncommon = 0;
        double &known = character.unicode() < m_widths.size() ? m_widths[character.unicode()] : uncommon;
        if (known == 0)
            known = m_metrics.horizontalAdvance(character);
        width += known;
    }
    const double height = m_metrics.height();
    const auto side = label.alignment.horizontal;
    const double before = side == scene::Alignment::End ? width : side == scene::Alignment::Middle ? width / 2 : 0;
    const bool standsThere = label.alignment.vertical == scene::Alignment::Bottom;
    return {label.at.x() - before, label.at.y() - (standsThere ? height : 0), width, height};
}

QRect LabelRoom::cellsOf(const QRectF &area) const
{
    const auto cell = [](const QPointF &pixel) {
        return QPoint(int(std::floor(pixel.x() / cellPixels)), int(std::floor(pixel.y() / cellPixels)));
    };
    return QRect(cell(area.topLeft()), cell(area.bottomRight())) & m_cells;
}

void LabelRoom::keepFree(const QRectF &area)
{
    const QRect cells = cellsOf(area);
    for (int row = cells.top(); row <= cells.bottom(); ++row)
        std::fill_n(m_isTaken.begin() + row * m_cells.width() + cells.left(), cells.width(), 1);
}

bool LabelRoom::isFree(const QRectF &area) const
{
    const QRect cells = cellsOf(area);
    for (int row = cells.top(); row <= cells.bottom(); ++row)
        if (std::memchr(m_isTaken.data() + row * m_cells.width() + cells.left(), 1, std::size_t(cells.width())))
            return false;
    return true;
}

bool LabelRoom::isInWindow(const std::vector<MapLabel> &labels) const
{
    return std::ranges::all_of(labels, [this](const MapLabel &label) { return m_window.contains(boundsOf(label)); });
}

bool LabelRoom::take(const std::vector<MapLabel> &labels)
{
    const auto fits = [this](const MapLabel &label) { return isFree(spaced(boundsOf(label))); };
    if (!std::ranges::all_of(labels, fits) || !isInWindow(labels))
        return false;
    for (const MapLabel &label : labels)
        keepFree(boundsOf(label));
    return true;
}
