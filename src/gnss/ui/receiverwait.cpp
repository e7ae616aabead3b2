#include "gnss/ui/receiverwait.h"

#include "gnss/g2.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/waitdlg.h"

#include <QApplication>

namespace {

constexpr int unseenMs = 300; // a task that takes less time needs no window

class ReceiverWait : public CWaitDlg {
public:
    ReceiverWait(G2 &gnss, const QString &title, const QString &text) : CWaitDlg(title, text), m_gnss(gnss) { }

protected:
    void OnCancel() override
    {
        CWaitDlg::OnCancel();
        m_gnss.CancelTask();
    }

private:
    G2 &m_gnss;
};

} // namespace

bool RunReceiverTask(G2 &gnss, const std::function<void()> &start)
{
    struct {
        QString title, text, message;
        bool isStarted = false, isFinished = false, isDone = false;
    } task;
    QEventLoop loop;
    QObject::connect(&gnss, &G2::taskStarted, &loop, [&](const QString &title, const QString &text) {
        task.title = title;
        task.text = text;
        task.isStarted = true;
    });
    QObject::connect(&gnss, &G2::taskProgressed, &loop, [&](const QString &text) { task.text = text; });
    QObject::connect(&gnss, &G2::taskFinished, &loop, [&](bool isDone, const QString &message) {
        task.isDone = isDone;
        task.message = message;
        task.isFinished = true;
        loop.quit();
    });
    start();
    if (!task.isStarted)
        return false;

    QApplication::setOverrideCursor(Qt::WaitCursor);
    // A message from the receiver may block the loop until it is answered; the wait cursor must not stay so long.
    bool hasWaitCursor = true;
    const auto stopWaiting = [&] {
        if (std::exchange(hasWaitCursor, false))
            QApplication::restoreOverrideCursor();
        loop.quit();
    };
    QTimer::singleShot(unseenMs, &loop, stopWaiting);
    if (!task.isFinished)
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    stopWaiting();
    if (task.isFinished) {
        if (!task.message.isEmpty())
            CPrompt(task.title).ShowMessage(task.message);
        return task.isDone;
    }

    ReceiverWait wait(gnss, task.title, task.text);
    QObject::connect(&gnss, &G2::taskProgressed, &wait, [&](const QString &text) { wait.queue()->setText(text); });
    QObject::connect(&gnss, &G2::taskFinished, &wait, [&](bool, const QString &message) {
        if (!message.isEmpty())
            wait.queue()->SetErrorText(message);
        wait.queue()->finish();
    });
    wait.DoModal();
    if (!task.isFinished) // the window was closed otherwise, for instance with the program
        gnss.CancelTask();
    return task.isFinished && task.isDone;
}

bool RunReceiverTask(G2 &gnss, const G2Task &task)
{
    return RunReceiverTask(gnss, [&] { gnss.StartTask(task); });
}
