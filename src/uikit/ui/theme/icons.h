#pragma once

#include "uikit/ui/theme/theme.h"

#include <QPixmap>

/// Icons by name: those drawn for this program (resources/icons/survey) and common ones (resources/icons/common). To
/// use another common icon, copy its SVG file from the package bootstrap-icons into that folder.
namespace icons {

/// Returns an icon in one colour, `size` pixels square; a null pixmap if there is no such icon.
QPixmap pixmap(const QString &name, int size, const QColor &colour, qreal pixelRatio = 1);

} // namespace icons
