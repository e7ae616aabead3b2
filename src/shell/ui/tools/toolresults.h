#pragma once

#include "shell/mappick.h"

#include <optional>

struct Workbench;

// What tools do with their results. Many points with their figures are stored with CFigures::StoreWithPoints().

/// Opens the store dialog for a point that was computed in plan. The point gets the current code. Of the points from
/// which it was computed, it takes over nothing but the elevation in `place`; the records name these points. It is left
/// out of surfaces. Returns its name, or nullopt if the surveyor cancels.
std::optional<QString> storeComputedPoint(Workbench &bench, const PntXYZ &place, const QStringList &computedFrom = {});

/// Shows a notice with the names of stored points, for tools that have no page on which to show them. `withLine` tells
/// that a line through them was stored, too.
void showStoredNotice(const QStringList &points, bool withLine = false);

/// Returns the name of a picked point. A point of a design or a drawing is first stored in the project, if the surveyor
/// agrees; otherwise returns nullopt.
std::optional<QString> projectPointOf(Workbench &bench, const MapPick &pick, const QString &title);

/// Offers to store a point that exists in the design but not in the project, with its name and code. Returns its name,
/// or nullopt if it was not stored.
std::optional<QString> storeDesignPoint(Workbench &bench, const QString &name, const QString &title);

/// Adds a report to the history. The first line of the report becomes its heading.
void AppendCogoHistory(Workbench &bench, const QString &report);
/// Shows the history. Returns true if the surveyor left it with the button whose caption is `next`.
bool ShowCogoHistory(Workbench &bench, const QString &title = {}, const QString &next = {});
