#pragma once

#include "job/raw/rawwriter.h"
#include "job/reduction.h"

/// A comment record above a sight to a benchmark, whose own has no reading of the circle. With it, the mark is known
/// from one of the same height: "--Mark,AR12.30450".
constexpr QByteArrayView markReading = "--Mark,AR";

inline void writeMarkReading(RawWriter &records, const Shot &shot)
{
    records.WriteComment(QString::fromLatin1(markReading.sliced(2)) + records.FormatAngle(onFaceOne(shot).horizontal));
}
