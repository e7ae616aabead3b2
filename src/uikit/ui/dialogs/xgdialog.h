#pragma once

#include "uikit/ui/dialogs/xgheader.h"
#include "uikit/ui/theme/theme.h"

#include <QPointer>
#include <QTimer>

class ButtonBar;
class CBtn;
class CForm;
class KeyPadPanel;
class PageStack;
class QEventLoop;
class QKeyEvent;

/// The base class of all dialogs. It has a header with title, battery, key pad, calculator and help, a row of large
/// buttons at the bottom, and room between them for a form, a list or anything else. It covers the main frame.
///
///     CXGDialog dialog;
///     dialog.SetTitle(CLoadStr(text::StorePoint));
///     dialog.SetOkButton(CLoadStr(text::Store));
///     CEditEx *name = dialog.form()->addText(CLoadStr(text::Name), "1042");
///     if (dialog.DoModal() == CXGDialog::Ok)
///         store(name->text());
class CXGDialog : public QWidget {
    Q_OBJECT
public:
    /// Results of DoModal, and the commands of the bottom buttons.
    enum Result { Failed = -1, Ok = 1, Cancel = 2, Extra = 2624 };
    /// The standard buttons at the bottom.
    enum HeaderStyle {
        NoButtons = 0,
        OkCancel = 1, ///< the action, and the button that leaves the dialog
        CancelOnly = 2, ///< only the button that leaves the dialog
        OkExtraCancel = 3, ///< three buttons of the same width
        OkNarrowCancel = 4, ///< three, the middle one half as wide
        OkOnly = 5,
        BackOnly = 6
    };

    /// The dialog is deleted with `parent`. As a widget, however, it belongs to the window of the page stack.
    explicit CXGDialog(QWidget *parent = nullptr);
    ~CXGDialog() override;

    // Texts and buttons, which can also be changed while the dialog is shown.
    void SetTitle(const QString &title);
    /// A long subtitle takes two lines; a long name is shortened in its middle instead.
    void SetSubtitle(const QString &subtitle, bool isName = false);
    QString title() const { return m_title; }
    /// Sets the help page, a file in resources/help/en such as "storepoint.htm". There is a help button only if this
    /// page exists.
    void SetHelpPage(const QString &page);
    QString helpPage() const { return m_helpPage; }
    void SetHeaderStyle(int style);
    int headerStyle() const { return m_style; }
    /// `icon` is a name for icons.h. Left out, it keeps the current icon; "" removes it.
    void SetOkButton(const QString &caption, const QString &icon = {});
    void SetCancelButton(const QString &caption, const QString &icon = {});
    void SetExtraButton(const QString &caption, const QString &icon = {});
    /// Names the button that leaves the dialog Done, for pages that keep their changes. Its icon is a tick if it is the
    /// main button, otherwise an arrow.
    void SetDoneButton();
    void SetOkTip(const QString &tip);
    void SetExtraTip(const QString &tip);
    /// Arranges the bottom buttons again. Call it after one was hidden, shown or renamed.
    void UpdateHeaderButtons();
    /// Adds a button before the one that leaves the dialog. A tap on it calls OnCommand() with `command`.
    CBtn *addButton(const QString &caption, const QString &icon, int command);
    CBtn *okButton() const { return m_first; }
    CBtn *cancelButton() const { return m_second; }
    CBtn *extraButton() const { return m_extra; }
    /// Makes `next`, in the content or at the bottom, the only filled button: the one that is to be pressed next. If
    /// the focus was on the previous one, it moves to `next`, so that Enter always presses the filled button.
    void setPrimaryButton(CBtn *next);
    void setZone(CXGHeader::Zone zone, bool isOn);

    /// Returns the dialog's form, which is created on first use.
    CForm *form();
    /// Shows one widget between header and buttons, instead of the form. The dialog takes ownership of it.
    void setContent(QWidget *content);
    /// Shows several widgets below each other. `filling` takes the height that the others leave.
    void setContent(const QList<QWidget *> &column, QWidget *filling, int gap = Theme::gap);
    QWidget *content() const { return m_content; }
    /// Sets the field that has the focus at first, with its text selected: the one that is most likely to change.
    void setFirstField(QWidget *field) { m_firstField = field; }

    /// Shows the dialog and waits until it ends. Returns Ok, Cancel, Extra or what EndDialog() was given, and Failed if
    /// the dialog is already running.
    virtual int DoModal();
    /// Shows the dialog without waiting. The same dialog can be shown again later. With `activate` other than 1, only
    /// OnInitDialog() is called. Always returns 1.
    virtual int ShowModeless(int activate = 1);
    /// Hides a modeless dialog, which keeps its contents until it is shown again.
    void EndModeless();
    /// Hides a modeless dialog. The next ShowModeless() calls OnInitDialog() again.
    void CloseModeless();
    void EndDialog(int result);
    bool hasOwner() const { return m_hasOwner; }
    bool isModalRun() const { return m_loop != nullptr; }

    void ShowHelp();
    void ShowBatteryStatus();
    /// Opens or closes the key pad over the form. If one stands beside the form, switches it between numbers and
    /// letters.
    void ToggleInputPanel();
    bool hasKeyPadBeside() const;
    /// Returns whether something would be lost if the dialog were closed now; by default, whether a value was typed or
    /// a setting changed.
    virtual bool hasOpenEdit() const;

    /// Called for each key before the control that has the focus receives it. Returns true if the control must not
    /// receive it.
    virtual bool PreTranslateMessage(QKeyEvent *key);
    /// Gives the focus to the control that had it last, or at first to the first field.
    void restoreFocus();
    /// Moves the focus to the next field or the filled button, as Enter does in a field.
    void moveOn() { step(true, true); }
    /// Returns the controls in the order of the Tab key: the content in reading order, the bottom buttons, the controls
    /// that are reached last, and the header.
    QList<QWidget *> focusOrder() const;

signals:
    /// Emitted when the dialog has ended, with the result that DoModal() returns.
    void finished(int result);
    void commandGiven(int command);

protected:
    /// Fills the controls. Called before each modal run, and before a modeless dialog is first shown.
    virtual void OnInitDialog() { }
    /// Called by the first button. An override checks and stores the entries, and then calls the base class to end the
    /// dialog.
    virtual void OnOK();
    virtual void OnCancel();
    /// Called by the extra button, with Extra, and by the buttons of addButton(). Emits commandGiven().
    virtual void OnCommand(int command);

    /// Positions header, content and buttons. Dialogs that do not fill the window override it.
    virtual void arrange();
    ButtonBar *buttonBar() const { return m_bar; }
    CXGHeader *header() const { return m_header; }

    bool focusNextPrevChild(bool next) override { return step(next, false); }
    bool event(QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *) override { arrange(); }
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    bool step(bool next, bool fieldsOnly);
    CBtn *makeButton(int command, const QString &caption, const QString &icon);
    void applyStyle();
    void applyZones();
    void zoneTapped(int zone);
    void refreshBattery();
    bool wantsKeyPad() const;
    void begin(PageStack &stack);
    void restoreParent();
    static void setLook(CBtn *button, const QString &caption, const QString &icon);
    QString doneIcon() const;

    CXGHeader *m_header;
    ButtonBar *m_bar;
    CBtn *m_first;
    CBtn *m_second;
    CBtn *m_extra;
    QList<CBtn *> m_others;
    QPointer<QWidget> m_content;
    CForm *m_form = nullptr;
    KeyPadPanel *m_keyPad = nullptr;

    QString m_title;
    QString m_subtitle;
    QString m_helpPage;
    int m_style = OkCancel;
    int m_zones;
    QPointer<QWidget> m_firstField;
    QPointer<QWidget> m_lastFocus;
    QPointer<QWidget> m_originalParent; ///< the parent to which the dialog returns after it was shown
    QPointer<PageStack> m_stack;
    QTimer m_batteryTimer;
    QEventLoop *m_loop = nullptr;
    int m_result = Cancel;
    bool m_isInitialised = false;
    bool m_hasDoneButton = false;
    bool m_hasOwner;
};
