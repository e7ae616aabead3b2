#pragma once

#include <QString>

#include <optional>

struct Workbench;

/// Installs the commands to enter, edit and list points and to undo the last one, and the history of results.
void installPointTools(Workbench &bench);

/// Returns whether the check of a known point can be offered now.
bool offersPointCheck(const Workbench &bench);
/// Starts the check of a known point. If that is not possible, tells the surveyor what is missing and returns false.
bool beginPointCheck(Workbench &bench);

// Sources from which a field fetches the name of a point. Both return nullopt if the surveyor cancels.
std::optional<QString> ChoosePointName(Workbench &bench);
std::optional<QString> EnterNewPoint(Workbench &bench, const QString &name);
