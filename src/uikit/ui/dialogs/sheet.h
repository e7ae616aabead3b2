#pragma once

#include "uikit/ui/theme/theme.h"

#include <QRect>

class ButtonBar;
class QWidget;

/// The sheet at the bottom edge over the dimmed screen, which prompts and waits share.
namespace sheet {

struct Place {
    QRect sheet;
    QRect tile; ///< the icon beside the texts
};

/// Puts the shown pieces below each other between the tile and the right edge, and the buttons below them.
/// A small button may stand in the upper right corner.
Place place(QWidget &page, ButtonBar &buttons, const QList<QWidget *> &pieces, QWidget *corner = nullptr);

void paint(QWidget &page, const Place &place, const QString &icon, Tone tile);

} // namespace sheet
