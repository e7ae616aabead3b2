#pragma once

struct Workbench;

/// Installs every subject of the program.
void installSubjects(Workbench &bench);
