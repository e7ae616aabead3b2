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
        if (!m_typingEnd.hasExpired())
            loseEntry(pauseInEntry);
        else if (!m_lostEnd.hasExpired())
            loseEntry(m_lostPause);
        begin(m_tapsEnd);
        begin(m_keysEnd);
        m_mayRepeat = false;
    }
    void keyWasUnused()
    {
        if (m_hasTypedAstray)
            loseEntry(pauseInEntry);
    }
    bool isGuarding() const { return !m_tapsEnd.hasExpired(); }
    bool isReadyForKeys() const { return m_keysEnd.hasExpired() && m_strikeEnd.hasExpired() && m_lostEnd.hasExpired(); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
            m_ignoresTap = isGuarding();
            if (!m_ignoresTap)
                m_typingEnd = m_lostEnd = {}; // whoever taps has seen what is there
            return m_ignoresTap;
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
    /// The longest one between two characters of an entry, in delays.
    static constexpr int pauseInEntry = 3;

    void begin(QDeadlineTimer &end, double delays = 1) const
    {
        end.setRemainingTime(qint64(m_delayMs * delays), Qt::PreciseTimer);
    }
    void beginStrike()
    {
        begin(m_strikeEnd);
        begin(m_bounceEnd, 0.5);
    }
    /// What is left of a number would be another number, and its Enter would press a button.
    void loseEntry(int pause)
    {
        m_lostPause = pause;
        begin(m_lostEnd, pause);
    }

    bool takes(const QKeyEvent &press)
    {
        const int key = press.key();
        if (press.isAutoRepeat())
            return key == m_down && m_mayRepeat && repeats(key);
        m_down = 0;
        const bool types = !press.text().isEmpty() && press.text().front().isPrint();
        if (!m_lostEnd.hasExpired()) {
            if (types)
                loseEntry(m_lostPause);
            return false;
        }
        const bool isEntry = types && KeyPadPanel::canTypeInto(QApplication::focusWidget());
        if (!m_keysEnd.hasExpired()) {
            if (!isEntry || (key == m_struck && !m_strikeEnd.hasExpired())) {
                if (types)
                    loseEntry(1);
                return false;
            }
            m_keysEnd = {}; // whoever begins an entry has seen the field
        }
        // Tab after an entry leads to where the next one is typed; else it is used to walk on quickly.
        const bool isOneStep = !types && !repeats(key) && (!goesOn(key) || m_endedEntry);
        if (isOneStep && key == m_struck && !m_bounceEnd.hasExpired())
            return false;
        m_endedEntry = std::exchange(m_hasTyped, isEntry);
        m_hasTypedAstray = types && !isEntry;
        if (isEntry)
            begin(m_typingEnd, pauseInEntry);
        else if (!repeats(key))
            m_typingEnd = {};
        m_struck = m_down = key;
        m_mayRepeat = true;
        beginStrike();
        return true;
    }

    void release(const QKeyEvent &release)
    {
        if (release.isAutoRepeat() || release.key() != m_down)
            return;
        m_down = 0;
        beginStrike();
    }

    int m_delayMs;
    QDeadlineTimer m_tapsEnd;
    bool m_ignoresTap = false; // a tap that began too early is ignored to its end

    QDeadlineTimer m_keysEnd;
    QDeadlineTimer m_strikeEnd; // until then the same key on something new is the same strike
    QDeadlineTimer m_bounceEnd; // and on the same thing
    int m_struck = 0;
    int m_down = 0; // the key that is held, unless it was ignored
    bool m_mayRepeat = false; // nothing new has appeared since it went down

    QDeadlineTimer m_typingEnd; // until then the entry may go on
    QDeadlineTimer m_lostEnd; // until then what is typed belongs to an entry that has lost its field, or found none
    int m_lostPause = 1;
    bool m_hasTyped = false; // the last key typed into a field
    bool m_endedEntry = false; // the one before it did
    bool m_hasTypedAstray = false; // the last key typed a character, but into no field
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

void tapguard::keyWasUnused()
{
    if (guard)
        guard->keyWasUnused();
}

bool tapguard::isGuarding() { return guard && guard->isGuarding(); }
bool tapguard::isReadyForKeys() { return !guard || guard->isReadyForKeys(); }
