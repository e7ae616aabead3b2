#include "survey/control/ui/stackedpage.h"

#include <QBoxLayout>
#include <QWidget>

QWidget *stackedPage(const QList<QWidget *> &above, QWidget *filling)
{
    auto *page = new QWidget;
    auto *whole = new QVBoxLayout(page);
    whole->setContentsMargins({});
    whole->setSpacing(0);
    auto *top = new QVBoxLayout;
    top->setContentsMargins(0, 0, 0, 8);
    top->setSpacing(8);
    for (QWidget *piece : above)
        top->addWidget(piece);
    whole->addLayout(top);
    whole->addWidget(filling, 1);
    return page;
}
