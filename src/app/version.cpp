#include "version.h"

#include "text.h"

QString programVersion() { return QString::fromUtf8(baseTextVersion); }
