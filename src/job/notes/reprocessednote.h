#pragma once

#include <QByteArrayView>

/// The comment record after which GNSS points lie where the coordinate system and the local transformation in force
/// have them. ",NR0" stands at its end. With ",NR5" they have only followed their bases, which the words from that
/// number on have corrected. The points have it in records of their own, too: these come next, or stand before it where
/// it has no number. Stakes without a point, and points that are gone, have none.
constexpr QByteArrayView reprocessedNote = "--Reprocessed,GS";
