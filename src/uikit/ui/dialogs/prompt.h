#pragma once

#include "uikit/ui/dialogs/sheet.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <array>

class CEditEx;
class CStaticEx;
class CXGDialog;
class QCheckBox;
class TouchScroll;

/// A question, notice or one-line entry: a sheet at the bottom edge over the dimmed screen.
///     CPrompt(title).ShowNotice(message);
///     if (CPrompt(title).confirmDestructive(question, text::Replace, text::Keep))
///     CPrompt box(title);  if (box.PromptInput(message, "1042", 32)) use(box.input());
/// The title says what happened, the message what follows from it. The program's name as title shows the message alone.
class CPrompt : public CXGDialog {
    Q_OBJECT
public:
    /// The icon beside the text.
    enum Kind { Notice, Entry, Caution };

    explicit CPrompt(const QString &title = {}, int soundEvent = 4, QWidget *parent = nullptr);

    // All questions answer 1 for the first button and 0 for the second or no answer at all. The flag chooses the
    // button that Enter presses: 1 the first, 0 the second, Extra the third. A check box caption adds a check box; see
    // isChecked().

    /// With the buttons as set up before.
    int Prompt(const QString &message, int firstIsDefault = 1, const QString &checkBox = {});
    /// Extra for the third button, set up with SetExtraButton.
    int PromptWithExtraButton(const QString &message, int defaultButton = 1, const QString &checkBox = {});
    int AskYesNo(const QString &message, int yesIsDefault = 1, const QString &checkBox = {}, const QString &yes = {},
        const QString &no = {});
    /// True for yes. The numbers are those of the texts that say what each answer does.
    bool confirmAction(const QString &question, int yes, int no);
    /// The same where yes loses something, or may go wrong unseen: Enter answers no.
    bool confirmDestructive(const QString &question, int yes, int no);
    int AskOkCancel(const QString &message, const QString &checkBox = {});
    /// Tells of something that went wrong or needs attention.
    void ShowMessage(const QString &message, const QString &checkBox = {}, const QString &button = {});
    /// Tells of something that is as it should be.
    void ShowNotice(const QString &message, const QString &checkBox = {}, const QString &button = {});
    /// Asks for one line of text; see input(). A length of 0 sets no limit.
    int PromptInput(const QString &message, const QString &initial = {}, int maximumLength = 0);

    bool isChecked() const;
    QString input() const;
    CEditEx *inputField() const { return m_input; }

    int DoModal() override;
    bool PreTranslateMessage(QKeyEvent *key) override;

protected:
    /// The next run asks for a line of text.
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
    CBtn *m_help = nullptr; // in place of the header's
    sheet::Place m_place;
    bool m_isEntry = false;
    CBtn *m_default; ///< the filled one, that Enter presses
};

/// Asks for one text under a message of up to three lines. A text that is too long is refused, not cut.
///     CDlgPromptInput box;
///     box.lines = {question};
///     if (box.DoModal() == CXGDialog::Ok) use(box.value);
class CDlgPromptInput : public CPrompt {
    Q_OBJECT
public:
    explicit CDlgPromptInput(QWidget *parent = nullptr);

    std::array<QString, 3> lines;
    QString value; ///< changed by Ok only
    int maximumLength = 80;

    int DoModal() override;

protected:
    void OnInitDialog() override;
    void OnOK() override;
};

/// Before a page is left by Cancel: whether the surveyor lets go of what was measured for it, which nobody can type
/// again.
bool confirmDiscardMeasured(const CXGDialog &page);
