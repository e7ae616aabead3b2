#pragma once

#include "survey/control/rawedit.h"

#include <utility>
#include <vector>

struct WithRepeats {
    /// All that repeats the edited record is changed as well; the edited line itself stays. Each set-up has two
    /// records, its shots name its station, a later record of heights tells the instrument's again, and each set-up on
    /// a point its coordinates. The heights of a mean leg stay: a changed one would count there by half.
    QStringList lines;
    /// Later records with the same value that may have it rightly, since the instrument had moved in between or another
    /// height was set. They keep it; beside each, what it would say otherwise.
    std::vector<std::pair<qsizetype, QString>> alike = {};
};
WithRepeats withRepeats(const QStringList &lines, const RawEdit &edit);
/// This record is to give a point other coordinates there. Each set-up on the point tells them again, and would put it
/// back where it was: these are changed, and the line itself stays. The lines are those of LastingNames.
QStringList withStationsMoved(QStringList lines, qsizetype line, const QString &record);
/// The instrument had not moved since the set-up before this one, which another raw data file may have.
bool isNotedAsSame(const QStringList &lines, qsizetype setup);
/// The comment above a traverse leg that holds the mean of the sights from both its ends, in place of either.
bool beginsMeanLeg(const QString &line);
