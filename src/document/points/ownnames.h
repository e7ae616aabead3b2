#pragma once

#include <QHash>
#include <QString>

class CgPoint;
class LXDocQM;

/// Returns whether the other point exists and lies at another place in plan.
bool isElsewhere(const CgPoint *other, const CgPoint &point);

/// Restores the names of points with blanks after a file was read, also in everything that refers to these points. In
/// the file, they have names without blanks, since lines list their points with blanks between them, and the exact
/// names as identifiers beside these.
void restorePointNames(LXDocQM &file);

/// Renames points of the design whose names stand for other places in the new file, if lines of the design run through
/// them, and updates these lines. Both documents must have the same units. Returns the new names by the old ones.
QHash<QString, QString> renameConflictingPoints(const LXDocQM &file, LXDocQM &design);
