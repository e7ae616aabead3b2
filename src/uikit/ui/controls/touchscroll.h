#pragma once

#include <QScrollArea>

/// A scroll area for a page that is as wide as the area. If the page is higher, it scrolls vertically, also by
/// dragging.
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

/// Lets the surveyor scroll `area` by dragging with a finger, a mouse or a pen. Dragging never chooses, opens or marks
/// anything: a row or field gets its press only when the pointer is lifted near the place where it came down.
void scrollByDragging(QAbstractScrollArea &area);
