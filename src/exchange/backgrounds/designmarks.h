#pragma once

#include <QSet>
#include <QStringList>

class LXDocQM;
class Object;

/// Marks of objects in a design: each is a checksum of the object's whole content. Editing an object changes its mark,
/// so the marks of an imported file never match work done in the field.
using DesignMarks = QSet<quint64>;
quint64 markOf(const Object &object);

/// Returns the marks of all points, alignments, grade models, parcels, plan features, roadways, surfaces and kept
/// elements.
DesignMarks marksOf(const LXDocQM &design);

/// Returns the names of the objects that have none of these marks, except points.
QStringList unmarked(const LXDocQM &design, const DesignMarks &marks);

/// Removes the objects that have these marks, except points and alignments that the remaining ones refer to.
void removeMarked(LXDocQM &design, const DesignMarks &marks);

/// Binds the geometry of a file to the file's own points, so that points of the project or of `design` that have the
/// same names cannot move it.
void bindToOwnPoints(LXDocQM &file, const LXDocQM &design);
