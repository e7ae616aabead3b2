#pragma once

#include <QList>
#include <QWidget>

class CBtn;

/// Buttons of equal size below a list, in two columns, or in three when there is room.
class ActionGrid : public QWidget {
    Q_OBJECT
public:
    explicit ActionGrid(QWidget *parent = nullptr);

    CBtn *add(const QString &caption);

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize sizeHint() const override { return {480, heightForWidth(480)}; }

protected:
    void resizeEvent(QResizeEvent *) override;

private:
    static int columnsFor(int width) { return width < 600 ? 2 : 3; }

    QList<CBtn *> m_buttons;
};
