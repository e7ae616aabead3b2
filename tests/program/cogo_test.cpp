#include "finger.h"
#include "program.h"

#include "datamodel/xml/enumerations.h"
#include "foundation/geometry/cogocalc.h"
#include "instrument/ui/instrumenttools.h"
#include "points/ui/pointcontext.h"
#include "project/basischange.h"
#include "project/cogohistory.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/mappick.h"
#include "shell/ui/quillmarkview.h"
#include "standardstation.h"
#include "survey/control/rawedit.h"
#include "totalstation/t2.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/forms/form.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QFile>
#include <QRegularExpression>
#include <QTest>

namespace {

struct Cogo : testing::TestWithParam<ProjectKind> {
    Cogo()
    {
        program.newProject("Site", GetParam());
        program.addPoint("A", a);
        program.addPoint("B", b);
        program.addPoint("C", c);
    }

    bool isAwkward() const { return GetParam() == ProjectKind::Awkward; }
    double scale() const { return isAwkward() ? 0.9996 : 1; }
    QString angle(double degrees) const { return QString::number(isAwkward() ? degrees / 0.9 : degrees); }
    QString direction(double azimuth) const
    {
        if (GetParam() != ProjectKind::Bearings)
            return angle(isAwkward() ? normang(azimuth + 180) : azimuth);
        const bool isNorth = azimuth <= 90 || azimuth >= 270, isEast = azimuth <= 180;
        const double fromBase = std::abs(std::remainder(azimuth, 180));
        return (isNorth ? 'N' : 'S') + QString::number(fromBase) + (isEast ? 'E' : 'W');
    }
    QString seen(const char *plain, const char *awkward, const char *withBearings) const
    {
        return GetParam() == ProjectKind::Plain ? plain : isAwkward() ? awkward : withBearings;
    }
    /// Returns the words in the heading of an inverse. With a scale factor of 1, the lengths on the ground are unknown.
    QString groundWord() const { return scale() == 1 ? ", scale factor 1" : ", ground"; }
    QString ground(double gridLength) const { return QString::number(gridLength / scale(), 'f', 6); }

    void storeAs(const QString &name, const QString &dialog = "New point")
    {
        hand.at(dialog).enter("Name", name).tap("Store").at({});
    }
    void leaveTool() { hand.at({}).tap("Done").at("Menu").tap("Map").at({}); }

    /// Checks the points in the open project, and after recomputing from the raw data file.
    void expectPoints(const std::map<QString, PntXYZ> &places)
    {
        for (const bool isRecomputed : {false, true}) {
            ASSERT_FALSE(isRecomputed && bench.project.Replay(ReplayMode::RecomputeAll));
            EXPECT_EQ(bench.points.GetCount(), int(places.size()) + 3);
            for (const auto &[name, place] : places) {
                const Pnt point = bench.points.pointRecord(name).value_or(Pnt());
                EXPECT_TRUE(point.IsNear(place, 0.0002))
                    << name.toStdString() << std::fixed << ' ' << point.x << ' ' << point.y << ' ' << point.z;
            }
        }
    }
    /// Returns the names and kinds of the vertices of all figures.
    QString lines() const
    {
        QStringList all;
        for (const auto &figure : figures.figures()) {
            QString line;
            for (const PathVertex &vertex : figure->vertices)
                line += vertex.kind == Straight ? vertex.point.name : '(' + vertex.point.name + ')';
            all << line;
        }
        all.sort();
        return all.join(' ');
    }
    void seeLines(const QString &wanted)
    {
        hand.until("the lines " + wanted, [this, wanted] { return lines() == wanted; });
    }
    QByteArray rawFile() const
    {
        QFile file(bench.points.raw().fileName());
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    const PntXYZ a{500000, 5400000, 10}, b{500300, 5400400, 20}, c{500300, 5400000};
    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    CFigures &figures = bench.coding.figures();
};

INSTANTIATE_TEST_SUITE_P(, Cogo, testing::Values(ProjectKind::Plain, ProjectKind::Awkward, ProjectKind::Bearings));

} // namespace

TEST_P(Cogo, EachLegOfAnInverseEntersTheHistoryOnce)
{
    hand.menu("Calculations", "Inverse").tapMap(a).tapMap(b).see(seen("500.000", "500.2", "500'0\""));
    hand.see(seen("36°52'12", "240.9666", "N36°52'12\"E")).picture("inverse");
    hand.enter("To", "C").press(Qt::Key_Return).see("B to C");
    Finger(program).fill("To", "A");
    hand.see("C to A");
    hand.tap("Report").at("Inverse").picture("inverse-report").tap("Back").at({});
    hand.select("Type", "Arc right").tapMap(c).picture("inverse-arc").tapMap(b).see("A to B:  arc");
    leaveTool();
    ASSERT_TRUE(program.run());
    const QString history = readCogoHistory(bench.project.place());
    EXPECT_EQ(history.count("B to C" + groundWord()), 1);
    EXPECT_EQ(history.count(groundWord()), 4);
    EXPECT_TRUE(history.contains(isAwkward() ? "Area: 60048.0" : "Area: 60000.0")) << history.toStdString();
}

TEST_P(Cogo, AButtonCountsThePointThatWasTypedJustBefore)
{
    const auto report = [this] {
        const auto buttons = bench.frame.toolbar(InverseMode)->findChildren<QAbstractButton *>();
        return *std::ranges::find(buttons, "Report", &QAbstractButton::text);
    };
    hand.menu("Calculations", "Inverse").tapMap(a).enter("To", "B").tap("Report").at("Inverse").see("A to B");
    hand.tap("Back").at({}).enter("To", "C").tap("Report").at("Inverse").see("B to C").tap("Back").at({});
    // Presses the button for a moment, as a thumb does.
    const auto touch = [this, report](auto act) {
        hand.then([this, report, act] {
            act(bench.frame.windowHandle(), Qt::LeftButton, Qt::KeyboardModifiers(),
                report()->mapTo(&bench.frame, report()->rect().center()), -1);
        });
    };
    hand.enter("To", "A");
    touch([](auto... where) { QTest::mousePress(where...); });
    hand.then([] { QTest::qWait(60); });
    touch([](auto... where) { QTest::mouseRelease(where...); });
    hand.at("Inverse").see("C to A").tap("Back").at({});
    hand.enter("To", "missing").until("no report of the leg before", [report] { return !report()->isEnabled(); });
    leaveTool();

    hand.menu("Calculations", "Area").at("Area").tap("Outline").at({}).tapMap(a).tapMap(b).enter("Point", "C");
    hand.tap("Result").at("Area").tap("Done").at("Menu").tap("Map").at({});
    hand.menu("Survey", "Draw lines").select("Draw", "Join points").enter("Start", "A").enter("To", "C");
    leaveTool();
    seeLines("AC");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(readCogoHistory(bench.project.place()).contains("Outline: A, B, C"));
}

TEST_P(Cogo, AnInverseGoesOnAfterAPointOfItWasDeleted)
{
    hand.menu("Calculations", "Inverse").tapMap(a).tapMap(b).see("A to B");
    hand.then([this] { bench.points.DeletePoint("A", false); }).tapMap(c).see("B to C");
    leaveTool();
    ASSERT_TRUE(program.run());
    const QString history = readCogoHistory(bench.project.place());
    EXPECT_EQ(history.count("A to B" + groundWord()), 1);
    EXPECT_EQ(history.count("B to C" + groundWord()), 1) << history.toStdString();
}

TEST_P(Cogo, FieldsFetchExactValuesFromTheMap)
{
    const auto fetch = [&](const QString &label, int mode) {
        hand.then([this, label, mode] {
            for (TypedField *field : bench.frame.toolbar(TraverseMode)->findChildren<TypedField *>()) {
                if (field->isVisible() && field->accessibleName() == label)
                    return field->RunMode(mode);
            }
        });
        hand.tapMap(a).tapMap(b).see("A to B").tap("Use");
    };
    hand.menu("Calculations", "Traverse and intersect").tapMap(a);
    fetch("Direction", CEditEx::DirectionFromMap);
    fetch("Distance", CEditEx::DistanceFromMap);
    hand.picture("traverse").tap("Store");
    storeAs("F");
    hand.enter("Direction", "A..B").enter("Distance", "A..B").tap("Store");
    storeAs("G");
    leaveTool();

    CXGDialog dialog(&bench.frame);
    dialog.SetTitle("Form");
    auto *field = addField<DistanceField>(*dialog.form(), "Length", bench.units);
    hand.then([&] { dialog.DoModal(); }).at("Form").then([&] { field->RunMode(CEditEx::DistanceFromMap); });
    hand.at({}).tapMap(a).tapMap(c).see("A to C").tap("Use").at("Form").then([&] { dialog.EndDialog(CXGDialog::Ok); });
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(field->value().value_or(0), 300 / scale(), 1e-9);
    expectPoints({{"F", {b.x, b.y, 10}}, {"G", {500600, 5400800, 10}}});
}

TEST_P(Cogo, AFieldFetchesNothingFromALegThatLostItsEnd)
{
    const auto field = [this] {
        const auto fields = bench.frame.toolbar(TraverseMode)->findChildren<TypedField *>();
        return *std::ranges::find_if(
            fields, [](const TypedField *f) { return f->isVisible() && f->accessibleName() == "Direction"; });
    };
    hand.menu("Calculations", "Traverse and intersect").tapMap(a).enter("Direction", direction(10));
    hand.then([=] { field()->RunMode(CEditEx::DirectionFromMap); }).tapMap(a).tapMap(b).see("A to B");
    hand.then([this] { bench.points.DeletePoint("B", false); }).see("no point B").tap("Done");
    hand.until("the field to be back", [=, this] { return bench.frame.toolbar(TraverseMode)->isVisible(); });
    hand.then([=] { EXPECT_NEAR(field()->value().value_or(0), 10, 0.001); });
    leaveTool();
    ASSERT_TRUE(program.run());
}

TEST_P(Cogo, AnInverseWithAFixedStartMeasuresEachLegFromIt)
{
    hand.menu("Calculations", "Inverse").select("Next leg", "From the start").tapMap(a).tapMap(b).see("A to B");
    hand.tapMap(c).see("A to C").see(seen("300.000", "300.12", "300'0\"")).picture("inverse-fixed");
    leaveTool();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(readCogoHistory(bench.project.place()).count(groundWord()), 2);
}

TEST_P(Cogo, BearingsAreTypedAndTakenFromPoints)
{
    bench.units.SetDirectionType(QuadrantBearing);
    hand.menu("Calculations", "Traverse and intersect").tapMap(b);
    hand.enter("Direction", "B..A").enter("Distance", "A..C").tap("Store");
    storeAs("F");
    hand.select("Method", "Angle and distance").tapMap(c).tapMap(a).enter("Angle", angle(270));
    hand.enter("Distance", ground(50)).tap("Store");
    storeAs("T");
    leaveTool();
    hand.tapMap(a).tap("Draw").select("Draw", "Line").enter("Direction", "S" + angle(90) + "W").tap("Turn left");
    hand.enter("Distance", ground(10)).picture("draw-bearing").tap("Store as");
    hand.at("End point").enter("Name", "1").tap("Use").at({});
    seeLines("A1");
    ASSERT_TRUE(program.run());
    expectPoints({{"F", {500120, 5400160, 20}}, {"T", {500300, 5399950}}, {"1", {a.x, a.y - 10, 10}}});
}

TEST_P(Cogo, AFigureIsChosenCurvedStraightenedAndEnded)
{
    program.addPoint("D", {500000, 5400400});
    program.addFigure({{"A", Straight}, {"C", Straight}, {"B", Straight}});
    const int other = program.addFigure({{"B", Straight}, {"D", Straight}});
    hand.tapMap({500150, 5400000}).tap("Smooth").at("Shape of the line").tap("Change").at({});
    hand.until("a curve", [&] { return CFigures::HasSplineSegment(figures.figures().front().get()); });
    hand.picture("line-curved").tap("Straight").at("Shape of the line").tap("Change").at({});
    seeLines("ACB BD");
    hand.tap("Lines").at("Lines").row("2").picture("figures").press(Qt::Key_Return).at({}).tap("Continue");
    hand.until("the other line goes on", [&] { return figures.activeFigure() == figures.FindFigureById(other); });
    hand.tap("End").at("End the line").tap("End").at({});
    hand.until("no line goes on", [&] { return !figures.activeFigure(); }).tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_EQ(lines(), "ACB BD");
}

TEST_P(Cogo, Intersections)
{
    hand.menu("Calculations", "Traverse and intersect").select("Method", "Two directions").tapMap(a).tapMap(b);
    hand.enter("Direction A", direction(90)).enter("Direction B", direction(270)).see("no solution");
    hand.select("Method", "Two distances").tapMap(a).tapMap(b);
    hand.enter("Distance A", ground(300)).enter("Distance B", ground(400)).picture("intersect");
    hand.tap("Store").at("Which solution?").picture("solutions").tap("Solution 2");
    storeAs("S");
    hand.select("Method", "Angle and distance").tapMap(c).tapMap(a).enter("Angle", angle(270));
    hand.enter("Distance", ground(50)).tap("Store");
    storeAs("T");
    hand.select("Method", "Two directions").tapMap(a).tapMap(c).enter("Direction A", "").tapMap(b);
    hand.tapMap({499916, 5400288}).picture("intersect-four-points").tap("Store");
    storeAs("R");
    leaveTool();
    hand.menu("Calculations", "Offset intersection").tapMap(a).tapMap(b);
    hand.enter("Direction 1", direction(0)).enter("Right of 1", ground(5));
    hand.enter("Direction 2", direction(90)).enter("Right of 2", ground(-10)).picture("offset-lines").tap("Store");
    storeAs("X");
    const auto hasDirection = [this] {
        const auto fields = bench.frame.toolbar(OffsetByMeasureMode)->findChildren<QLineEdit *>();
        const auto second = std::ranges::find(fields, "Direction 2", &QLineEdit::accessibleName);
        return second != fields.end() && !(*second)->text().isEmpty();
    };
    hand.enter("Direction 2", "").tapMap(a).until("the direction from B to A", hasDirection);
    leaveTool();
    ASSERT_TRUE(program.run());
    expectPoints({{"S", {499916, 5400288, 10}}, {"T", {500300, 5399950}}, {"R", {500108, 5400144, 10}},
        {"X", {500005, 5400410}}});
}

TEST_P(Cogo, BaselineAndInvertAreAmongTheMeasuringModes)
{
    StandardStation station(program);
    station.connect();
    const auto choose = [&](const QString &mode) {
        hand.at({}).then([this] { bench.keys.RunAction(KeyId::MeasureMode, 0, TopoMode); });
        hand.at("Set up and measure").tap(mode).at({});
    };
    choose("Baseline offset");
    hand.tapMap(a).tapMap(b).enter("Station", "0+" + ground(100)).select("Side", "Right");
    hand.enter("Offset", '-' + ground(5)).picture("baseline"); // to the left
    hand.tap("Store Point");
    storeAs("L", "Baseline point");
    hand.tap("Close Baseline Tool");
    choose("Depth below point");
    hand.tapMap(c).see("no elevation").tapMap(b).enter("Depth", "1.25").picture("invert").tap("Store");
    storeAs("I");
    hand.tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(rawFile().contains("OS,OPB,FPI,ND0.000,ED0.000,LD1.250"));
    EXPECT_TRUE(rawFile().contains("offset -5.00"));
    expectPoints({{"L", {500056, 5400083, 12}}, {"I", {b.x, b.y, 18.75}}});
}

TEST_P(Cogo, APointThatIsHeldGoesOnUnderItsNewName)
{
    hand.at({}).tapMap(a).tap("Edit").at("Edit point").enter("Name", "A7").tap("Store").at({});
    hand.until("the page of the renamed point", [this] {
        const auto fields = bench.frame.findChildren<PointField *>();
        return std::ranges::any_of(fields, [](const PointField *f) { return f->isVisible() && f->name() == "A7"; });
    });
    ASSERT_TRUE(program.run());
}

TEST_P(Cogo, AFigureIsDrawnReversedClosedCutAndDeleted)
{
    hand.tapMap(a).picture("point").tap("Draw").select("Draw", "Line");
    hand.enter("Direction", direction(90)).tap("Turn left").enter("Distance", ground(200)).picture("draw").tap("Store");
    hand.select("Draw", "Arc").enter("Radius", ground(100)).picture("draw-arc").tap("Store");
    seeLines("A1(2)3");
    hand.select("Draw", "Join points").picture("draw-join").tapMap(b);
    seeLines("A1(2)3B");
    hand.tap("Done").tap("Done").tapMap({500000, 5400100}).picture("line").tap("Reverse");
    seeLines("B3(2)1A");
    hand.tap("Continue").tap("Close").at("Close the line").tap("Finished").at({});
    seeLines("B3(2)1AB");
    hand.until("no line goes on", [&] { return !figures.activeFigure(); });
    hand.tap("Length, area").at("Segment and line").tap("Back").at({});
    hand.tap("Cut").at("Remove segment").tap("Remove").at({});
    seeLines("AB3(2)1");
    hand.tapMap({500150, 5400200}).tap("Delete").at("Delete line").tap("Delete").at({}).tap("Done");
    ASSERT_TRUE(program.run());
    program.reopenProject();
    EXPECT_EQ(lines(), "");
    expectPoints({{"1", {500000, 5400200, 10}}, {"2", {500100, 5400200, 10}}, {"3", {500100, 5400300, 10}}});
}

TEST_P(Cogo, UndoingAStepKeepsThePointsThatItOnlyReused)
{
    hand.menu("Survey", "Draw lines").select("Draw", "Arc").tapMap(a).enter("Direction", direction(0));
    hand.enter("Radius", ground(300)).tap("Store").at("Centre of the arc").tap("Use it").at({});
    seeLines("A(C)1");
    hand.select("Draw", "Line").tap("Turn left").enter("Distance", ground(100)).tap("Store");
    hand.at("End point").tap("Use it").at({});
    seeLines("A(C)1B");
    hand.tap("Undo");
    seeLines("A(C)1");
    hand.tap("Undo");
    seeLines("");
    // A step that is cancelled halfway leaves nothing behind.
    hand.select("Draw", "Arc").enter("Radius", ground(10)).tap("Store as");
    hand.at("Centre of the arc").tap("Use").at("End point").tap("Cancel").at({});
    hand.select("Draw", "Line points").tap("Store as").at("End point").enter("Name", "P").tap("Use");
    leaveTool();
    ASSERT_TRUE(program.run());
    EXPECT_EQ(lines(), "");
    expectPoints({{"P", {500000, 5400100, 10}}});
}

TEST_P(Cogo, ALineThatWasBegunInTheListRunsThroughStoredPoints)
{
    hand.at({}).tap("Current line").at("Lines").tap("New").at("New line").tap("Create");
    hand.at("Lines").tap("Join points").at({}).tapMap(a).tapMap(b);
    seeLines("AB");
    hand.tapMap(c);
    seeLines("ABC");
    hand.tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(figures.GetFigureCount(), 1);
}

TEST_P(Cogo, TheLastCornerOfAHouseNeedsNoPrism)
{
    hand.at({}).tap("Current line").at("Lines").tap("New").at("New line").tap("Create");
    hand.at("Lines").tap("Join points").at({}).tapMap(a).tapMap(c).tapMap(b).tap("Done").at({});
    hand.tap("Current line")
        .at("Lines")
        .tap("Corner by distance")
        .at({})
        .tap("Turn left")
        .enter("Distance", ground(300));
    hand.tap("Store");
    seeLines("ACB1");
    hand.tap("Done").at({}).tap("Current line").at("Lines").tap("Close loop").tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_EQ(lines(), "ACB1A");
    expectPoints({{"1", {500000, 5400400, 20}}});
}

TEST_P(Cogo, UndoingAStepPutsBackThePointThatItReplaced)
{
    hand.menu("Survey", "Draw lines").select("Draw", "Line").tapMap(a).enter("Direction", direction(90));
    hand.enter("Distance", ground(100)).tap("Store as").at("End point").enter("Name", "B").tap("Use").see("exists");
    hand.tap("Replace").at({});
    seeLines("AB");
    hand.tap("Undo").at("Undo").tap("Keep").at({});
    hand.tap("Undo").at("Undo").see("point B").tap("Undo").at({});
    seeLines("");
    leaveTool();
    ASSERT_TRUE(program.run());
    expectPoints({});
    EXPECT_TRUE(bench.points.pointRecord("B")->IsNear(b, 0.0002));
}

TEST_P(Cogo, UndoingAnArcToAReusedEndLeavesNoChord)
{
    hand.menu("Survey", "Draw lines").tapMap(b).tapMap(a);
    seeLines("BA");
    hand.select("Draw", "Arc").enter("Direction", direction(0)).enter("Radius", ground(150));
    hand.enter("Delta", angle(180)).tap("Store").at("End point").tap("Use it").at({});
    seeLines("BA(1)C");
    hand.tap("Undo");
    seeLines("BA");
    leaveTool();
    ASSERT_TRUE(program.run()) << lines().toStdString();
    program.reopenProject();
    EXPECT_EQ(lines(), "BA");
    expectPoints({});
}

TEST_P(Cogo, DrawingLinesBeginsWithoutTheLastStart)
{
    hand.menu("Survey", "Draw lines").tapMap(b).tapMap(a);
    seeLines("BA");
    leaveTool();
    hand.menu("Survey", "Draw lines").tapMap(c).tapMap(b);
    seeLines("BA CB");
    leaveTool();
    ASSERT_TRUE(program.run());
}

TEST_P(Cogo, TheStepsOfAnotherProjectCannotBeUndone)
{
    hand.tapMap(a).tap("Draw").select("Draw", "Line").enter("Distance", "10").tap("Store");
    seeLines("A1");
    ASSERT_TRUE(program.run());
    program.newProject("Other");
    program.addPoint("1", a);
    program.addPoint("2", b);
    hand.menu("Survey", "Draw lines").then([&] {
        for (QAbstractButton *button : bench.frame.findChildren<QAbstractButton *>())
            EXPECT_FALSE(button->text() == "Undo" && button->isVisible() && button->isEnabled());
    });
    leaveTool();
    ASSERT_TRUE(program.run());
}

TEST_P(Cogo, ThePointBarActsOnlyOnThePointThatItNames)
{
    QString staked;
    bench.commands.bind(MapCommand::StakePoint, [&](const MapPick &pick) { staked += pick.point.name; });
    hand.tapMap(a).tap("Stake").tap("Next point").tap("Stake").enter("Point", "nowhere").then([&] {
        for (QAbstractButton *button : bench.frame.toolbar(PointToolMode)->findChildren<QAbstractButton *>())
            EXPECT_FALSE(button->text() == "Delete" && button->isEnabled());
    });
    hand.enter("Point", "B").tap("Delete").at("Delete point").tap("Delete").at({}).tap("Stake").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(staked, "ABC");
    EXPECT_FALSE(bench.points.PointExists("B"));
}

TEST_P(Cogo, RoleAndZoneGoBackToNone)
{
    for (const auto &[role, zone] : {std::pair{"Control point", 7}, {"None", 0}}) {
        hand.tapMap(a).tap("Edit").at("Edit point").see(zone ? "Northing" : "choose the role Typed or imported");
        hand.tap("Advanced").at("Point details").select("Role", role);
        hand.enter("Zone", QString::number(zone)).picture("advanced").tap("Use");
        hand.at("Edit point").tap("Store").at({}).tap("Done");
        ASSERT_TRUE(program.run());
        program.reopenProject();
        EXPECT_EQ(bench.points.FindPoint("A")->getZoneNumber(), zone);
        EXPECT_EQ(bench.points.FindPoint("A")->getRole(), zone ? int(EnumSurveyRoleType::controlPoint) : 0);
    }
}

TEST_P(Cogo, TheMeanOfTheTickedPointsIsStored)
{
    hand.menu("Data", "Points").at("Points").tap("Several").row("A").row("B").row("C").tap("More").tap("More");
    hand.tap("Average").at("Average points").see(seen("500200.0", "500200.0", "500200'0\""));
    hand.picture("average").then([&] {
        QAbstractItemModel *rows = bench.frame.pages().top()->findChild<QAbstractItemView *>()->model();
        rows->setData(rows->index(1, 0), Qt::Unchecked, Qt::CheckStateRole);
    });
    hand.see(seen("500150.0", "500150.0", "500150'0\"")).tap("Store mean");
    hand.at("New point").enter("Name", "M").tap("Store").at("Points").row("M").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_EQ(rawFile().count(" dN "), 2);
    expectPoints({{"M", {500150, 5400000, 10}}});
}

TEST_P(Cogo, ARenamedPointStaysSelected)
{
    hand.menu("Data", "Points").at("Points").row("C").tap("Edit").at("Edit point").enter("Name", "Z").tap("Store");
    hand.at("Points").tap("Edit").at("Edit point").tap("Cancel").at("Points").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Cogo, PointsAreFoundWithinADistanceOnTheGround)
{
    hand.menu("Data", "Points").at("Points").tap("Find").at("Find points").tap("Near a point");
    hand.enter("Point", "C").enter("Distance", "300.05").tap("Find"); // on the grid, A is 300 away
    hand.at("Points").see(isAwkward() ? "1 of " : "2 of ").tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
}

TEST_P(Cogo, TapsOnOpenGroundAddUp)
{
    bench.settings->display.mapToolbar = true;
    hand.tapMap({500100, 5400300}).tap("Store");
    storeAs("N");
    hand.then([this] { bench.points.DeletePoint("N", false); }).tap("Store");
    storeAs("P");
    hand.tapMap(a)
        .see(seen("500000.0", "500000.0", "500000'0\""))
        .tap("Distance")
        .tapMap(b)
        .tapMap(c)
        .see(seen("900.000", "900.36", "900'0\""));
    hand.picture("place").tap("Done");
    ASSERT_TRUE(program.run());
    EXPECT_LT(dist(bench.points.pointRecord("P").value(), {500100, 5400300}), 3);
}

TEST_P(Cogo, ASolvedTriangleFillsTheOtherCases)
{
    hand.menu("Calculations", "Triangle").at("Triangle").enter("Side a", "3").enter("Side b", "4").enter("Side c", "5");
    hand.tap("Solve").at("Solved triangle").picture("triangle-solved").tap("Back");
    double angleC = 0;
    hand.at("Triangle").select("Given", "Side, angle, side").picture("triangle").then([&] {
        for (const TypedField *field : bench.frame.pages().top()->findChildren<TypedField *>())
            angleC += field->accessibleName() == "Angle C" ? field->value().value_or(0) : 0;
    });
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(angleC, 90, 1e-9);

    const bool isMetric = GetParam() == ProjectKind::Plain;
    UnitChoice other = UnitChoice::of(bench.units, 0);
    other.setDistanceUnit(isMetric ? 4 : 1);
    ASSERT_FALSE(bench.project.changeBasis({.units = other}));
    double sideC = 0;
    hand.at({}).menu("Calculations", "Triangle").at("Triangle").then([&] {
        for (const TypedField *field : bench.frame.pages().top()->findChildren<TypedField *>())
            sideC += field->accessibleName() == "Side c" ? field->value().value_or(0) : 0;
    });
    hand.tap("Done").at("Menu").tap("Map");
    ASSERT_TRUE(program.run());
    EXPECT_NEAR(sideC, isMetric ? 5 * 3937 / 1200.0 : 5 * 1200 / 3937.0, 1e-9) << "as long as before";
}

TEST_P(Cogo, ADistanceMeterDrawsALegWithEachDistance)
{
    StandardStation station(program);
    hand.tapMap(a).tap("Draw").select("Draw", "Line").then([&] {
        emit station.station().distoRead({.direction = 90, .deviceName = {}}, true);
        emit station.station().distoRead({.distanceMetres = 12, .deviceName = {}}, false);
    });
    ASSERT_TRUE(program.run());
    EXPECT_EQ(lines(), "A1");
    expectPoints({{"1", {a.x + (GetParam() == ProjectKind::Plain ? 12 : 39.37 * scale()), a.y, 10}}});
}

TEST_P(Cogo, TheInstrumentTurnsToATappedPlace)
{
    StandardStation station(program);
    station.connect();
    station.setUp();
    bench.settings->display.mapToolbar = true;
    const PntXYZ east = station.inProject({1100, 2000, 100});
    bench.commands.run(MapCommand::OpenPlace, {.kind = MapPick::Place, .point = Pnt(east.x, east.y)});
    hand.picture("place-turn").tap("Turn to").until("the circle reads 45", [&] {
        return std::abs(station.sim.world().circle() - 45) < 0.001;
    });
    ASSERT_TRUE(program.run());
}
