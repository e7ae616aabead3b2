#pragma once

#include "job/raw/measuredheight.h"
#include "job/raw/recordedits.h"

#include <vector>

/// What was measured with one height, or to one prism.
struct HeightGroup {
    MeasuredHeight::Of of = MeasuredHeight::Target; ///< that, the antenna or the instrument
    double height = undefined; ///< in the project's unit; undefined where they have several
    /// Of the shots and positions, or of the set-up; counted from 0 and in their order.
    std::vector<qsizetype> lines = {};

    qsizetype last() const { return lines.back(); }
};

/// The lines of a set-up, from the first to behind the last. One that is told again goes on.
std::pair<qsizetype, qsizetype> setupAround(const QStringList &lines, qsizetype line);

/// Nothing where the record was not made with a height. Who knows that already spares a search.
HeightGroup measuredIn(const QStringList &lines, qsizetype line, const MeasuredHeight &known = {});
/// The point that the record gives or that was sighted; empty for none.
QString pointMeasuredIn(const QStringList &lines, qsizetype line);
/// That of the instrument with which this was measured; nothing for a position.
HeightGroup instrumentOf(const QStringList &lines, qsizetype line);

/// They had this height. What stands between them keeps its own.
RecordEdits withHeight(const QStringList &lines, const HeightGroup &run, double height);
/// The receiver stood lower by so much than this position, or the record of its point, says. So did the point.
RecordEdits lowerPosition(const QStringList &lines, qsizetype record, double by);
/// This record of a rover's antenna was wrong for all positions up to the next one. Its true height follows the
/// measured one.
RecordEdits withAntenna(const QStringList &lines, qsizetype heights, const QString &record);
/// The constant of their prism is larger by so much, in the project's unit.
RecordEdits withPrismConstant(const QStringList &lines, const HeightGroup &run, double by);
