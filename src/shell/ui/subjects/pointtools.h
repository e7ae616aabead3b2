#pragma once

#include <QString>

#include <optional>

struct Workbench;

/// Keying in, editing, listing and taking back points, and the history of results.
void installPointTools(Workbench &bench);

/// Whether the check of a known point can be offered now.
bool offersPointCheck(const Workbench &bench);
/// Begins it. False: the surveyor was told what it needs.
bool beginPointCheck(Workbench &bench);

// The ways in which a field fetches a point's name.
std::optional<QString> ChoosePointName(Workbench &bench);
std::optional<QString> EnterNewPoint(Workbench &bench, const QString &name);
