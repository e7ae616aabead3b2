#pragma once

#include <QPointer>
#include <QWidget>

class CBtn;
class KeyPadLine;
class KeyPadPanel;
class QLineEdit;

/// The key pad that opens when a field is tapped and none stands beside the form. It covers a part of the window, shows
/// the name, text and unit of the field, and types into it like a keyboard, so the focus stays in the field. It follows
/// the focus from field to field, and closes when the focus leaves the fields or a hardware key is pressed.
class KeyPadSheet : public QWidget {
    Q_OBJECT
public:
    /// Opens the key pad for `field`. Does nothing if the field is hidden or cannot be typed into, if its page has a
    /// key pad of its own, or if the key pad is switched off.
    static void openFor(QWidget *field);
    static void closeIn(const QWidget *window);
    /// Returns the open key pad in `window`; nullptr if there is none.
    static KeyPadSheet *shownIn(const QWidget *window);

    /// Returns the part of `room`, an area of `widget`, that an open key pad leaves free.
    static QRect areaBesideKeyPad(const QWidget &widget, const QRect &room);

    /// Stores how the current text of `field` is understood, for instance as an angle. The key pad shows it, since it
    /// may cover the field itself.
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
