#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QHash>
#include <QStringList>

class CTDSRaw;
class PositionConverter;

/// Of measured points that a file has at these places in plan, the names of those that lay there before something was
/// corrected which they follow: the file may be older than that.
QStringList findUncorrected(const CTDSRaw &raw, QHash<QString, PntXYZ> places, PositionConverter *positions);
