#include "gnss/profile/g2config.h"

#include "foundation/files/inistore.h"
#include "foundation/undefined.h"
#include "gnss/profile/profilesettings.h"
#include <algorithm>
#include <map>

namespace {

const QString instrumentGroup = QStringLiteral("INSTRUMENT");
const QString servicesGroup = QStringLiteral("GNSSSERVICES");
const QString devicesKey = QStringLiteral("Devices");
constexpr int maxProfiles = 999;
constexpr InstrumentKind deletedMode{0}; // earlier versions left the groups of deleted profiles in the file

QString groupOf(int number) { return QString::asprintf("GNSS%02d", number); }

/// Returns whether the setting is a PIN, password or modem code. Their keys have these endings.
bool isSecret(const QString &key)
{
    constexpr QStringView ends[] = {u"PIN", u"PUK", u"Password", u"ModemCode"};
    return std::ranges::any_of(ends, [&key](QStringView end) { return key.endsWith(end); });
}

template <class Services, class Visitor> void visitServices(Services &services, Visitor &&visit)
{
    visit("SouthModemCode", services.SouthModemCode);
    visit("ServiceUsername", services.ServiceUsername);
    visit("StarFirePrimaryCaster", services.StarFirePrimaryCaster);
    visit("StarFireBackupCaster", services.StarFireBackupCaster);
    visit("ServicePassword", services.ServicePassword);
    visit("ServiceCasterPassword", services.ServiceCasterPassword);
    visit("DataSocketAddress", services.DataSocketAddress);
    visit("ReceiverUtility", services.ReceiverUtility);
}

/// Reads settings of one group. If a key is missing, a number or switch keeps its value and a text becomes empty.
struct Reader {
    const IniStore &settings;
    const QString group;
    const SecretKey &secrets;

    void operator()(const QString &key, QString &value) const
    {
        value = settings.config_getItemValue(group, key);
        if (isSecret(key))
            value = secrets.reveal(value);
    }
    void operator()(const QString &key, double &value) const
    {
        if (const double read = settings.config_getItemDblValue(group, key); isDefined(read))
            value = read;
    }
    void operator()(const QString &key, bool &value) const
    {
        if (const int read = settings.config_getItemBoolValue(group, key); read >= 0)
            value = read;
    }
    /// Model codes above 0x7FFFFFFF are stored as negative numbers.
    template <class Integer> void operator()(const QString &key, Integer &value) const
    {
        bool isNumber = false;
        const qlonglong read = settings.config_getItemValue(group, key).toLongLong(&isNumber);
        if (isNumber)
            value = Integer(read);
    }
};

struct Writer {
    IniStore &settings;
    const QString group;
    const SecretKey &secrets;

    void operator()(const QString &key, QString value) const
    {
        if (isSecret(key))
            value = secrets.protect(value);
        settings.config_setItemValue(group, key, value.replace(u'\n', u' ').remove(u'\r'));
    }
    void operator()(const QString &key, double value) const { settings.config_setItemDblValue(group, key, value); }
    void operator()(const QString &key, bool value) const { settings.config_setItemBoolValue(group, key, value); }
    template <class Integer> void operator()(const QString &key, Integer value) const
    {
        settings.config_setItemIntValue(group, key, int(value));
    }
};

void writeProfile(const Writer &write, const structProfileG2 &profile)
{
    visitProfileSettings(profile, write);
    const auto replace = [&write](const QString &key, const QString &value) {
        if (write.settings.config_getItemValue(write.group, key) != value)
            write(key, value);
    };
    replace(devicesKey, profile.Devices.text());
    // Older files have the access point under these keys, with its password in plain text. It now has other keys, so
    // these are cleared.
    for (const char *key : {"InternetAPN", "InternetUsername", "InternetPassword"})
        replace(QLatin1String(key), {});
}

void readProfile(const Reader &read, structProfileG2 &profile)
{
    visitProfileSettings(profile, read);
    if (profile.GNSSModel == 0)
        profile.GNSSModel = receiver::BasicNmea;
    profile.Devices = DevicePorts::fromText(read.settings.config_getItemValue(read.group, devicesKey));
    // Older files have the access point under other keys.
    QString apn, username, password;
    read(QStringLiteral("InternetAPN"), apn);
    read(QStringLiteral("InternetUsername"), username);
    read(QStringLiteral("InternetPassword"), password);
    if (!apn.isEmpty() && !username.isEmpty() && !password.isEmpty()) {
        profile.Gsm.GSMAPN = apn;
        profile.Gsm.GSMUsername = username;
        profile.Gsm.GSMPassword = password;
    }
    const structToleranceG2 defaults;
    for (structToleranceG2 &tolerance : profile.Tolerances) {
        constexpr int structToleranceG2::*times[] = {&structToleranceG2::PPTime4SV, &structToleranceG2::PPTime5SV,
            &structToleranceG2::PPTime6SV, &structToleranceG2::PPTime7SV, &structToleranceG2::PPTime8SV};
        for (const auto time : times)
            if (tolerance.*time == 0)
                tolerance.*time = defaults.*time;
    }
    if (profile.LBand.LBandDatumRefYear <= 0)
        profile.LBand.LBandDatumRefYear = 2000;
}

} // namespace

InstrumentKind CGPSConfig::LoadProfiles(IniStore &settings)
{
    if (!settings.config_loadGroupTest(instrumentGroup))
        return InstrumentKind::None;
    if (settings.config_loadGroupTest(servicesGroup))
        visitServices(Services, Reader{settings, servicesGroup, Key});
    // Gaps in the numbering are skipped.
    std::map<int, int> indexOfNumber;
    for (int number = 1; number <= maxProfiles; ++number) {
        if (!settings.config_loadGroupTest(groupOf(number)))
            continue;
        ResetProfile();
        readProfile({settings, groupOf(number), Key}, Profile);
        if (Profile.GNSSMode == deletedMode)
            continue;
        indexOfNumber[number] = GetCount();
        AddProfile(Profile.GNSSProfile, Profile.GNSSMode);
    }
    const auto selected = [&](const char *key) {
        const auto found = indexOfNumber.find(settings.config_getItemIntValue(instrumentGroup, QLatin1String(key)));
        return found == indexOfNumber.end() ? -1 : found->second;
    };
    m_selectedDemo = selected("GNSSProfileDem");
    m_selectedRover = selected("GNSSProfileRov");
    m_selectedReference = selected("GNSSProfileRef");
    return InstrumentKind(settings.config_getItemIntValue(instrumentGroup, QStringLiteral("Type")));
}

InstrumentKind CGPSConfig::SaveProfiles(IniStore &settings, InstrumentKind instrumentType, int handheldModel)
{
    StoreCurrentProfile();
    if (m_profiles.empty()) {
        instrumentType = InstrumentKind::None;
        CreateDefaultProfiles(handheldModel);
        m_selectedDemo = m_selectedRover = m_selectedReference = 0;
    }
    settings.config_setItemIntValue(instrumentGroup, QStringLiteral("Type"), int(instrumentType));
    settings.config_setItemIntValue(instrumentGroup, QStringLiteral("GNSSProfileDem"), m_selectedDemo + 1);
    settings.config_setItemIntValue(instrumentGroup, QStringLiteral("GNSSProfileRov"), m_selectedRover + 1);
    settings.config_setItemIntValue(instrumentGroup, QStringLiteral("GNSSProfileRef"), m_selectedReference + 1);
    for (int i = 0; i < GetCount(); ++i)
        writeProfile({settings, groupOf(i + 1), Key}, m_profiles[size_t(i)]);
    visitServices(Services, Writer{settings, servicesGroup, Key});
    for (int deleted = GetCount() + 1; deleted <= maxProfiles; ++deleted)
        settings.removeGroup(groupOf(deleted));
    return instrumentType;
}
