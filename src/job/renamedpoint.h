#pragma once

#include "job/jobstate.h"

struct PointEvent;

/// Updates all names of the point in the job's state.
void followRenamedPoint(JobState &job, const QString &oldName, const QString &newName);
void followRenamedPoint(TscStat::Traverse &traverse, std::vector<TraverseStation> &stations, const QString &oldName,
    const QString &newName);

/// Calls `tell` for each point that was renamed.
void eachRenamed(const std::vector<PointEvent> &events,
    const std::function<void(const QString &oldName, const QString &newName)> &tell);

/// Moves the value stored under the old name to the new name.
template <typename Value> void renameKey(QHash<QString, Value> &values, const QString &oldName, const QString &newName)
{
    values.remove(newName);
    if (values.contains(oldName))
        values.insert(newName, values.take(oldName));
}
