#pragma once

#include <QSet>
#include <QStringList>

class AlignmentQM;
struct PntXYZ;

// A road may run through survey points of the project, which it knows by name.

QSet<QString> surveyPointsOf(const AlignmentQM &road);
/// After a point got another name.
void renameSurveyPoint(AlignmentQM &road, const QString &oldName, const QString &newName);
/// After its start point moved from there. A road whose first line begins at that point, and that runs through no other
/// one, is carried along as a whole: its lengths and directions were given.
void moveWithStart(AlignmentQM &road, const PntXYZ &from, const PntXYZ &to);
/// After such points moved: lengths, directions and stations as they are now.
void recomputeGeometry(AlignmentQM &road);
/// The name of a point that the centre line needs to count its stations, and that is no longer there; else empty.
QString missingPointOf(const AlignmentQM &road);

/// The road runs through some of these points, but not as a whole: when they move together, the rest of it stays.
bool isPartlyTiedTo(const AlignmentQM &road, const QStringList &points);
