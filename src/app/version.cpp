#include "version.h"

QString programVersion() { return QStringLiteral("0.1"); }
