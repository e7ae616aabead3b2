#pragma once

#include <QRgb>

#include <array>

/// Returns the map's colours by index, in the order that is usual for colour numbers in CAD drawings.
const std::array<QRgb, 256> &mapPalette();
