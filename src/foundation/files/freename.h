#pragma once

#include <QString>

/// Returns the first free path of the series job.raw, job_2.raw, job_3.raw. `folder` must end with a separator.
QString freeName(const QString &folder, const QString &fileName);
/// Returns a free name for a damaged file that is kept beside the new one: list_damaged.csv.
QString freeNameForDamaged(const QString &path);
