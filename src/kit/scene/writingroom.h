#pragma once
#include "kit/scene/labels.h"

#include <vector>

namespace scene {

/// The places of a window that writing has taken. Sizes are estimated: measuring thousands of texts takes too long.
class WritingRoom {
public:
    explicit WritingRoom(const QRectF &area);
    /// False, and nothing is taken, when the text would cover another.
    bool take(const QPointF &at, const QString &text, const Labels::Look &look);

private:
    QPointF m_corner;
    QRect m_cells;
    std::vector<bool> m_isTaken;
};

} // namespace scene
