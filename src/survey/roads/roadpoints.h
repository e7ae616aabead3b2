#pragma once

#include <QSet>
#include <QString>

class AlignmentQM;

// A road may run through survey points of the project, which it knows by name.

QSet<QString> surveyPointsOf(const AlignmentQM &road);
/// After a point got another name.
void renameSurveyPoint(AlignmentQM &road, const QString &oldName, const QString &newName);
/// After such points moved: lengths, directions and stations as they are now.
void measureAnew(AlignmentQM &road);
/// The name of a point that the centre line needs to count its stations, and that is no longer there; else empty.
QString lostPointOf(const AlignmentQM &road);
