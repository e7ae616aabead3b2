#pragma once

#include "foundation/failure.h"

#include <QStringList>

#include <optional>
#include <vector>

class CQuillmarkDoc;

/// A point that the records have deleted, and whose name no other point has had since.
struct DeletedPoint {
    QString name;
    QString code;
    QString file = {}; ///< another raw data file, without which it cannot be brought back; empty for the one in use
};

/// The last deleted first; behind these the ones of the project's other raw data files.
[[nodiscard]] std::optional<Failure> readDeletedPoints(CQuillmarkDoc &project, std::vector<DeletedPoint> &deleted);

/// Their deletion stays in the raw data file as a comment, and its records give these points again. All others stay as
/// they are. A set-up that ended with its station does not come back with it: the instrument may have been moved.
[[nodiscard]] std::optional<Failure> bringBack(CQuillmarkDoc &project, const QStringList &names);
