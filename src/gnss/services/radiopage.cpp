#include "gnss/services/radiorows.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_services.h"
#include <cmath>

using namespace settingrows;
using namespace radiorows;

namespace {

constexpr int anyPacificCrest = RadioPacificCrest | RadioPacificCrestDirect | RadioPacificCrestByPort;
constexpr int queriedRadios = anyPacificCrest | RadioSoh | RadioSatel | RadioSatelBehindReceiver | RadioTransceiver
    | RadioPacketChannels | RadioPacketFrequency | RadioNetwork | RadioEightChannels | RadioChannelTable | RadioUhf
    | RadioTwoBands;
// For RadioNetwork: a spacing in hertz, and the protocol that needs it.
constexpr int wideSpacing = 25000, wideOnlyProtocol = 3;
constexpr int lowestNetworkMegahertz = 400, highestNetworkMegahertz = 473;
constexpr int maxFrequencySteps = 20000;
constexpr int beamRoundingHertz = 500; // some receivers can only be tuned in whole kilohertz
constexpr int finestDecimals = 5; // channels can be 6.25 kHz apart

Choices listed(std::initializer_list<std::pair<int, const char *>> entries)
{
    return entriesOf(radiolists::of(entries));
}

Choices dataRates() { return listed({{300, "300"}, {600, "600"}, {1200, "1200"}, {2400, "2400"}, {4800, "4800"}}); }

/// Formats a frequency in MHz. Uses more than `decimals` decimals if the text would otherwise name another frequency.
QString megahertzText(double hertz, int decimals)
{
    while (decimals < finestDecimals && std::llround(hertz) % std::llround(std::pow(10, 6 - decimals)) != 0)
        ++decimals;
    return QString::asprintf("%.*f MHz", decimals, hertz / hertzInMegahertz);
}

Choices powersBetween(int least, int greatest)
{
    if (least == 0 || greatest == 0)
        return {};
    if (least == 10 && greatest == 1000)
        return listed({{10, "10 mW"}, {20, "20 mW"}, {50, "50 mW"}, {100, "100 mW"}, {200, "200 mW"}, {500, "500 mW"},
            {1000, "1 W"}});
    if (least == 1000 && greatest == 10000)
        return listed({{1000, "1 W"}, {2000, "2 W"}, {5000, "5 W"}, {10000, "10 W"}});
    Choices entries = entriesOf(radiolists::powersBetween(least, greatest));
    for (ChoiceList::Choice &entry : entries) {
        if (entry.data % 1000 == 0)
            entry.text = QStringLiteral("%1 W").arg(entry.data / 1000);
    }
    return entries;
}

QString beamName(int hertz, int longitude)
{
    constexpr int any = 1000;
    constexpr struct {
        int hertz, longitude;
        const char *name;
    } beams[] = {{1557855000, -101, "MSVWN"}, {1557835000, -101, "MSVCN"}, {1557845000, -101, "MSVEN"},
        {1539962500, 144, "AUSAT"}, {1539922500, 109, "PASAT"}, {1539932500, 64, "IOR"}, {1539932500, -98, "ASAT"},
        {1539912500, 25, "ESAT"}, {1539972500, -16, "AORE"}, {1539962500, -54, "AORW"}, {1539952500, any, "PORL"},
        {1535125000, any, "PORH"}};
    for (const auto &beam : beams) {
        if (beam.hertz == hertz && (beam.longitude == any || std::abs(longitude - beam.longitude) <= 5))
            return QLatin1String(beam.name);
    }
    return QStringLiteral("?");
}

} // namespace

RadioPage::RadioPage(CGPSConfig &config, int linkType)
    : m_model(config.Model),
      m_profile(config.Profile),
      m_linkType(linkType)
{
}

QString RadioPage::title() const
{
    const QHash<int, int> titles{{LinkRadio, text::CorrectionRadioTitle}, {LinkLBand, text::OmniStarService},
        {LinkPrecise, text::LBandPreciseTitle}, {LinkCdgps, text::RadioCdgpsTitle}};
    return titles.contains(m_linkType) ? CLoadStr(titles[m_linkType]) : QString();
}

bool RadioPage::isQueried() const
{
    return m_linkType == LinkRadio ? is(queriedRadios) : m_linkType == LinkLBand || m_linkType == LinkPrecise;
}

SettingGroups RadioPage::rows()
{
    return {{CLoadStr(text::RadioSettingsGroup), m_linkType == LinkRadio ? radioRows() : satelliteRows()}};
}

// ---- Radios

bool RadioPage::isTunedByPort() const { return m_profile.CorrectionPort.Port == 2; }

RadioPage::Rows RadioPage::radioRows()
{
    Rows rows;
    addChannel(rows);
    addFrequency(rows);
    addProtocol(rows);
    addSpacing(rows);
    if (is(anyPacificCrest | RadioSoh))
        rows.push_back(scrambling(radio, !is(RadioSoh)));
    addPower(rows);
    if (is(RadioSoh)) {
        rows.push_back(squelch(radio));
        rows.push_back(list(CLoadStr(text::RadioRowRepeater), named({text::LBandNo, text::LBandYes}), radio.Repeater));
    }
    if (is(RadioTransceiver))
        rows.push_back(rateList(text::RadioRowBaud, listed({{1, "19200"}, {2, "9600"}}), radio.GetCurrentLinkRate()));
    if (m_model.RadioAntennaExtOption)
        rows.push_back(toggle(CLoadStr(text::RadioRowExternalAntenna), m_profile.Radio.RadioAntennaExt));
    return rows;
}

void RadioPage::addChannel(Rows &rows)
{
    Choices channels;
    if (is(RadioPdl | RadioRfm | RadioDigital))
        channels = entriesOf(radiolists::numbers(0, 15, is(RadioDigital) ? 1 : 0));
    else if (is(RadioSatelByOffset))
        channels = numbers(-80, 80);
    else if (is(RadioIntuicom | RadioChannelTable | RadioHopping))
        channels = numbers(1, is(RadioHopping) ? 5 : 8);
    else if (is(RadioNetwork))
        channels = numbers(0, 4090);
    else if (is(RadioTwoBands) && radio.Band == 900)
        channels = numbers(0, 99);
    else if (is(RadioSoh | RadioUhf | RadioPacketChannels | RadioTransceiver | RadioEightChannels))
        channels = entriesOf(radio.Channels);
    else if (is(anyPacificCrest) && !(is(RadioPacificCrestByPort) && isTunedByPort()))
        channels = channelsWithFrequency(radio);
    else
        return;
    rows.push_back(
        list(CLoadStr(is(RadioNetwork) ? text::RadioRowNetworkId : text::RadioRowChannel), std::move(channels),
            isQueried() ? radio.GetCurrentChannel() : m_profile.Radio.RadioChannel, [this](int channel) {
                radio.Channels.Set(channel);
                m_profile.Radio.RadioChannel = channel;
                if (is(RadioChannelTable))
                    radio.Frequency = radio.Channels.GetCurrentEntry()->Frequency;
            }));
}

void RadioPage::addFrequency(Rows &rows)
{
    if (is(RadioChannelTable)) {
        const G2RadioChoice *channel = radio.Channels.GetCurrentEntry();
        rows.push_back({CLoadStr(text::RadioRowFrequency), channel ? megahertzText(channel->Frequency, 3) : QString()});
    } else if (is(RadioTwoBands) && radio.Band == 400) {
        Choices steps;
        const int spacing = radio.GetCurrentBandwidth();
        for (double hertz = radio.LowerFrequency;
             spacing > 0 && hertz <= std::min(radio.UpperFrequency, 2e9) && steps.size() < maxFrequencySteps;
             hertz += spacing)
            steps.push_back({megahertzText(hertz, 3), int(hertz)});
        rows.push_back(frequencyList(std::move(steps)));
    } else if (is(RadioSatelByChannel | RadioModule)) {
        rows.push_back(frequencyEntry(megahertzText(m_profile.Radio.RadioFrequency * hertzInMegahertz, 4)));
    } else if (is(RadioSatel | RadioPacketFrequency | RadioSatelBehindReceiver)
        || (is(RadioPacificCrestByPort | RadioNetwork) && isTunedByPort())) {
        rows.push_back(frequencyEntry(megahertzText(radio.Frequency, 4)));
    }
}

ReceiverSettingRow RadioPage::frequencyList(Choices entries)
{
    int current = int(std::lround(std::clamp(radio.Frequency, 0.0, 2e9)));
    for (const ChoiceList::Choice &entry : entries) {
        if (m_linkType == LinkLBand && std::abs(entry.data - current) <= beamRoundingHertz)
            current = entry.data;
    }
    return list(CLoadStr(text::RadioRowFrequency), std::move(entries), current,
        [this](int chosen) { radio.Frequency = chosen; });
}

ReceiverSettingRow RadioPage::frequencyEntry(const QString &shown)
{
    return number(CLoadStr(text::RadioRowFrequency), shown, [this](double megahertz) -> std::optional<Failure> {
        const bool isInBand = megahertz >= lowestNetworkMegahertz && megahertz <= highestNetworkMegahertz;
        if (m_linkType == LinkRadio && is(RadioNetwork) && !isInBand)
            return Failure{
                CLoadStr(text::SettingFrequencyRange).arg(lowestNetworkMegahertz).arg(highestNetworkMegahertz)};
        radio.Frequency = std::round(megahertz * hertzInMegahertz);
        m_profile.Radio.RadioFrequency = megahertz;
        return std::nullopt;
    });
}

ReceiverSettingRow RadioPage::rateList(int label, Choices entries, int current)
{
    return list(CLoadStr(label), std::move(entries), current, [this](int rate) {
        radio.LinkRates.Set(rate);
        m_profile.Radio.RadioRate = rate;
    });
}

void RadioPage::addProtocol(Rows &rows)
{
    Choices protocols;
    if (is(anyPacificCrest)) {
        protocols = listed({{1, "Simplex Rx"}, {2, "Simplex Tx"}, {7, "Trimble Rx"}, {8, "Trimble Tx"},
            {14, "Satel Rx"}, {15, "Satel Tx"}, {12, "Transprnt w/EOT Rx"}, {13, "Transprnt w/EOT Tx"}});
        std::erase_if(protocols, [this](const ChoiceList::Choice &entry) {
            return std::ranges::count(radio.Protocols.List, entry.data, &G2RadioChoice::Value) == 0;
        });
    } else if (is(RadioSoh | RadioPacketChannels)) {
        protocols = entriesOf(radiolists::sohProtocols());
    } else if (is(RadioPacketFrequency)) {
        protocols = listed({{'0', "3AS"}, {'1', "4FSK"}, {'2', "GMSK"}, {'3', "TrimTalk"}});
    } else if (is(RadioTwoBands)) {
        protocols = listed({{1, "PC1"}, {2, "PC3"}});
    } else if (is(RadioNetwork)) {
        protocols = listed({{0, "Satel 3AS"}, {1, "Pacific Crest 4-FSK"}, {2, "Pacific Crest GMSK"}});
        if (radio.GetCurrentBandwidth() == wideSpacing)
            protocols.push_back({QStringLiteral("TRIMTALK GMSK"), wideOnlyProtocol});
    } else {
        return;
    }
    const auto choose = [this](int protocol) {
        radio.Protocols.Set(protocol);
        m_profile.Radio.RadioProtocol = protocol;
    };
    rows.push_back(list(CLoadStr(text::RadioRowProtocol), std::move(protocols), radio.GetCurrentProtocol(), choose)
                       .lockedIf(is(RadioPacketChannels)));
}

void RadioPage::addSpacing(Rows &rows)
{
    if (!is(RadioPacificCrest | RadioPacificCrestByPort | RadioNetwork))
        return;
    Choices spacings = is(RadioNetwork)
        ? listed({{12500, "12.5kHz"}, {25000, "25kHz"}})
        : listed({{6250, "6.25kHz"}, {12500, "12.5kHz"}, {20000, "20kHz"}, {25000, "25kHz"}});
    rows.push_back(
        list(CLoadStr(text::RadioRowSpacing), std::move(spacings), radio.GetCurrentBandwidth(), [this](int spacing) {
            radio.Bandwidths.Set(spacing);
            if (is(RadioNetwork) && spacing != wideSpacing && radio.GetCurrentProtocol() == wideOnlyProtocol)
                radio.Protocols.Set(m_profile.Radio.RadioProtocol = 0);
        }));
}

void RadioPage::addPower(Rows &rows)
{
    ChoiceList powers;
    if (is(anyPacificCrest | RadioSatel | RadioSatelBehindReceiver | RadioTwoBands))
        powers = nearestChoice(powersBetween(radio.MinimumPower, radio.MaximumPower), radio.Power);
    else if (is(RadioNetwork))
        powers = nearestChoice(listed({{100, "100 mW"}, {200, "200 mW"}, {500, "500 mW"}, {1000, "1 W"}}), radio.Power);
    else if (is(RadioTransceiver))
        powers = choices(
            {{CLoadStr(text::RadioLow), 128}, {CLoadStr(text::RadioMedium), 129}, {CLoadStr(text::RadioHigh), 130}},
            radio.Power);
    else
        return;
    const auto choose = [this](int power) { radio.Powers.Set(radio.Power = power); };
    rows.push_back({.label = CLoadStr(text::RadioRowPower), .choices = powers, .choose = choose});
}

// ---- Links by satellite

Choices RadioPage::beamChoices() const
{
    if (m_linkType == LinkPrecise) // such a receiver identifies its beams by number
        return listed({{1, "1535.1050 MHz (AOR-E)"}, {2, "1535.1150 MHz (AOR-W)"}, {3, "1535.0700 MHz (IOR)"},
            {4, "1535.1050 MHz (POR)"}, {5, "1537.4600 MHz (25 East)"}, {6, "1535.1750 MHz (109 East)"},
            {7, "1535.1750 MHz (98 West)"}});
    Choices entries;
    if (m_model.has(Trait::ListsBeams)) {
        const auto &[frequencies, rates, longitudes] = beams.BeamTable;
        for (size_t slot = 0; slot < frequencies.size(); ++slot) {
            if (frequencies[slot] > 0)
                entries.push_back({beamName(frequencies[slot], longitudes[slot]), frequencies[slot]});
        }
        entries.insert(entries.begin(), {CLoadStr(text::RadioBeamAutomatic), 0});
    } else {
        entries = listed({{1557845000, "MSVEN"}, {1557835000, "MSVCN"}, {1557855000, "MSVWN"}, {1539932500, "ASAT"},
            {1539922500, "PA-SAT"}, {1539912500, "ESAT"}, {1539962500, "AUSAT"}, {1539952500, "PORL"},
            {1539972500, "AORE"}, {1535125000, "PORH"}});
    }
    for (ChoiceList::Choice &entry : entries) {
        if (entry.data != 0)
            entry.text = QStringLiteral("%1 (%2)").arg(megahertzText(entry.data, 4), entry.text);
    }
    return entries;
}

RadioPage::Rows RadioPage::satelliteRows()
{
    if (m_linkType == LinkCdgps)
        return {frequencyEntry(CLoadStr(text::RadioCdgpsFrequency).arg(m_profile.Radio.RadioFrequency, 0, 'f', 4)),
            rateList(text::RadioRowDataRate, dataRates(), m_profile.Radio.RadioRate)};
    if (m_linkType == LinkPrecise)
        return {frequencyList(beamChoices())};
    const int services = m_model.RouteValue; // this column of the model table holds the services of the L-band
    int &chosen = m_profile.OmniStar.OmniStarMode;
    if ((services & OmniStarVbs) && !(services & OmniStarHp))
        chosen = OmniStarVbs;
    return {frequencyList(beamChoices()),
        rateList(text::RadioRowDataRate, dataRates(), radio.GetCurrentLinkRate()).lockedIf(true),
        bit(QStringLiteral("VBS"), chosen, OmniStarVbs)
            .shownIf(services & OmniStarVbs)
            .lockedIf(!(services & OmniStarHp)),
        bit(QStringLiteral("HP"), chosen, OmniStarHp).shownIf(services & OmniStarHp)};
}
