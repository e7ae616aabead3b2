#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QHash>
#include <QStringList>

class CTDSRaw;
class PositionConverter;

/// Of measured points that a file has at these places, the names of those that lay there before something was corrected
/// which they follow; of `given` ones, those that were measured there before they got their official places. The file
/// may be older than that. A place without an elevation is one in plan.
QStringList findUncorrected(const CTDSRaw &raw, QHash<QString, PntXYZ> places, const QHash<QString, PntXYZ> &given,
    PositionConverter *positions);
