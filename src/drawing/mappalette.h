#pragma once

#include <QRgb>

#include <array>

/// The map's colours by index, laid out like the colour index of common drawing programs.
const std::array<QRgb, 256> &mapPalette();

/// The English name of the entries 0 to 22, as drawing files use them; empty for the others.
const char *mapColourName(int index);
