// One receiver of each family that speaks in sentences, from its profile to a stored point.
#include "gnss/simulatedreceiver.h"
#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "program.h"
#include "project/projectcoordsys.h"

namespace {

struct Family {
    const char *name;
    quint32 model;
    int link;
    int solution;
    double phaseCentre; // of the antenna, as the receiver knows it; 0 when the profile does
};
void PrintTo(const Family &family, std::ostream *out) { *out << family.name; }

class SentenceReceiver : public testing::TestWithParam<Family> { };

} // namespace

TEST_P(SentenceReceiver, StoresTheMarkWithItsBestSolution)
{
    constexpr PntXYZ mark{614924.579, 5661002.867, 1310}; // cs2cs EPSG:4979 EPSG:26911
    const Family family = GetParam();
    SimulatedReceiver receiver(family.model);
    Program program;
    program.newProject("Mill Lane", Trial::Plain);
    program.bench().coordSys.SetProjectSystem({"UTM83-11", "Ellipsoidal", {}});
    ASSERT_TRUE(program.bench().coordSys.apply(CGPSPosition::Silently));
    G2 &gnss = program.bench().subjects.find<GnssTools>()->gnss();
    gnss.Clock.hurryPauses(10);
    gnss.SetPlaces([&](int) { return receiver.portName(); }, program.bench().folders.data, [] { return false; });
    CGPSConfig &config = gnss.Config;
    config.FillProfileCombo(InstrumentKind::GnssRover);
    config.Profile.GNSSModel = family.model;
    config.LoadCurrentModel();
    config.Profile.CorrectionMode = family.link;
    config.Profile.Radio.RadioModel = config.Model.RadioModels & -config.Model.RadioModels; // the first
    config.Profile.Antenna.AntModel = config.Model.AntennaIds[0];
    config.NormaliseProfile(InstrumentKind::GnssRover);
    config.Profile.activeTolerance().Solution = family.solution;
    config.Profile.Antenna.AntHeight = 2;
    config.Profile.Antenna.AntUser0OffsetDesc = "Bottom of the mount";
    config.StoreCurrentProfile();
    receiver.with([&](ReceiverWorld &world) {
        world.onAir = WorldFormat::Cmr;
        world.phaseCentre = family.phaseCentre + config.GetAntennaHeight(HeightToPhaseCentre) - world.poleHeight;
    });

    SurveyorHand &hand = program.hand;
    hand.at({}).then([&] { emit program.bench().frame.workBegins(true); });
    hand.at("Instrument").tap("GNSS rover").tap("Connect");
    if (config.Model.RawFormats)
        hand.at("GNSS receiver").see("Start logging now?").tap("No");
    hand.at("Correction link").picture(family.name).tap("Connect");
    hand.at({}).until("the solution", [&] { return gnss.GetSolutionStatus() == family.solution; });
    hand.tap("Measure").at("Measure").tap("Store").at("New point").tap("Store").at({});
    hand.until("the point", [&] { return program.bench().points.pointRecord("1").has_value(); });
    ASSERT_TRUE(program.run());
    const Pnt point = *program.bench().points.pointRecord("1");
    EXPECT_LT(std::hypot(point.x - mark.x, point.y - mark.y, point.z - mark.z), 0.002);
    gnss.Disconnect();
}

INSTANTIATE_TEST_SUITE_P(Families, SentenceReceiver,
    testing::Values(Family{"Crescent", 0x40001, LinkSbas, SOLUTION_DGPS, 0},
        Family{"South", 0x30004, LinkRadio, SOLUTION_FIXED, 0},
        Family{"Gps1200", 0x100002, LinkRadio, SOLUTION_FIXED, 0},
        Family{"Gs15", 0x100040, LinkRadio, SOLUTION_FIXED, 0.2}),
    [](const auto &family) { return family.param.name; });
