#pragma once

#include <QString>

/// What replaying the raw data file is for.
enum class ReplayMode {
    RestoreState = 1, ///< the job's state; points stay as they are
    RecomputeMissing = 2, ///< and the points that the project does not have
    RecomputeAll = 3, ///< and all points, in place of those that the project has
};

/// A record that could not be understood and was passed over.
struct DamagedRecord {
    qint64 line = 0; // counted from 1
    QString text;
};
