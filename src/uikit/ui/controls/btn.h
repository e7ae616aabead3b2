#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QPushButton>

/// The program's button: icon, caption, and a look by its role.
///     auto *note = new CBtn(CLoadStr(text::AddNote), "chat-left-text", parent);
class CBtn : public QPushButton, public PaintsText {
    Q_OBJECT
public:
    enum Role {
        Plain,
        Primary, ///< the one filled button of a screen
        Tonal,
        Warning, ///< what it shows is probably wrong
        Flat, ///< no border: icons of bars and headers
        Entry, ///< a large entry of a menu page: icon in a tile, caption, its key
        Key ///< a key of the key pad
    };

    explicit CBtn(QWidget *parent = nullptr) : CBtn({}, {}, parent) { }
    CBtn(const QString &caption, const QString &icon, QWidget *parent = nullptr);

    void setRole(Role role);
    Role role() const { return m_role; }
    void SetIcon(const QString &name, int size = 28);
    QString iconName() const { return m_icon; }
    /// The icon stands above the caption instead of beside it.
    void setIconAbove(bool above);
    /// The caption is a name from the field: a longer one changes no widths and loses its middle.
    void setShowsName() { m_showsName = true; }
    /// Follows the setting for bold captions.
    void setFollowsLargeFont(bool follows) { m_followsLargeFont = follows; }
    /// The key that presses this entry, shown at its right end.
    void setKeyHint(const QString &key);
    /// Shown when the button is held for a moment.
    void setTip(const QString &tip) { m_tip = tip; }
    QString tip() const { return m_tip; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    QString cutText() const override;

signals:
    /// Pressed and held for 800 ms; the release is then no click.
    void held(QPoint globalPosition);

protected:
    void paintEvent(QPaintEvent *) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void timerEvent(QTimerEvent *event) override;

private:
    struct Face {
        QRect icon;
        QRect caption;
        QFont font;
        int flags = Qt::AlignCenter;
        bool fits = true;
    };
    Face face(QSize size) const;
    Face entryFace(QSize size) const;
    QFont captionFont(int designSize) const;
    void stopHold();

    Role m_role = Plain;
    QString m_icon;
    int m_iconSize = 28;
    bool m_showsName = false;
    bool m_iconAbove = false;
    bool m_followsLargeFont = false;
    QString m_keyHint;
    QString m_tip;
    int m_holdTimer = 0;
    bool m_wasHeld = false;
    QPoint m_pressedAt;
};
