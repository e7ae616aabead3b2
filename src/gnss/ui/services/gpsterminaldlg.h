#pragma once

#include "gnss/services/terminal.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class QPlainTextEdit;

/// Commands in the receiver's own language, and all that it says. Its output rests meanwhile.
class CGPSDlgTerminal : public CXGDialog {
    Q_OBJECT
public:
    /// The memory is borrowed.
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
    std::unique_ptr<Terminal> m_terminal; // while the window runs
    QPlainTextEdit *m_output;
    CEditEx *m_command;
    CComboEx *m_history;
};
