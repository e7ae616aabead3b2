#pragma once

#include <QList>
#include <QWidget>

class CBtn;

/// The row at the foot of a dialog. Buttons share the width evenly as long as their captions fit; then the long ones
/// get more, then icons move above the captions.
class ButtonBar : public QWidget {
    Q_OBJECT
public:
    explicit ButtonBar(QWidget *parent) : QWidget(parent) { }

    void setButtons(const QList<CBtn *> &buttons);
    const QList<CBtn *> &buttons() const { return m_buttons; }
    /// Shares of the width, for instance {2, 1, 2}; empty for even shares.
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
