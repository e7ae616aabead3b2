#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <QHash>

#include <optional>

class CSurveyUtility;
class CSvPnts;
class PositionConverter;

/// Where the records of all stakes lead as they count now, by the line of the record that closes each. Those of former
/// files are read, too, where the one in use lacks something of them, or somebody says so.
[[nodiscard]] std::optional<Failure> readStakedPlaces(CSvPnts &points, const CSurveyUtility &units,
    PositionConverter *positions, QHash<qint64, Pnt> &places, bool isOfAllFiles = false);
