#pragma once

#include <QByteArrayView>

/// The comment record that closes those of GNSS points which were put where the coordinate system and the local
/// transformation in force have them. Stakes without a point have no such record of their own, and follow this one.
/// With ",NR5" the points have only followed their bases, which the words from that number on have corrected.
constexpr QByteArrayView reprocessedNote = "--Reprocessed,GS";
/// At its end, and never in a file: it comes first and places all of them, so that their records can be written.
constexpr QByteArrayView reprocessedAll = ",All";
