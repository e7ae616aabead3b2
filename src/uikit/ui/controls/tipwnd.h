#pragma once

#include <QLabel>

/// A short text above a point of the screen; a tap or a key closes it.
class CTipWnd : public QLabel {
    Q_OBJECT
public:
    /// Shows the tip inside the window of the widget it belongs to; an empty text shows nothing and answers null.
    static CTipWnd *ShowTip(const QString &text, QPoint globalPoint, QWidget *owner);

    /// Where a tip of this size goes: its lower edge at the point, moved as far as needed to stay inside the window.
    static QRect place(QSize tip, QPoint point, QSize window);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    using QLabel::QLabel;
};
