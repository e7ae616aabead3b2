#pragma once

#include "foundation/geometry/cogorecords.h"
#include "job/footing/consequences.h"

#include <QHash>

/// Some records repeat for their readers where others put a point, such as a stake or a station. Once the others are
/// corrected they would tell what was wrong, so they follow here, and so do the reports of how the sight to a backsight
/// fits. Lines that the change has reached already stay as they are, and so do those that compare a stake with its
/// design: they tell what was marked on it.
void followToldPlaces(const CTDSRaw &raw, RecordChange &change, PositionConverter *positions = nullptr);

/// Moves the coordinates in a record as far as the place has moved that they tell.
void followPlace(QString &line, const PntXYZ &before, const PntXYZ &now);

/// The comment that begins so, among those from this line on, ends so now.
void followRemark(QStringList &lines, qsizetype from, const QString &begin, const QString &end);

/// Where the records put the points whose coordinates are told again, by line as a replay counts it.
QHash<qint64, PntXYZ> toldPlaces(const CTDSRaw &raw, const QStringList &lines,
    const decltype(RecordChange::inserted) &inserted, PositionConverter *positions);
/// Moves the station that this line gives, and the set-ups that tell its coordinates again.
void moveStation(QStringList &lines, qsizetype given, const PntXYZ &before, const PntXYZ &now);
