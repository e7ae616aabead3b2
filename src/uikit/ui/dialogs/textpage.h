#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class QPlainTextEdit;
class SwitchBtn;

/// Shows a text to read, such as a file or a report, in a font in which columns align.
class TextPage : public CXGDialog {
    Q_OBJECT
public:
    explicit TextPage(const QString &title, const QString &text, QWidget *parent = nullptr);

    /// Wraps long lines, which suits sentences. Without it the text scrolls sideways, which suits tables.
    void wrapLines();
};

/// Shows a report, with a check box below it if the caller wants one.
///     CTextDlg dialog;
///     dialog.DoModal(title, summary);
class CTextDlg : public TextPage {
    Q_OBJECT
public:
    explicit CTextDlg(QWidget *parent = nullptr);

    /// Returns Ok, Cancel or Extra. With `hasNoCancel` the page has the buttons that the caller has set up, otherwise
    /// only Done.
    int DoModal(const QString &title, const QString &text, bool hasNoCancel = false, const QString &checkBox = {});
    /// Returns whether the check box was on when the page closed.
    bool isChecked() const;

protected:
    void OnCommand(int command) override { EndDialog(command); }
    void arrange() override;

private:
    using TextPage::DoModal;

    QPlainTextEdit *m_text;
    SwitchBtn *m_check;
};

/// Shows a help page, an HTML file from resources/help/en.
class HelpPage : public CXGDialog {
    Q_OBJECT
public:
    explicit HelpPage(const QString &path, QWidget *parent = nullptr);
};
