#pragma once

class NDCView;
class QString;

/// Asks what of the map to write and where, and writes it as a drawing (PDF or SVG).
void ExportMetafile(NDCView &map, const QString &proposedPath);
