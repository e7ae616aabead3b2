#include "project/programbanner.h"

#include "foundation/text.h"
#include "text_app_ui.h"

QString programBanner()
{
    return QStringLiteral("%1 v %2 (%3)")
        .arg(CLoadStr(text::ProgramName), QString::fromUtf8(baseTextVersion), QStringLiteral(BUILD_DATE));
}
