#pragma once

#include <QtGlobal>

/// The bytes that can be had without pushing a program out of memory. The largest number when the system does not tell.
qint64 freeMemory();
