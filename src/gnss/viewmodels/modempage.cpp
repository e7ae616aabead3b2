#include "gnss/viewmodels/modempage.h"

#include "foundation/text.h"
#include "link/gpsserial.h"
#include "link/hostlookup.h"
#include "text_gnss_corrections.h"
#include "text_gnss_ui.h"
#include "text_link.h"
#include <algorithm>

namespace {

using Choices = std::vector<ChoiceList::Choice>;
using Row = ModemPage::Row;

enum Feature {
    TakesHostNames = 1,
    HasPuk = 2,
    HasPin = 4,
    HasDataRate = 8,
    HasElement = 0x10,
    HasProtocol = 0x20,
    HasBand = 0x40,
    HasDialRetries = 0x100,
    HasSubModels = 0x200,
};
enum DataRoute { OverDataPort = 1, OverReceiverPort = 2 };
constexpr int phonesWithAccessPoint[] = {9, 14, 51, 52, 53};
constexpr int phonesWithLoginOnly[] = {12, 13, 15, 50};

Row secret(int label, QString &value, bool isDigits = false) { return {CLoadStr(label), &value, {}, true, isDigits}; }
Row portRow(quint16 &port) { return {CLoadStr(text::SourcePort), &port, {}, false, true}; }

Row networkTypeRow(int &type)
{
    return {CLoadStr(text::SourceNetworkType), &type,
        {{CLoadStr(text::SourceNoNetwork), 0}, {CLoadStr(text::SourceNearest), 1}, {"i-MAX", 2}, {"MAX", 3}, {"VRS", 4},
            {"FKP", 5}}};
}

Choices subModels(const ReceiverModelRecord &model)
{
    if (model.has(Trait::ManyPhones))
        return {{"AirLink CDMA", 50}, {"Motorola", 51}, {"MultiTech Bell", 13}, {"MultiTech Verizon", 12},
            {"MultiTech AllTel", 15}, {"Nokia", 52}, {"Siemens MC45", 9}, {"Siemens MC75", 14}, {"Sony Ericsson", 53}};
    if (model.has(Trait::TelitModem))
        return {{"Telit GSM (SLG1)", 16}};
    return {{CLoadStr(text::ModemUsualModel), 0}};
}

Choices dataRates(const ReceiverModelRecord &model)
{
    Choices rates{{"Autobauding", 0}, {"2400", 5}, {"4800", 6}, {"9600", 7}};
    const Choices faster = model.has(Trait::SlowDialUp)
        ? Choices{{"14400", 17}}
        : Choices{{"19200", 8}, {"38400", 9}, {"48000", 10}, {"56000", 11}};
    rates.insert(rates.end(), faster.begin(), faster.end());
    return rates;
}

/// Changes a value that is not offered to the first choice, because that is what its list shows.
void takeFirstUnlessOffered(const Choices &choices, int &value)
{
    const auto isValue = [value](const ChoiceList::Choice &choice) { return choice.data == value; };
    if (!choices.empty() && std::none_of(choices.begin(), choices.end(), isValue))
        value = choices.front().data;
}

} // namespace

void ModemPage::TakeOfferedSource() { takeFirstUnlessOffered(sources(), source()); }

std::vector<ModemPage::Group> ModemPage::BuildTree()
{
    std::vector<Group> groups;
    if (usesModem() && hasFeature(HasSubModels))
        takeFirstUnlessOffered(subModels(m_model), m_profile.Modem.MobileModelSubType);
    if (usesModem())
        groups.push_back({CLoadStr(text::ModemGroup), modemRows()});
    else
        groups.push_back({CLoadStr(text::SourcePortOptions), portRows()});
    const Choices offered = sources();
    TakeOfferedSource();
    groups.push_back({CLoadStr(text::SourceGroup), {{CLoadStr(text::SourceType), &source(), offered}}});

    const auto addSource = [&](int codes, int title, std::vector<Row> rows) {
        if (std::any_of(offered.begin(), offered.end(), [codes](const auto &choice) { return choice.data & codes; }))
            groups.push_back({CLoadStr(title), std::move(rows), (source() & codes) != 0});
    };
    addSource(SourcePpp, text::SourceOfPpp,
        {{CLoadStr(text::SourceAddress), &m_profile.Ppp.PPPIPAddress}, portRow(m_profile.Ppp.PPPPort)});
    addSource(SourceDialUp, text::SourceOfDialUp, dialRows());
    addSource(SourceNetworkClient, text::SourceOfNetwork, networkRows());
    addSource(SourceNtripClient | SourceNtripServer, text::SourceOfNtrip, casterRows());
    addSource(SourcePentax, text::SourceOfPentax, builtInRows());

    std::erase_if(groups, [](const Group &group) { return group.rows.empty(); });
    for (const Group &group : groups) {
        for (const Row &row : group.rows) {
            if (int *const *choice = std::get_if<int *>(&row.value))
                takeFirstUnlessOffered(row.choices, **choice);
        }
    }
    return groups;
}

Choices ModemPage::sources() const
{
    const bool isRover = m_profile.GNSSMode == InstrumentKind::GnssRover;
    const bool isBase = m_profile.GNSSMode == InstrumentKind::GnssReference;
    const struct {
        int code;
        int name;
        bool isOffered;
    } all[] = {{SourceNtripClient, text::SourceOfNtrip, isRover}, {SourceNtripServer, text::SourceOfNtrip, isBase},
        {SourceNetworkClient, text::SourceOfNetwork, isRover}, {SourceNetworkServer, text::SourceOfNetwork, isBase},
        {SourcePpp, text::SourceOfPpp, usesModem()}, {SourceDialUp, text::SourceOfDialUp, usesModem()},
        {SourcePentax, text::SourceOfPentax, usesModem()}};
    Choices list;
    for (const auto &source : all) {
        if (source.isOffered && ((usesModem() ? m_model.MobileModes : m_model.InternetModes) & source.code))
            list.push_back({CLoadStr(source.name), source.code});
    }
    return list;
}

std::vector<Row> ModemPage::modemRows() const
{
    std::vector<Row> rows;
    if (hasFeature(HasSubModels))
        rows.push_back({CLoadStr(text::ModemSubModel), &m_profile.Modem.MobileModelSubType, subModels(m_model)});
    if (m_model.ModemAntennaExtOption)
        rows.push_back({CLoadStr(text::ModemExternalAntenna), &m_profile.MobileAntennaExt});
    structGsmG2 &gsm = m_profile.Gsm;
    if (m_profile.Modem.MobileModel == GsmModem) {
        if (hasFeature(HasBand))
            rows.push_back(
                {CLoadStr(text::ModemBand), &gsm.GSMBand, {{"850/1900 MHz (NA)", 0}, {"900/1800 MHz (EU)", 1}}});
        if (hasFeature(HasPin))
            rows.push_back(secret(text::ModemPin, gsm.GSMPIN, true));
        if (hasFeature(HasPuk))
            rows.push_back(secret(text::ModemPuk, gsm.GSMPUK, true));
    }
    std::ranges::copy(loginRows(), std::back_inserter(rows));
    if (m_model.has(Trait::ModemCode))
        rows.push_back(secret(text::ModemCode, m_services.SouthModemCode, true));
    return rows;
}

std::vector<Row> ModemPage::loginRows() const
{
    const structModemG2 &modem = m_profile.Modem;
    const auto isPhoneOf = [&](const auto &phones) {
        return modem.MobileModel == MobilePhone && m_model.has(Trait::ManyPhones)
            && std::ranges::count(phones, modem.MobileModelSubType);
    };
    structGsmG2 &gsm = m_profile.Gsm;
    const Row user{CLoadStr(text::ModemUser), &gsm.GSMUsername};
    const Row password = secret(text::ModemPassword, gsm.GSMPassword);
    if (modem.MobileModel == GsmModem || isPhoneOf(phonesWithAccessPoint))
        return {{CLoadStr(text::ModemAccessPoint), &gsm.GSMAPN}, user, password};
    return isPhoneOf(phonesWithLoginOnly) ? std::vector{user, password} : std::vector<Row>();
}

std::vector<Row> ModemPage::portRows() const
{
    std::vector<Row> rows;
    if (m_model.InternetDataRoutes & OverDataPort) {
        rows.push_back(dataPortRow());
        takeFirstUnlessOffered(rows.back().choices, m_profile.InternetDataPort);
        if (m_profile.InternetDataPort)
            rows.push_back({CLoadStr(text::PortAddress), &m_profile.Devices});
    }
    if (m_model.has(Trait::DataSocket))
        rows.push_back({CLoadStr(text::ReceiverAddress), &m_services.DataSocketAddress});
    return rows;
}

Row ModemPage::dataPortRow() const
{
    Row row{CLoadStr(text::SourceDataPort), &m_profile.InternetDataPort};
    if (m_model.InternetDataRoutes & OverReceiverPort)
        row.choices.push_back({CLoadStr(text::SourceSharedPort), 0});
    for (const int number : CGPSSerial::ListPortNumbers()) {
        if (number != m_profile.ReceiverPort.Port)
            row.choices.push_back({CLoadStr(text::NumberedPort).arg(number), number});
    }
    return row;
}

std::vector<Row> ModemPage::dialRows() const
{
    std::vector<Row> rows;
    structGsmG2 &gsm = m_profile.Gsm;
    if (m_profile.GNSSMode == InstrumentKind::GnssRover)
        rows.push_back({CLoadStr(text::SourceDialNumber), &m_profile.Modem.MobileDialNumber});
    if (hasFeature(HasDialRetries))
        rows.push_back({CLoadStr(text::SourceDialRetries), &m_profile.Modem.MobileDialRetry,
            {{"1", 1}, {"2", 2}, {"3", 3}, {"4", 4}, {"5", 5}}});
    if (hasFeature(HasProtocol)) {
        rows.push_back({CLoadStr(text::SourceProtocol), &gsm.GSMProtocol, {{"Analog", 0}, {"ISDN v.110", 1}}});
        if (!m_model.has(Trait::SlowDialUp))
            rows.back().choices.push_back({"ISDN v.120", 2});
    }
    if (hasFeature(HasDataRate))
        rows.push_back({CLoadStr(text::SourceDataRate), &gsm.GSMDataRate, dataRates(m_model)});
    if (hasFeature(HasElement))
        rows.push_back({CLoadStr(text::SourceElement), &gsm.GSMElement,
            {{CLoadStr(text::SourceTransparent), 0}, {CLoadStr(text::SourceNotTransparent), 1}}});
    return rows;
}

std::vector<Row> ModemPage::networkRows() const
{
    structNetworkG2 &network = m_profile.Network;
    return {usesModem() && m_model.has(Trait::NetworkTypes) ? networkTypeRow(network.NetworkType)
                                                            : Row{CLoadStr(text::SourceSendGga), &network.NetworkNMEA},
        {CLoadStr(text::SourceAddress), &network.NetworkIPAddress}, portRow(network.NetworkPort),
        {CLoadStr(text::SourceUser), &network.NetworkUsername}, secret(text::SourcePassword, network.NetworkPassword)};
}

std::vector<Row> ModemPage::casterRows() const
{
    structNtripG2 &caster = m_profile.Ntrip;
    const bool isBase = m_profile.GNSSMode == InstrumentKind::GnssReference;
    std::vector<Row> rows{{CLoadStr(text::SourceAddress), &caster.NTRIPIPAddress}, portRow(caster.NTRIPPort),
        {CLoadStr(isBase ? text::SourceOwnMountpoint : text::SourceUser), &caster.NTRIPUsername},
        secret(text::SourcePassword, caster.NTRIPPassword)};
    if (m_model.has(Trait::NetworkTypes))
        rows.insert(rows.begin(), networkTypeRow(caster.NTRIPNetworkType));
    return rows;
}

std::vector<Row> ModemPage::builtInRows() const
{
    structPentaxNetG2 &network = m_profile.PentaxNet;
    std::vector<Row> rows{{CLoadStr(text::SourceAddress), &network.PentaxNetIPAddress}, portRow(network.PentaxNetPort),
        {CLoadStr(text::SourceBaseId), &network.PentaxNetBaseID}};
    const bool isBase = m_profile.GNSSMode == InstrumentKind::GnssReference;
    if (!isBase)
        rows.push_back({CLoadStr(text::SourceUser), &m_services.ServiceUsername});
    rows.push_back(
        secret(text::SourcePassword, isBase ? m_services.ServiceCasterPassword : m_services.ServicePassword));
    return rows;
}

bool ModemPage::ChangesTree(const Value &value) const
{
    return value == Value(&source()) || value == Value(&m_profile.Modem.MobileModelSubType)
        || value == Value(&m_profile.InternetDataPort);
}

void ModemPage::SetText(QString &value, const QString &text)
{
    if (&value == &m_profile.Ntrip.NTRIPIPAddress && value != text)
        m_profile.Ntrip.NTRIPCasterMountpoint.clear();
    value = text;
}

bool ModemPage::SetPort(quint16 &value, const QString &text)
{
    bool isNumber = false;
    const quint16 port = text.toUShort(&isNumber);
    if (!isNumber && !text.isEmpty())
        return false;
    if (&value == &m_profile.Ntrip.NTRIPPort && value != port)
        m_profile.Ntrip.NTRIPCasterMountpoint.clear();
    value = port;
    return true;
}

std::optional<ModemPage::Problem> ModemPage::Validate() const
{
    const auto isName = [](const QString &address) { return !address.isEmpty() && !IsIPv4Address(address); };
    QString &network = m_profile.Network.NetworkIPAddress, &caster = m_profile.Ntrip.NTRIPIPAddress;
    QString &ppp = m_profile.Ppp.PPPIPAddress, &baseId = m_profile.PentaxNet.PentaxNetBaseID;
    const bool needsNumbers = !hasFeature(TakesHostNames);
    const struct {
        int sources;
        bool isWrong;
        QString &value;
        int message;
    } checks[] = {
        {SourceNetworkClient, needsNumbers && isName(network), network, text::SourceNetworkNeedsAddress},
        {SourceNtripClient | SourceNtripServer, needsNumbers && isName(caster), caster, text::SourceCasterNeedsAddress},
        {SourcePpp, isName(ppp), ppp, text::SourcePppNeedsAddress},
        {SourcePentax, baseId.isEmpty() || baseId[0] < u'0' || baseId[0] > u'9', baseId, text::SourceBaseIdWrong},
    };
    for (const auto &check : checks) {
        if (usesModem() && (source() & check.sources) && check.isWrong)
            return Problem{&check.value, CLoadStr(check.message)};
    }
    return std::nullopt;
}
