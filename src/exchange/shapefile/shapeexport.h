#pragma once

#include "exchange/outcome.h"

class CQuillmarkDoc;
class ProjectCoding;

/// Returns the folder for the project's shapefiles, which is inside the project's folder.
QString shapefileFolder(const CQuillmarkDoc &project);

/// Exports the project's points, its figures, and for each table of attributes the points that have a record in it.
/// Files of an earlier export are replaced only when all new ones are written.
ExchangeOutcome ExportShapefiles(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &folder, const PercentCallback &progress = {});
