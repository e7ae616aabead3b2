#include "kitservices.h"

static KitServices *installed = nullptr;

KitServices::KitServices() { installed = this; }

KitServices::~KitServices()
{
    if (installed == this)
        installed = nullptr;
}

KitServices &KitServices::current()
{
    static KitServices defaults{Silent{}};
    return installed ? *installed : defaults;
}

KitServices::Battery KitServices::GetBatteryState() { return {}; }

QString KitServices::GetHelpFolder() const { return QStringLiteral(":/help/en/"); }
