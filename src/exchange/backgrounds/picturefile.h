#pragma once

#include "exchange/outcome.h"

#include <QImage>

/// Reads a JPEG or TIFF file, whichever its content is, with three bytes a pixel. Fails if the picture is damaged, if
/// it is too large to draw, or if the free memory is too small for it and its reduced versions.
ExchangeOutcome readPicture(const QString &path, QImage &picture, const PercentCallback &progress = {});
