#pragma once

#include <QWidget>

class QAbstractItemView;

/// The border of a list that has the focus. It lies over the rows, which scroll below it.
class FocusRing : public QWidget {
public:
    explicit FocusRing(QAbstractItemView &list);

protected:
    void paintEvent(QPaintEvent *) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
};
