#pragma once

#include "job/jobstate.h"

/// Whatever the job remembers by the point's name goes on with the new one.
void followRenamedPoint(JobState &job, const QString &oldName, const QString &newName);
