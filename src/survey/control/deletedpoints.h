#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>
#include <vector>

class CQuillmarkDoc;

/// A point that the records have deleted.
struct DeletedPoint {
    QString name;
    QString code;
    QString timeStamp = {}; ///< when it was stored; empty when no record tells
    QString file = {}; ///< another raw data file, without which it cannot be brought back; empty for the one in use
    qsizetype number = 0; ///< among the deletions of that file
    bool isNameTaken = false; ///< another point has had it since: this one comes back with a new name
    int later = 0; ///< so many points of its name were deleted after it
};

/// The last deleted first; behind these the ones of the project's other raw data files.
[[nodiscard]] std::optional<Failure> readDeletedPoints(CQuillmarkDoc &project, std::vector<DeletedPoint> &deleted);

/// Their deletion stays in the raw data file as a comment, or as a new name, and its records give these points again.
/// All others stay as they are. A set-up that ended with its station does not come back with it: the instrument may
/// have been moved. The points have the names that they got.
[[nodiscard]] std::optional<Failure> bringBack(CQuillmarkDoc &project, std::vector<DeletedPoint> &points);
