#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QAbstractButton>

/// A row that is on or off, with its caption on the left and a switch on the right.
class SwitchBtn : public QAbstractButton, public PaintsText {
    Q_OBJECT
public:
    explicit SwitchBtn(const QString &caption, bool isOn = false, QWidget *parent = nullptr);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    QString cutText() const override;

    /// Paints only the switch, for rows that paint themselves. `place` usually has the size switchSize().
    static void paintSwitch(QPainter &painter, const QRect &place, bool isOn, bool isEnabled);
    static QSize switchSize() { return {56, 32}; }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    QRect captionPlace() const { return {16, 4, width() - 16 - 88, height() - 8}; }
};
