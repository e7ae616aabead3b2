#pragma once

#include <QString>

/// Returns the program's version as the surveyor sees it.
QString programVersion();
