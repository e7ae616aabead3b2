#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QPushButton>

/// The program's push button: an icon, a caption, and a look that depends on its role.
///     auto *note = new CBtn(CLoadStr(text::AddNote), "chat-left-text", parent);
class CBtn : public QPushButton, public PaintsText {
    Q_OBJECT
public:
    enum Role {
        Plain,
        Primary, ///< the main action of a page, filled with the accent colour
        Tonal,
        Warning, ///< draws attention to a value that is probably wrong
        Flat, ///< no border: icons of bars and headers
        Entry, ///< a large entry of a menu page, with its icon in a tile and its shortcut key
        Key ///< a key of the key pad
    };

    explicit CBtn(QWidget *parent = nullptr) : CBtn({}, {}, parent) { }
    CBtn(const QString &caption, const QString &icon, QWidget *parent = nullptr);

    void setRole(Role role);
    Role role() const { return m_role; }
    void SetIcon(const QString &name, int size = 28);
    QString iconName() const { return m_icon; }
    /// Puts the icon above the caption instead of beside it.
    void setIconAbove(bool above);
    /// For captions that are names entered by the surveyor: the preferred width no longer depends on the caption, and
    /// cutText() does not report it. A long name is elided in its middle.
    void setShowsName() { m_showsName = true; }
    /// Shows the caption in bold while the theme has large captions; see Theme::hasLargeFont().
    void setFollowsLargeFont(bool follows) { m_followsLargeFont = follows; }
    /// Sets the shortcut key that a menu entry shows at its right end. The menu page handles the key.
    void setKeyHint(const QString &key);
    /// Sets a text that appears when the button is held down.
    void setTip(const QString &tip) { m_tip = tip; }
    QString tip() const { return m_tip; }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    QString cutText() const override;

signals:
    /// Emitted when the button has been held down for 800 ms. Its release then emits no clicked().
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
