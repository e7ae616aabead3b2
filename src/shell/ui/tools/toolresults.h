#pragma once

#include "shell/mappick.h"

#include <optional>

struct Workbench;

// What tools do with their results. Many points with their figures are stored by CFigures::StoreWithPoints.

/// A point that was computed in the plan goes through the store dialog; without a code it gets the usual one. It
/// carries nothing of the points that it was computed from but the elevation, and stays out of surfaces; the records
/// name them. Returns its name, or nothing when the surveyor cancels.
std::optional<QString> storeComputedPoint(Workbench &bench, const PntXYZ &place, const QStringList &computedFrom = {});

/// By which names these were stored, of which no page has told.
void showStoredNotice(const QStringList &points);

/// The name of a picked point. One of a design or drawing is stored first, if the surveyor wants that.
std::optional<QString> projectPointOf(Workbench &bench, const MapPick &pick, const QString &title);

/// A typed name that the project lacks and its design has: that point is stored with its name and code, if the surveyor
/// wants that.
std::optional<QString> storeDesignPoint(Workbench &bench, const QString &name, const QString &title);

/// The report's first line becomes its heading.
void AppendCogoHistory(Workbench &bench, const QString &report);
/// Whether the surveyor left it by the button with the caption `next`.
bool ShowCogoHistory(Workbench &bench, const QString &title = {}, const QString &next = {});
