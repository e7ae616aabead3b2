#pragma once

#include "exchange/outcome.h"

class CQuillmarkDoc;
class ProjectCoding;

/// Exports the project's points and lines as LandXML for other programs. The remarks name what the file cannot hold.
ExchangeOutcome ExportLandXML(CQuillmarkDoc &project, ProjectCoding &coding, const QString &path);
