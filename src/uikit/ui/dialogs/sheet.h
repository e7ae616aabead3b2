#pragma once

#include "uikit/ui/theme/theme.h"

#include <QRect>

class ButtonBar;
class QWidget;

/// The sheet at the bottom edge over the dimmed screen, on which prompts and progress are shown.
namespace sheet {

struct Place {
    QRect sheet;
    QRect tile; ///< the icon beside the texts
};

/// Arranges the visible pieces below each other, to the right of the icon, and the buttons under them. `corner`, a
/// small button, goes to the upper right corner. Returns what paint() needs.
Place place(QWidget &page, ButtonBar &buttons, const QList<QWidget *> &pieces, QWidget *corner = nullptr);

void paint(QWidget &page, const Place &place, const QString &icon, Tone tile);

} // namespace sheet
