#pragma once

#include "exchange/outcome.h"

class CQuillmarkDoc;
class ProjectCoding;

/// Where the open project's shapefiles go: a folder of their own in the project's folder.
QString shapefileFolder(const CQuillmarkDoc &project);

/// Writes the project's points, its figures, and the points of each table of the feature library with their attributes.
/// Files of an earlier export are replaced once all new ones are on the disk.
ExchangeOutcome ExportShapefiles(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &folder, const ExchangeProgress &progress = {});
