#pragma once

#include <QtGlobal>

/// The bytes that can be had without pushing a program out of memory. The largest number when the system does not tell.
qint64 freeMemory();

/// After work that needed much. What was freed would else stay with the program for good, and a small tablet ends the
/// largest one.
void releaseFreedMemory();
