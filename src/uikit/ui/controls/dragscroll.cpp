#include "uikit/ui/controls/dragscroll.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QMouseEvent>
#include <QPointer>
#include <QScrollBar>
#include <QScroller>

namespace {

constexpr int tapReach = 16; // a gloved finger does not keep quite still

class Drag : public QObject {
public:
    explicit Drag(QAbstractScrollArea &area) : QObject(area.viewport()), m_area(area)
    {
        area.viewport()->installEventFilter(this);
        QScroller::grabGesture(area.viewport(), QScroller::TouchGesture);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return !m_isHandingOn && hold(static_cast<QMouseEvent &>(*event));
        case QEvent::MouseMove:
            return m_press && move(static_cast<QMouseEvent &>(*event));
        case QEvent::MouseButtonRelease:
            return m_press && release();
        default:
            return false;
        }
    }

private:
    bool hold(const QMouseEvent &event)
    {
        if (event.button() != Qt::LeftButton)
            return false;
        m_press.reset(event.clone());
        m_isDragging = false;
        m_scrolled = {m_area.horizontalScrollBar()->value(), m_area.verticalScrollBar()->value()};
        return true;
    }

    bool move(const QMouseEvent &event)
    {
        const QPoint way = (event.globalPosition() - m_press->globalPosition()).toPoint();
        m_isDragging = m_isDragging || way.manhattanLength() > tapReach;
        // Where Qt makes mouse events of a finger's, the scroller moves the area already.
        if (m_isDragging && event.source() != Qt::MouseEventSynthesizedByQt) {
            m_area.horizontalScrollBar()->setValue(m_scrolled.x() - way.x());
            m_area.verticalScrollBar()->setValue(m_scrolled.y() - way.y());
        }
        return true;
    }

    /// Whether the release ends here, too.
    bool release()
    {
        const std::unique_ptr<QMouseEvent> press = std::move(m_press);
        if (m_isDragging)
            return true;
        const QPointer self = this;
        m_isHandingOn = true;
        QApplication::sendEvent(m_area.viewport(), press.get());
        if (!self) // what it opened has closed the page
            return true;
        m_isHandingOn = false;
        return false;
    }

    QAbstractScrollArea &m_area;
    std::unique_ptr<QMouseEvent> m_press; // as long as it may be a tap or a drag
    QPoint m_scrolled; // when it began
    bool m_isDragging = false;
    bool m_isHandingOn = false;
};

} // namespace

void scrollByDragging(QAbstractScrollArea &area)
{
    // A drop-down that opens again has it already.
    for (const QObject *child : area.viewport()->children()) {
        if (dynamic_cast<const Drag *>(child))
            return;
    }
    new Drag(area);
}
