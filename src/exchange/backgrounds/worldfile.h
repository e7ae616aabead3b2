#pragma once

#include "kit/scene/geometry3d.h"

#include <QByteArray>
#include <QSize>

/// The six numbers of a world file, which place a picture on the map: the steps to the next pixel in a row and in a
/// column, and the centre of the first pixel.
struct WorldFile {
    scene::Point alongRow;
    scene::Point downColumn;
    scene::Point firstPixel;

    /// Returns nullopt unless the text begins with six numbers that give the picture an area.
    static std::optional<WorldFile> parse(const QByteArray &text);

    /// Returns the outer corners: top left, top right, bottom right, bottom left. All coordinates are multiplied by
    /// `factor`.
    std::array<scene::Point, 4> corners(QSize pixels, double factor = 1) const;
};
