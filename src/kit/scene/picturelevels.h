#pragma once

#include <QImage>
#include <QPolygonF>

#include <vector>

// Smaller copies of large pictures. A distant picture is drawn from a copy, which is faster and keeps thin lines from
// flickering.
namespace scene {

/// Returns copies of the picture, each half as wide and high as the one before; none for a small picture.
std::vector<QImage> mipmapsOf(const QImage &picture);

/// Returns the smallest copy that has at least one pixel for each pixel of the window. `corners` are the corners of the
/// picture in the window.
QImage levelFor(const QPolygonF &corners, const QImage &picture, const std::vector<QImage> &coarser);

} // namespace scene
