#pragma once

#include <QPixmap>

class AutomapCollectionQM;

/// Returns a small picture of a symbol as the map shows it, colourPicture() one of a colour. `size` is in
/// device-independent pixels.
QPixmap symbolPicture(const AutomapCollectionQM &list, int symbol, int colour, int size);
QPixmap colourPicture(const AutomapCollectionQM &list, int colour, int size);
