#pragma once

#include <QHash>
#include <QString>

class CgPoint;
class LXDocQM;

/// Whether the other one of that name, if there is one, means another place.
bool isElsewhere(const CgPoint *other, const CgPoint &point);

/// A point whose name has blanks is written under another one, since lines part their points by blanks, and has its own
/// beside that as an identifier. After reading, it has its own again, also for all that refers to it.
void restorePointNames(LXDocQM &file);

/// Points of an earlier design may have stayed for a line that runs through them. Where the new file has their names
/// elsewhere, they get others, also in these lines. Both are in the same units. New names by the old ones.
QHash<QString, QString> renameConflictingPoints(const LXDocQM &file, LXDocQM &design);
