#include "surveyorhand.h"

#include "shell/ui/mainframe.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/pagestack.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QTest>
#include <QTimer>

namespace {

constexpr int pauseMs = 5;
constexpr int mostWaits = 6000; // 30 seconds for one step, also on a loaded machine

} // namespace

SurveyorHand::SurveyorHand(CMainFrame &frame) : m_frame(frame) { }

CXGDialog *SurveyorHand::top() const { return m_frame.pages().top(); }

SurveyorHand &SurveyorHand::add(const QString &what, std::function<bool()> act)
{
    m_steps.append({m_title, what, std::move(act)});
    return *this;
}

SurveyorHand &SurveyorHand::at(const QString &title)
{
    m_title = title;
    return *this;
}

SurveyorHand &SurveyorHand::tap(const QString &caption)
{
    return add("tap " + caption, [this, caption] {
        const QWidget *place = top() ? static_cast<QWidget *>(top()) : &m_frame;
        for (CBtn *button : place->findChildren<CBtn *>()) {
            if (!button->isVisible() || !button->isEnabled()
                || (button->text() != caption && button->accessibleName() != caption))
                continue;
            QTest::mouseClick(button, Qt::LeftButton);
            return true;
        }
        return false;
    });
}

SurveyorHand &SurveyorHand::type(const QString &text)
{
    return add("type " + text, [text] {
        auto *field = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        if (!field || field->isReadOnly())
            return false;
        field->selectAll();
        text.isEmpty() ? QTest::keyClick(field, Qt::Key_Delete) : QTest::keyClicks(field, text);
        return true;
    });
}

SurveyorHand &SurveyorHand::press(Qt::Key key)
{
    return add("press a key", [this, key] {
        QWidget *focus = QApplication::focusWidget();
        QTest::keyClick(focus ? focus : &m_frame, key);
        return true;
    });
}

SurveyorHand &SurveyorHand::choose(const QString &entry)
{
    return add("choose " + entry, [entry] {
        auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        for (QAction *action : menu ? menu->actions() : QList<QAction *>()) {
            if (!action->isEnabled() || !action->text().contains(entry))
                continue;
            QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
            return true;
        }
        return false;
    });
}

SurveyorHand &SurveyorHand::then(std::function<void()> action)
{
    return add("act", [action = std::move(action)] {
        action();
        return true;
    });
}

void SurveyorHand::work()
{
    if (m_steps.isEmpty())
        return;
    // Before the step: it may open a dialog, inside whose event loop the next one is done. A timer that repeats would
    // not fire there.
    QTimer::singleShot(pauseMs, this, &SurveyorHand::work);
    const Step step = m_steps.first();
    if (step.title == (top() ? top()->title() : QString())) {
        m_steps.removeFirst();
        if (step.act()) {
            m_waits = 0;
            return;
        }
        m_steps.prepend(step);
    }
    if (++m_waits < mostWaits)
        return;
    m_problem = QStringLiteral("\"%1\" does not come to: %2. On top is \"%3\".")
                    .arg(step.title, step.what, top() ? top()->title() : QString());
    m_steps.clear();
    m_frame.pages().cancelAll();
}

bool SurveyorHand::run()
{
    work();
    while (!m_steps.isEmpty())
        QTest::qWait(pauseMs);
    return m_problem.isEmpty();
}
