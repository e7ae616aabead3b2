#include "instrument/ui/instrumenttools.h"
#include "job/jobstate.h"
#include "program.h"
#include "support/fakeinstrument.h"

namespace {

/// The least that a measuring mode needs.
struct ShotTool : MeasureTool {
    explicit ShotTool(InstrumentTools &tools) : tools(tools) { }
    QString caption() const override { return "Shot"; }
    bool take(const Reading &reading) override { return (stored = tools.store(reading, options)).has_value(); }

    InstrumentTools &tools;
    StoreOptions options{.origin = PointOrigin::measured(PointOrigin::OnGround)};
    std::optional<StoredReading> stored;
};

/// A total station at E 1000, N 2000, Z 100, with an instrument height of 1.5 and azimuth 45 at circle 0, in the real
/// frame.
struct TotalStationInTheProgram : testing::Test {
    TotalStationInTheProgram()
    {
        program.newProject("Yard");
        program.addPoint("1", {1000, 2000, 100});
        COrientate &setup = program.bench().job.orientation;
        setup.SetOccupiedPoint("1");
        setup.backsightAzimuth = 45;
        setup.backsightShot = {0, 90, 0, 2};
        setup.instrumentHeight = 1.5;
        setup.azimuthSet = setup.observationSet = setup.heightSet = true;
        program.bench().project.rawFile().WriteSetupCheck();

        tools.instruments().addTool(MeasureMode::StorePoint, tool);
        tools.addKind({.type = InstrumentKind::TotalStation, .caption = "Fake", .instrument = &station});
        tools.setKind(InstrumentKind::TotalStation);
        station.moveTo({.place = {1070.7107, 1929.2893, 99.5}, .shot = Shot{90, 90, 100, 2}});
    }
    ~TotalStationInTheProgram() override
    {
        tools.instruments().removeTool(tool);
        tools.removeKind(InstrumentKind::TotalStation);
    }
    bool isAt(const QString &name, double elevation) const
    {
        return program.bench().points.pointRecord(name).value_or(Pnt()).IsNearXYZ(
            1070.7107, 1929.2893, elevation, 1e-4);
    }

    Program program;
    InstrumentTools &tools = program.bench().subjects.get<InstrumentTools>();
    FakeInstrument station{InstrumentKind::TotalStation};
    ShotTool tool{tools};
};

TEST_F(TotalStationInTheProgram, StoresShotsWithTheHeightThatWasTyped)
{
    tool.options.flags = 0;
    program.hand.picture("station-bar").tap("Measure").at("New point").enter("Target height", "3.6").tap("Traverse");
    program.hand.at({}).until("stored", [this] { return tool.stored.has_value(); });
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(tool.stored->isTraverse);
    ASSERT_EQ(station.stored.size(), 1u);
    EXPECT_EQ(station.stored[0].shot->targetHeight, 3.6);

    tool.options = {.origin = PointOrigin::measured(PointOrigin::OnGround), .isQuick = true};
    ASSERT_TRUE(program.hand.tap("Measure").run());
    EXPECT_TRUE(isAt("2", 97.9) && isAt("3", 99.5));
    ASSERT_FALSE(program.bench().project.Replay(ReplayMode::RecomputeAll));
    EXPECT_TRUE(isAt("2", 97.9) && isAt("3", 99.5));
    QFile raw(program.bench().project.place().file(".raw"));
    ASSERT_TRUE(raw.open(QIODevice::ReadOnly));
    const QByteArray records = raw.readAll();
    EXPECT_TRUE(records.contains("TR,OP1,FP2") && records.contains("SS,OP1,FP3")) << records.constData();
    EXPECT_EQ(records.count("SP,"), 1) << "the shots alone give the points";
}

TEST_F(TotalStationInTheProgram, KeepsWhatCannotBeStoredLikeThat)
{
    tool.options = {.origin = PointOrigin::measured(PointOrigin::OnGround), .isQuick = true, .name = "1"};
    program.hand.tap("Measure").at("New point").tap("Store").see("uses point 1").tap("Continue");
    program.hand.at("New point").tap("Cancel").tap("Discard");
    program.hand.at({}).then([this] { station.moveTo({.shot = Shot{90, 90}}); });
    program.hand.tap("Measure").at("Point not stored").see("no coordinates").tap("Continue");
    program.hand.at({}).then([this] { station.moveTo(std::nullopt); });
    program.hand.tap("Measure").at("Instrument").see("No target").tap("Continue");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(program.bench().points.GetCount(), 1);
    EXPECT_EQ(program.bench().points.pointRecord("1")->x, 1000);
}

} // namespace
