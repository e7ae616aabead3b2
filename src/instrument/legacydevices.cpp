#include "instrument/legacydevices.h"

#include "foundation/files/inistore.h"

DevicePorts::Lookup legacyDevices(const QString &settingsFile)
{
    DevicePorts ports;
    IniStore file;
    file.config_setIniFileName(settingsFile);
    if (file.config_openIniFile() && file.config_loadAllGroups() && file.config_loadGroupTest("PORTS"))
        for (int port = 1; port <= DevicePorts::count; ++port)
            ports.setAddress(port, file.config_getItemValue("PORTS", QStringLiteral("Port%1").arg(port)));
    return ports.lookup({});
}
