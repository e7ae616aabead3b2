#pragma once

#include <QString>

/// Name, version and build date, as they stand before each session's records in the raw data file.
QString programBanner();
