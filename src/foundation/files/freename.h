#pragma once

#include <QString>

/// The first path of this kind that nothing has: job.raw, job_2.raw, job_3.raw. The folder ends with a separator.
QString freeName(const QString &folder, const QString &fileName);
/// The free name for a damaged file that stays beside the new one: list_damaged.csv.
QString freeNameForDamaged(const QString &path);
