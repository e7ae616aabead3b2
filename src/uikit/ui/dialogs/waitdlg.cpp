#include "uikit/ui/dialogs/waitdlg.h"

#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/dialogs/buttonbar.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QProgressBar>

static constexpr int stepMs = 500;
static constexpr int steps = 10;

CWaitDlg::CWaitDlg(const QString &title, const QString &text, QWidget *parent)
    : CXGDialog(parent),
      m_queue(std::make_shared<WaitQueue>()),
      m_heading(new CStaticEx(title, 22, 700, Tone::Text, this)),
      m_text(new CStaticEx(text, 18, 400, Tone::Soft, this)),
      m_bar(new QProgressBar(this))
{
    SetTitle(title);
    SetHeaderStyle(CancelOnly);
    SetCancelButton(CLoadStr(text::CancelWork));
    cancelButton()->setRole(CBtn::Plain);
    header()->hide();
    m_heading->setWordWrap(true);
    m_text->setWordWrap(true);
    m_bar->setTextVisible(false);
    m_bar->setRange(0, steps);
    m_stepTimer.setInterval(stepMs);
    connect(&m_stepTimer, &QTimer::timeout, this, &CWaitDlg::step);
    if (!text.isEmpty())
        m_queue->setText(text);
    connect(m_queue.get(), &WaitQueue::latest, this, &CWaitDlg::showUpdate, Qt::QueuedConnection);
}

int CWaitDlg::DoModal()
{
    m_isEnding = false;
    m_stepTimer.start();
    // The worker may have finished before the dialog was shown.
    QMetaObject::invokeMethod(this, &CWaitDlg::showUpdate, Qt::QueuedConnection);
    const int result = CXGDialog::DoModal();
    m_stepTimer.stop();
    m_queue->cancel(); // tells the worker to stop, in case the dialog was closed in another way
    const WaitQueue::Update latest = m_queue->take();
    const QString last = latest.errorText.isEmpty() ? latest.doneText : latest.errorText;
    if (!last.isEmpty() && latest.isFinished) {
        CPrompt box(title());
        latest.errorText.isEmpty() ? box.ShowNotice(last) : box.ShowMessage(last);
    }
    return result;
}

void CWaitDlg::OnCancel()
{
    m_queue->cancel();
    cancelButton()->setEnabled(false);
}

// Keeps the bar moving while the worker reports no progress.
void CWaitDlg::step()
{
    if (m_bar->property("isCounted").toBool())
        return;
    m_bar->setValue((m_bar->value() + 1) % (steps + 1));
}

void CWaitDlg::showUpdate()
{
    const WaitQueue::Update latest = m_queue->take();
    QString text = latest.text;
    const bool isCounted = latest.total > 0;
    m_bar->setProperty("isCounted", isCounted);
    m_bar->setRange(0, isCounted ? latest.total : steps);
    if (isCounted) {
        m_bar->setValue(latest.done);
        const QString count = CLoadStr(text::ProgressOf).arg(latest.done).arg(latest.total);
        text = text.isEmpty() ? count : text + QLatin1Char('\n') + count;
    }
    if (text != m_text->text()) {
        m_text->setText(text);
        arrange();
    }
    if (!latest.isFinished || !isModalRun() || std::exchange(m_isEnding, true))
        return;
    EndDialog(latest.errorText.isEmpty() && !m_queue->isCancelled() ? Ok : Cancel);
}

void CWaitDlg::arrange()
{
    m_place = sheet::place(*this, *buttonBar(), {m_heading, m_text, m_bar});
    update();
}

void CWaitDlg::paintEvent(QPaintEvent *)
{
    sheet::paint(*this, m_place, QStringLiteral("hourglass-split"), Tone::AccentSoft);
}
