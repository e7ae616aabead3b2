// The surveyor changes his mind: he undoes, replaces, deletes or corrects points that are used by lines.
#include "finger.h"
#include "foundation/files/wholefile.h"
#include "job/jobstate.h"
#include "job/points/codechange.h"
#include "mapview/ndcview.h"
#include "project/cogohistory.h"
#include "setupfixture.h"
#include "survey/surfaces/projectsurfaces.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "uikit/ui/lists/gridview.h"

#include <QLabel>
#include <QLineEdit>
#include <QTest>

namespace {

struct SecondThoughts : SetupFixture, testing::WithParamInterface<ProjectKind> {
    SecondThoughts()
    {
        begin("Yard", GetParam());
        EXPECT_FALSE(bench.coding.codes().addToList("KERB"));
        bench.coding.topo().SetDescription("KERB");
        bench.coding.topo().SetSelectionMode(DrawLine);
        station.setUp();
    }
    static PntXYZ corner(int number) { return {1020.0 + 5 * number, 1990.0 + 7 * (number % 2), 99.5}; }
    /// Measures a point and stores it under this name, replacing the point that has it.
    void shootAs(const QString &name, const PntXYZ &metres)
    {
        shoot(metres);
        hand.enter("Name", name).tap("Store").at("New point").see("exists").tap("Replace").at({});
    }
    void shootCorners(int from, int to)
    {
        for (int number = from; number <= to; ++number) {
            shoot(corner(number));
            hand.tap("Store").at({});
        }
    }
    SurveyorHand &undo()
    {
        hand.at({}).until("rest", [this] { return !instruments().current().isMeasuring(); });
        hand.then([this] { bench.keys.RunAction(KeyId::UndoLastPoint, 0, TopoMode); });
        return hand.at("Undo");
    }
    std::string lines() const
    {
        QStringList texts;
        for (const auto &figure : bench.coding.figures().figures()) {
            QStringList names;
            for (const PathVertex &vertex : figure->vertices)
                names << vertex.point.name;
            texts << names.join('-');
        }
        return texts.join(", ").toStdString();
    }
    /// Corrects a record and recomputes. `stays` is the expected notice about points that were not recomputed.
    void changeRecord(const char *start, const QString &wrong, const QString &right, const QString &stays = {})
    {
        hand.then([=, this] {
            auto *grid = bench.frame.pages().top()->findChild<GridView *>();
            grid->selectRow(grid->model()->match(grid->model()->index(0, 0), Qt::DisplayRole, start).value(0).row());
        });
        hand.tap("Edit").then([=, this] {
            for (auto *field : bench.frame.pages().top()->findChildren<QLineEdit *>())
                if (field->isVisible())
                    field->setText(field->text().replace(wrong, right));
        });
        hand.tap("Apply").see("backup").tap("Change").tap("Recompute");
        if (!stays.isEmpty())
            hand.see(stays).tap("Continue");
    }
    /// Corrects the instrument height in the records from 1.5 to 1.7 m.
    void liftInstrument()
    {
        const auto height = [this](double metres) {
            const double shown = bench.units.fromMetres(metres);
            return "HI" + QString::number(shown, 'f', GetParam() == ProjectKind::Plain ? 3 : 4);
        };
        hand.at({}).menu("Survey", "Raw data file").at("Raw data file");
        changeRecord("LS,HI", height(1.5), height(1.7));
        hand.tap("Done").at("Menu").tap("Map");
    }
};

TEST_P(SecondThoughts, APointThatReplacedAnotherLeavesTheLineAgain)
{
    program.addPoint("50", station.inProject({1050, 1950, 99}));
    shootCorners(3, 4);
    shootAs("50", corner(5));
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-50");
    undo().tap("Undo");
    shootCorners(5, 5);
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5");
    expectAfterReplay({{"50", {1050, 1950, 99}}, {"5", corner(5)}}, 0.003);
    EXPECT_EQ(lines(), "3-4-5");
}

TEST_P(SecondThoughts, ACornerMeasuredAgainKeepsItsPlace)
{
    shootCorners(3, 6);
    shootAs("4", corner(9));
    shootCorners(7, 7);
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5-6-7");
    expectAfterReplay({{"4", corner(9)}}, 0.003);
}

TEST_P(SecondThoughts, ALoopOpensWithItsLastCorner)
{
    shootCorners(3, 6);
    hand.at({}).tap("Current line").at("Lines").tap("Close loop").tap("Done").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5-6-3");
    undo().tap("Delete");
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5");
    shoot(corner(6));
    hand.tap("Store").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "3-4-5-6");
}

TEST_P(SecondThoughts, TheSetupDoesNotGoUnasked)
{
    measureBacksight(); // the backsight is the point that was stored last
    hand.tap("Accept");
    undo().see("uses point 2").picture("undo-backsight").tap("Keep").at({});
    ASSERT_TRUE(run());
    EXPECT_TRUE(station.manager().IsInstrumentOriented());
    undo().see("uses point 2").tap("Delete").at({});
    ASSERT_TRUE(run());
    EXPECT_FALSE(station.manager().IsInstrumentOriented());
}

TEST_P(SecondThoughts, SeveralPointsGetAnotherCodeAtOnce)
{
    program.addPoint("50", station.inProject({1050, 1950, 99}));
    shootCorners(3, 5);
    hand.menu("Data", "Points").at("Points").tap("Several").row("3").row("4").row("50").picture("points-several");
    hand.tap("Code")
        .at("Code of 3 points")
        .type("WALL")
        .picture("points-code")
        .tap("Change 3")
        .see("WALL")
        .tap("Add it");
    hand.at("Points").tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    const auto codes = [this] {
        QStringList all;
        for (const char *name : {"3", "4", "5", "50"})
            all << bench.points.pointRecord(name).value_or(Pnt()).code;
        return all.join(' ').toStdString();
    };
    EXPECT_EQ(codes(), "WALL WALL KERB WALL");
    EXPECT_EQ(lines(), "3-4-5");
    hand.menu("Data", "Points").at("Points").tap("Several").row("4").row("5").tap("Code").at("Code of 2 points");
    hand.type("W").press(Qt::Key_Backspace).press(Qt::Key_Backspace).tap("Change 2"); // the typed code is deleted again
    hand.at("Points").tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(codes(), "WALL WALL KERB WALL");
    undo().see("3 points").tap("Undo");
    ASSERT_TRUE(run());
    EXPECT_EQ(codes(), "KERB KERB KERB ");
    // They are still measured points, and follow their station.
    liftInstrument();
    ASSERT_TRUE(run());
    const auto lifted = [](int number) { return PntXYZ{corner(number).x, corner(number).y, corner(number).z + 0.2}; };
    expectAfterReplay({{"3", lifted(3)}, {"4", lifted(4)}, {"5", lifted(5)}, {"50", {1050, 1950, 99}}}, 0.003);
    EXPECT_EQ(codes(), "KERB KERB KERB ");
    EXPECT_EQ(lines(), "3-4-5");
}

TEST_P(SecondThoughts, DeletedCornersAreGoneFromTheLine)
{
    shootCorners(3, 8);
    hand.at({}).menu("Data", "Points").at("Points").tap("Several").row("4").row("7").tap("Delete");
    hand.at("*").see("lose a corner").picture("delete-corners").tap("Delete").at("Points").tap("Done");
    hand.at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    EXPECT_EQ(lines(), "5-6, 8") << "the line that was being measured goes on from 8";
    program.addPoint("7", station.inProject(corner(1)));
    program.reopenProject();
    EXPECT_EQ(lines(), "5-6, 8");
}

TEST_P(SecondThoughts, WhatWasJustDeletedComesBack)
{
    shootCorners(3, 5);
    hand.at({}).menu("Data", "Points").at("Points").row("5").tap("Delete").at("*").tap("Delete").at("Points");
    hand.tap("Done").at("Menu").tap("Map").at({});
    ASSERT_TRUE(run());
    const std::string shorter = lines();
    EXPECT_EQ(bench.points.UndoLastPoint(), QStringList("5"));
    EXPECT_EQ(lines(), shorter + "-5");
}

TEST_P(SecondThoughts, ASideShotThatWasStoredAsALegLeavesTheTraverse)
{
    const PntXYZ next{1080, 2060, 101};
    shoot(next);
    hand.tap("Traverse");
    shoot(corner(4));
    hand.tap("Traverse");
    undo().tap("Delete").at({}).then([=, this] {
        station.sim.change([=](StationWorld &world) {
            world.mark = {next.x, next.y, next.z};
            world.circleZero += 77;
        });
    });
    chooseMode("Set up").at("Set up").enter("Instrument height", "1.5 m").tap("Accept").at({}).then([this] {
        station.aimAt(station.inProject({1000, 2000, 100}));
    });
    hand.tap("Measure").at("Backsight summary").tap("Accept");
    shoot(corner(5));
    hand.enter("Name", "9").tap("Store");
    ASSERT_TRUE(run());
    EXPECT_EQ(bench.job.orientation.GetOccupiedPoint().value_or(Pnt()).name, "3");
    expectAfterReplay({{"3", next}, {"9", corner(5)}}, 0.005);
}

TEST_P(SecondThoughts, SetsOutliveTheirPoint)
{
    const auto observe = [this](const QString &name, const PntXYZ &place) -> SurveyorHand & {
        hand.at("Multiple sets").enter("New target", name).tap("Add").tap("Observe").at({});
        hand.until("the bar", [this] { return instruments().canMeasure(); });
        return hand.then([=, this] { station.aimAt(station.inProject(place)); });
    };
    const auto store = [this](const QString &name) {
        hand.at("Multiple sets").row(name).tap("Review").at("Observations").tap("Accept");
        hand.at("New point").tap("Store").at("Multiple sets");
    };
    chooseMode("Multiple sets").at("Multiple sets").tap("Use it");
    observe("60", corner(5)).tap("Measure");
    store("60");
    observe("61", corner(6));
    undo().see("Point 60 was stored last").tap("Delete").at({}).tap("Measure");
    store("60");
    store("61");
    // Undoing a change of codes does not concern the sets: the points are still stored.
    hand.then([this] {
        EXPECT_FALSE(changeCodes(bench.points, {"60", "61"}, "WALL"));
        bench.points.UndoLastPoint();
    });
    hand.at("Undo").tap("Undo").at("Multiple sets").tap("Done").at({});
    ASSERT_TRUE(run());
    expectAfterReplay({{"60", corner(5)}, {"61", corner(6)}}, 0.003);
}

INSTANTIATE_TEST_SUITE_P(
    InAllProjects, SecondThoughts, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));

} // namespace
