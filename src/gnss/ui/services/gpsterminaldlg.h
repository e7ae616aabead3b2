#pragma once

#include "gnss/services/terminal.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class QPlainTextEdit;

/// Sends commands in the receiver's own language, and shows everything that it sends. The normal output of the receiver
/// is paused meanwhile.
class CGPSDlgTerminal : public CXGDialog {
    Q_OBJECT
public:
    /// Borrows `memory`.
    CGPSDlgTerminal(G2 &gnss, TerminalMemory &memory, QWidget *parent = nullptr);

    int DoModal() override;
    bool PreTranslateMessage(QKeyEvent *key) override;

protected:
    void OnOK() override { SendCommand(); }
    void OnCommand(int command) override;

private:
    void SendCommand();
    void importScript();
    void showHistory();

    G2 &m_gnss;
    TerminalMemory &m_memory;
    std::unique_ptr<Terminal> m_terminal; // exists only while the window is open
    QPlainTextEdit *m_output;
    CEditEx *m_command;
    CComboEx *m_history;
};
