#include "gnss/drivers/g2base.h"
#include "gnss/drivers/radio/radioreplies.h"
#include "radios/simulatedradios.h"
#include "simulatedport.h"
#include <gtest/gtest.h>

namespace {

constexpr G2Verdict accepted = G2Verdict::Accepted;

/// A driver whose port leads directly to a simulated radio.
class RadioRig : public G2Base, private G2DriverHost {
public:
    RadioRig(int type, SimulatedRadio::Make make) : G2Base(hurried()), m_type(type), m_radio(make)
    {
        SetHost(this);
        m_isReady = true;
        EXPECT_FALSE(Port.OpenTcp(m_line.name().section(':', -1).toUShort(), "127.0.0.1"));
    }

    G2Verdict read() { return QueryRadioSettingsEx(m_type, "send com2 "); }
    G2Verdict write(const G2DataRadioConfig &settings) { return ApplyRadioSettingsEx(m_type, "send com2 ", settings); }
    SimulatedRadio radio()
    {
        const std::lock_guard lock(m_mutex);
        return m_radio;
    }
    void refuse(const QByteArray &text)
    {
        const std::lock_guard lock(m_mutex);
        m_radio.refuses = text;
    }
    bool isBackOnAir()
    {
        for (int tries = 0; tries < 500 && radio().isInCommandMode; ++tries)
            ProcessMessages(20);
        return !radio().isInCommandMode;
    }

    std::function<bool()> cancels = [] { return false; };

private:
    static G2Setup hurried()
    {
        G2Setup setup;
        setup.Clock.speedUpPauses(500);
        return setup;
    }
    QByteArray answers()
    {
        const std::lock_guard lock(m_mutex);
        return m_isReady ? m_radio.take(m_line.received()) : QByteArray();
    }
    void published(const G2Data &, bool) override { }
    void stateChanged(const G2DriverState &) override { }
    void progressed(const QString &) override { }
    void failed(const QString &) override { }
    void noted(const QString &) override { }
    void reported(const G2Report &) override { }
    bool isCancelled() override { return cancels(); }

    int m_type;
    std::mutex m_mutex;
    SimulatedRadio m_radio;
    std::atomic<bool> m_isReady = false;
    SimulatedPort m_line{SimulatedPort::Tcp, [this] { return answers(); }, 1000};
};

TEST(Radios, AreReadChangedAndReadAgainAndReadingChangesNothing)
{
    using enum SimulatedRadio::Make;
    const struct {
        int type;
        SimulatedRadio::Make make;
        int channel, nextChannel, nextInRadio; // -1: the radio is tuned by frequency
    } rows[] = {{RadioSoh, Soh, 3, 5, 5}, {RadioAdl, Adl, 3, 5, 5}, {RadioSatel, Satel, -1, -1, 3},
        {RadioSatelBehindReceiver, SatelInReceiver, -1, -1, 3}, {RadioPacificCrest, PacificCrest, 3, 5, 5},
        {RadioPacificCrest, PacificCrestUnmapped, 3, 4, 4}, {RadioPacificCrestDirect, PacificCrestDirect, 1, 2, 5},
        {RadioEightChannels, EightChannels, 2, 7, 8}, {RadioPacketFrequency, FrequencyPackets, -1, -1, 3}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.make);
        RadioRig rig(row.type, row.make);
        QMap<QByteArray, int> expected = rig.radio().settings;
        ASSERT_EQ(rig.read(), accepted);
        EXPECT_TRUE(rig.isBackOnAir());
        EXPECT_EQ(rig.radio().settings, expected);
        G2DataRadioConfig settings = rig.State().RadioConfig;
        EXPECT_EQ(settings.GetCurrentChannel(), row.channel);
        if (row.channel < 0) {
            EXPECT_EQ(settings.Frequency, 438'106'250);
            settings.Frequency = expected["hertz"] = 450'125'000;
        }
        settings.SelectChannel(row.nextChannel);
        expected["chan"] = row.nextInRadio;

        ASSERT_EQ(rig.write(settings), accepted);
        EXPECT_EQ(rig.radio().stored, expected); // all other settings are unchanged
        EXPECT_TRUE(rig.isBackOnAir());
        ASSERT_EQ(rig.read(), accepted);
        EXPECT_EQ(rig.State().RadioConfig.GetCurrentChannel(), row.nextChannel);
        if (row.channel < 0) {
            EXPECT_EQ(rig.State().RadioConfig.Frequency, 450'125'000);
        }
    }
}

TEST(Radios, ARefusedSettingIsNoSuccessAndIsNotStored)
{
    using enum SimulatedRadio::Make;
    const struct {
        int type;
        SimulatedRadio::Make make;
        QByteArray refused;
    } rows[]
        = {{RadioAdl, Adl, "\x01\x0B"}, {RadioSatel, Satel, "SL@P="}, {RadioPacificCrest, PacificCrest, "scram 1"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.make);
        RadioRig rig(row.type, row.make);
        const auto before = rig.radio().stored;
        ASSERT_EQ(rig.read(), accepted);
        G2DataRadioConfig settings = rig.State().RadioConfig;
        settings.SelectChannel(5);
        settings.Frequency = 450e6;
        rig.refuse(row.refused);
        EXPECT_EQ(rig.write(settings), G2Verdict::Refused);
        EXPECT_TRUE(rig.isBackOnAir());
        EXPECT_EQ(rig.radio().stored, before);
    }
    EXPECT_EQ(RadioRig(RadioEightChannels, EightChannels).write({}), G2Verdict::Refused); // settings without a channel
}

TEST(Radios, ACancelledReadingPutsPowerAndChannelBack)
{
    for (const QByteArray probed : {"pwrw", "chan"}) {
        RadioRig rig(RadioPacificCrest, SimulatedRadio::PacificCrestUnmapped);
        const auto before = rig.radio().settings;
        rig.cancels
            = [&, isPressed = false]() mutable { return isPressed |= rig.radio().settings[probed] != before[probed]; };
        EXPECT_EQ(rig.read(), G2Verdict::Cancelled);
        EXPECT_TRUE(rig.isBackOnAir());
        EXPECT_EQ(rig.radio().settings, before);
    }
}

TEST(Radios, TheirListsComeFromWhatTheyAccept)
{
    const auto valuesOf = [](const G2RadioChoices &list) {
        std::vector<int> values;
        std::ranges::transform(list.List, std::back_inserter(values), &G2RadioChoice::Value);
        return values;
    };
    RadioRig rig(RadioPacificCrestDirect, SimulatedRadio::PacificCrestDirect);
    ASSERT_EQ(rig.read(), accepted);
    EXPECT_EQ(valuesOf(rig.State().RadioConfig.Powers), (std::vector{100, 250, 500, 1000, 2000}));
    EXPECT_EQ(valuesOf(rig.State().RadioConfig.Protocols), (std::vector{1, 12}));
    EXPECT_EQ(valuesOf(radiolists::powersBetween(320, 15000)), (std::vector{320, 3256, 6192, 9128, 15000}));

    RadioRig hopping(RadioHopping, SimulatedRadio::Hopping);
    G2DataRadioConfig base;
    base.Channels.Set(4);
    EXPECT_EQ(hopping.write(base), accepted);
    EXPECT_EQ(hopping.radio().settings["chan"], 4);
}

} // namespace
