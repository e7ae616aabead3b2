#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <QPointer>

class QLineEdit;
class QStackedLayout;

/// The 48 keys for letters, digits and signs, with room for a few buttons of the owner between them.
class CharacterKeys : public QWidget {
    Q_OBJECT
public:
    /// Cells of the grid that hold no character: the typed line and the buttons around the keys.
    enum Place { Line, Backspace, Shift, Accept, Calculator, Leave };

    explicit CharacterKeys(QWidget *parent = nullptr);

    /// Puts a widget of the owner into its cells.
    void setPlace(Place place, QWidget *widget);
    void setShifted(bool isShifted);
    bool isShifted() const { return m_isShifted; }
    /// Only the keys 0 to 9 can be used.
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

/// The key pad beside a form on a wide screen, and inside KeyPadSheet: numbers for values, letters for names. It types
/// into the field that has the focus.
class KeyPadPanel : public QWidget {
    Q_OBJECT
public:
    enum Place { BesideForm, OverForm };
    /// It serves the fields inside `scope`. Over the form it has no row for the calculator.
    KeyPadPanel(const QWidget *scope, QWidget *parent, Place place = BesideForm);

    static bool canTypeInto(const QWidget *widget);
    /// Shows the keys that fit the field, and types into it from now on.
    void follow(QWidget *focus);

    void toggleLetters();
    bool showsLetters() const;
    /// For an owner that has no room for a row of its own below the numbers.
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

/// The key pad as a page of its own, where there is no room beside the form.
class CKeyPadDlg : public CXGDialog {
    Q_OBJECT
public:
    explicit CKeyPadDlg(QWidget *parent = nullptr);

    /// Edits a text; the selection runs from start to end, 0 to -1 for all of it. Ok when it was accepted.
    int Run(const QString &text, bool digitsOnly = false, int selectionStart = 0, int selectionEnd = -1,
        bool isPassword = false);
    QString text() const;

    /// Edits what stands in a field and goes on to the next one when it was accepted.
    static void typeInto(QLineEdit *field);

    bool PreTranslateMessage(QKeyEvent *key) override;

private:
    void calculate();

    CharacterKeys *m_keys;
    QLineEdit *m_line;
    CBtn *m_calculator;
    bool m_digitsOnly = false;
};
