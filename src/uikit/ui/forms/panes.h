#pragma once

#include "uikit/ui/controls/touchscroll.h"

#include <QBoxLayout>

/// Two parts of a page. On a wide screen they stand side by side and fill the height, on others below each other, where
/// they scroll.
///     auto *panes = new Panes;
///     panes->addLeft(progress);  panes->addLeft(logging);  panes->addRight(limits);
///     dialog.setContent(panes);
class Panes : public TouchScroll {
    Q_OBJECT
public:
    explicit Panes(QWidget *parent = nullptr);

    /// Adds a widget. With a share above 0 it gets that part of the spare height.
    void addLeft(QWidget *piece, int share = 0) { m_left->addWidget(piece, share); }
    void addRight(QWidget *piece, int share = 1) { m_right->addWidget(piece, share); }

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    QBoxLayout *m_parts, *m_left, *m_right;
};
