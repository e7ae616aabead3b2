#include "uikit/ui/controls/tapguard.h"

#include "uikit/ui/controls/keypad.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QPointer>

namespace {

bool repeats(int key)
{
    return key == Qt::Key_Backspace || key == Qt::Key_Delete || (key >= Qt::Key_Left && key <= Qt::Key_Down)
        || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
}

/// Filters the events of native windows: what is ignored there reaches none of their widgets.
class Guard : public QObject {
public:
    explicit Guard(int delayMs) : QObject(qApp), m_delayMs(delayMs) { qApp->installEventFilter(this); }

    void startForTaps() { m_tapsEnd.setRemainingTime(m_delayMs, Qt::PreciseTimer); }
    void start()
    {
        startForTaps();
        m_keysEnd = m_tapsEnd;
        m_isNew = true;
    }
    bool isGuarding() const { return !m_tapsEnd.hasExpired(); }
    bool isReadyForKeys() const { return m_keysEnd.hasExpired() && m_strikeEnd.hasExpired(); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        const bool isOfPopup = watched->isWidgetType() && static_cast<QWidget *>(watched)->windowType() == Qt::Popup;
        if (isOfPopup && (event->type() == QEvent::Show || event->type() == QEvent::Hide))
            start();
        if (!watched->isWindowType())
            return false;
        switch (event->type()) {
        case QEvent::MouseButtonPress:
            return m_ignoresTap = !m_tapsEnd.hasExpired();
        case QEvent::MouseButtonDblClick:
            return m_ignoresTap = m_ignoresTap || !m_tapsEnd.hasExpired();
        case QEvent::MouseButtonRelease: // a tap that began too early is ignored to its end
            return std::exchange(m_ignoresTap, false);
        case QEvent::KeyPress:
            return !takes(*static_cast<QKeyEvent *>(event));
        case QEvent::KeyRelease:
            if (static_cast<QKeyEvent *>(event)->key() == m_struck)
                beginStrike();
            return false;
        default:
            return false;
        }
    }

private:
    void beginStrike() { m_strikeEnd.setRemainingTime(m_delayMs, Qt::PreciseTimer); }

    bool takes(const QKeyEvent &press)
    {
        const int key = press.key();
        const bool isSameStrike = key == m_struck && !m_strikeEnd.hasExpired(); // probably one press with a thick glove
        const bool isOnSomethingNew = !m_keysEnd.hasExpired() || (isSameStrike && m_isNew);
        if (press.isAutoRepeat())
            return !isOnSomethingNew && repeats(key);
        const bool types = !press.text().isEmpty() && press.text().front().isPrint();
        const bool beginsEntry = types && !isSameStrike && KeyPadPanel::canTypeInto(QApplication::focusWidget());
        if (isOnSomethingNew && !beginsEntry)
            return false;
        m_keysEnd = {}; // whoever starts to type into a field has seen it
        m_isNew = false;
        m_struck = key;
        beginStrike();
        return true;
    }

    int m_delayMs;
    QDeadlineTimer m_tapsEnd;
    QDeadlineTimer m_keysEnd;
    QDeadlineTimer m_strikeEnd;
    int m_struck = 0;
    bool m_isNew = false; // something new has appeared since the last accepted key
    bool m_ignoresTap = false;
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

void tapguard::startForTaps()
{
    if (guard)
        guard->startForTaps();
}

bool tapguard::isGuarding() { return guard && guard->isGuarding(); }

bool tapguard::isReadyForKeys() { return !guard || guard->isReadyForKeys(); }
