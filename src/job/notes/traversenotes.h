#pragma once

#include "job/jobstate.h"

#include <QByteArray>
#include <QHash>

struct ReplayedSight;

/// A raw data file that went on from another one began with comment records that carried the traverse over: each of its
/// points, then the last shot with the set-up that it was measured from. They may also tell from where each point was
/// measured. New files begin with all records of the last one, so only these are read.

/// Takes the record over into the job; false when it is no such note. What is spoiled changes nothing.
bool readTraverseNote(QByteArrayView record, const PointSource &points, RecordedState &job);
/// Takes over from where a point was measured; false when it is no such note. It is this line of the file; `sights` may
/// be none.
bool readSightNote(
    QByteArrayView record, const PointSource &points, qint64 line, QHash<QString, ReplayedSight> *sights);
