#pragma once

#include "crew.h"

// Steps that both weeks use.

namespace week {

/// Creates a project, from the start of the program to the map.
void makeProject(Crew &crew);
void openWithoutTable(Crew &crew);
void importControl(Crew &crew);
/// Stores the corners of the plot in the office's drawing. `layer` is another row that the list of layers then has.
void storePlot(Crew &crew, const QString &layer);
void exportEverything(Crew &crew);

// These begin at the choice of an instrument.
void makeRoverProfile(Crew &crew);
void makeStationProfile(Crew &crew);

void useOwnPole(Crew &crew);
void connectToCaster(Crew &crew);
void fitToControl(Crew &crew);
void makeLineCode(Crew &crew, const QString &code);

} // namespace week
