#include "uikit/ui/kitservices.h"

KitServices &KitServices::current()
{
    if (auto *program = dynamic_cast<KitServices *>(CQMBaseApp::Current()))
        return *program;
    static KitServices none;
    return none;
}

CQMBaseMainFrame &KitServices::GetMainFrame()
{
    static CQMBaseMainFrame none;
    return none;
}

KitServices::Battery KitServices::GetBatteryState() { return {}; }

QString KitServices::GetHelpFolder() const { return QStringLiteral(":/help/en/"); }
