#pragma once

#include <QSet>
#include <QStringList>

class AlignmentQM;
struct PntXYZ;

// Returns the names of the project's survey points that the road runs through.

QSet<QString> surveyPointsOf(const AlignmentQM &road);
/// Updates the road after a point was renamed.
void renameSurveyPoint(AlignmentQM &road, const QString &oldName, const QString &newName);
/// Moves the whole road after its start point has moved. Does this only if the first element begins at that point and
/// the road runs through no other survey point: its lengths and directions are then part of the design, and stay.
void moveWithStart(AlignmentQM &road, const PntXYZ &from, const PntXYZ &to);
/// Recomputes lengths, directions and stations after survey points of the road have moved.
void recomputeGeometry(AlignmentQM &road);
/// Returns the name of a missing point that is needed to compute the stations of the centre line; empty if there is
/// none.
QString missingPointOf(const AlignmentQM &road);

/// Returns whether the road runs through some of these points, but would not move as a whole with them.
bool isPartlyTiedTo(const AlignmentQM &road, const QStringList &points);
