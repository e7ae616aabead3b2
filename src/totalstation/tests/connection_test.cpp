#include "foundation/text.h"
#include "support/stationrig.h"
#include "text_totalstation.h"
#include <QRandomGenerator>
#include <QThread>
#include <gtest/gtest.h>

using namespace t2;
using Sim = SimulatedStation;

TEST(Connection, AsksForWhatTheProfileLacks)
{
    StationRig rig;
    CProfileT2 &profile = rig.station.GetProfile();
    profile.Ports[0].Port = SerialPortSettings::bluetoothPort;
    EXPECT_EQ(rig.connect().question(), Question::ChooseBluetoothDevice);
    profile.Ports[0].Port = 0;
    EXPECT_EQ(rig.connect().message, CLoadStr(text::T2RadioNotAvailable));
    profile.ModelId = model::Disto3D;
    EXPECT_EQ(rig.connect().question(), Question::ChooseModel);
    EXPECT_EQ(rig.measure().message, CLoadStr(text::T2NotConnected));
}

TEST(Connection, AWrongSpeedIsNoConnection)
{
    StationRig rig(model::FlexLine, StationRig::geoCom(model::FlexLine), Sim::Pty);
    rig.station.GetProfile().Ports[0].Baud = 9600;
    rig.clock.speedUp(20);
    EXPECT_EQ(rig.connect().message, CLoadStr(text::T2NoCommunication));
    EXPECT_FALSE(rig.station.IsConnected());
    rig.clock.speedUp(1);
    rig.station.GetProfile().Ports[0].Baud = 115200;
    EXPECT_TRUE(rig.connect().isGood());
}

TEST(Connection, OffersOnlyWhatTheInstrumentHas)
{
    StationRig rig(model::TpsRobot, {.hasPowerSearch = false, .isReflectorless = false, .hasLaser = false});
    ASSERT_TRUE(rig.connect().isGood());
    const ModelRecord &model = rig.station.model();
    EXPECT_FALSE(
        model.HasLaserPointer() || model.HasReflectorlessEDMMode() || model.SupportsSearchMode(PowerSearchRight));
    EXPECT_TRUE(model.HasEGL());
    EXPECT_EQ(rig.station.GetProfile().Search.Mode, SearchAroundTelescope);
    rig.run(&T2::Disconnect);
    EXPECT_TRUE(rig.station.model().HasLaserPointer());
}

TEST(Connection, APulledLineEndsTheShotAndTheConnection)
{
    for (const auto line : {Sim::Pty, Sim::Tcp}) {
        StationRig rig(model::TpsRobot, StationRig::geoCom(model::TpsRobot), line);
        ASSERT_TRUE(rig.connect().isGood());
        rig.sightPrism(90, 90, 100);
        rig.sim.fail("%R1Q,2108", Sim::Hold);
        const auto shot = rig.begin(&T2::Measure, MeasureKind::AnglesAndDistance);
        ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.isHolding(); }));
        rig.sim.pullLine();
        EXPECT_EQ(rig.wait(shot).message, CLoadStr(text::T2NotConnected));
        EXPECT_FALSE(rig.station.IsConnected());
        rig.sim.plugIn();
        rig.sim.restart();
        rig.sim.fail("%R1Q", Sim::Hold);
        const auto connection = rig.begin(&T2::Connect);
        ASSERT_TRUE(rig.waitUntil([&] { return rig.sim.isHolding(); }));
        rig.sim.pullLine();
        EXPECT_EQ(rig.wait(connection).message, CLoadStr(text::T2NoCommunication)) << "he has just tapped Connect";
        rig.sim.plugIn();
        rig.sim.restart();
        ASSERT_TRUE(rig.connect().isGood());
        EXPECT_NEAR(rig.measure().shot.slope, 100, 1e-6);
    }
}

// Also gives the sanitizers many different timings.
TEST(Connection, NoMixOfCancelsAndPulledLinesGivesAWrongShot)
{
    QRandomGenerator random(19);
    const int rounds = qEnvironmentVariableIsSet("QUILLMARK_LONG") ? 1500 : 40;
    auto rig = std::make_unique<StationRig>();
    for (int round = 1; round <= rounds; ++round) {
        rig->clock.speedUpPauses(1000);
        rig->sightPrism(round % 360, 90, round);
        const auto connecting = rig->begin(&T2::Connect);
        const auto first = rig->begin(&T2::Measure, MeasureKind::AnglesAndDistance);
        const auto second = rig->begin(&T2::Measure, MeasureKind::AnglesAndDistance);
        QThread::usleep(random.bounded(8000));
        const int mishap = random.bounded(5);
        if (mishap == 0) {
            rig = std::make_unique<StationRig>(); // as when the program is closed during a request
            continue;
        }
        if (mishap == 1)
            rig->sim.pullLine();
        else
            rig->station.Cancel(mishap == 2 ? connecting.request : first.request);
        for (const T2Result &result : {rig->wait(first), rig->wait(second)})
            ASSERT_TRUE(!result.isGood() || std::abs(result.shot.slope - round) < 1e-6) << round;
        if (mishap > 2) {
            ASSERT_TRUE(rig->wait(second).isGood()) << rig->wait(second).message.toStdString();
        }
        rig->run(&T2::Disconnect);
        rig->sim.plugIn();
    }
}
