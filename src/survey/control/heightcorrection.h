#pragma once

#include "job/raw/measuredheight.h"
#include "job/raw/recordedits.h"

#include <vector>

/// Measurements that are corrected together, because they share a height or a prism.
struct HeightGroup {
    MeasuredHeight::Of of = MeasuredHeight::Target; ///< whose height it is
    double height = undefined; ///< in the project's unit; undefined if the measurements have different heights
    /// Lines of the shots and positions, or of the set-up; counted from 0 and in ascending order.
    std::vector<qsizetype> lines = {};

    qsizetype last() const { return lines.back(); }
};

/// Returns the lines of the set-up that contains `line`: the first one, and the one after the last. Records that repeat
/// the set-up belong to it.
std::pair<qsizetype, qsizetype> setupAround(const QStringList &lines, qsizetype line);

/// Returns the measurement that the record in `line` belongs to; without lines if it was not made with a height.
/// `known`, if given, saves the search for the height.
HeightGroup measuredIn(const QStringList &lines, qsizetype line, const MeasuredHeight &known = {});
/// Returns the point that the record gives or that was sighted; an empty text if there is none.
QString pointMeasuredIn(const QStringList &lines, qsizetype line);
/// Returns the set-up in which the shot in `line` was measured, with its instrument height. Call it only for shots, not
/// for GNSS positions.
HeightGroup instrumentOf(const QStringList &lines, qsizetype line);

/// Returns the edits that give the measurements in `run` another height. Measurements between them keep their own
/// heights.
RecordEdits withHeight(const QStringList &lines, const HeightGroup &run, double height);
/// Returns the edits that lower a GNSS position and its point by `by`. `record` is the line of the position or of its
/// point.
RecordEdits lowerPosition(const QStringList &lines, qsizetype record, double by);
/// Returns the edits that replace the rover's antenna record in line `heights`, and correct all positions up to the
/// next antenna record. If only the measured height was changed, the true height changes by the same amount.
RecordEdits withAntenna(const QStringList &lines, qsizetype heights, const QString &record);
/// Returns the edits that lengthen the distances in `run` by `by`, in the project's unit, to correct their prism
/// constant.
RecordEdits withPrismConstant(const QStringList &lines, const HeightGroup &run, double by);
