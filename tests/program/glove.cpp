#include "glove.h"

#include "program.h"

#include <QAbstractButton>
#include <QTest>
#include <QTimer>

static constexpr int repeatsInASecond = 25;
static constexpr int shortestPauseMs = 2; // between two strikes, which would otherwise be one held key

Glove &Glove::at(const QString &title)
{
    m_title = title;
    return *this;
}

void Glove::hold(Events &events, Qt::Key key, const QString &text) const
{
    const auto send = [this, key, text](bool isPress, bool isRepeat) {
        QTest::simulateEvent(m_program.app.frame().windowHandle(), isPress, key, {}, text, isRepeat);
    };
    events << [=] { send(true, false); } << [=] {
        for (int i = 0; i < repeatsInASecond; ++i)
            send(true, true);
    } << [=] { send(false, false); };
}

/// Sends the events one after the other, even while a page that one of them has opened runs its own event loop.
void Glove::play(Events events)
{
    m_isPlaying = !events.isEmpty();
    if (!m_isPlaying)
        return;
    const auto event = events.takeFirst();
    QTimer::singleShot(shortestPauseMs, Qt::PreciseTimer, &m_program.app.frame(), [=, this] { play(events); });
    event();
}

Glove &Glove::act(const Events &events)
{
    m_program.hand.at(m_title).then([=, this] { play(events); });
    m_program.hand.at(SurveyorHand::anyPage).until("the key is let go", [this] { return !m_isPlaying; });
    return *this;
}

Glove &Glove::strike(Qt::Key key, const QString &text, int times)
{
    Events events;
    for (int i = 0; i < times; ++i)
        hold(events, key, text);
    return act(events);
}

Glove &Glove::write(const QString &text)
{
    Events events;
    for (const QChar character : text)
        hold(events, Qt::Key(character.toUpper().unicode()), character);
    return act(events);
}

Glove &Glove::reach(const QString &name)
{
    m_program.hand.at(m_title).until("the ring on " + name, [this, name] {
        if (m_isPlaying)
            return false;
        const QWidget *focus = QApplication::focusWidget();
        const auto *button = qobject_cast<const QAbstractButton *>(focus);
        if (focus && (focus->accessibleName() == name || (button && button->text() == name)))
            return true;
        // Not sent within this step: the hand would check for further steps in between, find none and stop.
        Events tab;
        hold(tab, Qt::Key_Tab, QStringLiteral("\t"));
        m_isPlaying = true;
        QTimer::singleShot(0, &m_program.app.frame(), [this, tab] { play(tab); });
        return false;
    });
    return *this;
}
