#pragma once

#include "gnss/ui/base/basesetup.h"

class InstrumentTools;

/// The three ways in which a base gets its position, as modes of the measuring bar. After installGnssTools.
void installBaseTools(Workbench &bench, InstrumentTools &instruments, TieToPoint tie);
