#pragma once

#include <QString>

namespace geodesy {
class CoordinateSystem;
struct DatumShift;
struct SystemDefinition;
} // namespace geodesy
class CSurveyUtility;

/// The shift's name without the register's words for its direction.
QString shownName(const geodesy::DatumShift &shift);
QString accuracyText(const geodesy::DatumShift &shift);
/// Which numbers the project's coordinates have in the middle of the system's area: some of one country differ in
/// nothing else, nor much in their names. Empty where nobody knows the area.
QString areaCentreText(const geodesy::CoordinateSystem &system, const CSurveyUtility &units);
/// Name, stated accuracy and area of the system's datum shift; empty where none is needed.
QString datumShiftLines(const geodesy::SystemDefinition &definition);
