#pragma once

#include "uikit/ui/dialogs/sheet.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/waitqueue.h"

#include <memory>

class CStaticEx;
class QProgressBar;

/// Shows what a worker thread is doing and how far it has come, with a Cancel button. The worker reports through the
/// queue, which it shares with the dialog and may keep longer.
///     CWaitDlg wait(CLoadStr(text::ConnectingReceiver));
///     std::jthread worker([queue = wait.queue()] { ...; queue->setProgress(7, 10); ...; queue->finish(); });
///     if (wait.DoModal() == CXGDialog::Ok) ...
class CWaitDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CWaitDlg(const QString &title, const QString &text = {}, QWidget *parent = nullptr);

    const std::shared_ptr<WaitQueue> &queue() const { return m_queue; }

    /// Returns Ok if the work ended without an error and was not cancelled, else Cancel. Before that, shows the error
    /// or closing text of the worker. After a tap on Cancel the dialog stays until the worker has finished.
    int DoModal() override;

protected:
    void OnInitDialog() override { showUpdate(); }
    void OnOK() override { }
    void OnCancel() override;
    void arrange() override;
    void paintEvent(QPaintEvent *) override;

private:
    void showUpdate();
    void step();

    std::shared_ptr<WaitQueue> m_queue;
    CStaticEx *m_heading;
    CStaticEx *m_text;
    QProgressBar *m_bar;
    QTimer m_stepTimer;
    sheet::Place m_place;
    bool m_isEnding = false;
};
