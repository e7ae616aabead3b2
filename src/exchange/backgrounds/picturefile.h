#pragma once

#include "exchange/outcome.h"

#include <QImage>

/// Reads a JPEG or TIFF file, told apart by its content, into three bytes a pixel. A damaged picture is refused, and so
/// is one that the free memory cannot hold together with its coarser levels.
ExchangeOutcome readPicture(const QString &path, QImage &picture, const ExchangeProgress &progress = {});
