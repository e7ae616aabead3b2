#include "uikit/ui/controls/tapguard.h"

#include "foundation/text.h"
#include "text_uikit.h"
#include "uikit/ui/controls/keypad.h"
#include "uikit/ui/controls/passingnotice.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QTimer>

#include <cmath>
#include <deque>

namespace {

bool repeats(int key)
{
    return key == Qt::Key_Backspace || (key >= Qt::Key_Left && key <= Qt::Key_Down) || key == Qt::Key_PageUp
        || key == Qt::Key_PageDown;
}

bool goesOn(int key) { return key == Qt::Key_Tab || key == Qt::Key_Backtab; }

bool isModifier(int key) { return key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock; }

bool endsText(int key) { return key == Qt::Key_Return || key == Qt::Key_Enter || goesOn(key); }

bool typesCharacter(const QKeyEvent &press) { return !press.text().isEmpty() && press.text().front().isPrint(); }

/// Where it is not typed into a field, it may be a shortcut.
bool mayBeShortcut(const QKeyEvent &press)
{
    return typesCharacter(press) && press.text().front().isLetterOrNumber() && !(press.modifiers() & Qt::AltModifier);
}

/// Lists and drop-downs look for what is typed, and a calculator reckons with it.
bool usesText(const QWidget *widget)
{
    bool isTaken = qobject_cast<const QAbstractItemView *>(widget) || qobject_cast<const QComboBox *>(widget);
    for (; widget && !isTaken; widget = widget->parentWidget())
        isTaken = widget->property(tapguard::takesText).toBool();
    return isTaken;
}

class Guard;
QPointer<Guard> guard;

class Guard : public QObject {
public:
    explicit Guard(int delayMs) : QObject(qApp), m_delayMs(delayMs)
    {
        m_quiet.setSingleShot(true);
        m_quiet.setTimerType(Qt::PreciseTimer);
        connect(&m_quiet, &QTimer::timeout, this, &Guard::endQuiet);
        m_astray.setSingleShot(true);
        connect(&m_astray, &QTimer::timeout, this, &Guard::tellAstray);
        qApp->installEventFilter(this);
    }

    void startForTaps() { begin(m_tapsEnd); }
    void startForSecondTap() { begin(m_secondTapEnd, 3); }
    void start()
    {
        if (!m_typingEnd.hasExpired())
            loseEntry(pauseInEntry);
        else if (!m_lostEnd.hasExpired())
            loseEntry(m_lostPause);
        begin(m_tapsEnd);
        begin(m_keysEnd, std::exchange(m_hasWaited, false) ? 1 - quietAfterShortcut : 1);
        m_mayRepeat = false;
        m_shortcuts.clear();
        m_typedAt = 0;
    }
    void keyWasUnused()
    {
        if (m_hasTypedAstray)
            loseEntry(pauseInEntry);
    }
    bool isGuarding() const { return !m_tapsEnd.hasExpired() || !m_secondTapEnd.hasExpired(); }
    bool isSecondStrike() const { return m_isSecondStrike; }
    bool isReadyForKeys() const
    {
        return m_keysEnd.hasExpired() && m_strikeEnd.hasExpired() && m_lostEnd.hasExpired() && m_shortcuts.empty()
            && m_rowEnd.hasExpired();
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MouseButtonPress:
            // It comes to the window first. On its way to the button it moves the focus, which may close the key pad:
            // that is no reason to ignore this very tap.
            if (!watched->isWindowType() && m_isTapOnItsWay)
                return false;
            letShortcutsAct();
            if (!guard)
                return true;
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
            if (!watched->isWindowType() || std::exchange(m_isActing, false))
                return false;
            return !takes(*static_cast<QKeyEvent *>(event)) || waits(*watched, *static_cast<QKeyEvent *>(event));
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
    /// How long a character waits for the next one before it acts as a shortcut, in delays.
    static constexpr double quietAfterShortcut = 0.6;
    /// No finger is as fast as a barcode scanner.
    static constexpr double pauseOfMachine = 0.15;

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
    void loseEntry(int pause)
    {
        m_lostPause = pause;
        begin(m_lostEnd, pause);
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
        if (m_lostEnd.hasExpired() && !isEntry) {
            if (key == m_struck && !m_bounceEnd.hasExpired() && mayBeShortcut(press)
                && !usesText(QApplication::focusWidget())) {
                noteBounce(press);
                return false;
            }
            if (isTextAstray(press))
                loseText(press);
            else if (!mayBeShortcut(press))
                letShortcutsAct();
        }
        if (!m_lostEnd.hasExpired()) {
            if (types) {
                loseEntry(m_lostPause);
                noteAstray(press.text());
            }
            return false;
        }
        const bool isSameStrike = key == m_struck && !m_strikeEnd.hasExpired();
        const bool isOnSomethingNew = !m_keysEnd.hasExpired() || (isSameStrike && !m_mayRepeat); // which came meanwhile
        if (isOnSomethingNew) {
            if (!isEntry || isSameStrike) {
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
        m_isSecondStrike = isSameStrike;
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

    // ---- Text that arrives where no field has the focus, from a scanner or a typist who looks at his notes

    /// Its characters would be shortcuts, and the Enter at its end would measure. Two keys may be struck quickly on
    /// purpose, but not three, nor any two at the pace of a machine.
    bool isTextAstray(const QKeyEvent &press)
    {
        const bool isByMachine = follows(press, pauseOfMachine) && press.key() != m_struck;
        if (!follows(press, 1))
            m_inRow = 0;
        if (endsText(press.key()))
            return isByMachine || m_inRow > 1;
        if (!typesCharacter(press))
            return false;
        m_typedAt = press.timestamp();
        if (usesText(QApplication::focusWidget()))
            return false;
        if (!mayBeShortcut(press))
            return isByMachine || (m_inRow > 0 && press.key() == Qt::Key_Space);
        begin(m_rowEnd);
        return ++m_inRow > 2 || isByMachine;
    }
    /// By the clock of the keyboard: the program may have been busy.
    bool follows(const QKeyEvent &press, double delays) const
    {
        return m_typedAt > 0 && double(press.timestamp()) < double(m_typedAt) + delays * m_delayMs;
    }

    void loseText(const QKeyEvent &press)
    {
        m_isAstrayTold = typesCharacter(press) || !m_shortcuts.empty();
        for (const Shortcut &shortcut : std::exchange(m_shortcuts, {}))
            noteAstray(shortcut.typed);
        loseEntry(pauseInEntry);
    }

    /// True: it is kept back until nothing follows.
    bool waits(QObject &window, const QKeyEvent &press)
    {
        const QWidget *focus = QApplication::focusWidget();
        if (!mayBeShortcut(press) || KeyPadPanel::canTypeInto(focus) || usesText(focus))
            return false;
        m_shortcuts.push_back({&window, press.key(), press.modifiers(), press.text(), press.text()});
        listen(int(m_delayMs * quietAfterShortcut));
        return true;
    }
    void listen(int milliseconds)
    {
        m_listening.start();
        m_quiet.start(milliseconds);
    }
    /// What came while the program was busy has not been heard yet.
    void endQuiet()
    {
        constexpr int shortWhileMs = 50;
        m_listening.elapsed() > m_quiet.interval() + shortWhileMs ? listen(shortWhileMs) : letShortcutsAct();
    }

    void noteBounce(const QKeyEvent &press)
    {
        m_typedAt = press.timestamp();
        ++m_inRow; // 22 looks the same, and the Enter after it must not measure
        if (!m_shortcuts.empty())
            m_shortcuts.back().typed += press.text();
    }

    /// One that opens something takes the place of those after it.
    void letShortcutsAct()
    {
        const QPointer<Guard> self(this); // what opens may outlast it
        while (self && !m_shortcuts.empty()) {
            const Shortcut shortcut = m_shortcuts.front();
            m_shortcuts.pop_front();
            if (!shortcut.window)
                continue;
            QKeyEvent press(QEvent::KeyPress, shortcut.key, shortcut.modifiers, shortcut.text);
            m_isActing = m_hasWaited = true;
            QCoreApplication::sendEvent(shortcut.window, &press);
            if (self)
                m_isActing = m_hasWaited = false;
        }
    }

    void noteAstray(const QString &text)
    {
        if (!m_isAstrayTold)
            return;
        m_astrayText += text;
        m_astray.start(m_delayMs);
    }

    void tellAstray()
    {
        constexpr int mostShown = 24;
        m_isAstrayTold = false;
        QString text = std::exchange(m_astrayText, {});
        if (text.size() > mostShown)
            text = text.left(mostShown) + u'…';
        PassingNotice::say(CLoadStr(text::TypedAstray).arg(text), PassingNotice::Caution);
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
    int m_lostPause = 1;
    bool m_hasTyped = false; // the last key typed into a field
    bool m_endedEntry = false; // the one before it did
    bool m_hasTypedAstray = false; // the last key typed a character, but into no field

    struct Shortcut {
        QPointer<QObject> window;
        int key;
        Qt::KeyboardModifiers modifiers;
        QString text;
        QString typed; // with the strikes that did not count
    };
    std::deque<Shortcut> m_shortcuts; // that may still turn out to be text
    QTimer m_quiet;
    QElapsedTimer m_listening; // since it was started
    bool m_isActing = false; // the next key comes from there
    bool m_hasWaited = false; // what appears now was called for a moment ago
    quint64 m_typedAt = 0; // the last character that no field took; 0 before it
    int m_inRow = 0; // so many came in quick succession
    QDeadlineTimer m_rowEnd; // until then another one would join them
    bool m_isAstrayTold = false; // text is arriving now, and what it was will be told
    QString m_astrayText;
    QTimer m_astray;
};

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
