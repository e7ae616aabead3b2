#pragma once

#include <QByteArrayView>

/// The comment record after the new places of GNSS points that were reprocessed, that is, converted again with the
/// coordinate system and local transformation in force. When a replay reads it, stakes without a point move, too, since
/// they have no records of their own. With ",NR5" at the end, the points have only followed their bases, which the BP
/// records from number 5 on have corrected.
constexpr QByteArrayView reprocessedNote = "--Reprocessed,GS";
/// Appended to `reprocessedNote` in a trial replay, never in a file: moves all GNSS points, so that their new records
/// can be written.
constexpr QByteArrayView reprocessedAll = ",All";
