#pragma once

#include <QWidget>

/// What is being staked, and below it how far it is. Its size never follows the texts, which change with every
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
