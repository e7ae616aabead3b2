#pragma once

#include "foundation/failure.h"
#include "foundation/geometry/cogorecords.h"

#include <QHash>

#include <optional>

class CSurveyUtility;
class CSvPnts;
class PositionConverter;

/// Where the records of all stakes lead as they count now, by the line of the record that closes each.
[[nodiscard]] std::optional<Failure> readStakedPlaces(
    CSvPnts &points, const CSurveyUtility &units, PositionConverter *positions, QHash<qint64, Pnt> &places);
