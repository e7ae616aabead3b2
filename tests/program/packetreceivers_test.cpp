#include "gnss/simulatedreceiver.h"
#include "gnss/ui/gnsstools.h"
#include "program.h"
#include "project/projectcoordsys.h"

namespace {

struct Model {
    const char *name;
    quint32 code;
    int link;
};

class PacketReceivers : public testing::TestWithParam<Model> { };

INSTANTIATE_TEST_SUITE_P(Program, PacketReceivers,
    testing::Values(Model{"Javad", 0x80001, LinkDevice}, Model{"Topcon", 0x4000001, LinkDevice},
        Model{"Trimble", 0x8000001, LinkDevice}, Model{"Tbd900", 0x30001, LinkDevice},
        Model{"Chc", 0x80080001, LinkRadio}),
    [](const auto &row) { return row.param.name; });

} // namespace

TEST_P(PacketReceivers, GetFixedAndStoreTheMarkInFeet)
{
    constexpr double usFoot = 1200.0 / 3937;
    constexpr PntXYZ mark{614924.579, 5661002.867, 1310}; // cs2cs EPSG:4979 EPSG:26911
    SimulatedReceiver receiver(GetParam().code);
    Program program;
    program.newProject("Quarry", Trial::Awkward);
    program.bench().coordSys.SetProjectSystem({"UTM83-11", "Ellipsoidal", {}});
    G2 &gnss = program.bench().subjects.find<GnssTools>()->gnss();
    gnss.Clock.hurryPauses(30);
    gnss.SetPlaces([&](int) { return receiver.portName(); }, program.bench().folders.data, [] { return false; });
    CGPSConfig &config = gnss.Config;
    config.FillProfileCombo(InstrumentKind::GnssRover);
    config.Profile.GNSSModel = GetParam().code;
    config.Profile.Tolerance = 2; // RTK fixed
    config.Profile.CorrectionMode = GetParam().link;
    config.Profile.CorrectionPort.Port = 1;
    config.Profile.CorrectionMsg = 4; // CMR
    config.NormaliseProfile(InstrumentKind::GnssRover);
    config.Profile.Antenna.AntHeight = 2;
    config.Profile.Antenna.AntUser0OffsetDesc = "Bottom of the mount";
    config.StoreCurrentProfile();
    receiver.with([&](ReceiverWorld &world) {
        world.poleHeight = config.GetAntennaHeight(HeightToPhaseCentre) - world.phaseCentre;
    });

    SurveyorHand &hand = program.hand;
    const auto untilSolution = [&](int solution) -> SurveyorHand & {
        return hand.until("the solution", [&, solution] { return gnss.GetSolutionStatus() == solution; });
    };
    hand.at({}).then([&] { emit program.bench().frame.workBegins(true); });
    hand.at("Instrument").tap("GNSS rover").tap("Connect");
    if (GetParam().link == LinkRadio)
        hand.at("Correction link").select("Link", "Built-in UHF radio");
    hand.at("Correction link").picture("link").tap("Connect").at({});
    hand.then([&] { receiver.with([](ReceiverWorld &world) { world.onAir = WorldFormat::Cmr; }); });
    untilSolution(SOLUTION_FIXED).tap("Measure");
    hand.at("Measure").tap("Store");
    hand.at("New point").tap("Store").at({});
    hand.until("the point", [&] { return program.bench().points.pointRecord("1").has_value(); });
    ASSERT_TRUE(program.run());

    const Pnt stored = *program.bench().points.pointRecord("1");
    EXPECT_NEAR(stored.x * usFoot, mark.x, 0.002);
    EXPECT_NEAR(stored.y * usFoot, mark.y, 0.002);
    EXPECT_NEAR(stored.z * usFoot, mark.z, 0.002);
    gnss.Disconnect();
}
