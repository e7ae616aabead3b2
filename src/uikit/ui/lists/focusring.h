#pragma once

#include <QWidget>

class QAbstractItemView;

/// Paints a border around a list that has the focus, above its scrolling rows.
class FocusRing : public QWidget {
public:
    explicit FocusRing(QAbstractItemView &list);

protected:
    void paintEvent(QPaintEvent *) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
};
