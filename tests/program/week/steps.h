#pragma once

#include "crew.h"

// What is done in both weeks.

namespace week {

/// From the start to the map.
void makeProject(Crew &crew);
void openWithoutTable(Crew &crew);
void importControl(Crew &crew);
/// The corners of the office's drawing; the list of layers then also has this row.
void storePlot(Crew &crew, const QString &layer);
void exportEverything(Crew &crew);

// From the offer of an instrument
void makeRoverProfile(Crew &crew);
void makeStationProfile(Crew &crew);

void useOwnPole(Crew &crew);
void connectToCaster(Crew &crew);
void fitToControl(Crew &crew);
void makeLineCode(Crew &crew, const QString &code);

} // namespace week
