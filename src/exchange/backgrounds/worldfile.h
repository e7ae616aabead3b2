#pragma once

#include "kit/scene/geometry3d.h"

#include <QByteArray>
#include <QSize>

/// The six numbers that place a picture: how far a column and a row lead, and where the centre of the first pixel lies.
struct WorldFile {
    scene::Point alongRow;
    scene::Point downColumn;
    scene::Point firstPixel;

    /// Nothing unless it begins with six numbers that give the picture an area.
    static std::optional<WorldFile> parse(const QByteArray &text);

    /// The outer corners: top left, top right, bottom right, bottom left. All numbers are multiplied by the factor.
    std::array<scene::Point, 4> corners(QSize pixels, double factor = 1) const;
};
