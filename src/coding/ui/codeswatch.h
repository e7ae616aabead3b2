#pragma once

#include <QPixmap>

class AutomapCollectionQM;

/// Small pictures of how the map shows a code; the size is in pixels of the design.
QPixmap symbolPicture(const AutomapCollectionQM &list, int symbol, int colour, int size);
QPixmap colourPicture(const AutomapCollectionQM &list, int colour, int size);
