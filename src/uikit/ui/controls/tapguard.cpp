#include "uikit/ui/controls/tapguard.h"

#include "uikit/ui/controls/keypad.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QPointer>

#include <cmath>

namespace {

bool repeats(int key)
{
    return key == Qt::Key_Backspace || (key >= Qt::Key_Left && key <= Qt::Key_Down) || key == Qt::Key_PageUp
        || key == Qt::Key_PageDown;
}

bool goesOn(int key) { return key == Qt::Key_Tab || key == Qt::Key_Backtab; }

bool isModifier(int key) { return key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock; }

bool typesCharacter(const QKeyEvent &press) { return !press.text().isEmpty() && press.text().front().isPrint(); }

class Guard : public QObject {
public:
    explicit Guard(int delayMs) : QObject(qApp), m_delayMs(delayMs) { qApp->installEventFilter(this); }

    void startForTaps() { begin(m_tapsEnd); }
    void startForSecondTap() { begin(m_secondTapEnd, 3); }
    void start()
    {
        if (!m_typingEnd.hasExpired() || !m_lostEnd.hasExpired())
            loseEntry();
        begin(m_tapsEnd);
        begin(m_keysEnd);
        m_mayRepeat = false;
    }
    void keyWasUnused()
    {
        if (m_hasTypedAstray)
            loseEntry();
    }
    bool isGuarding() const { return !m_tapsEnd.hasExpired() || !m_secondTapEnd.hasExpired(); }
    bool isSecondStrike() const { return m_isSecondStrike; }
    bool isReadyForKeys() const { return m_keysEnd.hasExpired() && m_strikeEnd.hasExpired() && m_lostEnd.hasExpired(); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
            // It comes to the window first. On its way to the button it moves the focus, which may close the key pad:
            // that is no reason to ignore this very tap.
            if (!watched->isWindowType() && m_isTapOnItsWay)
                return false;
            m_isSecondStrike = false;
            m_ignoresTap = !m_tapsEnd.hasExpired() || isSecondTap(*static_cast<QMouseEvent *>(event));
            m_isTapOnItsWay = watched->isWindowType() && !m_ignoresTap;
            if (!m_ignoresTap)
                m_typingEnd = m_lostEnd = {}; // whoever taps has seen what is there
            return m_ignoresTap;
        case QEvent::MouseButtonDblClick:
            if (!watched->isWindowType() && m_isTapOnItsWay)
                return false;
            return m_ignoresTap = m_ignoresTap || !m_tapsEnd.hasExpired();
        case QEvent::MouseButtonRelease:
            m_isTapOnItsWay = false;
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
    /// Also remembers where it fell, unless it is one.
    bool isSecondTap(const QMouseEvent &press)
    {
        constexpr double finger = 48;
        const QPointF place = press.globalPosition(), apart = place - m_lastTap;
        if (!m_secondTapEnd.hasExpired() && std::hypot(apart.x(), apart.y()) < finger)
            return true;
        m_secondTapEnd = {};
        m_lastTap = place;
        return false;
    }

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
    void loseEntry()
    {
        constexpr int longestPause = 3; // between two characters, in delays
        begin(m_lostEnd, longestPause);
    }

    bool takes(const QKeyEvent &press)
    {
        const int key = press.key();
        if (isModifier(key) || key == Qt::Key_AltGr) {
            m_hasTypedAstray = false; // a part of the next character, so nobody need use it
            return true;
        }
        if (isStillHeld(press))
            return key == m_down && m_mayRepeat && repeats(key);
        m_down = 0;
        const bool types = typesCharacter(press);
        const bool isEntry = types && KeyPadPanel::canTypeInto(QApplication::focusWidget());
        if (!m_lostEnd.hasExpired()) {
            if (types)
                loseEntry();
            return false;
        }
        const bool isSameStrike = key == m_struck && !m_strikeEnd.hasExpired();
        const bool isOnSomethingNew = !m_keysEnd.hasExpired() || (isSameStrike && !m_mayRepeat); // which came meanwhile
        if (isOnSomethingNew) {
            if (!isEntry || isSameStrike) {
                if (types)
                    begin(m_lostEnd);
                return false;
            }
            m_keysEnd = {}; // whoever begins an entry has seen the field
        }
        // Tab after an entry leads to where the next one is typed; else it is used to walk on quickly.
        const bool isOneStep = !types && !repeats(key) && (!goesOn(key) || m_endedEntry);
        if (isOneStep && key == m_struck && !m_bounceEnd.hasExpired())
            return false;
        m_isSecondStrike = isSameStrike;
        m_endedEntry = std::exchange(m_hasTyped, isEntry);
        m_hasTypedAstray = types && !isEntry;
        if (isEntry)
            begin(m_typingEnd, 3);
        else if (!repeats(key))
            m_typingEnd = {};
        m_struck = m_down = key;
        m_mayRepeat = true;
        beginStrike();
        return true;
    }

    /// X11 lets a held key go and strikes it again at the same moment. When that comes in two pieces, Qt takes it for a
    /// new strike. No finger is that fast.
    bool isStillHeld(const QKeyEvent &press)
    {
        constexpr quint64 soonestRepeatMs = 200;
        const bool isStruckAgain
            = press.key() == m_held && press.timestamp() == m_letGoAt && m_letGoAt >= m_heldSince + soonestRepeatMs;
        if (isStruckAgain)
            m_down = m_letGo;
        if (press.isAutoRepeat() || isStruckAgain)
            return true;
        m_held = press.key();
        m_heldSince = press.timestamp();
        return false;
    }
    void release(const QKeyEvent &release)
    {
        if (release.isAutoRepeat())
            return;
        m_letGoAt = release.timestamp();
        m_letGo = release.key() == m_down ? std::exchange(m_down, 0) : 0;
        if (!m_letGo)
            return;
        beginStrike();
        if (m_letGoAt >= m_heldSince + quint64(m_delayMs)) // in a thick glove, which trembles more slowly than a typist
            begin(m_bounceEnd);
    }

    int m_delayMs;
    QDeadlineTimer m_tapsEnd;
    QDeadlineTimer m_secondTapEnd;
    QPointF m_lastTap;
    bool m_ignoresTap = false; // a tap that began too early is ignored to its end
    bool m_isTapOnItsWay = false; // from the window to what lies there

    QDeadlineTimer m_keysEnd;
    QDeadlineTimer m_strikeEnd; // until then the same key on something new is the same strike
    QDeadlineTimer m_bounceEnd; // and on the same thing
    int m_struck = 0;
    bool m_isSecondStrike = false;
    int m_down = 0; // the key that is held, unless it was ignored
    int m_letGo = 0; // the same at the last release
    quint64 m_letGoAt = 0; // by the clock of the keyboard, as the next one
    quint64 m_heldSince = 0;
    int m_held = 0; // the last key that went down, also when it was ignored
    bool m_mayRepeat = false; // nothing new has appeared since it went down

    QDeadlineTimer m_typingEnd; // until then the entry may go on
    QDeadlineTimer m_lostEnd; // until then what is typed belongs to an entry that has lost its field, or found none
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

void tapguard::startForSecondTap()
{
    if (guard)
        guard->startForSecondTap();
}

void tapguard::keyWasUnused()
{
    if (guard)
        guard->keyWasUnused();
}

bool tapguard::isSecondStrike() { return guard && guard->isSecondStrike(); }
bool tapguard::isGuarding() { return guard && guard->isGuarding(); }
bool tapguard::isReadyForKeys() { return !guard || guard->isReadyForKeys(); }
