#pragma once

#include "coding/path.h"

/// The line turns back from its end to a point that lies on an earlier straight, as one does that was forgotten there.
bool runsBack(const Path &line);
