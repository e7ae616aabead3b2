#include "foundation/text.h"
#include "gnss/drivers/common/tests/everyreceiver.h"
#include "nmeasource.h"
#include "text_gnss_sentence_receivers.h"

namespace {

constexpr quint32 s82 = 0x30004, s86 = 0x30008;
constexpr G2Verdict accepted = G2Verdict::Accepted, refused = G2Verdict::Refused;

void enterCode(ReceiverRig &rig) { rig.setup.Services.SouthModemCode = "00000000"; }

G2Verdict changeModeTwice(G2Base &driver)
{
    const G2Verdict base = driver.StartBase(51, -115, 1300, 0);
    return both(base, driver.StartRover(FormatRtcm3));
}

ReceiverRow row(const char *name, quint32 model, int format)
{
    return {.name = name,
        .model = model,
        .format = format,
        .namesStation = false,
        .hasModem = true,
        .failsEveryStep = model == s82,
        .prepare = enterCode,
        .setting = changeModeTwice};
}

} // namespace

INSTANTIATE_TEST_SUITE_P(
    South, EveryReceiver, testing::Values(row("S82", s82, FormatRtcm3), row("S86", s86, FormatCmr)), nameOfRow);

TEST(South, ChangesItsRadioChannel)
{
    for (const auto &[model, text] : {std::pair{s82, "5 - 463.625 MHz"}, {s86, "5"}}) {
        ReceiverRig rig(model);
        rig.setup.Profile.CorrectionMode = LinkRadio;
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        G2DataRadioConfig radio = rig.driver().State().RadioConfig;
        EXPECT_EQ(radio.GetCurrentChannel(), 3);
        radio.SelectChannel(5);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::WriteRadio, radio}), accepted);
        ASSERT_EQ(rig.driver().SetupCorrectionLink({G2LinkTask::ReadRadio, {}}), accepted);
        EXPECT_EQ(rig.driver().State().RadioConfig.Channels.GetCurrentEntry()->Text, text);
    }
}

TEST(South, SaysWhyItsModemFails)
{
    ReceiverRig rig(s82);
    useModem(rig);
    ASSERT_EQ(rig.connect(), accepted);
    EXPECT_EQ(rig.driver().SetupCorrectionLink({}), refused);
    EXPECT_EQ(rig.failures.last(), CLoadStr(text::SouthModemCodeMissing));
    enterCode(rig);
    rig.driver().SetSetup(rig.setup);
    rig.receiver.with([](ReceiverWorld &world) { world.signalQuality = 99; });
    EXPECT_EQ(rig.driver().SetupCorrectionLink({}), refused);
    EXPECT_EQ(rig.failures.last(), "Unable to obtain signal from service provider.");
    EXPECT_EQ(rig.driver().ConnectMountpoint("NOWHERE", FormatRtcm3, true), refused);
    EXPECT_EQ(rig.driver().ConnectMountpoint("HILL|other", FormatRtcm3, true), refused);
    EXPECT_EQ(rig.timesSent("other"), 0);
}

TEST(South, TellsOfItselfItsBaseAndItsBeiDouSatellites)
{
    ReceiverRig rig(s82);
    rig.receiver.with([](ReceiverWorld &world) {
        world.receivedBasePosition = {WorldFormat::Rtcm3, {-33.5, -70.25, -12.5}, 1};
    });
    ASSERT_EQ(rig.connect(), accepted);
    rig.driver().ParseMessage(nmeaSentence("GBDGSV,1,1,01,07,40,100,44").trimmed());
    ASSERT_TRUE(rig.processUntil([&] { return rig.data.Correction.ReferencePosition.Height != 0; }));
    EXPECT_EQ(rig.data.Correction.ReferencePosition, (G2DataPosGeod{-33.5, -70.25, -12.5}));
    EXPECT_EQ(std::ranges::count(rig.data.Satellites.List, SYSTEM_BDS, &G2DataSatellite::System), 1);
    EXPECT_EQ(rig.data.Hardware.IdentTexts[2], "1.06");
}
