#pragma once

#include <QString>

/// The program's version as shown to the surveyor.
QString programVersion();
