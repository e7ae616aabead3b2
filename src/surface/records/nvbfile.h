#pragma once

#include "surface/records/surfacerecord.h"

#include <QSet>
#include <QStringList>

#include <optional>

// The surface binary file: a version word, the count of surfaces and their positions; then each surface as a header of
// counts and positions, followed by the blocks at those positions. Behind the last surface, where other programs read
// nothing, stand the day of each surface and the unit of all numbers.

/// In the newest version, little-endian. A name that the file cannot hold becomes the nearest one that it can. A
/// triangulated surface is written with the triangles that it shows, and so comes back the same under any settings.
QByteArray nvbBytes(std::vector<nv_surface> surfaces);

struct NvbContents {
    std::vector<nv_surface> surfaces; // with distinct, acceptable names
    QStringList warnings;
};
/// Reads all three versions in either byte order; nullopt when anything in the file is cut off or points astray.
std::optional<NvbContents> readNvb(const QByteArray &bytes);
/// As the surfaces had it when they were written; 0 where the file does not tell.
int lengthUnitInNvb(const QString &path);
