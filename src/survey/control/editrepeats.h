#pragma once

#include "survey/control/rawedit.h"

/// The lines with all that repeats the edited record changed as well; the edited line itself stays. Each set-up has two
/// records, its shots name its station, a later record of heights tells the instrument's again, and each set-up on a
/// point its coordinates.
QStringList withRepeats(const QStringList &lines, const RawEdit &edit);
