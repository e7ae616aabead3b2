#pragma once

#include "foundation/undefined.h"

#include <QString>

// Numbers as the records carry them.

inline QString fixed(double value, int decimals) { return QString::number(toStored(value), 'f', decimals); }
/// For fields that know no missing number.
inline double zeroIfUndefined(double value) { return isDefined(value) ? value : 0; }
