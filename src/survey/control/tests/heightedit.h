#pragma once

#include "corrections/rawfiles.h"
#include "corrections/recordline.h"
#include "survey/control/heights.h"

#include <gtest/gtest.h>

/// For the record in that line, counted from 0.
inline HeightChange heightOf(const QStringList &lines, qsizetype line, double height)
{
    const auto of = isRecord(lines[line], {"BK", "BR"}) ? MeasuredHeight::Backsight
        : isRecord(lines[line], "EP")                   ? MeasuredHeight::Antenna
                                                        : MeasuredHeight::Target;
    return {of, height, {isRecord(lines[line], "BK") ? line + 1 : line}};
}

/// Writes the records with the right height, and answers what has changed.
inline Corrected changeHeight(CTDSRaw &raw, const HeightChange &change, PositionConverter *positions = nullptr)
{
    RawFiles files;
    EXPECT_FALSE(files.read(raw));
    const Corrected corrected = correct(raw, files.lines, correctionOf(raw, files.lines, change, positions), positions);
    QString backup;
    EXPECT_FALSE(files.write(raw, corrected, "Heights", false, backup));
    return corrected;
}
