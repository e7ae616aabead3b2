#pragma once

#include "survey/control/rawedit.h"

#include <QHash>

#include <vector>

/// A point measured by GNSS has one place and height, which several records tell: the position, the coordinates, those
/// that the point got later, and the set-ups on it. After an edit of one, or of the antenna's height, the others
/// follow.
QStringList withGnssRecords(const QStringList &lines, const RawEdit &edit);

/// The same for the heights of some positions, each by its own amount.
QStringList withPositionsRaised(const QStringList &lines, const QHash<qsizetype, double> &raised);

/// The later records that have the corrected height of the antenna again, after another one was in force. It may be
/// right there.
std::vector<qsizetype> antennasAlike(const QStringList &lines, const RawEdit &edit);

/// The heights that a correction of this record is about: the antenna's for a point measured by GNSS, else those of
/// instrument and target. Their record goes in at the edit's line, or is edited where it was chosen itself. Remarks are
/// about what was measured after them, and at the end of the file about the last measurement.
RawEdit editOfHeights(const QStringList &lines, qsizetype line);

/// Whether something was measured there with the heights of instrument and target in force.
bool usesPole(const QStringList &lines, qsizetype line);
/// Whether a position was measured there. One that a step taken back tells again has the height that it had.
bool usesAntenna(const QStringList &lines, qsizetype line);

/// The antenna's true height follows the measured one where only that was changed.
QString withTrueHeight(const QString &before, const QString &heights);
