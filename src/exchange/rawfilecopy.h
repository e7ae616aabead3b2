#pragma once

#include "exchange/outcome.h"

class CTDSRaw;

/// The raw data file as it stands, under another name or on a stick.
ExchangeOutcome copyRawFile(const CTDSRaw &raw, const QString &path, const ExchangeProgress &progress = {});
