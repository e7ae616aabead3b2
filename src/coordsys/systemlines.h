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
/// country differ in nothing else, and hardly in their names. Empty if there is no such area or its coordinates would
/// mislead.
QString areaCentreText(const geodesy::CoordinateSystem &system, const CSurveyUtility &units);
/// Returns the name, accuracy and area of the system's datum shift; empty if it needs none.
QString datumShiftLines(const geodesy::SystemDefinition &definition);
