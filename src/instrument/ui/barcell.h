#pragma once

#include "uikit/ui/bars/readout.h"

#include <functional>

/// A status cell that works like a button.
class BarCell : public StatusCell {
public:
    BarCell(const QString &label, std::function<void()> pressed, QWidget *parent = nullptr);

    /// Highlights the cell while its function is on.
    void setOn(bool isOn);

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    std::function<void()> m_pressed;
    bool m_isOn = false;
};
