#pragma once

#include "job/jobstate.h"

#include <QByteArray>

/// Comment records that carry a traverse into a new raw data file, where its legs are not: each of its points, then the
/// last shot with the set-up that it was measured from. Only a replay reads them.
std::vector<QByteArray> traverseNotes(const RecordedState &job);

/// Takes the record over into the job; false when it is no such note. What is spoiled changes nothing.
bool readTraverseNote(QByteArrayView record, const PointSource &points, RecordedState &job);
