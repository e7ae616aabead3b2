#pragma once

#include <QStringList>

/// Handles "day 500000 [list map ...]": creates a project of 500,000 points and works in it for a day, or only on these
/// subjects.
int measureDay(const QStringList &arguments);
/// Fails if the time of any action grows faster than the job.
int compareDays();
// Each of these two steps runs in a process of its own, so that its memory can be measured. The arguments are a folder,
// followed by those of measureDay().
int makeSite(const QStringList &arguments);
int workThroughDay(const QStringList &arguments);
