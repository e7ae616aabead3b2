#pragma once

#include <QSet>
#include <QStringList>

class CTDSRaw;
class PointSource;

/// Names of the surface files beside the raw data file that keep the ground with these points as they were. Older files
/// don't tell which points they hold, and are named, too.
QStringList savedSurfacesWith(const CTDSRaw &raw, const QStringList &points);
/// The points that the files tell of.
QSet<QString> pointsInSavedSurfaces(const CTDSRaw &raw);
/// Whoever has a million names to put together asks this before.
bool hasSavedSurfaces(const CTDSRaw &raw);
/// For the surveyor, before the points are corrected; empty without such a file.
QString remarkOnSavedSurfaces(const QStringList &files, bool areMeasuredAgain = false);
