#pragma once

#include <QPointer>
#include <QWidget>

class CBtn;
class KeyPadLine;
class KeyPadPanel;
class QLineEdit;

/// The key pad that a tap on a field brings where none stands beside the form. It lies over a part of the window, shows
/// the field's name, text and unit, and types into the field as a keyboard does: the focus stays there. It follows the
/// focus from field to field, and goes when that leaves the fields or a real key is pressed.
class KeyPadSheet : public QWidget {
    Q_OBJECT
public:
    /// Does nothing when the field cannot be typed into, a pad stands beside it, or the key pad is switched off.
    static void openFor(QWidget *field);
    static void closeIn(const QWidget *window);
    /// Null while none is open.
    static KeyPadSheet *shownIn(const QWidget *window);

    /// What an open pad leaves of a room in that widget.
    static QRect areaBesideKeyPad(const QWidget &widget, const QRect &room);

    /// How the field reads what stands in it now. The pad says it, since it may hide the field that will.
    static void setReading(QLineEdit &field, const QString &reading);
    static QString readingOf(const QLineEdit &field);

    KeyPadPanel *keys() const { return m_keys; }

protected:
    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void showEvent(QShowEvent *) override;
    void hideEvent(QHideEvent *) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    explicit KeyPadSheet(QWidget *window);
    void follow(QWidget *focus);
    void finish();
    QRect placeInWindow() const;
    void arrange();

    QPointer<QWidget> m_field;
    KeyPadLine *m_line;
    KeyPadPanel *m_keys;
    CBtn *m_calculator;
    CBtn *m_switch;
    CBtn *m_done;
    bool m_isAtSide = false;
};
