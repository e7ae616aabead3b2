#pragma once

#include <QString>

/// What a replay of the raw data file computes.
enum class ReplayMode {
    RestoreState = 1, ///< only the job's state
    RecomputeMissing = 2, ///< also the points that the project lacks
    RecomputeAll = 3, ///< also all points, to replace those of the project
};

/// A record that could not be read and was skipped.
struct DamagedRecord {
    qint64 line = 0; // counted from 1
    QString text;
};
