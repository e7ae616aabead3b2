#include "gnss/services/radiorows.h"

#include "foundation/text.h"
#include "gnss/data/receivermodel.h"
#include "text_gnss_services.h"

using namespace settingrows;
using namespace radiorows;

namespace {

using Rows = std::vector<ReceiverSettingRow>;

constexpr int pacificCrest = RadioPacificCrest | RadioPacificCrestByPort;
constexpr int channelOnly
    = RadioPdl | RadioSatelByChannel | RadioRfm | RadioPacketChannels | RadioUhf | RadioMicrohard | RadioModule;
constexpr int frequencyPort = 2;

ReceiverSettingRow choiceOf(int label, G2RadioChoices &offered, Choices entries = {})
{
    return list(CLoadStr(label), entries.empty() ? entriesOf(offered) : std::move(entries), offered.GetCurrent(),
        [&offered](int value) { offered.Select(value); });
}

ReceiverSettingRow information(const QString &label, const QString &value)
{
    return ReceiverSettingRow{label, value}.shownIf(!label.isEmpty() && !value.isEmpty());
}

ReceiverSettingRow repeater(G2DataRadioConfig &radio)
{
    return list(CLoadStr(text::RadioRowRepeater), named({text::RadioOff, text::RadioOn}), radio.Repeater);
}

ReceiverSettingRow errorCorrection(G2DataRadioConfig &radio)
{
    return list(CLoadStr(text::RadioRowFec), named({text::RadioDisable, text::RadioEnable}), radio.Fec);
}

ReceiverSettingRow megahertz(G2DataRadioConfig &radio)
{
    // Channels can be 6.25 kHz apart, which takes five decimals.
    const bool isFine = std::llround(radio.Frequency) % 100 != 0;
    return number(CLoadStr(text::RadioRowMegahertz), radio.Frequency, 1 / hertzInMegahertz, isFine ? 5 : 4);
}

Rows satelRows(G2DataRadioConfig &radio)
{
    Rows rows{information(radio.Label1, radio.Value1), information(radio.Label2, radio.Value2)};
    if (radio.GetChannelCount() == 0)
        rows.push_back(megahertz(radio));
    if (radio.GetChannelCount() == 1) {
        G2RadioChoice &channel = radio.Channels.List.front();
        rows.push_back(wholeNumber(CLoadStr(text::RadioRowChannel), channel.Value));
        rows.push_back(number(CLoadStr(text::RadioRowFrequency),
            QString::asprintf("%.4fMHz (CH %d)", channel.Frequency / hertzInMegahertz, channel.Value),
            [&radio, &channel](double typed) {
                radio.Frequency = channel.Frequency = typed * hertzInMegahertz;
                return std::nullopt;
            }));
    }
    rows.push_back(choiceOf(text::RadioRowProtocol, radio.Protocols).shownIf(radio.GetProtocolCount()));
    rows.push_back(choiceOf(text::RadioRowSpacing, radio.Bandwidths).shownIf(radio.GetBandwidthCount()));
    rows.push_back(choiceOf(text::RadioRowPower, radio.Powers).shownIf(radio.GetPowerCount()));
    return rows;
}

Rows pacificCrestRows(G2DataRadioConfig &radio)
{
    const bool isTransparent = radio.GetCurrentProtocol() == 12 || radio.GetCurrentProtocol() == 13;
    return {{CLoadStr(text::RadioRowFirmware), radio.Value1},
        choiceOf(text::RadioRowChannel, radio.Channels, channelsWithFrequency(radio)),
        choiceOf(text::RadioRowSpacing, radio.Bandwidths), choiceOf(text::RadioRowProtocol, radio.Protocols),
        scrambling(radio, true), errorCorrection(radio).shownIf(isTransparent),
        choiceOf(text::RadioRowPower, radio.Powers)};
}

Rows twoTuningRows(G2DataRadioConfig &radio)
{
    const bool hasChannels = radio.Status == G2DataRadioConfig::TunedByChannel;
    return {{CLoadStr(text::RadioRowModel), radio.Value1},
        megahertz(radio).shownIf(radio.Status == G2DataRadioConfig::TunedByFrequency),
        choiceOf(text::RadioRowChannel, radio.Channels).shownIf(hasChannels),
        choiceOf(text::RadioRowSpacing, radio.Bandwidths).shownIf(hasChannels),
        choiceOf(text::RadioRowProtocol, radio.Protocols), errorCorrection(radio).shownIf(hasChannels),
        choiceOf(text::RadioRowPower, radio.Powers).shownIf(hasChannels)};
}

Rows rowsOf(const structProfileG2 &profile, G2DataRadioConfig &radio)
{
    const int model = profile.Radio.RadioModel;
    const ReceiverSettingRow channel = choiceOf(text::RadioRowChannel, radio.Channels);
    const ReceiverSettingRow protocol = choiceOf(text::RadioRowProtocol, radio.Protocols);
    if (model & pacificCrest)
        return pacificCrestRows(radio);
    if (model & channelOnly)
        return {information(radio.Label1, radio.Value1), channel,
            list(CLoadStr(text::RadioRowAntenna), named({text::RadioAntennaInternal, text::RadioAntennaExternal}),
                radio.Values[0])
                .shownIf(hasTrait(profile.GNSSModel, Trait::RadioAntennas))};
    switch (model) {
    case RadioSoh:
        return {channel, protocol, repeater(radio), squelch(radio), scrambling(radio, false)};
    case RadioSatel:
        return satelRows(radio);
    case RadioIntuicom:
        if (radio.GetChannelCount() == 0)
            return {};
        return {wholeNumber(CLoadStr(text::RadioRowChannel), radio.Channels.List.front().Value)};
    case RadioEightChannels:
        return {channel};
    case RadioTwoTunings:
        return twoTuningRows(radio);
    case RadioAdl:
        return {{radio.Label1, radio.Value1}, {radio.Label2, radio.Value2}, channel,
            choiceOf(text::RadioRowBandwidth, radio.Bandwidths), protocol,
            choiceOf(text::RadioRowLinkRate, radio.LinkRates), repeater(radio), squelch(radio),
            scrambling(radio, false)};
    }
    return {};
}

} // namespace

Choices radiorows::entriesOf(const G2RadioChoices &list)
{
    Choices entries;
    for (const G2RadioChoice &entry : list.List)
        entries.push_back({entry.Text, entry.Value});
    return entries;
}

Choices radiorows::channelsWithFrequency(const G2DataRadioConfig &radio)
{
    Choices entries;
    for (const G2RadioChoice &entry : radio.Channels.List)
        entries.push_back(
            {entry.Text + QString::asprintf(" - %.5f MHz", entry.Frequency / hertzInMegahertz), entry.Value});
    return entries;
}

ReceiverSettingRow radiorows::scrambling(G2DataRadioConfig &radio, bool hasCodes)
{
    Choices entries = hasCodes ? numbers(0, 255) : named({text::RadioOff, text::RadioOn});
    entries.front().text = CLoadStr(text::RadioOff);
    return list(CLoadStr(text::RadioRowScrambling), std::move(entries), radio.Scrambling);
}

ReceiverSettingRow radiorows::squelch(G2DataRadioConfig &radio)
{
    return list(CLoadStr(text::RadioRowSquelch),
        named({text::RadioHigh, text::RadioModerate, text::RadioLow, text::RadioOff}), radio.Squelch);
}

bool hasRadioDialog(const structProfileG2 &profile)
{
    const int model = profile.Radio.RadioModel;
    return (model & (RadioSoh | RadioSatel | RadioPacificCrest | RadioTwoTunings | RadioAdl))
        || (model == RadioPacificCrestByPort && profile.CorrectionPort.Port != frequencyPort)
        || hasTrait(profile.GNSSModel, Trait::RadioDialog);
}

QString radioDialogTitle(int radioModel)
{
    constexpr std::pair<int, const char *> titles[]
        = {{pacificCrest, "Digital UHF"}, {RadioSatel | RadioSatelByChannel, "SATEL"},
            {RadioSoh | RadioPdl | RadioRfm | RadioPacketChannels | RadioUhf | RadioAdl, "Pacific Crest"},
            {RadioIntuicom, "Intuicom"}, {RadioEightChannels, "South"}, {RadioMicrohard, "Microhard"}};
    for (const auto &[models, title] : titles) {
        if (models & radioModel)
            return QLatin1String(title);
    }
    return CLoadStr(text::RadioSetupTitle);
}

SettingGroups radioDialogRows(const structProfileG2 &profile, G2DataRadioConfig &radio)
{
    return {{CLoadStr(text::RadioSettingsGroup), rowsOf(profile, radio)}};
}
