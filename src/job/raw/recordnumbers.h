#pragma once

#include "foundation/undefined.h"

#include <QString>

// Formats a number for a record. A missing one is written as -99999999.

inline QString fixed(double value, int decimals) { return QString::number(toStored(value), 'f', decimals); }
/// For fields in which a missing number is written as 0.
inline double zeroIfUndefined(double value) { return isDefined(value) ? value : 0; }
