#include "coding/tests/codingfixture.h"
#include "project/tests/openproject.h"
#include "text_coding.h"
#include "text_datamodel.h"

#include <QCoreApplication>

namespace {

struct Topo : testing::Test, OpenProject {
    CSvPnts &points = project.points();
    CEdFcfDoc &codes = coding.codes();
    CFigures &figures = coding.figures();
    TopoState &topo = coding.topo();
    const PointOrigin measured = PointOrigin::measured(PointOrigin::OnGround);
    int north = 0;

    Topo()
    {
        write("codes.csv", "KEY,DESC TEXT\nKERB,Kerb stone,,,,,,,,,,1,ROAD,,3,,1\nCURVE,,,,,,,,,,,1,,,,,0\nTREE,Oak\n");
        EXPECT_FALSE(codes.OnOpenDocument(file("codes.csv")));
    }
    void measure(const std::optional<LineJoin> &line = {})
    {
        const auto failure
            = coding.store({.record = topo.nextPoint({10, double(++north)}), .origin = measured, .line = line});
        EXPECT_FALSE(failure) << qPrintable(failure->text);
    }
    void put(const QString &name, double east, double up)
    {
        EXPECT_FALSE(points.AddOrReplacePoint({.record = namedPoint(name, east, up), .origin = PointOrigin::typed()}));
    }
    QStringList drawn()
    {
        return linesOf(figures, file("Job7_figures"), points, project.job(), codes, model, surveyor);
    }
};

TEST_F(Topo, CodesBeginLinesAndPointsJoinThem)
{
    EXPECT_EQ(topo.shownDescription(), CLoadStr(text::NoDescription));
    EXPECT_EQ(topo.GetDescription(), CLoadStr(text::NoDescriptionCode));
    measure();
    topo.SetDescription("KERB");
    EXPECT_EQ(topo.selectionMode(), DrawLine);
    EXPECT_EQ(topo.figureText(), CLoadStr(text::NewFigure));
    measure(), measure();
    EXPECT_EQ(topo.figureText(), "KERB:1");
    topo.ToggleSelectionMode(DrawArcThrough);
    measure();
    EXPECT_FALSE(topo.canDrawArc());
    EXPECT_EQ(topo.selectionMode(), DrawLine) << "the next point ends the arc";
    measure();
    EXPECT_TRUE(topo.canDrawArc());
    topo.ToggleSelectionMode(DrawLine);
    EXPECT_EQ(topo.selectionMode(), NoLineCommand);
    EXPECT_EQ(topo.figureText(), CLoadStr(text::NoFigure));
    measure();
    topo.SetDescription("CURVE");
    EXPECT_EQ(topo.selectionMode(), DrawSpline);
    measure(), measure();
    topo.SelectFigure(nullptr);
    topo.SetDescription("TREE");
    EXPECT_EQ(topo.selectionMode(), NoLineCommand);
    measure();
    EXPECT_EQ(topo.ContinueFigure(figures.FindFigureById(1))->point.name, "5");
    EXPECT_EQ(topo.GetDescription(), "KERB");
    measure();
    EXPECT_EQ(drawn(), QStringList({"KERB:1 2-3-(4-5-10", "CURVE:1 7~8"}));
    EXPECT_EQ(topo.pointId(), "11");
    EXPECT_EQ(points.FindPoint("1")->getCode(), QString());
    EXPECT_EQ(points.FindPoint("10")->getCode(), "KERB");
    EXPECT_EQ(points.FindPoint("4")->getPointGeometry(), EnumPointGeometryType::curve);
    topo.SetPointId("3");
    EXPECT_EQ(topo.pointId(), "11");
}

TEST_F(Topo, TheLastDescriptionIsThatOfTheNextPoint)
{
    topo.SetDescription("KERB");
    measure();
    PointToStore check{.record = topo.nextPoint({10, 10}), .origin = PointOrigin::measuredAuxiliary()};
    EXPECT_EQ(check.record.code, "KERB");
    check.record.code = "CONTROL";
    ASSERT_FALSE(coding.store(check));
    EXPECT_EQ(topo.code(), "CONTROL");
    EXPECT_EQ(topo.selectionMode(), DrawLine) << "the line goes on";
    measure();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-3"));
}

TEST_F(Topo, APointOfAnotherCodeBeginsThatLine)
{
    topo.SetDescription("KERB");
    PointToStore curve{.record = topo.nextPoint({10, 10}), .origin = measured};
    curve.record.code = "CURVE";
    ASSERT_FALSE(coding.store(curve));
    measure();
    EXPECT_EQ(drawn(), QStringList("CURVE:1 1~2"));
}

TEST_F(Topo, AChosenLineOutlastsTheCodeThatIsEnteredWithItsPoint)
{
    const struct {
        const char *code;
        int chosen; // with its button, before the point is measured
        const char *entered;
        const char *drawn;
    } rows[] = {{"", DrawLine, "TREE", "TREE:1 1-2"}, {"TREE", DrawLine, "HOUSE", "HOUSE:1 1-2"},
        {"", DrawLine, "CURVE", "CURVE:1 1-2"}, {"KERB", DrawSpline, "TREE", "TREE:1 1~2"},
        {"", 0, "KERB", "KERB:1 1-2"}, {"KERB", 0, "TREE", nullptr}, {"CURVE", 0, "KERB", "KERB:1 1-2"}};
    ASSERT_FALSE(codes.addToList("HOUSE"));
    for (const auto &[code, chosen, entered, line] : rows) {
        SCOPED_TRACE(std::string(code) + " and " + entered);
        topo.SetDescription(code);
        if (chosen)
            topo.ToggleSelectionMode(chosen);
        topo.SetPointId("1");
        const int shown = topo.joinWith(entered).command;
        PointToStore first{.record = topo.nextPoint({10, 10}), .origin = measured};
        first.record.code = entered;
        ASSERT_FALSE(coding.store(first));
        EXPECT_EQ(topo.selectionMode(), shown);
        measure();
        EXPECT_EQ(drawn(), line ? QStringList(line) : QStringList());
        points.UndoLastPoint();
        points.UndoLastPoint();
        topo.SetSelectionMode(NoLineCommand);
    }
}

TEST_F(Topo, ALineWithoutPointsMayBeginWithAnyCommand)
{
    for (const int command : {DrawLine, DrawSpline, DrawArcThrough}) {
        const figure_rec *begun = figures.BeginFigure("KERB", "KERB");
        ASSERT_TRUE(begun);
        topo.SelectFigure(begun);
        topo.SetSelectionMode(command);
        measure(), measure();
        EXPECT_EQ(begun->vertices.size(), 2u) << command;
    }
}

TEST_F(Topo, WhatWasJustDeletedComesBackWithItsLines)
{
    topo.SetDescription("KERB");
    for (int i = 0; i < 5; ++i)
        measure();
    const QByteArray records = read("Job7.raw");
    const auto recompute = [&] { ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll)); };
    for (const QStringList &names : {QStringList{"3"}, {"2", "3", "4"}, {"1", "2", "3", "4", "5"}}) {
        SCOPED_TRACE(names.join(' ').toStdString());
        const Pnt before = *points.pointRecord(names.front());
        ASSERT_FALSE(points.DeletePoints(names));
        EXPECT_NE(drawn(), QStringList("KERB:1 1-2-3-4-5"));
        EXPECT_EQ(points.UndoLastPoint(), names);
        EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3-4-5"));
        EXPECT_EQ(read("Job7.raw"), records) << "as if it had not been";
        EXPECT_TRUE(points.pointRecord(names.front())->IsNear(before, 1e-9));
        recompute();
        EXPECT_EQ(points.GetCount(), 5);
    }
    ASSERT_FALSE(points.DeletePoints({"2"}));
    measure(); // something else was done
    EXPECT_EQ(points.lastStored(), "6");
    EXPECT_EQ(points.UndoLastPoint(), QStringList());
    EXPECT_FALSE(points.PointExists("6") || points.PointExists("2"));
}

TEST_F(Topo, APointTakenBackLeavesItsLineAsItWasBefore)
{
    topo.SetDescription("KERB");
    measure(), measure();
    topo.ToggleSelectionMode(DrawArcThrough);
    measure(), measure();
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-(3"));
    measure();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-(3-4")) << "its name is free again";
    points.UndoLastPoint();
    points.UndoLastPoint();
    EXPECT_EQ(topo.selectionMode(), DrawArcThrough);
    topo.SetDescription("TREE");
    points.UndoLastPoint();
    EXPECT_EQ(topo.code(), "KERB");
    measure();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2"));
}

TEST_F(Topo, TakingBackAPointThatReplacedAnotherTakesItOutOfTheLine)
{
    put("X", 50, 50);
    topo.SetDescription("KERB");
    measure(), measure();
    PointToStore again{.record = topo.nextPoint({10, 9}), .origin = measured, .replace = true};
    again.record.name = "X";
    ASSERT_FALSE(coding.store(again));
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-X"));
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2"));
    EXPECT_EQ(points.FindPoint("X")->getEasting(), 50);
    measure();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3"));
}

TEST_F(Topo, ALoopOpensAgainWhenItsLastCornerIsTakenBack)
{
    topo.SetDescription("KERB");
    measure(), measure(), measure(), measure();
    ASSERT_TRUE(figures.CloseFigure(*figures.activeFigure()));
    EXPECT_EQ(figures.activeFigure()->pointCount(), 4u);
    topo.SetSelectionMode(NoLineCommand);
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3"));
    EXPECT_EQ(figures.FindFigureById(1)->status, 0);
    EXPECT_EQ(topo.selectionMode(), DrawLine);
    measure();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3-4"));
}

TEST_F(Topo, ASmoothLineBeginsBehindTheArc)
{
    topo.SetDescription("KERB");
    measure();
    topo.SetSelectionMode(DrawArcThrough);
    measure();
    topo.SetSelectionMode(DrawSpline);
    measure(), measure();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-(2-3~4"));
}

TEST_F(Topo, RefusedPointsJoinNothing)
{
    topo.SetDescription("KERB");
    measure(), measure();
    EXPECT_TRUE(coding.store({.record = *points.pointRecord("1"), .origin = PointOrigin::typed()}));
    put("7", 1, 1);
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2"));
    // A point measured again moves, and the line does not go back to it.
    measure();
    for (const char *name : {"3", "2", "1"}) {
        PointToStore again{.record = *points.pointRecord(name), .origin = measured, .replace = true};
        again.record.x = 77;
        EXPECT_FALSE(coding.store(again));
        EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3"));
    }
    for (const PathVertex &vertex : figures.activeFigure()->vertices)
        EXPECT_EQ(vertex.point.x, 77);
    measure();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3-4"));
}

/// Steps in the field: codes, line buttons (-, ~ and the bracket) and shots (.). "past" is a shot that its page leaves
/// out of the line.
struct Steps {
    const char *steps, *lines;
};
constexpr Steps days[] = {
    {"FENCE - . . WALL . FENCE .", "FENCE:1 1-2-3-4"},
    {"FENCE - . . TREE past FENCE .", "FENCE:1 1-2-4"},
    {"FENCE - . . - WALL - . .", "FENCE:1 1-2|WALL:1 3-4"},
    {"FENCE - . . next . .", "FENCE:1 1-2|FENCE:2 3-4"},
    {"FENCE - . ( . .", "FENCE:1 1-(2-3"},
    {"FENCE - . . close - . .", "FENCE:1 1-2|FENCE:2 3-4"},
    {"FENCE - . . . close WALL - . .", "FENCE:1 1-2-3-1|WALL:1 4-5"},
    {"FENCE - . . next . undo .", "FENCE:1 1-2|FENCE:2 3"},
    {"FENCE - . . - TREE . undo undo .", "FENCE:1 1-2"},
    // A line button that the surveyor switched on stays on with the next code; one that a code switched on does not.
    {"- TREE . .", "TREE:1 1-2"},
    {"~ WALL TREE . .", "TREE:1 1~2"},
    {"- CURVE . .", "CURVE:1 1-2"},
    {"KERB TREE . .", ""},
    {"KERB CURVE . .", "CURVE:1 1~2"},
    // A deleted point leaves its line.
    {"FENCE - . . . lose2 .", "FENCE:2 3-4"},
    {"FENCE - . . . . . lose2 .", "FENCE:2 3-4-5-6"},
};

struct TopoSteps : Topo, testing::WithParamInterface<Steps> {
    void take(const QString &step)
    {
        if (const auto button = QStringLiteral("-~(").indexOf(step); button >= 0)
            return topo.ToggleSelectionMode(std::array{DrawLine, DrawSpline, DrawArcThrough}[std::size_t(button)]);
        if (step == "next")
            return topo.BeginNextFigure();
        if (step == "lose2")
            return (void)points.DeletePoint("2", false);
        if (step == "undo")
            return (void)points.UndoLastPoint();
        if (step == "close") {
            figures.CloseFigure(*figures.activeFigure());
            return topo.SetSelectionMode(NoLineCommand);
        }
        if (step.front().isUpper())
            return topo.SetDescription(step);
        measure(step == "past" ? std::optional(LineJoin()) : std::nullopt);
    }
};

TEST_P(TopoSteps, AreDrawnAsTheLineButtonsShow)
{
    SCOPED_TRACE(GetParam().steps);
    for (const char *code : {"FENCE", "WALL"})
        ASSERT_FALSE(codes.addToList(code));
    for (const QString &step : QString(GetParam().steps).split(' '))
        take(step);
    EXPECT_EQ(drawn().join('|').toStdString(), GetParam().lines);
    ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
    EXPECT_EQ(drawn().join('|').toStdString(), GetParam().lines) << "recomputed";
}

INSTANTIATE_TEST_SUITE_P(OnSite, TopoSteps, testing::ValuesIn(days));

} // namespace
