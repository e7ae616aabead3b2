#pragma once

#include <QString>

/// Returns the program's name, version and build date, as the raw data file has them before the records of a session.
QString programBanner();
