#include "coding/linepoints.h"
#include "coding/tests/codingfixture.h"
#include "job/points/codechange.h"

#include "datamodel/xml/fstream.h"

#include <cmath>

namespace {

struct Figures : testing::Test, Coding {
    FigureVertex at(const figure_rec *figure, int number) const { return figure->at(std::size_t(number) - 1); }
    /// A little aside, with the line on.
    void measureAgain(const std::vector<Pnt> &marks)
    {
        int line = 0;
        for (const Pnt &mark : marks) {
            Pnt shot(mark.x, mark.y + 0.3);
            shot.name = mark.name;
            shot.code = "KERB";
            ASSERT_FALSE(points.AddOrReplacePoint({.record = shot,
                .origin = PointOrigin::measured(PointOrigin::OfGround),
                .line = LineJoin{DrawLine, line}}));
            line = figures.activeFigure() ? figures.activeFigure()->id : 0;
            EXPECT_EQ(figures.followAnew({mark}), "");
        }
    }
};

TEST_F(Figures, AreDrawnPointByPoint)
{
    draw("1-2-(3-4~5~6");
    draw("1-7");
    draw("8-<9-10", "TREE");
    EXPECT_EQ(drawn(), QStringList({"KERB:1 1-2-(3-4~5~6", "KERB:2 1-7", "TREE:1 8-<9-10"}));
    EXPECT_EQ(figures.GetFigureLabel(figures.FindFigureById(2)), "KERB:2");
    EXPECT_EQ(figures.GetFigureLabel(figures.lineBetween("7", "1")), "KERB:2");
    EXPECT_FALSE(figures.lineBetween("7", "2"));
    EXPECT_EQ(figures.GetFigureLabel(draw("5-6", {})), "No code:1");
    // Items on the map lead back to the vertex where their segment starts.
    const figure_rec &first = *figures.FindFigureById(1);
    const QList<bool> starts{true, true, false, true, true, false};
    for (std::size_t i = 0; i < first.vertices.size(); ++i) {
        EXPECT_EQ(model.scene().exists(first.items[i]), starts[qsizetype(i)]) << i;
        const FigureVertex found = figures.FindVertexBySegmentKey(first.items[i]);
        EXPECT_EQ(bool(found), starts[qsizetype(i)]);
        EXPECT_TRUE(!found || first.items[found.index] == first.items[i]);
    }
}

TEST_F(Figures, RefusePointsThatMakeNoSegment)
{
    const Pnt a = put("1", 0, 0), b = put("2", 10, 0);
    const auto joins = [&](const Pnt &point, int command) {
        const figure_rec *figure = figures.figures().front().get();
        const std::size_t before = figure->vertices.size();
        EXPECT_EQ(figures.AddPointToFigure(point, command, nullptr, figure), figure);
        return figure->vertices.size() > before;
    };
    EXPECT_EQ(figures.AddPointToFigure(a, NoLineCommand, nullptr), nullptr);
    ASSERT_TRUE(figures.AddPointToFigure(a, DrawLine, nullptr));
    EXPECT_FALSE(joins(Pnt(9e-6, 0), DrawSpline));
    EXPECT_FALSE(joins(Pnt(0.0009, 0), DrawArcThrough));
    EXPECT_TRUE(joins(a, DrawLine)) << "another record of the same point";
    EXPECT_FALSE(joins(figures.figures().front()->last()->point, DrawLine)) << "the very record";
    EXPECT_TRUE(joins(Pnt(0, 0.001), DrawArcAbout));
    EXPECT_FALSE(joins(b, DrawArcThrough)) << "the arc has no end yet";
    EXPECT_TRUE(joins(b, DrawLine));
}

TEST_F(Figures, CloseAndReopen)
{
    const figure_rec *two = draw("1-2"), *three = draw("3-4-5");
    EXPECT_FALSE(figures.CloseFigure(*two));
    EXPECT_EQ(answers.told.size(), 1);
    EXPECT_TRUE(figures.CloseFigure(*three));
    EXPECT_TRUE(figures.CloseFigure(*three)) << "it gets no second end";
    EXPECT_EQ(drawn(), QStringList({"KERB:1 1-2", "KERB:2 3-4-5-3"}));
    EXPECT_EQ(three->status, 1);
    EXPECT_TRUE(figures.SetFigureClosed(*three, true));
    EXPECT_EQ(three->status, 0);
}

// A pond is round, and a terrace may have a smooth front and a straight back.
TEST_F(Figures, ASmoothLineClosesAsTheSurveyorSays)
{
    const struct {
        const char *line, *smooth, *straight;
        int command = NoLineCommand;
    } rows[] = {
        {"1~2~3", "1~2~3~1", "1~2~3-1"},
        {"1~2-3~4", "1~2-3~4~1", "1~2-3~4-1"},
        {"1~2~3~1", "1~2~3~1", ""},
        {"1-2~3", "1-2~3-1", ""},
        {"1~2-3", "1~2-3-1", ""},
        {"1~2-(3-4", "1~2-(3-4-1", ""},
        {"1~2~3", "1~2~3~1", "", DrawSpline},
        {"1~2~3", "1~2~3-1", "", DrawLine},
        {"1~2-(3", "1~2-(3-1", "", DrawSpline},
    };
    for (const auto &[line, smooth, straight, command] : rows) {
        const bool isAsked = *straight;
        for (const char *closed : {smooth, straight}) {
            if (!*closed)
                continue;
            SCOPED_TRACE(closed);
            answers.yes = closed == smooth;
            ASSERT_TRUE(figures.CloseFigure(*draw(line), command));
            EXPECT_EQ(drawn(), QStringList(QString("KERB:1 ") + closed));
            EXPECT_EQ(std::exchange(answers.asked, {}).size(), isAsked);
            figures.DeleteFigure(*figures.figures().front());
        }
    }
}

// What was staked along it is looked after then. Each measured point makes a line longer.
TEST_F(Figures, ALineThatLosesItsEndRunsElsewhere)
{
    int told = 0;
    const figure_rec *line = draw("A-B-C");
    QObject::connect(&figures, &CFigures::linesRerouted, [&told] { ++told; });
    ASSERT_TRUE(figures.AddPointToFigure(put("D", 5, 70), DrawLine, nullptr, line));
    EXPECT_EQ(told, 0);
    EXPECT_TRUE(figures.RemoveSegment(at(line, 2)));
    EXPECT_EQ(told, 1);
}

TEST_F(Figures, ALineThatIsDrawnAnewRunsElsewhereOnceItIsWhole)
{
    QStringList told;
    const auto runOf = [](const Path &path) {
        QStringList names;
        for (const PathVertex &vertex : path.vertices)
            names << vertex.point.name;
        return names.join(u'-');
    };
    QObject::connect(&figures, &CFigures::linesRerouted, [&](const std::vector<ReroutedCourse> &courses) {
        for (const ReroutedCourse &course : courses)
            told << runOf(course.before) + u' ' + runOf(course.now);
    });
    const struct {
        const char *former;
        QStringList now; // and a point beyond its end
        bool isDeleted;
    } rows[] = {
        {"A-B-C", {"A", "B", "between", "C", "beyond"}, true}, {"D-E-F", {"D", "E", "between", "F", "beyond"}, false}};
    put("between", 5, 5), put("beyond", 5, 90);
    for (const auto &[former, now, isDeleted] : rows) {
        SCOPED_TRACE(former);
        const figure_rec *before = draw(former), *line = nullptr;
        if (isDeleted)
            ASSERT_TRUE(figures.DeleteFigure(*before));
        for (const QString &name : now) {
            EXPECT_EQ(told, QStringList());
            line = figures.AddPointToFigure(
                *points.pointRecord(name), DrawLine, &codes.featureOf(QStringLiteral("KERB")), line);
            if (name == now[3])
                EXPECT_EQ(std::exchange(told, {}), QStringList(former + (u' ' + now.first(4).join(u'-'))));
        }
        EXPECT_EQ(told, QStringList()) << "it has only become longer";
    }
}

TEST_F(Figures, OfSeveralLinesOverEachOtherTheLatestCounts)
{
    const auto over = [this](const figure_rec *line) {
        const figure_rec *found = figures.drawnOver(*line);
        return found ? figures.GetFigureLabel(found).toStdString() : std::string();
    };
    const figure_rec *pipe = draw("1-2-3"), *island = draw("1-4-3");
    draw("2-1-4-3", "TREE");
    draw("1-2-3-1");
    EXPECT_EQ(over(pipe) + over(island), "") << "others have its ends, another code, or close there";
    draw("0-1-2-5-3-6");
    EXPECT_EQ(over(pipe), "KERB:4") << "through one more";
    const figure_rec *latest = draw("3-2-1");
    EXPECT_EQ(over(pipe), "KERB:5") << "past it again";
    EXPECT_EQ(over(latest), "");

    put("W", 0, 50), put("M", 30, 55.9), put("N", 30, 43.9), put("E", 60, 50);
    const figure_rec *edge = draw("W-E");
    draw("W-N-E");
    EXPECT_EQ(over(edge), "") << "the other side of an island";
    const figure_rec *bent = draw("E-M-W");
    EXPECT_EQ(over(edge), "KERB:8");
    draw("W-E");
    EXPECT_EQ(over(edge) + over(bent), "KERB:9KERB:9") << "straight again";
}

TEST_F(Figures, RemoveSegments)
{
    const struct {
        const char *chain;
        int start;
        QStringList left;
    } rows[] = {
        {"1-2-3-4-5", 2, {"KERB:1 1-2", "KERB:2 3-4-5"}},
        {"1-2-3", 1, {"KERB:1 2-3"}},
        {"1-2-3", 2, {"KERB:1 1-2"}},
        {"1-2", 1, {}},
        {"1-(2-3-4", 1, {"KERB:1 3-4"}},
        {"1-2-<3-4", 2, {"KERB:1 1-2"}},
        {"1-2-(3-4-5", 2, {"KERB:1 1-2", "KERB:2 4-5"}},
        {"1-2-(3", 2, {"KERB:1 1-2"}},
        {"1~2~3~4~5", 2, {"KERB:1 1~2", "KERB:2 3~4~5"}},
        {"1-2-3-4-1", 2, {"KERB:1 3-4-1-2"}},
        {"1~2~3~4~1", 2, {"KERB:1 3~4~1~2"}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.chain);
        const figure_rec *figure = draw(row.chain);
        EXPECT_TRUE(figures.ConfirmRemoveSegment(at(figure, row.start)));
        EXPECT_EQ(drawn(), row.left);
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
        EXPECT_EQ(drawn(), QStringList());
    }
}

TEST_F(Figures, LoseDeletedPoints)
{
    const struct {
        const char *chain, *deleted;
        QStringList left;
    } rows[] = {
        {"1-2-3-4-5", "3", {"KERB:1 1-2", "KERB:2 4-5"}},
        {"1-2-3-4-1", "1", {"KERB:1 2-3-4"}},
        {"1-2-3-4-5-1", "3", {"KERB:1 4-5-1-2"}},
        {"1-2-3-4-(5-1", "3", {"KERB:1 4-(5-1-2"}},
        {"1-2-3", "3", {"KERB:1 1-2"}},
        {"1-2", "1", {}},
        {"1-2-(3-4-5", "3", {"KERB:1 1-2", "KERB:2 4-5"}},
        {"1-2-3-4-3-5-6", "3", {"KERB:1 1-2", "KERB:2 5-6"}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.chain);
        draw(row.chain);
        ASSERT_TRUE(points.DeletePoint(row.deleted, false));
        EXPECT_EQ(drawn(), row.left);
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, LoseSeveralPointsAtOnce)
{
    draw("1-2-3-4-5-6");
    EXPECT_EQ(figures.warningOfDeletion({"1", "6"}), "") << "it is only shorter without its ends";
    EXPECT_TRUE(figures.warningOfDeletion({"1", "5"}).contains("KERB:1"));
    draw("7-8");
    EXPECT_TRUE(figures.warningOfDeletion({"8"}).contains("KERB:2. To measure")) << "the whole line goes";
    EXPECT_EQ(figures.warningOfDeletion({"7", "8"}), "") << "as the surveyor wants it";
    figures.DeleteFigure(*figures.figures().back());
    ASSERT_FALSE(points.DeletePoints({"2", "5"}, points.raw().records()));
    const QStringList left("KERB:2 3-4");
    EXPECT_EQ(drawn(), left);
    put("5", 500, 500);
    EXPECT_EQ(drawn(), left) << "another point of that name";
    // What a step has cut off also follows the rest of the step.
    draw("A-B-C-D");
    ASSERT_FALSE(points.DeletePoints({"B", "C", "D"}, points.raw().records()));
    EXPECT_EQ(drawn(), left);
    draw("E-F-G-H-I-J-K-L");
    ASSERT_FALSE(points.DeletePoints({"G", "J"}, points.raw().records()));
    QStringList pieces = drawn();
    pieces.sort();
    EXPECT_EQ(pieces, QStringList({"KERB:2 3-4", "KERB:3 E-F", "KERB:4 H-I", "KERB:5 K-L"})) << "numbered as it ran";
}

TEST_F(Figures, RunThroughDeletedPointsAgainInWhateverOrderTheyComeBack)
{
    for (const QStringList &order : {QStringList{"2", "4"}, {"4", "2"}}) {
        SCOPED_TRACE(order.join(u' ').toStdString());
        draw("1-2-(3-4-5-1");
        const QStringList whole = drawn();
        for (const QString &name : {QStringLiteral("4"), QStringLiteral("2")})
            ASSERT_TRUE(points.DeletePoint(name, false));
        for (const QString &name : order) {
            put(name, name.toInt() * 10, 0);
            figures.RejoinPoints({name});
        }
        EXPECT_EQ(drawn(), whole);
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, RunThroughACornerThatIsStoredAnewElsewhere)
{
    draw("1-2-3-4");
    const QStringList whole = drawn();
    const auto former = [this] { return std::vector{*points.pointRecord("2")}; };
    const auto deleteIt = [this] { ASSERT_TRUE(points.DeletePoint("2", false)); };
    std::vector<Pnt> mark = former();
    deleteIt();
    put("2", 10, 0.3);
    EXPECT_EQ(figures.followAnew(mark), "");
    EXPECT_EQ(drawn(), whole);

    for (const bool isSame : {false, true}) {
        mark = former();
        deleteIt();
        ASSERT_FALSE(figures.Open(table(), figuresKey)) << "on the next day";
        Pnt shot(10, 0.2);
        shot.name = "2";
        ASSERT_FALSE(
            points.AddOrReplacePoint({.record = shot, .origin = PointOrigin::measured(PointOrigin::OfGround)}));
        answers.yes = isSame;
        EXPECT_EQ(figures.followAnew(mark), "");
        EXPECT_EQ(answers.asked.takeLast(),
            "Before 2 was deleted, these lines ran through it: KERB:1. Is that the same corner, measured again?");
        EXPECT_EQ(drawn() == whole, isSame);
    }

    mark = former();
    ASSERT_FALSE(points.RenamePoint("2", "wrong"));
    put("2", 10, 0);
    const QString left = "These lines do not run through the point yet: KERB:1. Put it into them.";
    EXPECT_EQ(figures.followAnew(mark), left);
    put("5", 50, 0);
    put("6", 60, 0);
    draw("5-2-6", "GAS");
    EXPECT_EQ(figures.followAnew(mark), "") << "it is of another line";
    figures.DeleteFigure(*figures.figures().back());
    mark = {*points.pointRecord("4")};
    ASSERT_TRUE(points.DeletePoint("4", false));
    ASSERT_TRUE(figures.InsertPoint(*figures.figures().front(), "2"));
    put("4", 40, 0);
    EXPECT_EQ(figures.followAnew(mark), left) << "it was changed since";
}

TEST_F(Figures, ALineThatWasDrawnAnewDoesNotComeBackBesideItsSuccessor)
{
    const struct {
        const char *name;
        QStringList deleted;
        QStringList drawn; // since, along points that are there again or still
        const char *code;
        QStringList back; // with the last point
        QStringList lacking;
    } rows[] = {
        {"whole", {"1", "2", "3", "4"}, {"1-2-3-4"}, "KERB", {"KERB:1 1-2-3-4"}, {}},
        {"the other way, and longer", {"1", "2", "3", "4"}, {"7-4-3-2-1"}, "KERB", {"KERB:1 7-4-3-2-1"}, {}},
        {"past the corner", {"3"}, {"2-4"}, "KERB", {"KERB:1 1-2", "KERB:2 2-4"}, {"KERB:1"}},
        {"another thing", {"3"}, {"2-4"}, "TREE", {"KERB:1 1-2-3-4", "TREE:1 2-4"}, {}},
        {"from its corner", {"3"}, {"2-7"}, "KERB", {"KERB:1 1-2-3-4", "KERB:2 2-7"}, {}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        draw("1-2-3-4");
        ASSERT_FALSE(points.DeletePoints(row.deleted, points.raw().records()));
        QStringList lacking;
        for (const QString &line : row.drawn)
            draw(line, row.code);
        for (const QString &name : row.deleted) {
            put(name, name.toInt() * 10, 0);
            lacking << figures.RejoinPoints({name});
        }
        QStringList lines = drawn();
        lines.sort();
        EXPECT_EQ(lines, row.back);
        EXPECT_EQ(lacking, row.lacking);
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, ALineThatIsMeasuredAgainPointByPointIsThereOnce)
{
    const QStringList names{"1", "2", "3", "4", "5"};
    const struct {
        const char *name;
        QStringList lines, deleted;
        const char *other; // drawn in between
    } rows[] = {
        {"from its end", {"1-2-3-4-5"}, {"5", "4", "3", "2", "1"}, ""},
        {"from its start", {"1-2-3-4-5"}, names, ""},
        {"cut in two", {"1-2", "3-4-5"}, {"5", "4", "3", "2", "1"}, ""},
        {"another line has its number", {"1-2-3-4-5"}, names, "8-9"},
    };
    for (const auto &row : rows) {
        for (const bool isNextDay : {false, true}) {
            SCOPED_TRACE(testing::Message() << row.name << (isNextDay ? ", on the next day" : ""));
            std::vector<Pnt> marks;
            for (const QString &line : row.lines)
                draw(line);
            for (const QString &name : names)
                marks.push_back(*points.pointRecord(name));
            for (const QString &name : row.deleted)
                ASSERT_TRUE(points.DeletePoint(name, false));
            if (isNextDay)
                ASSERT_FALSE(figures.Open(table(), figuresKey));
            if (*row.other)
                draw(row.other, "TREE");
            figures.leaveFigure();
            answers.asked.clear();
            answers.yes = !isNextDay; // whatever he says, it is drawn already
            measureAgain(marks);
            QStringList lines = drawn();
            lines.removeIf([](const QString &each) { return each.startsWith("TREE"); });
            EXPECT_EQ(lines, QStringList("KERB:1 1-2-3-4-5"));
            EXPECT_EQ(answers.asked.value(0),
                "Before 1 was deleted, these lines ran through it: KERB:1. Is that the same corner, measured again?");
            while (!figures.figures().empty())
                figures.DeleteFigure(*figures.figures().front());
        }
    }
}

TEST_F(Figures, KeepTheSideThatTheyShareWithALineThatIsMeasuredAgain)
{
    const struct {
        const char *name;
        QStringList deleted;
        QString neighbour, left;
    } rows[] = {
        {"an outline from the same corner", {"1", "2", "3", "4", "5"}, "1-2-3-6-7-1", "6-7"},
        {"the same, deleted from its end", {"5", "4", "3", "2", "1"}, "1-2-3-6-7-1", "6-7"},
        {"a line across", {"1", "2", "3", "4", "5"}, "6-2-3-7", ""},
        {"a terraced house", {"1", "2", "3", "4", "5"}, "2-6-7-3-2", "6-7"},
    };
    for (const auto &row : rows) {
        for (const bool isSame : {false, true}) {
            SCOPED_TRACE(testing::Message() << row.name << (isSame ? "" : ", other corners"));
            QFile::remove(table() + ".deleted");
            ASSERT_FALSE(figures.Open(table(), figuresKey));
            draw("1-2-3-4-5");
            draw(row.neighbour);
            std::vector<Pnt> marks;
            for (const QString &name : {"1", "2", "3", "4", "5"})
                marks.push_back(*points.pointRecord(name));
            for (const QString &name : row.deleted)
                ASSERT_TRUE(points.DeletePoint(name, false));
            figures.leaveFigure();
            answers.yes = isSame;
            measureAgain(marks);
            QStringList courses;
            for (const QString &line : drawn())
                courses << line.section(u' ', 1);
            courses.sort();
            QStringList expected{"1-2-3-4-5", isSame ? row.neighbour : row.left};
            expected.removeAll(QString());
            expected.sort();
            EXPECT_EQ(courses.join(u' ').toStdString(), expected.join(u' ').toStdString());
            while (!figures.figures().empty())
                figures.DeleteFigure(*figures.figures().front());
        }
    }
}

TEST_F(Figures, RunThroughThoseOfTheirPointsThatAreBack)
{
    const auto comeBack = [this](const QStringList &names) {
        for (const QString &name : names)
            put(name, name.toInt() * 10, 0);
        EXPECT_EQ(figures.RejoinPoints(names), QStringList());
        return drawn().join(u'|').toStdString();
    };
    for (const bool isNextDay : {false, true}) {
        SCOPED_TRACE(isNextDay);
        const auto sleep = [&] { EXPECT_FALSE(isNextDay && figures.Open(table(), figuresKey)); };
        draw("1-2-3-4-5");
        ASSERT_FALSE(points.DeletePoints({"2", "3", "4"}, points.raw().records()));
        sleep();
        ASSERT_TRUE(points.DeletePoint("5", false));
        sleep();
        EXPECT_EQ(comeBack({"2", "3"}), "KERB:1 1-2-3");
        ASSERT_TRUE(points.DeletePoint("3", false));
        EXPECT_EQ(comeBack({"5"}), "KERB:1 1-2");
        sleep();
        EXPECT_EQ(comeBack({"4"}), "KERB:1 1-2|KERB:2 4-5");
        sleep();
        EXPECT_EQ(comeBack({"3"}), "KERB:1 1-2-3-4-5");
        EXPECT_FALSE(QFile::exists(table() + ".deleted"));
        figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, GoOnFromAPointThatWasTakenBackByMistake)
{
    put("1", 0, 0);
    figures.SetActiveFigure(draw("1")->id);
    for (const char *name : {"2", "3"})
        put(name, QString(name).toInt(), 0, undefined, {DrawLine, figures.activeFigure()->id});
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2"));
    put("3", 3, 0);
    EXPECT_EQ(figures.RejoinPoints({"3"}), QStringList());
    ASSERT_TRUE(figures.activeFigure());
    EXPECT_EQ(written(*figures.activeFigure()), "KERB:1 1-2-3");
}

TEST_F(Figures, KnowADeletedPointFromOthersOfItsName)
{
    draw("1-2-3-4");
    const Pnt corner = *points.pointRecord("3");
    const auto back = [this](const QString &name) {
        const QStringList lacking = figures.RejoinPoints({name});
        return (drawn() + lacking).join(u'|').toStdString();
    };
    ASSERT_TRUE(points.DeletePoint("3", false));
    put("3", 500, 500); // a tree
    ASSERT_TRUE(points.DeletePoint("3", false));
    put("3", 500, 500);
    EXPECT_EQ(back("3"), "KERB:1 1-2");
    EXPECT_EQ(figures.followAnew({*points.pointRecord("3")}), "") << "it is the tree";
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2"));
    // The corner comes back with another name, beside a renamed one.
    ASSERT_FALSE(points.RenamePoint("2", "2a"));
    put("7", corner.x, corner.y);
    figures.renameDeleted("3", *points.pointRecord("7"));
    EXPECT_EQ(back("7"), "KERB:1 1-2a-7-4");
    // Or it is measured again, after all.
    const std::vector<Pnt> mark{*points.pointRecord("7")};
    for (const double place : {50, 60}) {
        ASSERT_TRUE(points.DeletePoint("7", false));
        put("7", place, place);
    }
    EXPECT_EQ(figures.followAnew(mark), "");
    EXPECT_EQ(drawn().join(u'|').toStdString(), "KERB:1 1-2a-7-4");
}

TEST_F(Figures, ALineOfTwoPointsIsBackWithBothOfThem)
{
    draw("1-2");
    for (const QString &name : {QStringLiteral("2"), QStringLiteral("1")})
        ASSERT_TRUE(points.DeletePoint(name, false));
    draw("3-4-5"); // may get its number
    for (const QString &name : {QStringLiteral("2"), QStringLiteral("1")}) {
        EXPECT_EQ(drawn().size(), 1) << "before " << qPrintable(name);
        put(name, name.toInt() * 10, 0);
        figures.RejoinPoints({name});
    }
    EXPECT_EQ(drawn(), QStringList({"KERB:1 3-4-5", "KERB:2 1-2"}));
}

TEST_F(Figures, FollowRenamedAndMovedPoints)
{
    const figure_rec *ring = draw("1-2-3-1");
    draw("3-4");
    ASSERT_FALSE(points.RenamePoint("1", "Ü 1"));
    ASSERT_FALSE(points.RenamePoint("3", "33"));
    EXPECT_EQ(drawn(), QStringList({"KERB:1 Ü 1-2-33-Ü 1", "KERB:2 33-4"}));
    put("2", 1000, 2000);
    EXPECT_EQ(ring->vertices[1].point.y, 2000);
    EXPECT_EQ(model.scene().points(ring->items[0])[1].y, 2000) << "the map shows the old place";
}

TEST_F(Figures, GetAnotherCodeWithTheLastOfTheirPoints)
{
    draw("1-2-3");
    draw("4-5", "CURVE"); // over points of another code
    ASSERT_FALSE(changeCodes(points, {"1", "2", "3", "4", "5"}, "KERB"));
    ASSERT_FALSE(changeCodes(points, {"1", "2", "4", "5"}, "TREE"));
    EXPECT_EQ(drawn(), QStringList({"KERB:1 1-2-3", "CURVE:1 4-5"}));
    ASSERT_FALSE(changeCodes(points, {"3"}, "TREE"));
    EXPECT_EQ(drawn(), QStringList({"TREE:1 1-2-3", "CURVE:1 4-5"}));
    figures.ReverseFigure(*figures.figures().front());
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList({"CURVE:1 4-5", "KERB:1 3-2-1"}));
    EXPECT_FALSE(figures.Open(table(), figuresKey));
    EXPECT_EQ(drawn().size(), 2);
}

TEST_F(Figures, TakePointsWhereTheyBelongAndPassThemBy)
{
    put("7", 26, 1);
    const struct {
        const char *name, *line, *with, *without;
    } rows[] = {
        {"between", "1-2-3-4", "1-2-7-3-4", "1-2-3-4"},
        {"hung on the end", "1-2-3-4-7", "1-2-7-3-4", "1-2-3-4"},
        {"before the start", "3-4-5", "7-3-4-5", "3-4-5"},
        {"behind the end", "0-1-2", "0-1-2-7", "0-1-2"},
        {"a loop", "1-2-3-6-1", "1-2-7-3-6-1", "1-2-3-6-1"},
        {"where the loop ends", "7-3-6-2-7", "3-6-2-7-3", "3-6-2-3"},
        {"a smooth line", "1~2~3", "1~2~7~3", "1~2~3"},
        {"before a smooth line", "3~4~5", "7~3~4~5", "3~4~5"},
        {"before an arc", "3-(6-4", "7-3-(6-4", "3-(6-4"},
        {"beside an arc", "1-2-(6-3-4", "1-2-(6-3-7-4", "1-2-(6-3-4"},
        {"the end of an arc", "1-2-(6-7-4", "1-2-7-4", "1-2-4"},
    };
    for (int i = 0; i < 6; ++i)
        put(QString::number(i), i * 10, 0);
    put("6", 25, 100);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const int id = draw(row.line)->id;
        EXPECT_TRUE(figures.InsertPoint(*figures.FindFigureById(id), "7"));
        EXPECT_EQ(drawn(), QStringList(QString("KERB:1 ") + row.with));
        EXPECT_TRUE(figures.TakePointOut(*figures.FindFigureById(id), "7"));
        EXPECT_EQ(drawn(), QStringList(QString("KERB:1 ") + row.without));
        figures.DeleteFigure(*figures.FindFigureById(id));
    }
    // On a kerb of arcs, which would run back to its beginning.
    put("8", 32, 1.5);
    put("6", 35, 2);
    const figure_rec *kerb = draw("1-2-3-(6-4");
    EXPECT_FALSE(figures.InsertPoint(*kerb, "8"));
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3-(6-4"));
}

TEST_F(Figures, ABranchGetsTheCodeOfItsOwnPoints)
{
    const struct {
        const char *name, *main, *branch;
        QStringList recoded;
        const char *now;
        bool isAsked = false;
    } rows[] = {
        {"a branch", "1-2-3", "2-4-5", {"4", "5"}, "TREE:1 2-4-5"},
        {"with a single point", "1-2-3", "2-4", {"4"}, "TREE:1 2-4"},
        {"towards the main", "1-2-3", "4-5-2", {"4", "5"}, "TREE:1 4-5-2"},
        {"from its end", "1-2-3", "3-4-5", {"4", "5"}, "TREE:1 3-4-5"},
        {"not all of them", "1-2-3", "2-4-5", {"4"}, "KERB:2 2-4-5"},
        {"only where it begins", "1-2-3", "2-4-5", {"2"}, "KERB:2 2-4-5", true},
        {"a corner of its own", "1-2-3", "4-5", {"4"}, "KERB:2 4-5"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        for (const char *name : {"1", "2", "3", "4", "5"})
            put(name, QString(name).toInt() * 10, 0);
        ASSERT_FALSE(changeCodes(points, {"1", "2", "3", "4", "5"}, "KERB"));
        draw(row.main);
        draw(row.branch);
        EXPECT_EQ(figures.movesWithCode(row.recoded, "TREE").empty(), !row.isAsked);
        ASSERT_FALSE(changeCodes(points, row.recoded, "TREE"));
        EXPECT_EQ(drawn(), QStringList({QString("KERB:1 ") + row.main, row.now}));
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
    }
}

// An office calls the pavers cobbles. They share two corners with the asphalt, and the kerb around them has a gully.
TEST_F(Figures, GoAlongWithTheCodeOfTheirOwnPoints)
{
    const struct {
        const char *name, *other, *line;
        QStringList recoded;
        const char *now;
    } rows[] = {
        {"shared corners", "1-2-3-4-1", "5-6-3-4-5", {"5", "6"}, "CURVE:1 5-6-3-4-5"},
        {"not closed", "1-2-3-4-1", "5-6-3-4", {"5", "6"}, "CURVE:1 5-6-3-4"},
        {"one of two", "1-2-3-4-1", "5-6-3-4-5", {"5"}, "TREE:1 5-6-3-4-5"},
        {"all corners", "1-2-3-4-1", "5-6-3-4-5", {"3", "4", "5", "6"}, "CURVE:1 5-6-3-4-5"},
        {"a gully amid it", "1-2", "5-6-3-7-8", {"5", "6", "7", "8"}, "CURVE:1 5-6-3-7-8"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        for (int i = 1; i <= 8; ++i)
            put(QString::number(i), i * 10, i % 2);
        ASSERT_FALSE(changeCodes(points, {"1", "2", "3", "4"}, "KERB"));
        ASSERT_FALSE(changeCodes(points, {"5", "6", "7", "8"}, "TREE"));
        draw(row.other);
        const int id = draw(row.line, "TREE")->id;
        EXPECT_EQ(std::ranges::count(figures.movesWithCode(row.recoded, "CURVE"), id, &CFigures::LineMove::from), 0);
        ASSERT_FALSE(changeCodes(points, row.recoded, "CURVE"));
        EXPECT_EQ(drawn().last(), row.now);
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, TakeAPointThatTheyWereMeasuredPast)
{
    for (int i = 1; i <= 5; ++i) {
        Pnt point(i * 10, i == 3);
        std::tie(point.name, point.code) = std::pair(QString::number(i), i == 3 || i == 5 ? "TREE" : "KERB");
        ASSERT_FALSE(
            points.AddOrReplacePoint({.record = point, .origin = PointOrigin::measuredAside(PointOrigin::OfGround)}));
    }
    const int id = draw("1-2-4")->id;
    EXPECT_EQ(figures.movesWithCode({"3"}, "KERB").size(), 1u);
    EXPECT_EQ(figures.movesWithCode({"5"}, "KERB").size(), 0u) << "it may be the next kerb";
    figures.SetActiveFigure(id);
    EXPECT_EQ(figures.movesWithCode({"5"}, "KERB").size(), 1u);
    EXPECT_EQ(figures.movesWithCode({"3", "5"}, "CURVE").size(), 0u);
}

TEST_F(Figures, AreWholeWhenAnInsertedPointIsTakenBack)
{
    const int id = draw("1-2-3-4")->id;
    figures.SetActiveFigure(id);
    const Pnt second = *points.pointRecord("2");
    put("5", second.x + 1, second.y, undefined, {DrawLine, id});
    ASSERT_TRUE(figures.InsertPoint(*figures.FindFigureById(id), "5"));
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-5-3-4"));
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3-4"));
    ASSERT_TRUE(figures.activeFigure());
    EXPECT_EQ(figures.activeFigure()->id, id);
}

TEST_F(Figures, RunBackToAForgottenPoint)
{
    const struct {
        const char *name;
        std::vector<PntXYZ> places;
        bool runsBack;
    } rows[] = {
        {"forgotten", {{0, 0}, {10, 0}, {30, 0}, {20, 0.2}}, true},
        {"forgotten at the start", {{0, 0}, {20, 0}, {30, 5}, {10, 0}}, true},
        {"straight on", {{0, 0}, {10, 0}, {20, 0}, {30, 0}}, false},
        {"a house", {{0, 0}, {10, 0}, {10, 8}, {0, 8}}, false},
        {"back at its first corner", {{0, 0}, {10, 0}, {10, 8}, {0, 8}, {0.01, 0}}, false},
        {"a wall", {{0, 0}, {10, 0}, {10, 0.3}, {0, 0.3}}, false},
        {"a wall, and a point on its other face", {{0, 0}, {10, 0}, {10, 0.3}, {6, 0.3}}, false},
        {"a longer one", {{0, 0}, {10, 0}, {20, 0}, {20, 0.3}, {14, 0.3}, {6, 0.3}}, false},
    };
    for (const auto &row : rows) {
        Path line;
        for (const PntXYZ &place : row.places)
            line.vertices.push_back({Pnt(place.x, place.y)});
        EXPECT_EQ(runsBack(line), row.runsBack) << row.name;
    }
}

TEST_F(Figures, LetACorrectedPointGoToTheLineOfItsCode)
{
    for (int i = 1; i <= 4; ++i) {
        put(QString("L%1").arg(i), i * 10, 0);
        put(QString("R%1").arg(i), i * 10, 5);
    }
    ASSERT_FALSE(changeCodes(points, {"L1", "L2", "L3", "L4", "R3"}, "KERB"));
    ASSERT_FALSE(changeCodes(points, {"R1", "R2", "R4"}, "TREE"));
    draw("L1-L2-L3-R3-L4");
    draw("R1-R2-R4", "TREE");
    const QStringList wrong = drawn();
    const auto correct = [this](const QStringList &names, const QString &code) {
        auto moves = figures.movesWithCode(names, code);
        const std::size_t count = moves.size();
        figures.MoveWhenStored(moves);
        EXPECT_FALSE(changeCodes(points, names, code));
        return count;
    };
    EXPECT_EQ(correct({"R3"}, "TREE"), 1u);
    const QStringList right{"KERB:1 L1-L2-L3-L4", "TREE:1 R1-R2-R3-R4"};
    EXPECT_EQ(drawn(), right);
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), wrong);
    // A line that was changed since keeps that.
    correct({"R3"}, "TREE");
    figures.TakePointOut(*figures.FindFigureById(1), "L2");
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList({"KERB:1 L1-R3-L3-L4", "TREE:1 R1-R2-R4"}));
    // There is no line with this code.
    EXPECT_EQ(correct({"R3"}, "CURVE"), 1u);
    EXPECT_EQ(drawn(), QStringList({"KERB:1 L1-L3-L4", "TREE:1 R1-R2-R4"}));
    // The whole line goes along, and nothing is to be asked.
    EXPECT_EQ(correct({"R1", "R2", "R4"}, "CURVE"), 0u);
    EXPECT_EQ(drawn(), QStringList({"KERB:1 L1-L3-L4", "CURVE:1 R1-R2-R4"}));
    // A typing mistake had begun a line of its own.
    put("L5", 50, 0);
    ASSERT_FALSE(changeCodes(points, {"L5"}, "TREE"));
    draw("L5", "TREE");
    EXPECT_EQ(correct({"L5"}, "KERB"), 1u);
    EXPECT_EQ(drawn().front(), "KERB:1 L1-L3-L4-L5");
    points.UndoLastPoint();
    EXPECT_EQ(drawn().size(), 3);
    // Another pipe begins before the valve that both have.
    for (int i = 1; i <= 5; ++i)
        put(QString("P%1").arg(i), i * 10, 100);
    ASSERT_FALSE(changeCodes(points, {"P1", "P2", "P3"}, "KERB"));
    ASSERT_FALSE(changeCodes(points, {"P4"}, "TREE"));
    ASSERT_FALSE(changeCodes(points, {"P5"}, "CURVE"));
    draw("P1-P2-P3-P4", "KERB");
    draw("P4-P5", "CURVE");
    const QStringList asMeasured = drawn();
    EXPECT_EQ(correct({"P3"}, "CURVE"), 1u);
    EXPECT_EQ(drawn().last(2), QStringList({"KERB:2 P1-P2", "CURVE:2 P3-P4-P5"}));
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), asMeasured);
    // The other edge of a path is nearer than the next point of its own.
    for (const int i : {1, 2, 3, 7, 4, 5, 6}) // the seventh is a tree
        put(QString("S%1").arg(i), i <= 3 ? i * 30 : (7 - i) * 30, i <= 3 ? 200 : 203);
    ASSERT_FALSE(changeCodes(points, {"S1", "S2", "S3", "S5", "S6"}, "KERB"));
    ASSERT_FALSE(changeCodes(points, {"S4"}, "TREE"));
    draw("S1-S2-S3");
    draw("S5-S6");
    draw("S4", "TREE");
    EXPECT_EQ(correct({"S4"}, "KERB"), 1u);
    EXPECT_TRUE(drawn().join(u'|').contains("S1-S2-S3|KERB:4 S4-S5-S6")) << drawn().join(u'|').toStdString();
}

TEST_F(Figures, TakeTheirPointsOneByOneInAnyOrder)
{
    // Three points of a kerb were called trees, at its start or amid it.
    const struct {
        std::vector<int> measured;
        const char *kerb, *right;
    } rows[] = {{{1, 2, 3, 4, 5}, "4-5", "KERB:1 1-2-3-4-5"}, {{8, 9, 1, 2, 3, 4}, "8-9-4", "KERB:1 8-9-1-2-3-4"},
        {{8, 9, 1, 2, 3}, "8-9", "KERB:1 8-9-1-2-3"}};
    for (const auto &row : rows) {
        QStringList order{"1", "2", "3"};
        do {
            for (const int i : row.measured) {
                Pnt point(i > 5 ? (i - 10) * 10 : i * 10, i % 2);
                std::tie(point.name, point.code) = std::pair(QString::number(i), i <= 3 ? "TREE" : "KERB");
                ASSERT_FALSE(points.AddOrReplacePoint(
                    {.record = point, .origin = PointOrigin::measuredAside(PointOrigin::OfGround)}));
            }
            draw(row.kerb);
            draw("1-2-3", "TREE");
            for (const QString &name : std::as_const(order)) {
                figures.MoveWhenStored(figures.movesWithCode({name}, "KERB"));
                ASSERT_FALSE(changeCodes(points, {name}, "KERB"));
            }
            EXPECT_EQ(drawn(), QStringList(row.right)) << order.join(u' ').toStdString();
            for (const int i : row.measured)
                ASSERT_TRUE(points.DeletePoint(QString::number(i), false));
        } while (std::ranges::next_permutation(order).found);
    }
}

TEST_F(Figures, TakeAPointBesideTheOneThatWasMeasuredNextToIt)
{
    // The fifth was measured before all others, and is about to leave the trees again.
    const std::pair<const char *, PntXYZ> measured[]
        = {{"5", {20, 50}}, {"6", {25, 60}}, {"1", {5, 10}}, {"2", {8, 20}}, {"3", {4, 30}}, {"7", {25, 70}}};
    for (const auto &[name, place] : measured) {
        Pnt point(place);
        std::tie(point.name, point.code) = std::pair(name, QString("167").contains(name) ? "KERB" : "TREE");
        ASSERT_FALSE(
            points.AddOrReplacePoint({.record = point, .origin = PointOrigin::measuredAside(PointOrigin::OfGround)}));
    }
    draw("3-2-5", "TREE");
    draw("1-7");
    figures.MoveWhenStored(figures.movesWithCode({"1"}, "TREE"));
    ASSERT_FALSE(changeCodes(points, {"1"}, "TREE"));
    EXPECT_EQ(drawn().front(), "TREE:1 3-2-1-5");
    // The second is back from the deleted ones, as if it had been measured last.
    const Pnt second = *points.pointRecord("2");
    ASSERT_TRUE(points.DeletePoint("2", false));
    while (!figures.figures().empty())
        figures.DeleteFigure(*figures.figures().front());
    ASSERT_FALSE(changeCodes(points, {"3"}, "KERB"));
    ASSERT_FALSE(
        points.AddOrReplacePoint({.record = second, .origin = PointOrigin::measuredAside(PointOrigin::OfGround)}));
    draw("1-2-5", "TREE");
    draw("3-6");
    figures.MoveWhenStored(figures.movesWithCode({"3"}, "TREE"));
    ASSERT_FALSE(changeCodes(points, {"3"}, "TREE"));
    EXPECT_EQ(drawn().front(), "TREE:1 1-2-3-5");
}

TEST_F(Figures, HaveTheirArcsAndLoopsAgainWhenAWrongCodeIsTakenBack)
{
    const auto give = [this](const char *name, const char *code) {
        figures.MoveWhenStored(figures.movesWithCode({name}, code));
        ASSERT_FALSE(changeCodes(points, {name}, code));
    };
    const std::pair<const char *, double> places[]
        = {{"1", 0}, {"2", 10}, {"3", 4}, {"4", 12}, {"5", 0}}; // by their northings
    for (const auto &[name, north] : places)
        put(name, 10 * QString(name).toInt(), north);
    ASSERT_FALSE(changeCodes(points, {"1", "2", "3", "4", "5"}, "KERB"));
    for (const char *line : {"1-2-(3-4-5", "1-2-3-4-1"}) {
        draw(line);
        const QStringList right = drawn();
        for (const char *name : {"2", "3", "4"}) {
            give(name, "TREE");
            const QStringList without = drawn();
            EXPECT_NE(without, right);
            give(name, "KERB");
            EXPECT_EQ(drawn(), right) << name;
            points.UndoLastPoint();
            EXPECT_EQ(drawn(), without) << name;
            give(name, "KERB");
        }
        figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, AreWholeOnceAllTheirPointsHaveAnotherCode)
{
    for (const char *name : {"1", "2", "3", "4", "5"})
        put(name, 10 * QString(name).toInt(), 0);
    for (const QStringList &order : {QStringList{"1", "2", "3", "4", "5"}, {"3", "5", "1", "4", "2"}}) {
        ASSERT_FALSE(changeCodes(points, order, "KERB"));
        figures.SetActiveFigure(draw("1-2-(3-4-5")->id);
        for (const QString &name : order) {
            figures.MoveWhenStored(figures.movesWithCode({name}, "TREE"));
            ASSERT_FALSE(changeCodes(points, {name}, "TREE"));
        }
        EXPECT_EQ(drawn(), QStringList("TREE:1 1-2-(3-4-5")) << order.first().toStdString();
        points.UndoLastPoint();
        EXPECT_TRUE(drawn().first().startsWith("KERB:1 ")) << "not all of them";
        figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, TheLineBeingMeasuredSurvivesUndo)
{
    put("1", 0, 0);
    figures.SetActiveFigure(draw("1")->id);
    const int id = figures.activeFigure()->id;
    for (int attempt = 0; attempt < 2; ++attempt) {
        put("2", 5, attempt, undefined, {DrawLine, id});
        EXPECT_EQ(drawn(), QStringList("KERB:1 1-2"));
        put("2", 6, attempt, undefined, {DrawLine, id}); // measured again
        EXPECT_EQ(drawn(), QStringList("KERB:1 1-2"));
        points.UndoLastPoint();
        points.UndoLastPoint();
        EXPECT_FALSE(points.PointExists("2"));
        EXPECT_EQ(drawn(), QStringList("KERB:1 1"));
        ASSERT_TRUE(figures.activeFigure());
    }
    // All that it had before was deleted.
    figures.SetActiveFigure(draw("6-7")->id);
    for (const char *name : {"8", "9"})
        put(name, 70, QString(name).toInt(), undefined, {DrawLine, figures.activeFigure()->id});
    ASSERT_FALSE(points.DeletePoints({"6", "7"}, points.raw().records()));
    points.UndoLastPoint();
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1"));
    // Out of the middle of the line being measured: its end goes on.
    draw("1-2-3-4-5");
    figures.SetActiveFigure(2);
    points.DeletePoint("3", false);
    EXPECT_EQ(written(*figures.activeFigure()), "KERB:3 4-5");
}

TEST_F(Figures, TheLineBeingMeasuredGoesOnWithoutAPointAndWhenItIsBack)
{
    const struct {
        const char *chain;
        QStringList deleted;
        const char *goesOn; // none: nothing is left of it
    } rows[] = {
        {"1-2-3-4", {"4"}, "KERB:1 1-2-3"},
        {"1-2-3-4", {"2"}, "KERB:2 3-4"},
        {"1-2-3-4", {"3"}, "KERB:2 4"}, // not from 2 to the next point
        {"1-2-(3-4", {"3"}, "KERB:2 4"},
        {"1-2", {"1"}, "KERB:1 2"},
        {"1", {"1"}, nullptr},
        {"1-2-3", {"1", "2", "3"}, nullptr},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(std::string(row.chain) + " without " + row.deleted.join(u' ').toStdString());
        for (const bool isEnded : {false, true}) {
            figures.SetActiveFigure(draw(row.chain)->id);
            const QStringList whole = drawn();
            ASSERT_FALSE(points.DeletePoints(row.deleted, points.raw().records()));
            EXPECT_EQ(figures.activeFigure() ? written(*figures.activeFigure()) : QString(), row.goesOn);
            if (isEnded)
                figures.SetActiveFigure(0);
            for (const QString &name : row.deleted)
                put(name, name.toInt() * 10, 0);
            figures.RejoinPoints(row.deleted);
            EXPECT_EQ(drawn(), whole);
            EXPECT_EQ(figures.activeFigure() ? written(*figures.activeFigure()) : QString(),
                isEnded ? QString() : whole.front());
            figures.DeleteFigure(*figures.figures().front());
        }
    }
}

TEST_F(Figures, AFailedStepLeavesThemAsTheyWere)
{
    figures.SetActiveFigure(draw("1-2-3-4-5")->id);
    draw("3-6");
    const QStringList before = drawn();
    // The table of points cannot take the step, after the figures have.
    struct Refusal : PointFollower {
        CFigures &figures;
        explicit Refusal(CFigures &figures) : figures(figures) { }
        std::optional<Failure> follow(const std::vector<PointNews> &news) override
        {
            EXPECT_FALSE(figures.follow(news));
            figures.takeBack();
            return Failure{"full"};
        }
        void takeBack() override { }
    } refusal(figures);
    points.setFollower(&refusal);
    EXPECT_TRUE(points.DeletePoints({"3", "1"}, points.raw().records()));
    EXPECT_EQ(drawn(), before);
    EXPECT_TRUE(points.RenamePoint("3", "7"));
    EXPECT_EQ(drawn(), before);
    EXPECT_TRUE(points.AddOrReplacePoint({.record =
                                              [] {
                                                  Pnt p(1, 1);
                                                  p.name = "9";
                                                  return p;
                                              }(),
        .origin = PointOrigin::typed(),
        .line = LineJoin{DrawLine, 1}}));
    EXPECT_EQ(drawn(), before);
    EXPECT_EQ(figures.activeFigure()->id, 1);
    const figure_rec &active = *figures.activeFigure();
    for (std::size_t i = 0; i < active.vertices.size(); ++i)
        EXPECT_EQ(model.scene().exists(active.items[i]), i + 1 < active.vertices.size());
}

// The program ends after the figures were written and before the points were.
TEST_F(Figures, LinesOutliveAnInterruptedStep)
{
    draw("1-2-3-4-5");
    draw("3-6");
    figures.SetActiveFigure(draw("8-9", "")->id);
    draw("9-(10-11");
    const QStringList before = drawn();
    struct Crash : PointFollower {
        Figures &test;
        explicit Crash(Figures &test) : test(test) { }
        std::optional<Failure> follow(const std::vector<PointNews> &news) override
        {
            EXPECT_FALSE(test.figures.follow(news));
            for (const char *ending : {".dbf", ".cpg", ".dbf.undo"}) {
                QFile::remove(test.folder.filePath(QString("crashed") + ending));
                EXPECT_TRUE(QFile::copy(test.folder.filePath(QString("p_figures") + ending),
                    test.folder.filePath(QString("crashed") + ending)));
            }
            test.figures.takeBack();
            return Failure{"crashed"};
        }
        void takeBack() override { }
    } crash(*this);
    points.setFollower(&crash);
    const auto afterwards = [&] {
        CFigures found(points, job, codes, model, answers);
        EXPECT_FALSE(found.Open(folder.filePath("crashed.dbf"), 0));
        EXPECT_FALSE(QFile::exists(folder.filePath("crashed.dbf.undo")));
        std::map<int, QString> texts;
        for (const auto &figure : found.figures())
            texts[figure->id] = written(*figure);
        QStringList result;
        for (const auto &[id, text] : texts)
            result << text;
        return result;
    };
    for (const char *name : {"3", "9", "11"}) {
        SCOPED_TRACE(name);
        EXPECT_TRUE(points.DeletePoints({name}, points.raw().records()));
        EXPECT_EQ(afterwards(), before);
        EXPECT_TRUE(points.RenamePoint(name, "7"));
        EXPECT_EQ(afterwards(), before);
    }
}

TEST_F(Figures, ReversedLinesKeepTheirShape)
{
    put("1", 0, 0), put("2", 10, 0), put("3", 20, 10), put("4", 30, 0), put("5", 40, 20), put("6", 50, 0);
    put("C", 60, 0), put("7", 70, 0);
    const figure_rec *figure = draw("1-2-(3-4~5~6->C-7");
    const double length = figures.GetFigureLength(figure, true);
    const auto middle = figures.PointAtDistance(figure, length - 5, 0);
    const FigureVertex start = figures.ReverseFigure(*figure, at(figure, 4));
    EXPECT_EQ(start->point.name, "5");
    EXPECT_EQ(drawn(), QStringList("KERB:1 7-<C-6~5~4-(3-2-1"));
    EXPECT_EQ(figure->id, 2);
    const auto same = figures.PointAtDistance(figure, 5, 0);
    EXPECT_NEAR(same->x, middle->x, 1e-9);
    EXPECT_NEAR(same->y, middle->y, 1e-9);
}

TEST_F(Figures, HaveFreeIds)
{
    for (int i = 0; i < 5; ++i)
        draw("1-2");
    figures.DeleteFigure(*figures.FindFigureById(4));
    EXPECT_EQ(figures.NextFreeFigureId(1), 4);
    EXPECT_EQ(figures.NextFreeFigureId(5), 6);
    EXPECT_EQ(figures.NextFreeFigureId(0), 4);
    EXPECT_EQ(figures.NextFreeFigureId(40000), 4);
    job.station.figure = CFigures::highestId;
    EXPECT_EQ(draw("1-2")->id, CFigures::highestId);
    EXPECT_EQ(figures.NextFreeFigureId(CFigures::highestId), 0);
    EXPECT_EQ(draw("1-2")->id, 4) << "there is room at the beginning";
}

TEST_F(Figures, CollectedChangesAreWrittenTogether)
{
    put("1", 0, 0), put("2", 1, 1), put("3", 2, 0);
    figures.SetRedraw(false);
    draw("1-2-3");
    const QByteArray before = [&] {
        QFile file(table());
        (void)file.open(QIODevice::ReadOnly);
        return file.readAll();
    }();
    EXPECT_FALSE(before.contains("KERB"));
    figures.MakeFigureSpline(*figures.FindFigureById(1));
    EXPECT_TRUE(figures.SetRedraw(true));
    EXPECT_EQ(drawn(), QStringList("KERB:1 1~2~3"));
}

// Closed formulas on a circle of radius 10 and a 3-4-5 triangle.
TEST_F(Figures, Geometry)
{
    constexpr double quarter = M_PI * 5;
    put("O", 0, 0, 1), put("N", 0, 10, 0), put("E", 10, 0, 8), put("S", 0, -10), put("W", -10, 0);
    put("NE", 6, 8); // on the circle also with the decimals of the point table
    const struct {
        const char *chain;
        double length, incoming;
    } rows[] = {
        {"N-E", std::sqrt(200.0), 135}, {"N-<O-E", quarter, 180}, // clockwise
        {"N->O-E", 3 * quarter, 0}, // the other way round
        {"N-(NE-E", quarter, 180}, {"N-(W-E", 3 * quarter, 0}, {"N-(O-S", 20, 180}, // in line
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.chain);
        const figure_rec *figure = draw(row.chain);
        EXPECT_NEAR(figures.GetSegmentLength(figure->first(), true), row.length, 1e-9);
        EXPECT_NEAR(std::remainder(figures.GetIncomingAzimuth(figure->last()) - row.incoming, 360), 0, 1e-7);
        if (row.length != 20 && figure->vertices.size() == 3) {
            EXPECT_NEAR(*figures.GetArcRadius(figure->first()), 10, 1e-9);
            EXPECT_NEAR(figures.GetSegmentLength(figure->first(), false), std::hypot(row.length, 8), 1e-9)
                << "up to the arc's end, not to its centre";
        }
    }
    const figure_rec *halfDisc = draw("N-<O-S-N");
    const auto area = figures.GetClosedArea(halfDisc);
    ASSERT_TRUE(area);
    EXPECT_NEAR(area->area, M_PI * 50, 1e-9);
    EXPECT_NEAR(area->perimeter, M_PI * 10 + 20, 1e-9);
    EXPECT_FALSE(figures.GetClosedArea(draw("N-E-S")));

    const figure_rec *bent = draw("W-O-N");
    const auto place = [&](double distance, double offset) {
        const PntXYZ p = figures.PointAtDistance(bent, distance, offset).value_or(PntXYZ());
        return std::pair(std::round(p.x * 1e6) / 1e6, std::round(p.y * 1e6) / 1e6);
    };
    EXPECT_EQ(place(4, 1), std::pair(-6.0, -1.0));
    EXPECT_EQ(place(25, 0), std::pair(0.0, 15.0)) << "beyond the end";
    EXPECT_EQ(place(-5, 0), std::pair(-15.0, 0.0));
}

TEST_F(Figures, PointsKnowWhetherTheyLieOnArcs)
{
    draw("1-2-(3-4~5");
    draw("5-6");
    figures.settle();
    QString curved;
    for (const CgPoint *point : points.collection()->points()) {
        if (point->getPointGeometry() == EnumPointGeometryType::curve)
            curved += point->getName();
    }
    EXPECT_EQ(curved, "3");
}

TEST_F(Figures, AHalfCircleTurnsAsBeforeWhenItsPointsAreMoved)
{
    constexpr double hair = 0.0004;
    put("S", 0, 10);
    put("C", hair, 0);
    put("E", 0, -10);
    put("F", 8, -6);
    const figure_rec *half = draw("S-<C-E"), *quarter = draw("S-<C-F");
    const auto turn = [](const figure_rec *line) { return line->geometry(0)->stacalc_getDir(); };
    const int before = turn(half);
    for (const double east : {-hair, hair, -0.3, 0.3, 0.0}) {
        SCOPED_TRACE(east);
        put("C", east, 0);
        EXPECT_EQ(turn(half), before);
        EXPECT_EQ(turn(quarter), 1);
        figures.close();
        ASSERT_FALSE(figures.Open(table(), figuresKey));
        half = figures.figures()[0].get();
        quarter = figures.figures()[1].get();
        EXPECT_EQ(turn(half), before) << "opened again";
    }
    put("F", -8, -6);
    EXPECT_EQ(turn(quarter), -1) << "the short way";
}

TEST_F(Figures, TellLongArcsFromShortOnes)
{
    const PntXYZ centre(0, 0), north(0, 1), south(0, -1), west(-1, 0), east(1, 0);
    EXPECT_FALSE(CFigures::TestArcTurn(north, centre, south, 0));
    EXPECT_TRUE(CFigures::TestArcTurn(north, centre, south, 1));
    EXPECT_TRUE(CFigures::TestArcTurn(north, centre, west, 0));
    EXPECT_FALSE(CFigures::TestArcTurn(north, centre, west, 1));
    EXPECT_FALSE(CFigures::TestArcTurn(north, centre, west, 2));
    EXPECT_FALSE(figures.IsArcCounterClockwise(north, centre, east, false));
    EXPECT_TRUE(figures.IsArcCounterClockwise(north, centre, east, true));
}

TEST_F(Figures, DescribeTheirSegments)
{
    put("1", 0, 0, 10), put("2", 0, 0.001, 11), put("3", 0, 100.001, 21);
    const figure_rec *figure = draw("1-2-3");
    EXPECT_FALSE(figures.GetSegmentInfoText(at(figure, 1)).contains('%')) << "a wall has no grade";
    const QString slope = figures.GetSegmentInfoText(at(figure, 2));
    EXPECT_TRUE(slope.contains("10.0%")) << qPrintable(slope);
    EXPECT_TRUE(slope.contains("100.499")) << qPrintable(slope);
    EXPECT_EQ(figures.GetSegmentInfoText(at(figure, 3)), "");
    put("4", 50000, 0), put("5", 50000, 40000), put("6", 0, 40000), put("7", 0, 0);
    const figure_rec *land = draw("7-4-5-6-7");
    const QString large = figures.GetSegmentInfoText(land->first());
    EXPECT_TRUE(large.contains("200000.0000 ha")) << qPrintable(large);
    EXPECT_FALSE(large.contains("m²")) << qPrintable(large);
    put("1a", 0, 0), put("2a", 50, 0), put("3a", 50, 40), put("4a", 0, 40);
    const figure_rec *plot = draw("1a-2a-3a-4a-1a");
    EXPECT_TRUE(figures.GetSegmentInfoText(plot->first()).contains("Area: 2000.00 m² (0.2000 ha)\nPerimeter: 180"));
    job.scale.dcalc_applyScaleFactor(true);
    job.scale.cogoCalc_setScaleFactor(0.9996);
    const QString onGround = figures.GetSegmentInfoText(plot->first());
    EXPECT_TRUE(onGround.contains("Area: 2001.60 m² (0.2002 ha)\nArea by coordinates: 2000.00 m² (0.2000 ha)\n"))
        << qPrintable(onGround);
    job.scale.cogoCalc_setScaleFactor(1);
    Path drawn = Path::of(*figure); // a line of a drawing
    for (PathVertex &vertex : drawn.vertices)
        vertex.point.name.clear();
    const auto ofDrawing = drawn.toFigure();
    const QString nameless = figures.GetSegmentInfoText(at(ofDrawing.get(), 2));
    EXPECT_TRUE(nameless.contains("100.499") && !nameless.contains(" from ")) << qPrintable(nameless);
    put("8", 0, 200, undefined);
    const QString unlevelled = figures.GetSegmentInfoText(draw("1-3-8")->first());
    EXPECT_TRUE(unlevelled.endsWith("Along the slope: heights are lacking")) << qPrintable(unlevelled);
}

TEST_F(Figures, AreWrittenAsChains)
{
    const auto chain = [&](const figure_rec *figure) {
        QByteArray xml;
        {
            FStream out(xml);
            figures.WriteChainElement(out, *figure);
        }
        return xml;
    };
    EXPECT_EQ(chain(draw("1-2-A&B")),
        "<Chain name=\"KERB1\" desc=\"KERB\" code=\"KERB\" DTMAttribute=\"ground\">1 2 A&amp;B</Chain>");
    EXPECT_EQ(
        chain(draw("1-2", "unknown")), "<Chain name=\"NODESC1\" code=\"NODESC\" DTMAttribute=\"ground\">1 2</Chain>");
    ASSERT_FALSE(
        points.EditPoints({"2"}, [](CgPointQM &point) { point.setDTMAttribute(EnumDTMAttributeType::donotinclude); }));
    EXPECT_TRUE(chain(draw("1-2")).contains("\"feature\"")) << "a pipe is no edge of the ground above it";
    EXPECT_TRUE(chain(draw("TP 7-7-TP_8-TP 8")).contains(">TP_7 7 TP_8 TP_8_<")) << "blanks part the points";
    points.collection()->setRules(&codes);
    codes.codeBeforeName = true;
    EXPECT_TRUE(chain(draw("1-2")).contains(">NODESC1 NODESC2<"));
}

TEST_F(Figures, ChainsRunAlongArcsAndNotThroughTheirCentres)
{
    put("S", 0, 10, 2);
    put("M", 0, 0);
    put("E", 10, 0, 4);
    const figure_rec *shortWay = draw("S-<M-E"), *longWay = draw("S->M-E"), *unfinished = draw("E-<M");
    QByteArray xml;
    {
        FStream out(xml);
        figures.WriteArcPoints(out);
        for (const figure_rec *figure : {shortWay, longWay, unfinished})
            figures.WriteChainElement(out, *figure);
    }
    for (const char *part : {"name=\"ARC1-2\" pointGeometry=\"curve\">7.07106781186", "name=\"ARC2-2\"",
             ">-7.07106781186", ">S ARC1-2 E<", ">S ARC2-2 E<", ">E<"})
        EXPECT_TRUE(xml.contains(part)) << part << " in " << xml.constData();

    draw("S-M-E");
    figures.matchPointGeometry();
    EXPECT_EQ(points.FindPoint("M")->getPointGeometry(), EnumPointGeometryType::point) << "a corner of the last line";
    const figure_rec *withoutEnd = draw("S-E-(M");
    xml.clear();
    {
        FStream out(xml);
        figures.WriteChainElement(out, *withoutEnd);
    }
    EXPECT_TRUE(xml.contains(">S E M<")) << xml.constData();
}

TEST_F(Figures, PointsThatComeLaterFindTheirLines)
{
    draw("1-2-3-4");
    draw("5-6");
    // Both tables as they were, but the points are gone and come back one by one.
    QFile::copy(table(), folder.filePath("old.dbf"));
    points.setFollower(nullptr);
    for (const char *name : {"2", "3", "5", "6"})
        points.DeletePoint(name, false);
    ASSERT_FALSE(figures.Open(folder.filePath("old.dbf"), figuresKey));
    points.setFollower(&figures);
    put("2", 7, 7);
    figures.settle();
    ASSERT_EQ(figures.GetFigureCount(), 1);
    EXPECT_EQ(written(*figures.FindFigureById(1)), "KERB:1 1-2-4");
    EXPECT_EQ(answers.told.size(), 1) << "the line work has lost more than an interrupted point";
    EXPECT_TRUE(QFile::exists(folder.filePath("old_before.dbf")));
    put("3", 0, 0); // another one
    figures.close();
    FigureDB file;
    ASSERT_FALSE(file.DBOpen(folder.filePath("old.dbf")));
    QStringList records;
    for (bool isThere = file.RecFirst(); isThere; isThere = file.RecNext())
        records
            << QStringLiteral("%1.%2 %3").arg(file.RecGet().figure).arg(file.RecGet().number).arg(file.RecGet().point);
    EXPECT_EQ(records, QStringList({"1.1 1", "1.2 2", "1.3 4"}));
}

} // namespace
