#include "uikit/ui/dialogs/waitdlg.h"

#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/progresswnd.h"
#include "uikit/ui/tests/kitfixture.h"

#include <thread>

class Waiting : public KitTest { };

TEST_F(Waiting, EndsAsTheWorkerSaysAndShowsItsLastWord)
{
    const struct {
        const char *error, *done;
        int result;
        const char *shown;
    } rows[] = {
        {"", "", CXGDialog::Ok, ""},
        {"", "Connected.", CXGDialog::Ok, "Connected."},
        {"No answer.", "Connected.", CXGDialog::Cancel, "No answer."},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.shown);
        CWaitDlg wait("Connecting");
        std::jthread worker([&row, queue = wait.queue()] {
            queue->SetErrorText(row.error);
            queue->SetDoneText(row.done);
            if (*row.done)
                queue->SetDoneText("A second word.");
            if (*row.error)
                queue->SetErrorText("A second error.");
            queue->finish();
            queue->SetErrorText("Too late.");
        });
        QString shown;
        QTimer reader;
        QObject::connect(&reader, &QTimer::timeout, [&] {
            CXGDialog *top = stack.top();
            if (!top || top == &wait)
                return;
            for (const CStaticEx *text : top->findChildren<CStaticEx *>())
                if (text->text() != "Connecting")
                    shown = text->text();
            tap(top->cancelButton());
        });
        reader.start(1);
        EXPECT_EQ(wait.DoModal(), row.result);
        EXPECT_EQ(shown.toStdString(), row.shown);
    }
}

TEST_F(Waiting, CancelWaitsUntilTheWorkerHasStopped)
{
    CWaitDlg wait("Connecting");
    std::atomic<bool> hasStopped = false;
    std::jthread worker([&, queue = wait.queue()] {
        while (!queue->isCancelled())
            std::this_thread::yield();
        hasStopped = true;
        queue->finish();
    });
    runWhileShown({[&] { tap(wait.cancelButton()); }});
    EXPECT_EQ(wait.DoModal(), CXGDialog::Cancel);
    EXPECT_TRUE(hasStopped);
}

// Under the thread sanitizer, this test proves that worker and window share only the queue. WAITS=10000 in the
// environment makes it run longer.
TEST_F(Waiting, ManyWaitsAreFedCancelledAndClosedByWorkers)
{
    window.resize(200, 200); // small, because painting is not tested here
    const int waits = qMax(300, qEnvironmentVariableIntValue("WAITS"));
    for (int i = 0; i < waits; ++i) {
        CWaitDlg wait("Reading");
        std::jthread worker([i, queue = wait.queue()] {
            for (int step = 1; step <= 3 && !queue->isCancelled(); ++step) {
                queue->setText(QString("Point %1").arg(step));
                queue->setProgress(step, 3);
            }
            if (i % 3 == 0)
                queue->cancel();
            queue->finish();
        });
        if (i % 2)
            QApplication::processEvents(); // the worker may finish before the dialog runs
        ASSERT_EQ(wait.DoModal(), i % 3 == 0 ? CXGDialog::Cancel : CXGDialog::Ok) << i;
    }
}

TEST_F(Waiting, ProgressCountsAndStopsTheLoopOnCancel)
{
    CProgressWnd progress(&window, "Reading points");
    progress.SetRange(0, 200);
    progress.SetPos(101);
    EXPECT_EQ(progress.percent(), 51);
    EXPECT_EQ(progress.SetPos(150), 101);
    progress.SetRange(5, 5);
    progress.SetPos(5);
    EXPECT_EQ(progress.percent(), 0);
    EXPECT_EQ(progress.SetText("Point 7"), "");
    EXPECT_EQ(progress.SetText("Point 8"), "Point 7");

    QTest::keyClick(&progress, Qt::Key_Escape);
    EXPECT_FALSE(progress.PeekAndPump(true));
    QTest::keyClick(&progress, Qt::Key_Escape);
    EXPECT_TRUE(progress.PeekAndPump());
    EXPECT_FALSE(progress.isVisible());
    progress.Clear();
    progress.SetPos(6);
    EXPECT_TRUE(progress.isVisible());
    int steps = 0;
    QTimer::singleShot(5, [&] { tap(progress.findChild<CBtn *>()); });
    while (!progress.PeekAndPump() && steps < 10'000'000)
        ++steps;
    EXPECT_TRUE(progress.isCancelled());
}
