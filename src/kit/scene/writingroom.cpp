#include "kit/scene/writingroom.h"

#include <algorithm>

namespace scene {

static constexpr double cellPixels = 4;
static constexpr double letterWidth = 0.55; // of the height

static QRect cellsOf(const QRectF &box) { return QRectF(box.topLeft() / cellPixels, box.size() / cellPixels).toRect(); }

WritingRoom::WritingRoom(const QRectF &area)
    : m_corner(area.topLeft()),
      m_cells(cellsOf({{}, area.size()})),
      m_isTaken(std::size_t(m_cells.width()) * std::size_t(m_cells.height()))
{
}

bool WritingRoom::take(const QPointF &at, const QString &text, const Labels::Look &look)
{
    const QSizeF size(letterWidth * look.pixels * double(text.size()), look.pixels);
    const QPointF toCorner(size.width() * int(look.alignment.horizontal) / 2,
        size.height() * (Alignment::Top - look.alignment.vertical) / 2);
    const QRect cells = cellsOf({at - toCorner - m_corner, size}) & m_cells;
    const auto row = [&](int y) { return m_isTaken.begin() + y * m_cells.width() + cells.left(); };
    for (int y = cells.top(); y <= cells.bottom(); ++y)
        if (std::find(row(y), row(y) + cells.width(), true) != row(y) + cells.width())
            return false;
    for (int y = cells.top(); y <= cells.bottom(); ++y)
        std::fill_n(row(y), cells.width(), true);
    return true;
}

} // namespace scene
