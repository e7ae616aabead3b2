#include "gnss/simulatedreceiver.h"
#include "gnss/ui/gnsstools.h"
#include "program.h"
#include "project/projectcoordsys.h"
#include "scriptedcaster.h"

namespace {

/// A rover of that model on a pole of 2 m, in a project in feet.
struct Field {
    Field(quint32 model, int link, bool knowsAntenna = false) : receiver(model)
    {
        constexpr int rtkFixedSet = 2;
        program.newProject("Quarry", Trial::Awkward);
        program.bench().coordSys.SetProjectSystem({"UTM83-11", "Ellipsoidal", {}});
        EXPECT_TRUE(program.bench().coordSys.apply(CGPSPosition::Silently));
        gnss.Clock.hurryPauses(10);
        gnss.SetPlaces([this](int) { return receiver.portName(); }, program.bench().folders.data, [] { return false; });
        CGPSConfig &config = gnss.Config;
        config.FillProfileCombo(InstrumentKind::GnssRover);
        structProfileG2 &profile = config.Profile;
        profile.GNSSModel = model;
        config.Model = *findReceiverModel(model);
        profile.Tolerance = rtkFixedSet;
        profile.CorrectionMode = link;
        profile.CorrectionMsg = 2;
        profile.InternetMode = SourceNetworkClient;
        profile.Network.NetworkIPAddress = "127.0.0.1";
        profile.Network.NetworkPort = server.port();
        config.NormaliseProfile(InstrumentKind::GnssRover);
        profile.Antenna.AntHeight = 2;
        profile.Antenna.AntUser0APCL1 = 80.4;
        profile.Antenna.AntUser0OffsetDesc = "Bottom of the mount";
        config.StoreCurrentProfile();
        const std::optional<G2Antenna> antenna = G2AntennaList().FindCurrentAntenna(profile.Antenna);
        receiver.with([&](ReceiverWorld &world) {
            world.knowsAntenna = knowsAntenna;
            world.poleHeight = 2 + antenna->Offsets.at(0).Vertical / 1000;
            world.phaseCentre = antenna->PhaseCentreL1 / 1000;
        });
    }

    void connectUntilFixed()
    {
        hand.at({}).then([this] { emit program.bench().frame.workBegins(true); });
        hand.at("Instrument").tap("GNSS rover").tap("Connect");
        hand.at("GNSS receiver").see("Start logging").tap("No");
        hand.at("Correction link").then([this] {
            if (gnss.Config.Profile.CorrectionMode == LinkDevice)
                receiver.with([](ReceiverWorld &world) { world.onAir = WorldFormat::Rtcm3; });
        });
        hand.tap("Connect").at({}).until("a fix", [this] { return gnss.GetSolutionStatus() == SOLUTION_FIXED; });
    }

    SimulatedReceiver receiver;
    ScriptedCaster server{[](ScriptedCaster::Caller &caller) {
        while (caller.send(stationMessage({WorldFormat::Rtcm3, {51.1, -115.3, 1300}, 17})) && caller.stay(50)) {
        }
    }};
    Program program;
    SurveyorHand &hand = program.hand;
    G2 &gnss = program.bench().subjects.find<GnssTools>()->gnss();
};

void expectTheMarkStored(Field &&field)
{
    const CSvPnts &points = field.program.bench().points;
    field.connectUntilFixed();
    field.hand.tap("Measure").at("Measure").tap("Store").at("New point").tap("Store").at({});
    field.hand.until("the point", [&] { return bool(points.FindPoint("1")); });
    ASSERT_TRUE(field.program.run());
    EXPECT_NEAR(points.FindPoint("1")->getLongitude(), -115.359, 1e-8);
    EXPECT_NEAR(points.pointRecord("1")->z * 1200 / 3937, 1310, 0.004);
}

} // namespace

TEST(KeywordReceivers, AZenithStoresItsMark) { expectTheMarkStored(Field(0x80010001, LinkInternet, true)); }
TEST(KeywordReceivers, ANavcomStoresItsMark) { expectTheMarkStored(Field(0x20000001, LinkInternet)); }
TEST(KeywordReceivers, AProMarkStoresItsMark) { expectTheMarkStored(Field(0x200001, LinkDevice)); }

TEST(KeywordReceivers, TheGlonassBiasIsReadAndWritten)
{
    Field field(0x20000002, LinkDevice);
    SurveyorHand &hand = field.hand;
    field.connectUntilFixed();
    hand.tap("Tasks").at("GNSS tasks").tap("GLONASS bias");
    hand.at("GLONASS bias")
        .select("Reference receiver", "Manual")
        .enter("Bias", "-0.025")
        .picture("bias")
        .tap("Accept");
    hand.at({}).then([&] { field.receiver.failNext("[3RDPARTYRTKGLONASS]", SimulatedReceiver::Refuse); });
    hand.tap("Tasks").at("GNSS tasks").tap("GLONASS bias");
    hand.at("GLONASS bias").see("did not tell its GLONASS bias").press(Qt::Key_Return).at({});
    ASSERT_TRUE(field.program.run());
    EXPECT_TRUE(field.receiver.commands().contains("[3RDPARTYRTKGLONASS]ON,MANUAL,-0.0250"));
}
