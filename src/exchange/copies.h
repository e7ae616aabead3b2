#pragma once

#include "exchange/outcome.h"

class CQuillmarkDoc;
class ProjectCoding;

/// The raw data file as it stands, under another name or on a stick.
ExchangeOutcome copyRawFile(
    CQuillmarkDoc &project, ProjectCoding &coding, const QString &path, const ExchangeProgress &progress = {});

/// The results of the project's calculations and checks, likewise.
ExchangeOutcome copyHistory(CQuillmarkDoc &project, const QString &path, const ExchangeProgress &progress = {});

/// The exported shapefiles, into a new folder in this one.
ExchangeOutcome copyShapefiles(
    const CQuillmarkDoc &project, const QString &into, const ExchangeProgress &progress = {});
