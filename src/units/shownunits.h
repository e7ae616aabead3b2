#pragma once

#include <QString>

/// Returns the name of a length unit that is shown behind a number and may be typed there. It is empty for units that
/// mark the number itself, as feet and inches do.
QString lengthUnitName(int distanceUnit);

/// Returns a text as the screen shows it: with a thin space between each number with decimals and its unit, and ft²
/// where files say SqFt. Files and records keep the original text.
QString withSpacedUnits(QString text);
