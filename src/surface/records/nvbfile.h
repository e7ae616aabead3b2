#pragma once

#include "surface/records/surfacerecord.h"

#include <QSet>
#include <QStringList>

#include <optional>

// The surface binary file: a version word, the number of surfaces and their positions; then each surface as a header of
// counts and positions, followed by the blocks at those positions. A trailer, which other programs ignore, holds the
// date of each surface and the length unit of all numbers.

/// Returns the surfaces as a little-endian file of the newest version. Names that the file cannot hold are adjusted.
/// The triangles that a built TIN shows are stored, so that they come back whatever maximum side is set later.
QByteArray nvbBytes(std::vector<nv_surface> surfaces);

struct NvbContents {
    std::vector<nv_surface> surfaces; // with unique names that surface files can hold
    QStringList warnings;
};
/// Parses a file of any of the three versions, in either byte order. Returns nullopt if the version is unknown, or if
/// the content is truncated or inconsistent.
std::optional<NvbContents> readNvb(const QByteArray &bytes);
/// Returns the code of the length unit of all numbers in the file; 0 if the file doesn't state it.
int lengthUnitInNvb(const QString &path);
