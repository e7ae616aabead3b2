#pragma once

#include "uikit/ui/theme/theme.h"

#include <QPixmap>

/// Icons by name: our own survey icons (resources/icons/survey) and the common ones (resources/icons/common).
/// To use a common icon that is not there yet, copy its SVG from the package bootstrap-icons into that folder.
namespace icons {

/// The icon in one colour, size pixels square; an empty pixmap when there is no such icon.
QPixmap pixmap(const QString &name, int size, const QColor &colour, qreal pixelRatio = 1);

} // namespace icons
