#pragma once

#include <QtGlobal>

/// Returns the number of bytes that are available without ending another program; the largest number if the system does
/// not say.
qint64 freeMemory();

/// Returns freed memory to the system. Call after work that needed much memory: otherwise the program keeps it, and a
/// small tablet ends the largest program when memory is short.
void releaseFreedMemory();
