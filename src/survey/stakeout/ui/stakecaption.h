#pragma once

#include <QWidget>

/// Shows what is being staked, and the distance to it below. Keeps its size, although the texts change with every
/// position.
class StakeCaption : public QWidget {
public:
    void setTexts(const QString &title, const QString &progress, bool isGood);
    QSize sizeHint() const override { return {168, 48}; }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    bool m_isGood = false;
};
