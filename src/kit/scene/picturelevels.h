#pragma once

#include <QImage>
#include <QPolygonF>

#include <vector>

// A large picture seen from afar is drawn from a smaller copy: that is quicker, and thin lines do not flicker.
namespace scene {

/// Each half as wide and high as the one before; none for a small picture.
std::vector<QImage> mipmapsOf(const QImage &picture);

/// The smallest that still has a pixel for each pixel of the window, where the picture's corners lie at these.
QImage levelFor(const QPolygonF &corners, const QImage &picture, const std::vector<QImage> &coarser);

} // namespace scene
