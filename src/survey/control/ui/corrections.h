#pragma once

#include "job/replay/replaymode.h"

#include <QStringList>

#include <vector>

class CSetupManager;
struct BaseWord;
struct Correction;
struct Pnt;
struct RawFiles;
struct Workbench;

// A wrong value is corrected where it stands, and all that was computed from it is computed anew. What no record gives
// stays, and is named afterwards.

/// After the points were computed; empty names nothing.
void tellWhatStays(Workbench &bench, const QString &title, QStringList names);

/// The records are as this says, and always were. False: the surveyor was told why nothing has changed.
bool changeRecords(CSetupManager &manager, const QString &title, const RawFiles &files, const Correction &correction);

/// The records as they are now: all points, or only the set-up and what else is in force.
void replayRecords(CSetupManager &manager, const QString &title, ReplayMode mode);

/// What is said of a base takes along all that was measured from it.
bool correctBase(Workbench &bench, const QString &title, const BaseWord &word);

/// The coordinates of these typed points were wrong from the start.
bool correctPlaces(CSetupManager &manager, const QString &title, const std::vector<Pnt> &points);
