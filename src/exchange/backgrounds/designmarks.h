#pragma once

#include <QSet>
#include <QStringList>

class LXDocQM;
class Object;

/// Objects of a design, each known by a checksum of all that it says. An object that was edited has another mark, so
/// the marks of a file's objects never stand for work done in the field.
using DesignMarks = QSet<quint64>;
quint64 markOf(const Object &object);

/// Of every point, alignment, grade model, parcel, plan feature, roadway and surface that files can bring.
DesignMarks marksOf(const LXDocQM &design);

/// The names of the other ones, points left aside.
QStringList unmarked(const LXDocQM &design, const DesignMarks &marks);

/// Removes the objects that have these marks, except points and alignments that the remaining ones refer to.
void removeMarked(LXDocQM &design, const DesignMarks &marks);

/// Ties a file's geometry to the file's own points, so that a project point of the same name cannot move it, nor
/// another point of the design that takes the file.
void bindToOwnPoints(LXDocQM &file, const LXDocQM &design);
