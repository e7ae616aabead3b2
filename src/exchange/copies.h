#pragma once

#include "exchange/outcome.h"

class CQuillmarkDoc;

/// Copies the raw data file unchanged, for example to a memory stick.
ExchangeOutcome copyRawFile(CQuillmarkDoc &project, const QString &path, const PercentCallback &progress = {});

/// Copies the file with the results of the project's calculations and checks.
ExchangeOutcome copyHistory(CQuillmarkDoc &project, const QString &path, const PercentCallback &progress = {});
