#pragma once

#include <QSet>

class AlignmentQM;
class LXDocQM;
class Object;

/// Objects of a design, each known by a checksum of all that it says. An object that was edited has another mark, so
/// the marks of a file's objects never stand for work done in the field.
using DesignMarks = QSet<quint64>;
quint64 markOf(const Object &object);
/// Of all that a point says, too, which markOf() knows by its name and place.
quint64 contentMarkOf(const Object &object);

/// Of every point, alignment, grade model, parcel, plan feature, roadway and surface that files can bring, and of the
/// names, lines and profiles of alignments, which tell where one comes from that was changed here.
DesignMarks marksOf(const LXDocQM &design);
/// It was changed since, but still has the line or the name.
bool hasOriginIn(const DesignMarks &marks, const AlignmentQM &road);

/// Removes the objects that have these marks, except points and alignments that the remaining ones refer to.
void removeMarked(LXDocQM &design, const DesignMarks &marks);

/// Ties a file's geometry to the file's own points, so that a project point of the same name cannot move it, nor
/// another point of the design that takes the file.
void bindToOwnPoints(LXDocQM &file, const LXDocQM &design);
