#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <QPointer>

class QLineEdit;
class QStackedLayout;

/// The 48 keys for letters, digits and signs. The owner can put a text line and a few buttons between them.
class CharacterKeys : public QWidget {
    Q_OBJECT
public:
    /// Places in the grid of keys for the owner's widgets: the line with the typed text and the buttons around the
    /// keys.
    enum Place { Line, Backspace, Shift, Accept, Calculator, Leave };

    explicit CharacterKeys(QWidget *parent = nullptr);

    /// Shows a widget of the owner at `place`, as a child of the grid.
    void setPlace(Place place, QWidget *widget);
    void setShifted(bool isShifted);
    bool isShifted() const { return m_isShifted; }
    /// Enables only the keys 0 to 9, or all keys again.
    void setDigitsOnly(bool digitsOnly);
    CBtn *key(QChar character) const;

signals:
    void typed(const QString &text);

protected:
    void resizeEvent(QResizeEvent *) override;

private:
    QList<CBtn *> m_keys;
    QList<std::pair<Place, QPointer<QWidget>>> m_places;
    bool m_isShifted = false;
    bool m_digitsOnly = false;
};

/// A key pad with a page of numbers for values and one of letters for names. It types into the field that has the
/// focus. It stands beside the form on a wide screen, and inside KeyPadSheet on others.
class KeyPadPanel : public QWidget {
    Q_OBJECT
public:
    enum Place { BesideForm, OverForm };
    /// Types only into fields inside `scope`, which is borrowed. With OverForm the page of numbers has no calculator
    /// key; see makeCalculatorKey().
    KeyPadPanel(const QWidget *scope, QWidget *parent, Place place = BesideForm);

    static bool canTypeInto(const QWidget *widget);
    /// Types into the field `focus` from now on, and shows the keys that fit it. Ignores other widgets and fields
    /// outside the scope.
    void follow(QWidget *focus);

    void toggleLetters();
    bool showsLetters() const;
    /// Creates a calculator key for an owner that shows it outside the panel.
    CBtn *makeCalculatorKey(QWidget *parent);

signals:
    void pageChanged();

private:
    void showPage(bool letters);
    void type(int key, const QString &text);
    void calculate();
    void focusNextField();
    CBtn *makeNextKey(QWidget *parent);
    QWidget *makeNumbers();
    QWidget *makeLetters();

    const QWidget *m_scope;
    Place m_place;
    QStackedLayout *m_pages;
    CharacterKeys *m_letters = nullptr;
    CBtn *m_unit = nullptr;
    QList<CBtn *> m_calculatorKeys;
    QList<CBtn *> m_nextKeys;
    QPointer<QWidget> m_target;
};

/// The key pad as a page of its own, with a line for the typed text.
class CKeyPadDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CKeyPadDlg(QWidget *parent = nullptr);

    /// Lets the surveyor edit a text, and returns Ok if it was accepted. At first the characters from selectionStart to
    /// selectionEnd are selected; an end of -1 means the end of the text.
    int Run(const QString &text, bool digitsOnly = false, int selectionStart = 0, int selectionEnd = -1,
        bool isPassword = false);
    QString text() const;

    /// Lets the surveyor edit the text of `field`. If it was accepted, the field gets the new text and then Enter,
    /// which moves the focus on.
    static void typeInto(QLineEdit *field);

    bool PreTranslateMessage(QKeyEvent *key) override;

private:
    void calculate();

    CharacterKeys *m_keys;
    QLineEdit *m_line;
    CBtn *m_calculator;
    bool m_digitsOnly = false;
};
