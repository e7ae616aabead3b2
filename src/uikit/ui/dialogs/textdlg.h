#pragma once

#include "uikit/ui/dialogs/textpage.h"

class QPlainTextEdit;
class SwitchBtn;

/// Shows a report, with a check box below it where the caller wants one.
///     CTextDlg dialog;
///     dialog.DoModal(title, summary);
class CTextDlg : public TextPage {
    Q_OBJECT
public:
    explicit CTextDlg(QWidget *parent = nullptr);

    /// Without a way to cancel, the page has the buttons that the caller set up. Answers Ok, Cancel or Extra.
    int DoModal(const QString &title, const QString &text, bool hasNoCancel = false, const QString &checkBox = {});
    /// How the surveyor left the check box.
    bool isChecked() const;

protected:
    void OnCommand(int command) override { EndDialog(command); }
    void arrange() override;

private:
    using TextPage::DoModal;

    QPlainTextEdit *m_text;
    SwitchBtn *m_check;
};
