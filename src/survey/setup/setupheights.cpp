#include "survey/setup/setupheights.h"

#include "foundation/files/inistore.h"
#include "foundation/text.h"
#include "foundation/undefined.h"
#include "text_foundation.h"

static const QString group = QStringLiteral("SETUP");
static const QString foresightKey = QStringLiteral("ForesightHeight");
static const QString backsightKey = QStringLiteral("BacksightHeight");

std::optional<SetupHeights> readSetupHeights(const QString &settingsFile)
{
    IniStore store;
    store.config_setIniFileName(settingsFile);
    if (!store.config_openIniFile() || !store.config_loadAllGroups())
        return std::nullopt;
    const SetupHeights heights{
        store.config_getItemDblValue(group, foresightKey), store.config_getItemDblValue(group, backsightKey)};
    return isDefined(heights.foresight) && isDefined(heights.backsight) ? std::optional(heights) : std::nullopt;
}

std::optional<Failure> writeSetupHeights(const QString &settingsFile, const SetupHeights &heights)
{
    IniStore store;
    store.config_setIniFileName(settingsFile);
    if (!store.config_openIniFile() || !store.config_loadAllGroups()) // all else in it would be lost
        return Failure{CLoadStr(text::TableNotRead).arg(settingsFile)};
    store.config_setItemDblValue(group, foresightKey, heights.foresight);
    store.config_setItemDblValue(group, backsightKey, heights.backsight);
    store.config_openIniFileForWrite();
    store.config_wrtAllGroupsToIniFile();
    return store.config_closeFile();
}
