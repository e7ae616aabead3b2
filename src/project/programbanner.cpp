#include "project/programbanner.h"

#include "foundation/text.h"
#include "text_foundation.h"

QString programBanner()
{
    return QStringLiteral("%1 v %2 (%3)")
        .arg(CLoadStr(text::ProgramName), QString::fromUtf8(baseTextVersion), QStringLiteral(BUILD_DATE));
}
