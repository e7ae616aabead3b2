#include "uikit/ui/controls/tapguard.h"

#include "uikit/ui/controls/keypad.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QWidget>

namespace {

bool repeats(int key)
{
    return key == Qt::Key_Backspace || (key >= Qt::Key_Left && key <= Qt::Key_Down) || key == Qt::Key_PageUp
        || key == Qt::Key_PageDown;
}

bool goesOn(int key) { return key == Qt::Key_Tab || key == Qt::Key_Backtab; }

class Guard : public QObject {
public:
    explicit Guard(int delayMs) : QObject(qApp), m_delayMs(delayMs) { qApp->installEventFilter(this); }

    void startForTaps() { begin(m_tapsEnd); }
    void start()
    {
        const bool isEntering = m_hasTyped && !m_strikeEnd.hasExpired();
        m_cutsEntry = isEntering || (m_cutsEntry && !m_keysEnd.hasExpired());
        begin(m_tapsEnd);
        begin(m_keysEnd);
        m_mayRepeat = false;
    }
    bool isGuarding() const { return !m_tapsEnd.hasExpired(); }
    bool isReadyForKeys() const { return m_keysEnd.hasExpired() && m_strikeEnd.hasExpired(); }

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
        case QEvent::KeyPress: // each comes to the window first, and only once
            return watched->isWindowType() && !takes(*static_cast<QKeyEvent *>(event));
        case QEvent::KeyRelease:
            if (watched->isWindowType())
                release(*static_cast<QKeyEvent *>(event));
            return false;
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
    void begin(QDeadlineTimer &end) const { end.setRemainingTime(m_delayMs, Qt::PreciseTimer); }

    bool takes(const QKeyEvent &press)
    {
        const int key = press.key();
        if (press.isAutoRepeat())
            return key == m_down && m_mayRepeat && repeats(key);
        m_down = 0;
        const bool types = !press.text().isEmpty() && press.text().front().isPrint();
        const bool isEntry = types && KeyPadPanel::canTypeInto(QApplication::focusWidget());
        const bool isSameStrike = key == m_struck && !m_strikeEnd.hasExpired();
        if (!m_keysEnd.hasExpired()) {
            if (!isEntry || isSameStrike || m_cutsEntry) {
                if (types) { // what is left of a number would be another number
                    m_cutsEntry = true;
                    begin(m_keysEnd);
                }
                return false;
            }
            m_keysEnd = {}; // whoever begins an entry has seen the field
        }
        // Tab after an entry leads to where the next one is typed; else it is used to walk on quickly.
        const bool isOneStep = !types && !repeats(key) && (!goesOn(key) || m_endedEntry);
        if (isOneStep && isSameStrike)
            return false;
        m_endedEntry = std::exchange(m_hasTyped, isEntry);
        m_struck = m_down = key;
        m_mayRepeat = true;
        begin(m_strikeEnd);
        return true;
    }

    void release(const QKeyEvent &release)
    {
        if (release.isAutoRepeat() || release.key() != m_down)
            return;
        m_down = 0;
        begin(m_strikeEnd);
    }

    int m_delayMs;
    QDeadlineTimer m_tapsEnd;
    bool m_ignoresTap = false; // a tap that began too early is ignored to its end

    QDeadlineTimer m_keysEnd;
    QDeadlineTimer m_strikeEnd; // until then the same key again is the same strike
    int m_struck = 0;
    int m_down = 0; // the key that is held, unless it was ignored
    bool m_mayRepeat = false; // nothing new has appeared since it went down
    bool m_hasTyped = false; // the last key typed into a field
    bool m_endedEntry = false; // the one before it did
    bool m_cutsEntry = false; // what is typed now began elsewhere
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
