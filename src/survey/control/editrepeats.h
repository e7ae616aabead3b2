#pragma once

#include "survey/control/rawedit.h"

/// The lines with all that repeats the edited record changed as well; the edited line itself stays. Each set-up has two
/// records, its shots name its station, a later record of heights tells the instrument's again, and each set-up on a
/// point its coordinates. The heights of a mean leg stay: a changed one would count there by half.
QStringList withRepeats(const QStringList &lines, const RawEdit &edit);
/// The points shot from later set-ups that have the same value, but may have it rightly: the instrument had moved in
/// between, as far as the records tell. They keep it.
QStringList pointsOfLaterSetups(const QStringList &lines, const RawEdit &edit);
/// The comment above a traverse leg that holds the mean of the sights from both its ends, in place of either.
bool beginsMeanLeg(const QString &line);
