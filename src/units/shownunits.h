#pragma once

#include <QString>

/// What stands beside a number in this unit of length, and may be typed after it. Empty where the number has its marks
/// in itself, as feet and inches do.
QString lengthUnitName(int distanceUnit);

/// A text as the screen shows it: a thin space between each measured number and its unit, and ft² for what files call
/// SqFt. Files and records keep the text as it was.
QString withSpacedUnits(QString text);
