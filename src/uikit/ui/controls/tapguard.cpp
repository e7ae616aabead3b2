#include "uikit/ui/controls/tapguard.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QPointer>
#include <QWidget>

namespace {

class Guard : public QObject {
public:
    explicit Guard(int delayMs) : QObject(qApp), m_delayMs(delayMs) { qApp->installEventFilter(this); }

    void start() { m_end.setRemainingTime(m_delayMs, Qt::PreciseTimer); }
    bool isGuarding() const { return !m_end.hasExpired(); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
            return m_ignoresTap = isGuarding();
        case QEvent::MouseButtonDblClick:
            return m_ignoresTap = m_ignoresTap || isGuarding();
        case QEvent::MouseButtonRelease:
            return std::exchange(m_ignoresTap, false);
        case QEvent::Show:
        case QEvent::Hide:
            if (watched->isWidgetType() && static_cast<QWidget *>(watched)->windowType() == Qt::Popup)
                start();
            return false;
        default:
            return false;
        }
    }

private:
    int m_delayMs;
    QDeadlineTimer m_end;
    bool m_ignoresTap = false; // a tap that began too early is ignored to its end
};

QPointer<Guard> guard;

} // namespace

void tapguard::setDelay(int milliseconds)
{
    delete guard;
    if (milliseconds > 0)
        guard = new Guard(milliseconds);
}

void tapguard::start()
{
    if (guard)
        guard->start();
}

bool tapguard::isGuarding() { return guard && guard->isGuarding(); }
