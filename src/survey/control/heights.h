#pragma once

#include "corrections/correction.h"
#include "job/raw/measuredheight.h"

/// A height that some things were measured with, and what it is to be. Nothing else gets it.
struct HeightChange {
    MeasuredHeight::Of of = MeasuredHeight::Target; ///< or of an antenna, an instrument or a prism on a backsight
    double height = 0;
    std::vector<qsizetype> lines = {}; ///< of shots, positions or one set-up, counted from 0
};
/// The records of heights that it takes. The next shot keeps the height that was set last.
Correction correctionOf(
    const CTDSRaw &raw, const QStringList &lines, const HeightChange &change, PositionConverter *positions);

/// With which the record there was measured, in the project's unit.
double instrumentHeightAt(const QStringList &lines, qsizetype line);

/// The distances of these shots were too short by so much, in the project's unit.
Correction correctionOfDistances(const QStringList &lines, const std::vector<qsizetype> &shots, double by);

/// A record of an antenna height that was edited: the antenna's true height follows the measured one.
QString withTrueHeight(const QString &before, const QString &edited);
