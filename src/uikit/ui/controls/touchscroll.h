#pragma once

#include <QScrollArea>

/// A page as wide as its room that scrolls up and down, by dragging too, when it is higher.
class TouchScroll : public QScrollArea {
    Q_OBJECT
public:
    explicit TouchScroll(QWidget *parent = nullptr);

    void setPage(QWidget *page);

protected:
    void resizeEvent(QResizeEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void decideBar();
};
