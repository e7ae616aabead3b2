#pragma once

#include "job/jobstate.h"

struct PointEvent;

/// Whatever the job remembers by the point's name goes on with the new one.
void followRenamedPoint(JobState &job, const QString &oldName, const QString &newName);
void followRenamedPoint(TscStat::Traverse &traverse, std::vector<TraverseStation> &stations, const QString &oldName,
    const QString &newName);

/// Tells of each point that has a new name.
void eachRenamed(const std::vector<PointEvent> &events,
    const std::function<void(const QString &oldName, const QString &newName)> &tell);
