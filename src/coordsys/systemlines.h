#pragma once

#include <QString>

namespace geodesy {
class CoordinateSystem;
struct DatumShift;
struct SystemDefinition;
} // namespace geodesy
class CSurveyUtility;

/// Returns the shift's name without "Inverse of", which only tells the direction.
QString shownName(const geodesy::DatumShift &shift);
QString accuracyText(const geodesy::DatumShift &shift);
/// Returns the project's coordinates in the middle of the system's area, rounded to thousands. Some systems of a
/// country differ in nothing else, and hardly in their names. If the axes point south and west, returns a text that
/// says so. Empty for latitudes and longitudes, and if there is no such area.
QString coordinatesText(const geodesy::CoordinateSystem &system, const CSurveyUtility &units);
/// Returns the name, accuracy and area of the system's datum shift; empty if it needs none.
QString datumShiftLines(const geodesy::SystemDefinition &definition);
