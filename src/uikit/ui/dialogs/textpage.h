#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class QPlainTextEdit;
class SwitchBtn;

/// A text to read: a file, a report. Numbers stand in columns.
class TextPage : public CXGDialog {
    Q_OBJECT
public:
    explicit TextPage(const QString &title, const QString &text, QWidget *parent = nullptr);

    /// For sentences; a table rather scrolls sideways.
    void wrapLines();
};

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

/// Shows a help page, a small HTML file of resources/help/en.
class HelpPage : public CXGDialog {
    Q_OBJECT
public:
    explicit HelpPage(const QString &path, QWidget *parent = nullptr);
};
