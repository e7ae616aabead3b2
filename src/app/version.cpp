#include "app/version.h"

#include "foundation/text.h"

QString programVersion() { return QString::fromUtf8(baseTextVersion); }
