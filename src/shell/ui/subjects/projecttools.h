#pragma once

#include <QString>

struct Workbench;

/// The project manager, the project's units and job information, and the way out of the program.
void installProjectTools(Workbench &bench);

/// What became of it: CDlgStart::CreateNew, CDlgStart::OpenExisting, or 0 when nothing was chosen.
int ShowProjectStart(Workbench &bench);
bool NewProject(Workbench &bench, const QString &folder);
bool OpenProject(Workbench &bench, const QString &folder);
/// The orderly end.
void QuitFromStart(Workbench &bench);
