#pragma once

#include <QList>

class QWidget;

/// The content of a dialog: a few pieces, and below them one that takes the rest of the room.
QWidget *stackedPage(const QList<QWidget *> &above, QWidget *filling);
