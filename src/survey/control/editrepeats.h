#pragma once

#include "survey/control/rawedit.h"

struct WithRepeats {
    /// All that repeats the edited record is changed as well; the edited line itself stays. Each set-up has two
    /// records, its shots name its station, a later record of heights tells the instrument's again, and each set-up on
    /// a point its coordinates. The heights of a mean leg stay: a changed one would count there by half.
    QStringList lines;
    /// The points shot from later set-ups that have the same value, but may have it rightly: the instrument had moved
    /// in between, as far as the records tell. They keep it.
    QStringList pointsOfLaterSetups = {};
};
WithRepeats withRepeats(const QStringList &lines, const RawEdit &edit);
/// The comment above a traverse leg that holds the mean of the sights from both its ends, in place of either.
bool beginsMeanLeg(const QString &line);
