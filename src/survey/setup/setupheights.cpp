#include "survey/setup/setupheights.h"

#include "foundation/files/inistore.h"
#include "foundation/text.h"
#include "foundation/undefined.h"
#include "project/projectsession.h"
#include "text_foundation.h"

#include <QCryptographicHash>
#include <QSysInfo>

static const QString group = QStringLiteral("SETUP");
static const QString handheldKey = QStringLiteral("Handheld");
static const QString foresightKey = QStringLiteral("Foresight");
static const QString backsightKey = QStringLiteral("Backsight");
static const QString instrumentKey = QStringLiteral("Instrument");

static TargetHeight readHeight(const IniStore &store, const QString &sight)
{
    return {store.config_getItemValue(group, sight + "Target"), store.config_getItemDblValue(group, sight + "Height")};
}

static void writeHeight(IniStore &store, const QString &sight, const TargetHeight &height)
{
    store.config_setItemValue(group, sight + "Target", height.target);
    store.config_setItemDblValue(group, sight + "Height", height.metres);
}

bool isSameHeight(const TargetHeight &one, const TargetHeight &other)
{
    return std::abs(one.metres - other.metres) < 1e-4;
}

HeightFrom heightFrom(bool isSameHandheld, const TargetHeight &then, const TargetHeight &now)
{
    const bool isSameTarget = then.target == now.target;
    const bool isUnused = now.metres == 0;
    if (isSameHeight(then, now) || (isSameHandheld && (isSameTarget || !isUnused)))
        return HeightFrom::Handheld;
    return isSameTarget && isUnused ? HeightFrom::Project : HeightFrom::Surveyor;
}

QString handheldName(const QString &id)
{
    const QByteArray whole = id.toUtf8() + QSysInfo::machineUniqueId(); // which no file should tell in the clear
    return QString::fromLatin1(QCryptographicHash::hash(whole, QCryptographicHash::Sha256).toHex().left(16));
}

static QString settingsFile(const CQuillmarkDoc &project) { return project.MakeProjectPath(QStringLiteral(".ini")); }

std::optional<SetupHeights> readSetupHeights(const CQuillmarkDoc &project)
{
    IniStore store;
    store.config_setIniFileName(settingsFile(project));
    if (!store.config_openIniFile() || !store.config_loadAllGroups())
        return std::nullopt;
    const SetupHeights heights{store.config_getItemValue(group, handheldKey), readHeight(store, foresightKey),
        readHeight(store, backsightKey), store.config_getItemValue(group, instrumentKey)};
    const bool isWhole = isDefined(heights.foresight.metres) && isDefined(heights.backsight.metres);
    return isWhole ? std::optional(heights) : std::nullopt;
}

std::optional<Failure> writeSetupHeights(CQuillmarkDoc &project, const SetupHeights &heights)
{
    IniStore store;
    store.config_setIniFileName(settingsFile(project));
    if (!store.config_openIniFile() || !store.config_loadAllGroups()) // all else in it would be lost
        return Failure{CLoadStr(text::TableNotRead).arg(settingsFile(project))};
    store.config_setItemValue(group, handheldKey, heights.handheld);
    writeHeight(store, foresightKey, heights.foresight);
    writeHeight(store, backsightKey, heights.backsight);
    store.config_setItemValue(group, instrumentKey, heights.instrument);
    store.config_openIniFileForWrite();
    store.config_wrtAllGroupsToIniFile();
    return store.config_closeFile();
}
