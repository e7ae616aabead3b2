#include "totalstation/profile/profilelist.h"

#include "foundation/files/inistore.h"
#include "foundation/undefined.h"
#include "totalstation/targets/targetcollection.h"

namespace {

const QString instrumentGroup = QStringLiteral("INSTRUMENT");
const QString selectedKey = QStringLiteral("TotalStationProfile");
const QString selectedDistoKey = QStringLiteral("DistoProfile");

QString groupOf(int index) { return QString::asprintf("TOTALSTATION%02d", index + 1); }

/// Reads the values of a settings group. A missing or invalid number or switch leaves the value unchanged; a missing
/// text empties it.
struct GroupReader {
    const IniStore &settings;
    QString group;
    const SecretKey &secrets;

    QString value(const QString &key) const { return settings.config_getItemValue(group, key); }
    void field(const QString &key, QString &text, int longest) const { text = value(key).left(longest); }
    void field(const QString &key, bool &flag) const
    {
        if (const int read = settings.config_getItemBoolValue(group, key); read >= 0)
            flag = read;
    }
    template <class Number> void field(const QString &key, Number &number) const
    {
        bool isNumber = false;
        const double read = value(key).toDouble(&isNumber);
        if constexpr (std::is_integral_v<Number>)
            number = isNumber && std::abs(read) < 0x1p32 ? Number(qint64(read)) : number;
        else
            number = isNumber && isDefined(fromStored(read)) ? read : number;
    }
};

struct GroupWriter {
    IniStore &settings;
    QString group;
    const SecretKey &secrets;

    void field(const QString &key, const QString &text, int longest) const
    {
        settings.config_setItemValue(group, key, text.left(longest));
    }
    void field(const QString &key, bool flag) const { settings.config_setItemBoolValue(group, key, flag); }
    void field(const QString &key, int number) const { settings.config_setItemIntValue(group, key, number); }
    void field(const QString &key, t2::ModelId id) const { field(key, int(id)); }
    void field(const QString &key, double number) const { settings.config_setItemDblValue(group, key, number); }
};

/// Reads or writes a value that has a getter and a setter.
template <class Group, class Owner, class Value> void property(
    const Group &file, const QString &key, Owner &owner, Value (Owner::*get)() const, void (Owner::*set)(Value))
{
    Value value = (owner.*get)();
    file.field(key, value);
    (owner.*set)(value);
}

template <class Group> void lineFields(const Group &file, const QString &prefix, SerialPortSettings &port)
{
    file.field(prefix + "Port", port.Port);
    file.field(prefix + "Baud", port.Baud);
    file.field(prefix + "Parity", port.Parity);
    file.field(prefix + "DataBits", port.DataBits);
    file.field(prefix + "StopBits", port.StopBits);
}

void pinField(const GroupReader &file, const QString &key, QString &pin)
{
    pin = file.secrets.reveal(file.value(key)).left(29);
}

void pinField(const GroupWriter &file, const QString &key, const QString &pin)
{
    file.settings.config_setItemValue(file.group, key, file.secrets.protect(pin));
}

template <class Group> void portFields(const Group &file, CProfileT2 &profile)
{
    QString devices = profile.Devices.text();
    file.field("Devices", devices, std::numeric_limits<int>::max());
    profile.Devices = DevicePorts::fromText(devices);
    for (int number = 1; SerialPortSettings & port : profile.Ports) {
        const QString prefix = "Port" + QString::number(number++);
        lineFields(file, prefix, port);
        file.field(prefix + "BluetoothName", port.BluetoothName, 99);
        file.field(prefix + "BluetoothAddress", port.BluetoothAddress, 29);
        pinField(file, prefix + "BluetoothPIN", port.BluetoothPIN);
        file.field(prefix + "BluetoothParameter", port.BluetoothParameter, 199);
    }
}

template <class Group> void identityFields(const Group &file, CProfileT2 &profile)
{
    file.field("Profile", profile.Name, CProfileT2::maxNameLength);
    file.field("Make&Model", profile.ModelId);
}

template <class Group> void targetHeightFields(const Group &file, CTH_Data &data)
{
    for (int which = 1; const char *key : {"TargetHeightRL_A", "TargetHeightRL_B", "TargetHeightRL_C"}) {
        double height = data.GetHeight(which);
        file.field(key, height);
        data.SetHeight(which++, height);
    }
    property(file, "TargetHeightRL_Mode", data, &CTH_Data::GetType, &CTH_Data::SetType);
    bool isEnabled = data.IsEnabled();
    file.field("TargetHeightAutoLoc", isEnabled);
    data.SetEnabled(isEnabled);
}

template <class Group> void measuringFields(const Group &file, CProfileT2 &profile)
{
    file.field("PrismOffsetFS", profile.PrismOffsetFS);
    file.field("PrismOffsetBS", profile.PrismOffsetBS);
    file.field("PrismOffsetRL", profile.PrismOffsetRL);
    file.field("PrismOffsetApply", profile.PrismOffsetApply);
    file.field("EDMTimeOut", profile.EDMTimeOut);
    file.field("EGLLevel", profile.EGLLevel);
    file.field("EDMDistMin", profile.EDMDistMin);
    file.field("EDMDistMax", profile.EDMDistMax);
    file.field("EDMDistStdDev", profile.EDMDistStdDev);
    file.field("ToleranceHorzAngle", profile.ToleranceHorzAngle);
    file.field("ToleranceVertAngle", profile.ToleranceVertAngle);
    file.field("ToleranceDistance", profile.ToleranceDistance);
    file.field("SearchMode", profile.Search.Mode);
    file.field("SearchAuto", profile.Search.Auto);
    file.field("SearchRangeHorz", profile.Search.RangeHorz);
    file.field("SearchRangeVert", profile.Search.RangeVert);
    file.field("SearchCenterHorz", profile.Search.CenterHorz);
    file.field("SearchCenterVert", profile.Search.CenterVert);
    property(file, "RadioConnection", profile.Radio, &CRadio::GetConnection, &CRadio::SetConnection);
    property(file, "RadioChannel", profile.Radio, &CRadio::GetChannel, &CRadio::SetChannel);
    property(file, "RadioAddressStation", profile.Radio, &CRadio::GetStationAddress, &CRadio::SetStationAddress);
    property(file, "RadioAddressRemote", profile.Radio, &CRadio::GetRemoteAddress, &CRadio::SetRemoteAddress);
    targetHeightFields(file, profile.TargetHeightData);
    file.field("TargetHeightTemp", profile.TargetHeightTemp);
    file.field("UserAtInstrument", profile.UserAtInstrument);
    property(file, "LevelSecDiv", profile, &CProfileT2::GetLevelSecDiv, &CProfileT2::SetLevelSecDiv);
    property(file, "LevelTolerance", profile, &CProfileT2::GetLevelToleranceIndex, &CProfileT2::SetLevelTolerance);
    file.field("CheckLevel", profile.CheckLevel);
    file.field("CurrentForesightIndex", profile.CurrentForesightIndex);
    file.field("CurrentBacksightIndex", profile.CurrentBacksightIndex);
}

CProfileT2 LoadProfile(const GroupReader &file)
{
    CProfileT2 profile;
    identityFields(file, profile);
    if (file.settings.config_getItemValue("VERSION", "VersionNumber").isEmpty())
        profile.ModelId = T2ProfileList::MapLegacyModelId(profile.ModelId);
    if (file.value("Port").isEmpty())
        portFields(file, profile);
    else
        lineFields(file, {}, profile.Ports[0]); // older files have one port, whose keys have no prefix
    measuringFields(file, profile);
    return profile;
}

void saveProfile(const GroupWriter &file, CProfileT2 profile)
{
    identityFields(file, profile);
    portFields(file, profile);
    measuringFields(file, profile);
}

} // namespace

QStringList T2ProfileList::names() const
{
    QStringList names;
    for (const CProfileT2 &profile : m_stored)
        names += profile.Name;
    return names;
}

void T2ProfileList::AddProfile(const QString &name, bool isDistanceMeter)
{
    StoreWorkingProfile();
    CProfileT2 &profile = m_stored.emplace_back();
    profile.Name = name.left(CProfileT2::maxNameLength);
    if (isDistanceMeter)
        profile.SetDistoDefaults();
    SelectProfile(int(m_stored.size()) - 1);
}

void T2ProfileList::SelectProfile(int index)
{
    if (!has(index))
        return;
    m_selected = index;
    m_working = m_stored[size_t(index)];
}

void T2ProfileList::StoreWorkingProfile()
{
    if (has(m_selected))
        m_stored[size_t(m_selected)] = m_working;
}

void T2ProfileList::DeleteProfile(int index)
{
    if (!has(index))
        return;
    m_stored.erase(m_stored.begin() + index);
    m_selected = 0;
    m_working = m_stored.empty() ? CProfileT2() : m_stored.front();
}

void T2ProfileList::targetRemoved(int index)
{
    const auto follow = [index](CProfileT2 &profile) {
        for (int *current : {&profile.CurrentForesightIndex, &profile.CurrentBacksightIndex})
            *current = CTargetCollection::indexAfterRemoval(*current, index);
    };
    follow(m_working);
    std::ranges::for_each(m_stored, follow);
}

t2::ModelId T2ProfileList::MapLegacyModelId(t2::ModelId id)
{
    using namespace t2::model;
    return id == FlexLine ? Disto2D : id == IconRobot ? FlexLine : id == IconBuilder ? Disto3D : id;
}

void T2ProfileList::LoadSettings(IniStore &settings, const SecretKey &secrets)
{
    DeleteAllProfiles();
    for (int index = 0; settings.config_loadGroupTest(groupOf(index)); ++index)
        m_stored.push_back(LoadProfile({settings, groupOf(index), secrets}));
    m_selectedDisto = settings.config_getItemIntValue(instrumentGroup, selectedDistoKey) - 1;
    // The stored choice may be invalid. Then the first profile stays selected, because saving without a selection would
    // overwrite it with an empty one.
    SelectProfile(0);
    SelectProfile(settings.config_getItemIntValue(instrumentGroup, selectedKey) - 1);
}

void T2ProfileList::SaveSettings(IniStore &settings, const SecretKey &secrets)
{
    if (m_stored.empty()) {
        m_working.Name = QStringLiteral("Sample");
        m_stored.emplace_back();
        m_selected = m_selectedDisto = 0;
    }
    StoreWorkingProfile();
    settings.config_setItemIntValue(instrumentGroup, selectedKey, m_selected + 1);
    settings.config_setItemIntValue(instrumentGroup, selectedDistoKey, m_selectedDisto + 1);
    for (int index = 0; has(index); ++index)
        saveProfile({settings, groupOf(index), secrets}, m_stored[size_t(index)]);
    for (int deleted = int(m_stored.size()); settings.removeGroup(groupOf(deleted)); ++deleted) {
    }
}
