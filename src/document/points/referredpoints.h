#pragma once

#include <QHash>
#include <QString>

#include <memory>

class CgPoints;
class LXDocQM;

// Roads may run through survey points, which are in the project's point table. The design file has a copy of these
// points, since other programs and projects do not have this table, or have other points with these names.

/// Returns copies of the survey points that the roads of the design refer to, or nullptr if there are none.
std::unique_ptr<CgPoints> copyOfReferredPoints(const LXDocQM &design);
/// Removes these copies from a file that was read.
void dropReferredPoints(LXDocQM &file);
/// Renames those copies whose names stand for other places in the file, or in the design that takes them over. Returns
/// the new names by the old ones.
QHash<QString, QString> renameReferredPoints(LXDocQM &file, const LXDocQM &design);
void keepReferredPoints(LXDocQM &file);
