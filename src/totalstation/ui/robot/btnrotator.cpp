#include "totalstation/ui/robot/btnrotator.h"

#include <QMouseEvent>

CBtnRotator::CBtnRotator(T2 &station, t2::Direction direction, QWidget *parent)
    : CBtn(parent),
      m_station(station),
      m_direction(direction)
{
}

void CBtnRotator::mousePressEvent(QMouseEvent *event)
{
    constexpr int fullSpeedCount = 100;
    m_station.startRotator(m_direction, event->type() == QEvent::MouseButtonDblClick ? fullSpeedCount : 1);
    CBtn::mousePressEvent(event);
}

void CBtnRotator::mouseReleaseEvent(QMouseEvent *event)
{
    m_station.stopRotator();
    CBtn::mouseReleaseEvent(event);
}
