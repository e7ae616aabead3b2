#pragma once

#include <QHash>
#include <QString>

#include <memory>

class CgPoints;
class LXDocQM;

// Roads may run through survey points, which the project keeps in their own table. Its design file holds a copy of
// these: other programs and other projects know no such table, or have other points under these names.

/// Null when there are none.
std::unique_ptr<CgPoints> copyOfReferredPoints(const LXDocQM &design);
/// Whoever reads such a file drops the copies, or has them stay as points of the design.
void dropReferredPoints(LXDocQM &file);
/// Those that stay get names that mean no other place, also in the design that takes them. New names by the old ones.
QHash<QString, QString> renameReferredPoints(LXDocQM &file, const LXDocQM &design);
void keepReferredPoints(LXDocQM &file);
