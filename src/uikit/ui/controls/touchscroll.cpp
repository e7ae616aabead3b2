#include "uikit/ui/controls/touchscroll.h"

#include "uikit/ui/forms/formfield.h"

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QEvent>
#include <QLayout>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPointer>
#include <QScrollBar>
#include <QScroller>
#include <QWindow>

TouchScroll::TouchScroll(QWidget *parent) : QScrollArea(parent)
{
    setFocusPolicy(Qt::NoFocus);
    setFrameShape(QFrame::NoFrame);
    setWidgetResizable(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    scrollByDragging(*this);
}

void TouchScroll::setPage(QWidget *page)
{
    setWidget(page);
    page->setAutoFillBackground(false);
}

void TouchScroll::resizeEvent(QResizeEvent *event)
{
    decideBar();
    QScrollArea::resizeEvent(event);
}

bool TouchScroll::eventFilter(QObject *watched, QEvent *event)
{
    const bool result = QScrollArea::eventFilter(watched, event);
    if (watched == widget() && event->type() == QEvent::LayoutRequest)
        decideBar();
    return result;
}

// Shows the scroll bar only if the page is higher than the area. With Qt's own policy, an area that was once too small
// would keep its bar when it is first shown large enough.
void TouchScroll::decideBar()
{
    if (!widget() || !widgetResizable()) // an owner that sizes the page also controls the scroll bar
        return;
    const int needed
        = widget()->layout() ? widget()->layout()->totalHeightForWidth(width()) : widget()->heightForWidth(width());
    const auto policy = needed > height() ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff;
    if (policy != verticalScrollBarPolicy())
        setVerticalScrollBarPolicy(policy);
}

namespace {

constexpr int tapReach = 16; // pixels that a tap may move, since a gloved finger is never quite still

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
            return !m_isForwarding && hold(static_cast<QMouseEvent &>(*event));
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
        // If Qt has created this event from a touch, the scroller moves the area already.
        if (m_isDragging && event.source() != Qt::MouseEventSynthesizedByQt) {
            m_area.horizontalScrollBar()->setValue(m_scrolled.x() - way.x());
            m_area.verticalScrollBar()->setValue(m_scrolled.y() - way.y());
        }
        return true;
    }

    /// Forwards the held press if it was a tap. Returns whether the release must be dropped.
    bool release()
    {
        const std::unique_ptr<QMouseEvent> press = std::move(m_press);
        if (m_isDragging)
            return true;
        const QPointer self = this;
        m_isForwarding = true;
        QApplication::sendEvent(m_area.viewport(), press.get());
        if (!self) // the press has closed the page
            return true;
        m_isForwarding = false;
        return false;
    }

    QAbstractScrollArea &m_area;
    std::unique_ptr<QMouseEvent> m_press; // the held press, until it proves to be a tap or a drag
    QPoint m_scrolled; // scroll position at the start of the press
    bool m_isDragging = false;
    bool m_isForwarding = false;
};

/// Recognises a drag that begins on a field or button of the page. These handle mouse events themselves, so this class
/// filters the events of the window before they arrive there.
class DragOnFields : public QObject {
public:
    explicit DragOnFields(QScrollArea &area) : QObject(&area), m_area(area) { area.installEventFilter(this); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (watched == &m_area) {
            if (event->type() == QEvent::Show || event->type() == QEvent::Hide)
                follow(event->type() == QEvent::Show ? m_area.window()->windowHandle() : nullptr);
            return false;
        }
        if (m_isForwarding)
            return false;
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            return press(static_cast<QMouseEvent &>(*event));
        case QEvent::MouseMove:
            return m_isPressed && move(static_cast<QMouseEvent &>(*event));
        case QEvent::MouseButtonRelease:
            return std::exchange(m_isPressed, false) && release();
        default:
            return false;
        }
    }

private:
    void follow(QWindow *window)
    {
        if (m_window)
            m_window->removeEventFilter(this);
        m_window = window;
        if (m_window)
            m_window->installEventFilter(this);
        m_isPressed = false;
        m_held.clear();
    }

    bool press(const QMouseEvent &event)
    {
        const QWidget *under = m_area.window()->childAt(event.position().toPoint());
        if (event.button() != Qt::LeftButton || m_area.verticalScrollBar()->maximum() == 0 || !under
            || !m_area.widget()->isAncestorOf(under) || QApplication::activePopupWidget())
            return false;
        const bool isButton = qobject_cast<const QAbstractButton *>(under);
        if (!isButton && !qobject_cast<const QLineEdit *>(under) && !qobject_cast<const QComboBox *>(under)
            && !qobject_cast<const FormField *>(under))
            return false;
        if (!m_isPressed) {
            m_held.clear();
            m_isDragging = false;
            m_pressedAt = event.globalPosition();
            m_focusBefore = QApplication::focusWidget();
            const auto *edit = qobject_cast<const QLineEdit *>(m_focusBefore);
            m_selectedBefore = edit && edit->hasSelectedText();
            m_scrolled = m_area.verticalScrollBar()->value();
        }
        m_isPressed = true;
        if (!isButton) // a button gets its press at once, so that it looks pressed
            m_held.emplace_back(event.clone());
        return !isButton;
    }

    bool move(const QMouseEvent &event)
    {
        const QPoint way = (event.globalPosition() - m_pressedAt).toPoint();
        if (!m_isDragging && way.manhattanLength() > tapReach) {
            m_isDragging = true;
            if (m_held.empty())
                releaseButton(event);
        }
        if (m_isDragging && event.source() != Qt::MouseEventSynthesizedByQt)
            m_area.verticalScrollBar()->setValue(m_scrolled - way.y());
        return m_isDragging || !m_held.empty();
    }

    bool release()
    {
        if (m_isDragging)
            return true;
        const QPointer self = this;
        for (const auto &event : std::exchange(m_held, {})) {
            if (self)
                forwardEvent(*event);
        }
        return !self;
    }

    void releaseButton(const QMouseEvent &event)
    {
        constexpr QPointF outside(-10'000, -10'000);
        QMouseEvent release(
            QEvent::MouseButtonRelease, outside, outside, Qt::LeftButton, Qt::NoButton, event.modifiers());
        forwardEvent(release);
        if (m_focusBefore)
            m_focusBefore->setFocus(Qt::OtherFocusReason);
        if (auto *edit = qobject_cast<QLineEdit *>(m_focusBefore); edit && m_selectedBefore)
            edit->selectAll(); // so that typing replaces the value instead of adding to it
    }

    void forwardEvent(QMouseEvent &event)
    {
        const QPointer self = this;
        m_isForwarding = true;
        QApplication::sendEvent(m_window, &event);
        if (self)
            m_isForwarding = false;
    }

    QScrollArea &m_area;
    QPointer<QWindow> m_window; // nullptr while the area is hidden
    // Presses not yet forwarded to the field under the pointer; empty for a button.
    std::vector<std::unique_ptr<QMouseEvent>> m_held;
    QPointF m_pressedAt;
    QPointer<QWidget> m_focusBefore;
    bool m_selectedBefore = false; // whether the text in m_focusBefore was selected
    int m_scrolled = 0; // scroll position at the start of the press
    bool m_isPressed = false;
    bool m_isDragging = false;
    bool m_isForwarding = false;
};

} // namespace

void scrollByDragging(QAbstractScrollArea &area)
{
    // A combo box calls this each time its list opens.
    for (const QObject *child : area.viewport()->children()) {
        if (dynamic_cast<const Drag *>(child))
            return;
    }
    new Drag(area);
    if (auto *page = qobject_cast<QScrollArea *>(&area))
        new DragOnFields(*page);
}
