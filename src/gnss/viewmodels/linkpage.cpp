#include "gnss/viewmodels/linkpage.h"

#include "foundation/text.h"
#include "gnss/viewmodels/choices.h"
#include "gnss/viewmodels/modempage.h"
#include "text_gnss_corrections.h"

namespace {

using Choices = std::vector<ChoiceList::Choice>;

// In the list, a link is identified by its CorrectionLinkType; a radio or modem by one of these codes plus the bit of
// its model.
constexpr int radioCode = 0x10000000, modemCode = 0x20000000;
constexpr int roverInternetSources = SourceNetworkClient | SourceNtripClient;
constexpr int baseInternetSources = SourceNtripServer | SourceNetworkServer | SourcePentax;
constexpr int baseModemSources = baseInternetSources | SourceDialUp;
constexpr int bluetoothRouteOnly = 2;
constexpr int receiverPortCount = 9;
constexpr int anyStation = -1;
constexpr int rates[]
    = {0, 300, 600, 900, 1200, 2400, 4800, 9600, 19200, 38400, 48000, 56000, 57600, 115200, 153600, 230400, 460800};

struct Device {
    int name;
    int bit;
};
constexpr Device modems[]
    = {{text::LinkMobile, MobilePhone}, {text::LinkGsmModem, GsmModem}, {text::LinkCdmaModem, CdmaModem}};
constexpr Device radios[] = {{text::LinkRadioMicrohard, RadioMicrohard}, {text::LinkRadioPacificCrest, RadioSoh},
    {text::LinkRadioUhf, RadioAdl}, {text::LinkRadioRfm, RadioRfm}, {text::LinkRadioPdl, RadioPdl},
    {text::LinkRadioUhf, RadioUhf}, {text::LinkRadioSpread, RadioPacketChannels},
    {text::LinkRadioSatelline, RadioSatel}, {text::LinkRadioSatelline, RadioSatelByChannel},
    {text::LinkRadioSatelline, RadioSatelBehindReceiver}, {text::LinkRadioSatelline, RadioSatelByOffset},
    {text::LinkRadioSatelline, RadioPacketFrequency}, {text::LinkRadioDigitalUhf, RadioPacificCrest},
    {text::LinkRadioDigitalUhf, RadioPacificCrestDirect}, {text::LinkRadioDigitalUhf, RadioPacificCrestByPort},
    {text::LinkRadioIntuicom, RadioIntuicom}, {text::LinkRadioInternal, RadioHopping},
    {text::LinkRadioModule, RadioModule}, {text::LinkRadioDigital, RadioDigital},
    {text::LinkRadioTransceiver, RadioTransceiver}, {text::LinkRadioBuiltIn, RadioNetwork},
    {text::LinkRadioBuiltIn, RadioEightChannels}, {text::LinkRadioBuiltIn, RadioChannelTable},
    {text::LinkRadioBuiltIn, RadioTwoBands}, {text::LinkRadioBuiltIn, RadioTwoTunings}};

/// Returns the lowest and the highest station number that a correction format supports.
std::pair<int, int> stationRange(int format)
{
    constexpr struct {
        int formats, first, last;
    } ranges[] = {{FormatRtcm2 | FormatJps | FormatDbn | FormatNovatelX, 0, 1023}, {FormatRtcm3, 0, 4095},
        {FormatCmr | FormatCmrPlus | FormatScmrx, 0, 31}, {FormatLeica, 1, 31}, {FormatNct, 1, 1023}};
    for (const auto &range : ranges) {
        if (range.formats & format)
            return {range.first, range.last};
    }
    return {0, 0};
}

} // namespace

LinkPage::Lists LinkPage::GetLists()
{
    Lists lists;
    lists[Link] = stored(Link, links());
    const int type = m_profile.CorrectionMode;
    if (isReference() && (type == LinkModem || type == LinkInternet)) // a new profile has a source for rovers
        ModemPage(m_config).TakeOfferedSource();
    if (type == LinkNone || type == LinkDirectPort)
        return lists;
    if (type != LinkSbas && type != LinkLBand && type != LinkCdgps) {
        if (type != LinkInternet
            || (m_profile.InternetDataPort != 0 && m_config.Model.InternetDataRoutes != bluetoothRouteOnly))
            addSerialRows(lists);
        addFormatRows(lists);
    }
    const bool isRover = m_profile.GNSSMode == InstrumentKind::GnssRover;
    if ((isRover && m_config.Model.RoverReferenceId) || (isReference() && m_config.Model.BaseReferenceId))
        lists[ReferenceId] = stored(ReferenceId, stations());
    return lists;
}

ChoiceList LinkPage::stored(Row row, Choices entries)
{
    ChoiceList list = choices(std::move(entries), row == Link ? linkCode() : valueOf(row));
    if (list.selected < 0 && !list.choices.empty()) {
        list.selected = 0;
        Choose(row, list.choices.front().data);
    }
    return list;
}

Choices LinkPage::links() const
{
    const ReceiverModelRecord &model = m_config.Model;
    const bool isRover = m_profile.GNSSMode == InstrumentKind::GnssRover;
    Choices list;
    const auto add = [&](bool isOffered, int type, int name, int code) {
        if (isOffered && (model.LinkModes & type))
            list.push_back({CLoadStr(name), code});
    };
    const auto addPlain = [&add](bool isOffered, int type, int name) { add(isOffered, type, name, type); };
    addPlain(isRover, LinkNone, text::LinkOfNoKind);
    addPlain(true, LinkDevice, text::LinkByDevice);
    addPlain((isRover && (model.InternetModes & roverInternetSources))
            || (isReference() && (model.InternetModes & baseInternetSources)),
        LinkInternet, text::LinkByInternet);
    const bool hasModemSource = isRover || (isReference() && (model.MobileModes & baseModemSources));
    for (const Device &modem : modems)
        add(hasModemSource && (model.ModemModels & modem.bit), LinkModem, modem.name, modemCode + modem.bit);
    for (const Device &radio : radios)
        add(model.RadioModels & radio.bit, LinkRadio, radio.name, radioCode + radio.bit);
    addPlain(isRover, LinkSbas, text::LinkBySbas);
    addPlain(isRover && !model.has(Trait::OmniStar), LinkLBand, text::LinkByLBand);
    addPlain(isRover, LinkOtherOwnService, text::LinkByOwnService);
    addPlain(isRover, LinkDirectPort, text::LinkByDirectPort);
    return list;
}

Choices LinkPage::receiverPorts() const
{
    const ReceiverModelRecord &model = m_config.Model;
    const int closedToRadio = model.RadioPortModels & m_profile.Radio.RadioModel ? 0 : model.RadioPorts;
    const QHash<int, int> portsOfLink{{LinkDevice, model.ExternalPorts}, {LinkModem, model.ModemPorts},
        {LinkInternet, model.InternetPorts}, {LinkRadio, model.InternalRadioPorts & ~closedToRadio}};
    Choices list;
    for (int port = 0; port < receiverPortCount; ++port) {
        if (portsOfLink.value(m_profile.CorrectionMode) & CGPSConfig::PortIndexToBit(port))
            list.push_back({model.PortNames[size_t(port)], port});
    }
    return list;
}

void LinkPage::addSerialRows(Lists &lists)
{
    const ReceiverModelRecord &model = m_config.Model;
    const SerialPortSettings &port = m_profile.CorrectionPort;
    lists[ReceiverPort] = stored(ReceiverPort, receiverPorts());
    const bool isInternal = model.RadioPorts & CGPSConfig::PortIndexToBit(port.Port);
    Choices bauds, flows;
    for (int i = 0; i < int(std::size(rates)); ++i) {
        if (CGPSConfig::IsOptionSet(model.BaudOptions, i) && (!isInternal || model.RadioPortSettable))
            bauds.push_back({i == 0 ? CLoadStr(text::LinkBaudDefault) : QString::number(rates[i]), rates[i]});
    }
    lists[Baud] = choices(bauds, port.Baud);
    if (isInternal)
        return;
    if (model.ParityOption)
        lists[Parity] = choices({{CLoadStr(text::LinkParityNone), NoParity}, {CLoadStr(text::LinkParityOdd), OddParity},
                                    {CLoadStr(text::LinkParityEven), EvenParity}},
            port.Parity);
    if (model.DataBitsOption)
        lists[DataBits] = choices({{QStringLiteral("7"), 7}, {QStringLiteral("8"), 8}}, port.DataBits);
    if (model.StopBitsOption)
        lists[StopBits] = choices({{QStringLiteral("1"), 1}, {QStringLiteral("2"), 2}}, port.StopBits);
    constexpr int flowNames[] = {text::LinkFlowNone, text::LinkFlowSoftware, text::LinkFlowHardware};
    for (int i = 0; i < int(std::size(flowNames)); ++i) {
        if (CGPSConfig::IsOptionSet(model.FlowOptions, i))
            flows.push_back({CLoadStr(flowNames[i]), i});
    }
    lists[Flow] = choices(flows, port.Flow);
}

void LinkPage::addFormatRows(Lists &lists)
{
    lists[Format] = stored(Format, m_config.FillCorrectionFormats().choices);
    if (!isReference() || m_profile.CorrectionMsg != FormatRtcm2)
        return;
    Choices contents;
    for (const auto &[name, bit] : {std::pair("RTK", Rtcm2Rtk), {"DGPS", Rtcm2Dgps}, {"RTK & DGPS", Rtcm2Both}}) {
        if (m_config.Model.Rtcm2Contents & bit)
            contents.push_back({QLatin1String(name), bit});
    }
    lists[RtcmContent] = stored(RtcmContent, contents);
}

Choices LinkPage::stations() const
{
    Choices list;
    if (!isReference())
        list.push_back({CLoadStr(text::LinkAnyStation), anyStation});
    const auto [first, last] = stationRange(m_profile.CorrectionMsg);
    for (int station = first; station <= last; ++station)
        list.push_back({QString::number(station), station});
    return list;
}

int &LinkPage::valueOf(Row row) const
{
    SerialPortSettings &port = m_profile.CorrectionPort;
    int *const values[RowCount]
        = {&m_profile.CorrectionMode, &port.Port, &port.Baud, &port.Parity, &port.DataBits, &port.StopBits, &port.Flow,
            &m_profile.CorrectionMsg, &m_profile.CorrectionMsgRTCM, &m_profile.Reference.ReferenceID};
    return *values[row];
}

int LinkPage::linkCode() const
{
    if (m_profile.CorrectionMode == LinkRadio)
        return radioCode + m_profile.Radio.RadioModel;
    return m_profile.CorrectionMode == LinkModem ? modemCode + m_profile.Modem.MobileModel : m_profile.CorrectionMode;
}

bool LinkPage::ClosesLink(Row row, int value) const
{
    return value != (row == Link ? linkCode() : valueOf(row)) && (row != ReferenceId || isReference());
}

void LinkPage::Choose(Row row, int value)
{
    if (row == Link && value >= modemCode) {
        m_profile.CorrectionMode = LinkModem;
        m_profile.Modem.MobileModel = value - modemCode;
    } else if (row == Link && value >= radioCode) {
        m_profile.CorrectionMode = LinkRadio;
        m_profile.Radio.RadioModel = value - radioCode;
    } else {
        valueOf(row) = value;
    }
    if (row == Format && value == FormatRtcm2)
        m_profile.CorrectionMsgRTCM = Rtcm2Rtk;
    const bool filtersItself = m_config.Model.has(Trait::StarFire);
    if (row == ReferenceId && !isReference() && filtersItself) {
        m_gnss.ProfileChanged();
        m_gnss.Request([format = m_profile.CorrectionMsg](G2Base &driver) { return driver.StartRover(format); });
    }
}

LinkPage::Settings LinkPage::GetSettings() const
{
    if (m_profile.CorrectionMode & (LinkRadio | LinkLBand | LinkCdgps))
        return Settings::Radio;
    return m_profile.CorrectionMode & (LinkModem | LinkInternet) ? Settings::Modem : Settings::None;
}
