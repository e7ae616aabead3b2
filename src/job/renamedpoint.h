#pragma once

#include "job/jobstate.h"

struct PointNews;

/// Whatever the job remembers by the point's name goes on with the new one.
void followRenamedPoint(JobState &job, const QString &oldName, const QString &newName);
void followRenamedPoint(TscStat::Traverse &traverse, std::vector<TraverseStation> &stations, const QString &oldName,
    const QString &newName);

using Renaming = std::function<void(const QString &oldName, const QString &newName)>;

/// Gives points new names, by those that they have: one after the other, each gets one that is free, or has become so.
/// Where they go round, one has the name `asideOf` its own meanwhile.
void oneAfterOther(const QHash<QString, QString> &names, const std::function<QString(const QString &)> &asideOf,
    const Renaming &rename);

/// Tells of each point that has a new name. Where they are exchanged, one after the other, too.
void eachRenamed(const std::vector<PointNews> &news, const Renaming &tell);
