#pragma once

#include <QLabel>

/// A short text above a point of the screen. It closes when a finger or a key is released.
class CTipWnd : public QLabel {
    Q_OBJECT
public:
    /// Shows the tip inside the window of `owner`. Returns nullptr, and shows nothing, if the text is empty.
    static CTipWnd *ShowTip(const QString &text, QPoint globalPoint, QWidget *owner);

    /// Returns where a tip of this size is shown: with its lower right corner at `point`, but moved as far as needed to
    /// stay inside the window.
    static QRect place(QSize tip, QPoint point, QSize window);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    using QLabel::QLabel;
};
