#pragma once

#include <QRgb>

#include <array>

/// The map's colours by index, laid out like the colour index of common drawing programs.
const std::array<QRgb, 256> &mapPalette();
