#pragma once

#include "job/jobstate.h"

#include <QByteArray>
#include <QHash>

struct ReplayedSight;

/// Comment records that carry a traverse into a new raw data file, where its legs are not: each of its points, then the
/// last shot with the set-up that it was measured from. Only a replay reads them.
std::vector<QByteArray> traverseNotes(const RecordedState &job);

/// Comment records that tell from where each point was measured, since a traverse runs through any of them, whatever
/// button stored it.
std::vector<QByteArray> sightNotes(const QHash<QString, ReplayedSight> &sights);

/// Takes the record over into the job; false when it is no such note. What is spoiled changes nothing.
bool readTraverseNote(QByteArrayView record, const PointSource &points, RecordedState &job);
/// Takes over from where a point was measured; false when it is no such note. It is this line of the file; `sights` may
/// be none.
bool readSightNote(
    QByteArrayView record, const PointSource &points, qint64 line, QHash<QString, ReplayedSight> *sights);
/// The end of a sight, as the record has it, that was adjusted in a file before; empty for another record.
QString adjustedSightIn(const QString &record);
