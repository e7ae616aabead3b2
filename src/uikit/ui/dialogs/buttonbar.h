#pragma once

#include <QList>
#include <QWidget>

class CBtn;

/// The row of buttons at the foot of a dialog. The buttons share the width evenly as long as their captions fit.
/// Otherwise long captions get more of it, and icons move above the captions if the row is too narrow.
class ButtonBar : public QWidget {
    Q_OBJECT
public:
    explicit ButtonBar(QWidget *parent) : QWidget(parent) { }

    void setButtons(const QList<CBtn *> &buttons);
    const QList<CBtn *> &buttons() const { return m_buttons; }
    /// Sets how the buttons share the width, for instance {2, 1, 2}. Has no effect while another number of buttons is
    /// shown.
    void setShares(const QList<int> &shares);
    static int barHeight();
    void arrange();

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { arrange(); }

private:
    QList<CBtn *> m_buttons;
    QList<int> m_shares;
};
