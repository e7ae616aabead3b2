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

/// The base of every dialog: a header with title, battery, key pad, calculator and help, a row of large buttons at
/// the bottom, and the room between for a form, a list or anything else. It covers the main frame.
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
    /// Which buttons stand at the bottom.
    enum HeaderStyle {
        NoButtons = 0,
        OkCancel = 1, ///< the action and the way out
        CancelOnly = 2, ///< one button that leaves
        OkExtraCancel = 3, ///< three alike
        OkNarrowCancel = 4, ///< three, the middle one half as wide
        OkOnly = 5,
        BackOnly = 6
    };

    /// It ends with its parent, like any widget, but always lies in the window's stack of dialogs.
    explicit CXGDialog(QWidget *parent = nullptr);
    ~CXGDialog() override;

    // What it says and offers; also while it is shown.
    void SetTitle(const QString &title);
    void SetSubtitle(const QString &subtitle);
    QString title() const { return m_title; }
    /// A page of resources/help/en, for instance "storepoint.htm"; without it there is no help button.
    void SetHelpPage(const QString &page);
    QString helpPage() const { return m_helpPage; }
    void SetHeaderStyle(int style);
    int headerStyle() const { return m_style; }
    /// The icon is a name for icons.h; left out it stays as it is, "" takes it away.
    void SetOkButton(const QString &caption, const QString &icon = {});
    void SetCancelButton(const QString &caption, const QString &icon = {});
    void SetExtraButton(const QString &caption, const QString &icon = {});
    void SetOkTip(const QString &tip);
    void SetExtraTip(const QString &tip);
    /// Places the bottom buttons anew, after one was hidden, shown or renamed.
    void UpdateHeaderButtons();
    /// One more button, before the way out; it calls OnCommand with its command.
    CBtn *addButton(const QString &caption, const QString &icon, int command);
    CBtn *okButton() const { return m_first; }
    CBtn *cancelButton() const { return m_second; }
    CBtn *extraButton() const { return m_extra; }
    /// The button that is pressed next, in the content or at the bottom: the only filled one. A ring on the one that
    /// was filled goes along: Enter presses what is filled.
    void setPrimaryButton(CBtn *next);
    void setZone(CXGHeader::Zone zone, bool isOn);

    // What it contains.
    /// The dialog's form, made on first use.
    CForm *form();
    /// Any one widget between header and buttons, instead of the form; the dialog takes it over.
    void setContent(QWidget *content);
    /// Several, one below the other; the filling one takes the room that the others leave.
    void setContent(const QList<QWidget *> &column, QWidget *filling, int gap = Theme::gap);
    QWidget *content() const { return m_content; }
    /// The field that has the focus at first, its text selected: the one most likely to change.
    void setFirstField(QWidget *field) { m_firstField = field; }

    // Running it.
    /// Runs until a button ends it; the result is Ok, Cancel, Extra or what EndDialog was given.
    virtual int DoModal();
    /// Shows it without waiting; the same dialog can be shown again and again. Always 1.
    virtual int ShowModeless(int activate = 1);
    /// Hides it; it keeps what it shows for the next time.
    void EndModeless();
    /// Forgets it: the next ShowModeless starts with OnInitDialog again.
    void CloseModeless();
    void EndDialog(int result);
    bool hasOwner() const { return m_hasOwner; }
    bool isModalRun() const { return m_loop != nullptr; }

    void ShowHelp();
    void ShowBatteryStatus();
    /// The key pad: beside the form on a wide screen, else over it for the field that had the focus.
    void ToggleInputPanel();
    bool hasKeyPadBeside() const;
    /// Something would be lost if the dialog were closed now; by default, when a value was typed.
    virtual bool hasOpenEdit() const;

    /// Sees each key before the control that has the focus; true takes it away from there.
    virtual bool PreTranslateMessage(QKeyEvent *key);
    /// Gives the focus back to the field that had it, at first to the first one.
    void restoreFocus();
    /// What Enter does in a field: on to the next one.
    void moveOn() { step(true, true); }
    /// What Tab and Enter walk through: the content in reading order, the bottom buttons, the header.
    QList<QWidget *> focusOrder() const;

signals:
    /// The dialog has ended, with the result of DoModal.
    void finished(int result);
    void commandGiven(int command);

protected:
    /// Before each modal run and before the first modeless showing: fill the controls here.
    virtual void OnInitDialog() { }
    /// The first button: check and store, then call the base to end the dialog.
    virtual void OnOK();
    virtual void OnCancel();
    /// The extra button (Extra) and those of addButton.
    virtual void OnCommand(int command);

    /// Where the content goes. A dialog that is no full page places everything itself.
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
    void goHome();
    static void setLook(CBtn *button, const QString &caption, const QString &icon);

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
    QPointer<QWidget> m_home; ///< the parent outside of a run
    QPointer<PageStack> m_stack;
    QTimer m_batteryTimer;
    QEventLoop *m_loop = nullptr;
    int m_result = Cancel;
    bool m_isInitialised = false;
    bool m_hasOwner;
};
