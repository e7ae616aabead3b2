#pragma once

#include "corrections/correction.h"

/// The constant of a prism should have been larger by so much, in the project's unit: the distances that were measured
/// to it are as much too short.
Correction correctionOfPrism(const QStringList &lines, const QString &prism, double by);
/// These shots were measured to another prism than the chosen one, whose constant is larger by so much. Nobody can
/// choose the check of a known point: it goes along with the shot before it.
Correction correctionOfPrism(const QStringList &lines, const std::vector<qsizetype> &shots, double by);
