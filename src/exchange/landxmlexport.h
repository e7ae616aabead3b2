#pragma once

#include "exchange/outcome.h"

class CQuillmarkDoc;
class ProjectCoding;

/// Writes the project's points and lines for other programs. What the file cannot carry is named.
ExchangeOutcome ExportLandXML(CQuillmarkDoc &project, ProjectCoding &coding, const QString &path);
