#pragma once

#include "exchange/shapefile/shapeset.h"

class CFeatureDB;
class CFigures;
class CQuillmarkDoc;
class CSvPnts;

/// Where the open project's shapefiles go: a folder of their own in the project's folder.
QString shapefileFolder(const CQuillmarkDoc &project);

/// One set for each table of the feature library: its points with their attributes. A record whose point is gone gets a
/// null shape.
std::vector<ShapeSet> featureSets(const CFeatureDB &library, const CSvPnts &points);

/// Writes the project's points, its figures and any further sets as shapefiles. Files of an earlier export are replaced
/// once all new ones are on the disk.
ExchangeOutcome ExportShapefiles(CQuillmarkDoc &project, const CFigures &figures, const QString &folder,
    std::vector<ShapeSet> furtherSets = {}, const ExchangeProgress &progress = {});
