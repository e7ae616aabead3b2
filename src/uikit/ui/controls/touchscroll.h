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

/// Dragging scrolls the area, with a finger as with a mouse or a pen, and never chooses, opens or marks anything in
/// passing: what lies under the pointer gets its press only when the pointer is lifted where it came down.
void scrollByDragging(QAbstractScrollArea &area);
