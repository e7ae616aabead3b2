#pragma once

#include "foundation/geometry/cogorecords.h"

#include <QStringList>

#include <optional>
#include <vector>

struct JobState;
struct SurfaceStats;
struct TinRemarks;
struct Volumes;

/// What the surveyor wants a volume of.
struct VolumeQuestion {
    QString top;
    QString second = {}; // empty: the plane at the elevation
    double elevation = 0;
    std::optional<quint32> boundary = {}; // a vertex of its line, by its id; without one, the whole surface
};

// The texts about surfaces, line by line. Areas and volumes are on the ground, as everywhere in the program.

QStringList remarksOn(const TinRemarks &remarks);
QStringList statisticsLines(const QString &name, const SurfaceStats &stats, const JobState &job);

struct VolumeBoundary {
    QString name;
    std::vector<PntXYZ> ring;
};
QStringList volumeLines(const VolumeQuestion &question, const std::optional<VolumeBoundary> &boundary,
    const Volumes &volumes, const JobState &job);
