#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QAbstractButton>

/// A row that is on or off: its caption on the left, the switch on the right.
class SwitchBtn : public QAbstractButton, public PaintsText {
    Q_OBJECT
public:
    explicit SwitchBtn(const QString &caption, bool isOn = false, QWidget *parent = nullptr);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    QString cutText() const override;

    /// The switch alone, 56 x 32 at the design's scale, for rows that paint themselves.
    static void paintSwitch(QPainter &painter, const QRect &place, bool isOn, bool isEnabled);
    static QSize switchSize() { return {56, 32}; }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    QRect captionPlace() const { return {16, 4, width() - 16 - 88, height() - 8}; }
};
