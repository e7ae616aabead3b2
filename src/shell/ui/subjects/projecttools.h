#pragma once

#include <QString>

struct Workbench;

/// Installs the project manager, the project's units and job information, and the exit from the program.
void installProjectTools(Workbench &bench);

/// Lets the surveyor open or create a project. Returns CDlgStart::OpenExisting, CDlgStart::CreateNew, or 0 if he opened
/// none.
int ShowProjectStart(Workbench &bench);
bool NewProject(Workbench &bench, const QString &folder);
bool OpenProject(Workbench &bench, const QString &folder);
/// Saves the settings and closes the project and the program's window.
void QuitFromStart(Workbench &bench);
