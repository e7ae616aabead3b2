#pragma once

#include <QStringList>

/// "day 500000 [list map ...]": makes a site of so many points, and works there for a day or only at these subjects.
int measureDay(const QStringList &arguments);
/// Fails when any action grows faster than the job.
int compareDays();
// Each of these two steps in a process of its own, so that its memory can be told. Arguments: a folder, then the same.
int makeSite(const QStringList &arguments);
int workThroughDay(const QStringList &arguments);
