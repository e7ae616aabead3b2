#include "instrument/ui/instrumenttools.h"
#include "shell/keymap.h"
#include "standardstation.h"
#include "survey/setup/ui/setupmanager.h"
#include "totalstation/ui/totalstationtools.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

const PntXYZ standardShot{1070.7107, 1929.2893, 99.5};
const PntXYZ backsightMark{1035.355339, 2035.355339, 100.25}; // at the azimuth 45, 50 m away

struct SetupInTheProgram : testing::Test {
    void begin(const QString &project, Trial trial = Trial::Plain)
    {
        if (trial == Trial::Awkward)
            station.origin = {612345.678, 5661002.867, 1308};
        program.newProject(project, trial);
        program.addPoint("1", station.inProject({1000, 2000, 100}));
        program.addPoint("2", station.inProject(backsightMark));
        station.connect();
    }
    Instruments &instruments() { return station.manager().instruments(); }
    SurveyorHand &chooseMode(const QString &mode)
    {
        hand.at({}).until("the bar", [this] { return !instruments().current().isMeasuring(); });
        hand.then([this] { bench.keys.RunAction(KeyId::MeasureMode, 0, TopoMode); });
        return hand.at("Measuring modes").tap(mode).at({});
    }
    /// Up to the backsight summary.
    void measureBacksight(int face = 1)
    {
        chooseMode("Set up").at("Set up").enter("Station point", "1").enter("Instrument height", "1.5 m");
        hand.tap("Point").enter("Backsight point", "2").picture("setup-dialog").tap("Accept");
        hand.at({}).then([this, face] { station.aimAt(station.inProject(backsightMark), face); });
        hand.tap("Measure").at("Backsight summary");
    }
    void shoot(const PntXYZ &metres, int face = 1)
    {
        hand.at({}).until("the mode",
            [this] { return instruments().mode() == MeasureMode::StorePoint && instruments().canMeasure(); });
        hand.then([=, this] { station.aimAt(station.inProject(metres), face); }).tap("Measure").at("New point");
    }
    bool run()
    {
        hand.at({}).until("rest", [this] { return !instruments().current().isMeasuring(); });
        const auto result = program.run();
        EXPECT_TRUE(result);
        return result;
    }
    void expectAt(const QString &name, const PntXYZ &metres, double tolerance = 0.0002)
    {
        const Pnt point = bench.points.pointRecord(name).value_or(Pnt());
        const PntXYZ wanted = station.inProject(metres);
        tolerance = bench.units.ConvertDistance(tolerance, unit::Metre, unit::Display);
        EXPECT_NEAR(point.x, wanted.x, tolerance) << qPrintable(name);
        EXPECT_NEAR(point.y, wanted.y, tolerance) << qPrintable(name);
        EXPECT_NEAR(point.z, wanted.z, tolerance) << qPrintable(name);
    }
    /// Live, after reopening and after recomputing.
    void expectForGood(const std::vector<std::pair<QString, PntXYZ>> &points, double tolerance = 0.0002)
    {
        for (const char *stage : {"live", "reopened", "recomputed"}) {
            SCOPED_TRACE(stage);
            for (const auto &[name, metres] : points)
                expectAt(name, metres, tolerance);
            if (stage[0] == 'l')
                program.reopenProject();
            else
                ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        }
    }
    std::string records() const
    {
        QFile raw(bench.project.rawFile().fileName());
        return raw.open(QIODevice::ReadOnly) ? raw.readAll().toStdString() : std::string();
    }

    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    StandardStation station{program};
};

TEST_F(SetupInTheProgram, EveryCircleChoiceOnEitherFaceGivesTheSamePoint)
{
    const struct {
        Trial trial;
        const char *choice;
        double reading; // on the backsight, as the choice names it
        int backsightFace, shotFace;
        double circleZero; // the azimuth at which the circle reads 0 afterwards
    } rows[] = {
        {Trial::Plain, "Set to zero ", 0, 1, 1, 45},
        {Trial::Plain, "Set to zero ", 0, 2, 1, 45},
        {Trial::Plain, "Set to azimuth ", 45, 2, 2, 0},
        {Trial::Plain, "Keep ", 33, 2, 1, 12},
        {Trial::Awkward, "Set to azimuth ", 225, 1, 2, 180},
    };
    for (int number = 0; const auto &row : rows) {
        SCOPED_TRACE(++number);
        begin(QString("Yard %1").arg(number), row.trial);
        station.sim.change([](StationWorld &world) { world.circleZero = 12; });
        measureBacksight(row.backsightFace);
        hand.select("Circle on the backsight", row.choice + bench.units.FormatAngle(row.reading))
            .picture("setup-summary")
            .tap("Accept");
        shoot(standardShot, row.shotFace);
        hand.tap("Store");
        shoot(standardShot);
        hand.enter("Target height", "3.6 m").tap("Store").at({}).picture("setup-bar");
        ASSERT_TRUE(run());
        EXPECT_NEAR(difazm(station.sim.world().circleZero, row.circleZero), 0, 1e-4);
        EXPECT_NEAR(station.station().GetTargetHeight(), 3.6, 1e-9);
        expectForGood({{"3", standardShot}, {"4", {standardShot.x, standardShot.y, 97.9}}});
        EXPECT_TRUE(station.manager().IsInstrumentOriented());
        EXPECT_THAT(records(), HasSubstr("--EDM Mode: "));
        station.setTargetHeight(2);
    }
}

TEST_F(SetupInTheProgram, QuickShotsNeedOneTapAndCountCurvature)
{
    bench.settings->defaults.correction = true;
    begin("Yard");
    station.setUp();
    station.sight(90, 90, 100);
    chooseMode("Quick shot").tap("Measure").until("stored", [this] { return bench.points.PointExists("3"); });
    ASSERT_TRUE(run());
    expectForGood({{"3", {1070.7107, 1929.2893, 99.5007}}}, 0.0001);
}

} // namespace
