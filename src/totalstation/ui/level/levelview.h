#pragma once

#include "totalstation/levelbubble.h"

#include <QWidget>

/// The round bubble with a vial below it and one beside it. A bubble outside the tolerance is red and hollow.
class LevelView : public QWidget {
public:
    /// The sizes that the logic must compute its bubbles for.
    static constexpr int circleRadius = 450, vialDivision = 50;

    void showBubbles(const std::optional<CLevelBubbleLogic::Bubbles> &bubbles, bool isOutX, bool isOutY);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    std::optional<CLevelBubbleLogic::Bubbles> m_bubbles;
    bool m_isOutX = false;
    bool m_isOutY = false;
};
