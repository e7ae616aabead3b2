#pragma once

#include "totalstation/t2.h"
#include "uikit/ui/controls/btn.h"

/// Turns the instrument while it is held; after a double tap at full speed. No window has one yet.
class CBtnRotator : public CBtn {
public:
    CBtnRotator(T2 &station, t2::Direction direction, QWidget *parent = nullptr);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    T2 &m_station;
    t2::Direction m_direction;
};
