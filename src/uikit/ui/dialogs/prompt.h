#pragma once

#include "uikit/ui/dialogs/sheet.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CEditEx;
class CStaticEx;
class CXGDialog;
class QCheckBox;
class TouchScroll;

/// A question, a notice or an entry of one line, on a sheet at the bottom edge over the dimmed screen.
///     CPrompt(title).ShowNotice(message);
///     if (CPrompt(title).confirmDestructive(question, text::Replace, text::Keep))
///     CPrompt box(title);  if (box.PromptInput(message, "1042", 32)) use(box.input());
/// The title says what happened, and the message what follows from it. If the title is the program's name, only the
/// message is shown.
class CPrompt : public CXGDialog {
    Q_OBJECT
public:
    /// The icon beside the text.
    enum Kind { Notice, Entry, Caution };

    explicit CPrompt(const QString &title = {}, int soundEvent = 4, QWidget *parent = nullptr);

    // Questions return 1 for the first button, and 0 for the second one or without an answer. The second parameter
    // chooses the button that Enter presses: 1 the first, 0 the second, Extra the third. A caption in `checkBox` adds a
    // check box; see isChecked().

    /// Asks with the buttons that the caller has set up.
    int Prompt(const QString &message, int firstIsDefault = 1, const QString &checkBox = {});
    /// Asks with three buttons. Returns Extra for the third one, which the caller sets up with SetExtraButton().
    int PromptWithExtraButton(const QString &message, int defaultButton = 1, const QString &checkBox = {});
    int AskYesNo(const QString &message, int yesIsDefault = 1, const QString &checkBox = {}, const QString &yes = {},
        const QString &no = {});
    /// Returns true if the surveyor chooses `yes`, which is also what Enter does. `yes` and `no` are the numbers of
    /// texts for the buttons; these should say what each answer does.
    bool confirmAction(const QString &question, int yes, int no);
    /// Like confirmAction(), but Enter chooses `no`. For questions where `yes` loses something, or where a mistake
    /// would not be noticed.
    bool confirmDestructive(const QString &question, int yes, int no);
    int AskOkCancel(const QString &message, const QString &checkBox = {});
    /// Shows a message about something that went wrong or needs attention.
    void ShowMessage(const QString &message, const QString &checkBox = {}, const QString &button = {});
    /// Shows a message about something that is as it should be.
    void ShowNotice(const QString &message, const QString &checkBox = {}, const QString &button = {});
    /// Asks for one line of text. Returns 1 if it was accepted; the text is then in input(). A maximumLength of 0 sets
    /// no limit.
    int PromptInput(const QString &message, const QString &initial = {}, int maximumLength = 0);

    bool isChecked() const;
    QString input() const;
    CEditEx *inputField() const { return m_input; }

    int DoModal() override;
    bool PreTranslateMessage(QKeyEvent *key) override;

protected:
    /// Prepares the next run to ask for a line of text.
    void prepareInput(const QString &message, const QString &initial);
    void OnInitDialog() override;
    void OnCommand(int command) override { EndDialog(command); }
    void arrange() override;
    void paintEvent(QPaintEvent *) override;

private:
    int DoPrompt(const QString &message, int defaultButton, const QString &checkBox);
    void addHelpButton();

    int m_soundEvent;
    Kind m_kind = Caution;
    CStaticEx *m_heading;
    TouchScroll *m_scroll;
    CStaticEx *m_message;
    QCheckBox *m_check;
    CEditEx *m_input;
    CBtn *m_help = nullptr; // a prompt has no header with a help button
    sheet::Place m_place;
    bool m_isEntry = false;
    CBtn *m_default; ///< the filled button, which Enter presses
};

/// Asks for one line of text, below a message of up to three lines. A text that is too long is refused, not cut.
///     CDlgPromptInput box;
///     box.lines = {question};
///     if (box.DoModal() == CXGDialog::Ok) use(box.value);
class CDlgPromptInput : public CPrompt {
    Q_OBJECT
public:
    explicit CDlgPromptInput(QWidget *parent = nullptr);

    std::array<QString, 3> lines;
    QString value; ///< the initial text; changed only if the surveyor accepts the entry
    int maximumLength = 80;

    int DoModal() override;

protected:
    void OnInitDialog() override;
    void OnOK() override;
};

/// Asks, before `page` is cancelled, whether to discard what was measured for it, since nobody can type that again.
/// Returns true if it may be discarded.
bool confirmDiscardMeasured(const CXGDialog &page);
