#pragma once

#include "exchange/outcome.h"

class CQuillmarkDoc;

/// The raw data file as it stands, under another name or on a stick.
ExchangeOutcome copyRawFile(CQuillmarkDoc &project, const QString &path, const ExchangeProgress &progress = {});

/// The results of the project's calculations and checks, likewise.
ExchangeOutcome copyHistory(CQuillmarkDoc &project, const QString &path, const ExchangeProgress &progress = {});
