#include "coding/tests/codingfixture.h"
#include "job/points/codechange.h"

#include "datamodel/xml/fstream.h"

#include <sys/resource.h>

#include <cmath>
#include <csignal>

namespace {

struct Figures : testing::Test, Coding {
    FigureVertex at(const figure_rec *figure, int number) const { return figure->at(std::size_t(number) - 1); }
};

TEST_F(Figures, AreDrawnPointByPoint)
{
    draw("1-2-(3-4~5~6");
    draw("1-7");
    draw("8-<9-10", "TREE");
    EXPECT_EQ(drawn(), QStringList({"KERB:1 1-2-(3-4~5~6", "KERB:2 1-7", "TREE:1 8-<9-10"}));
    EXPECT_EQ(figures.GetFigureLabel(figures.FindFigureById(2)), "KERB:2");
    EXPECT_EQ(figures.GetFigureLabel(draw("5-6", {})), "No code:1");
    // The map item of a segment leads back to the vertex where the segment starts.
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

TEST_F(Figures, ALineClosesStraight)
{
    for (const auto &[line, closed] : {std::pair("1~2~3", "1~2~3-1"), {"1-2~3", "1-2~3-1"}, {"1~2~3~1", "1~2~3~1"},
             {"1~2-(3-4", "1~2-(3-4-1"}, {"1~2-(3", "1~2-(3-1"}}) {
        ASSERT_TRUE(figures.CloseFigure(*draw(line)));
        EXPECT_EQ(drawn(), QStringList(QString("KERB:1 ") + closed));
        figures.DeleteFigure(*figures.figures().front());
    }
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
    const std::pair<const char *, QStringList> wholeLines[]
        = {{"A-(M-E", {"E"}}, {"A-(M-E", {"M"}}, {"A-B-C", {"A", "C"}}, {"A-B-C", {"A", "B"}}, {"A-B", {"A"}}};
    for (const auto &[chain, deleted] : wholeLines) {
        SCOPED_TRACE(chain + deleted.join(u' ').toStdString());
        const int line = draw(chain)->id;
        EXPECT_TRUE(figures.warningOfDeletion(deleted).contains("deleted too"));
        ASSERT_FALSE(points.DeletePoints(deleted));
        EXPECT_FALSE(figures.FindFigureById(line));
    }
    figures.DeleteFigure(*figures.figures().back());
    ASSERT_FALSE(points.DeletePoints({"2", "5"}));
    const QStringList left("KERB:2 3-4");
    EXPECT_EQ(drawn(), left);
    put("5", 500, 500);
    EXPECT_EQ(drawn(), left) << "another point of that name";
    // Parts that the step splits off also lose the other deleted points.
    draw("A-B-C-D");
    ASSERT_FALSE(points.DeletePoints({"B", "C", "D"}));
    EXPECT_EQ(drawn(), left);
    draw("E-F-G-H-I-J-K-L");
    ASSERT_FALSE(points.DeletePoints({"G", "J"}));
    QStringList pieces = drawn();
    pieces.sort();
    EXPECT_EQ(pieces, QStringList({"KERB:2 3-4", "KERB:3 E-F", "KERB:4 H-I", "KERB:5 K-L"})) << "numbered as it ran";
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
    draw("4-5", "CURVE"); // these points have another code
    ASSERT_FALSE(changeCodes(points, {"1", "2", "3", "4", "5"}, "KERB"));
    ASSERT_FALSE(changeCodes(points, {"1", "2", "4", "5"}, "TREE"));
    EXPECT_EQ(drawn(), QStringList({"KERB:1 1-2-3", "CURVE:1 4-5"}));
    ASSERT_FALSE(changeCodes(points, {"3"}, "TREE"));
    EXPECT_EQ(drawn(), QStringList({"TREE:1 1-2-3", "CURVE:1 4-5"}));
    figures.ReverseFigure(*figures.figures().front());
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList({"CURVE:1 4-5", "TREE:1 3-2-1"})) << "another line by now";
    EXPECT_FALSE(figures.Open(table(), figuresKey));
    EXPECT_EQ(drawn().size(), 2);
}

TEST_F(Figures, RunThroughAPointBehindAnotherOneAndPassItBy)
{
    const struct {
        const char *name, *line;
        std::size_t after;
        const char *with, *without;
    } rows[] = {
        {"between", "1-2-3-4", 1, "1-2-7-3-4", "1-2-3-4"},
        {"behind the end", "0-1-2", 2, "0-1-2-7", "0-1-2"},
        {"a loop", "1-2-3-6-1", 3, "1-2-3-6-7-1", "1-2-3-6-1"},
        {"a smooth line", "1~2~3", 1, "1~2~7~3", "1~2~3"},
        {"beside an arc", "1-2-(6-3-4", 3, "1-2-(6-3-7-4", "1-2-(6-3-4"},
        {"on an arc", "1-2-(6-3-4", 1, "1-2-(6-3-4", "1-2-(6-3-4"},
        {"the centre of an arc", "1-2-(6-3-4", 2, "1-2-(6-3-4", "1-2-(6-3-4"},
    };
    for (int i = 0; i < 8; ++i)
        put(QString::number(i), i * 10, i == 6 ? 100 : 0);
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const int id = draw(row.line)->id;
        EXPECT_EQ(figures.InsertPoint(*figures.FindFigureById(id), "7", row.after), QString(row.with) != row.line);
        EXPECT_EQ(drawn(), QStringList(QString("KERB:1 ") + row.with));
        if (QString(row.with) != row.line)
            EXPECT_TRUE(figures.RemovePoint(*figures.FindFigureById(id), row.after + 1));
        EXPECT_EQ(drawn(), QStringList(QString("KERB:1 ") + row.without));
        figures.DeleteFigure(*figures.FindFigureById(id));
    }
}

TEST_F(Figures, LoseOnlyThePointThatIsTakenOut)
{
    const struct {
        const char *line;
        std::size_t index;
        QStringList left;
    } rows[] = {
        {"1-2-3-2-4", 3, {"KERB:1 1-2-3-4"}}, // there and back along a spur
        {"1-2-3-4-1", 0, {"KERB:1 2-3-4-2"}}, {"1-2-3-4-1", 2, {"KERB:1 1-2-4-1"}}, {"1-2-3-1", 0, {"KERB:1 2-3"}},
        {"1-(2-3", 0, {"KERB:1 2-3"}}, {"1-(2-3", 1, {"KERB:1 1-3"}}, {"1-(2-3", 2, {"KERB:1 1-2"}},
        {"1-2-(3-4-5", 3, {"KERB:1 1-2-3-5"}}, {"1-2-<3-4-5", 3, {"KERB:1 1-2-5"}},
        {"1-<2-3", 2, {}}, // the centre of an arc is not on the line
    };
    for (const auto &row : rows) {
        EXPECT_TRUE(figures.RemovePoint(*draw(row.line), row.index));
        EXPECT_EQ(drawn(), row.left) << row.line << ' ' << row.index;
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, AnArcIsWholeAgainWithoutThePointThatDividedIt)
{
    const auto putOnCircle = [this](const char *name, double azimuth) {
        put(name, 10 * std::sin(azimuth * M_PI / 180), 10 * std::cos(azimuth * M_PI / 180));
    };
    put("C", 0, 0);
    putOnCircle("S", 0);
    for (const auto &[middle, end, line] : {std::tuple(40, 90, "S-<C-M-<C-E"), {120, 240, "S-<C-M-<C-E"},
             {200, 300, "S->C-M-<C-E"}, {-100, -250, "S-<C-M-<C-E"}, {-60, -330, "S-<C-M->C-E"}}) {
        SCOPED_TRACE(end);
        putOnCircle("M", middle);
        putOnCircle("E", end);
        const figure_rec *arc = draw(line);
        EXPECT_TRUE(figures.RemovePoint(*arc, 2));
        EXPECT_EQ(arc->vertices.size(), 3u);
        EXPECT_NEAR(figures.GetFigureLength(arc, true), std::abs(end) * M_PI / 18, 1e-5);
        figures.DeleteFigure(*arc);
    }
}

TEST_F(Figures, AreWholeWhenAnInsertedPointIsTakenBack)
{
    const int id = draw("1-2-3-4")->id;
    figures.SetActiveFigure(id);
    put("5", 500, 500);
    ASSERT_TRUE(figures.InsertPoint(*figures.FindFigureById(id), "5", 1));
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-5-3-4"));
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("KERB:1 1-2-3-4"));
    ASSERT_TRUE(figures.activeFigure());
    EXPECT_EQ(figures.activeFigure()->id, id);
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
    // All points that the line had before the step were deleted.
    figures.SetActiveFigure(draw("6-7")->id);
    for (const char *name : {"8", "9"})
        put(name, 70, QString(name).toInt(), undefined, {DrawLine, figures.activeFigure()->id});
    ASSERT_FALSE(points.DeletePoints({"6", "7"}));
    points.UndoLastPoint();
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList({"KERB:1 1", "KERB:2 6-7-8"}));
    figures.DeleteFigure(*figures.FindFigureById(2));
    // If a point in the middle of the line being measured is deleted, the part with its end is continued.
    draw("1-2-3-4-5");
    figures.SetActiveFigure(2);
    points.DeletePoint("3", false);
    EXPECT_EQ(written(*figures.activeFigure()), "KERB:3 4-5");
    // That is also so if the point is the middle of an arc that has no end yet.
    figures.SetActiveFigure(draw("1-2-(6-7-(8")->id);
    points.DeletePoint("7", false);
    EXPECT_EQ(written(*figures.activeFigure()).section(' ', 1), "8");
    figures.SetActiveFigure(draw("9-(10")->id);
    points.DeletePoint("9", false);
    EXPECT_EQ(written(*figures.activeFigure()).section(' ', 1), "10");
}

TEST_F(Figures, KeepWhatWasJoinedSinceThePointThatIsUndone)
{
    put("7", 70, 0), put("8", 80, 0);
    const std::pair<std::function<bool(const figure_rec &)>, const char *> changes[] = {
        {[this](const figure_rec &line) { return figures.InsertPoint(line, "7", line.vertices.size() - 1); }, "1-2-7"},
        {[this](const figure_rec &line) {
             std::vector<std::unique_ptr<figure_rec>> more;
             more.push_back(CFigures::AllocFigure());
             more.front()->id = line.id;
             for (const char *name : {"7", "8"})
                 CFigures::NewVertex(*more.front(), *points.pointRecord(name), Straight);
             return !figures.StoreWithPoints({}, std::move(more));
         },
            "1-2-7-8"},
        {[this](const figure_rec &line) { return figures.CloseFigure(line); }, "1-2"}, // so that measuring can go on
    };
    for (const auto &[change, left] : changes) {
        figures.SetActiveFigure(draw("1")->id);
        for (const char *name : {"2", "3"})
            put(name, 10 * QString(name).toInt(), 5, undefined, {DrawLine, figures.activeFigure()->id});
        ASSERT_TRUE(change(*figures.activeFigure()));
        points.UndoLastPoint();
        EXPECT_EQ(drawn(), QStringList(QString("KERB:1 ") + left));
        points.UndoLastPoint();
        figures.DeleteFigure(*figures.figures().front());
    }
}

TEST_F(Figures, UndoGoesOnBehindADeletionThatStays)
{
    put("1", 0, 0);
    figures.SetActiveFigure(draw("1")->id);
    const auto measure = [this](const char *name) {
        put(name, 10 * QString(name).toInt(), 0, undefined, {DrawLine, figures.activeFigure()->id});
    };
    for (const char *name : {"2", "3", "4"})
        measure(name);
    ASSERT_FALSE(points.DeletePoints({"1", "2"}));
    measure("5");
    points.UndoLastPoint();
    points.UndoLastPoint();
    EXPECT_EQ(written(*figures.activeFigure()).section(' ', 1), "3");
}

TEST_F(Figures, AfterUndoOfADeletionTheSameLineGoesOn)
{
    for (const char *deleted : {"2", "4", "5"}) {
        figures.SetActiveFigure(draw("1-2-3-4-5")->id);
        const int id = figures.activeFigure()->id;
        ASSERT_TRUE(points.DeletePoint(deleted, false));
        points.UndoLastPoint();
        ASSERT_TRUE(figures.activeFigure()) << deleted;
        EXPECT_EQ(figures.activeFigure()->id, id);
        EXPECT_EQ(written(*figures.activeFigure()).section(' ', 1), "1-2-3-4-5");
        figures.DeleteFigure(*figures.activeFigure());
    }
}

TEST_F(Figures, ADeletedLineReturnsBesideOneThatWasJoinedSince)
{
    put("7", 70, 5), put("8", 80, 5);
    figures.SetActiveFigure(draw("1-2")->id);
    put("3", 30, 5, undefined, {DrawLine, figures.activeFigure()->id});
    ASSERT_FALSE(points.DeletePoints({"1", "2", "3"}));
    draw("7-8");
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList({"KERB:1 7-8", "KERB:2 1-2-3"}));
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList({"KERB:1 7-8", "KERB:2 1-2"}));
}

TEST_F(Figures, ALineThatWasOpenedSinceStaysOpen)
{
    const figure_rec *line = draw("1-2-3-1");
    for (const char *code : {"KERB", "TREE"})
        ASSERT_FALSE(changeCodes(points, {"1", "2", "3"}, code));
    ASSERT_TRUE(figures.RemoveSegment(at(line, 3)));
    points.UndoLastPoint();
    EXPECT_EQ(drawn(), QStringList("TREE:1 1-2-3"));
}

TEST_F(Figures, UndoLeavesHalfAnArcThoughTheLineWasChangedSince)
{
    for (const char *changed : {"", "1", "2"}) {
        figures.SetActiveFigure(draw("1-2-3-(4")->id);
        put("9", 70, 3, undefined, {DrawLine, figures.activeFigure()->id});
        if (*changed)
            ASSERT_FALSE(points.RenamePoint(changed, "new"));
        points.UndoLastPoint();
        EXPECT_EQ(written(*figures.activeFigure()).section('-', -2), "3-(4") << changed;
        if (*changed)
            ASSERT_FALSE(points.RenamePoint("new", changed));
        figures.DeleteFigure(*figures.activeFigure());
    }
}

TEST_F(Figures, AFailedStepLeavesThemAsTheyWere)
{
    figures.SetActiveFigure(draw("1-2-3-4-5")->id);
    draw("3-6");
    const QStringList before = drawn();
    // The figures take the step, but then the table of points refuses it.
    struct Refusal : PointListener {
        CFigures &figures;
        explicit Refusal(CFigures &figures) : figures(figures) { }
        std::optional<Failure> follow(const std::vector<PointEvent> &events) override
        {
            EXPECT_FALSE(figures.follow(events));
            figures.undo();
            return Failure{"full"};
        }
        void undo() override { }
    } refusal(figures);
    points.setListener(&refusal);
    EXPECT_TRUE(points.DeletePoints({"3", "1"}));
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

TEST_F(Figures, LinesOutliveARefusedDeletionThatTheTableCouldNotTakeBack)
{
    draw("1-2-3-4-5");
    const QStringList before = drawn();
    struct FullMedium : PointListener {
        CFigures &figures;
        explicit FullMedium(CFigures &figures) : figures(figures) { }
        std::optional<Failure> follow(const std::vector<PointEvent> &events) override
        {
            EXPECT_FALSE(figures.follow(events));
            rlimit old;
            getrlimit(RLIMIT_FSIZE, &old);
            const rlimit full{1, old.rlim_max};
            const auto handler = std::signal(SIGXFSZ, SIG_IGN);
            setrlimit(RLIMIT_FSIZE, &full);
            figures.undo();
            setrlimit(RLIMIT_FSIZE, &old);
            std::signal(SIGXFSZ, handler);
            return Failure{"full"};
        }
        void undo() override { }
    } medium(figures);
    points.setListener(&medium);
    EXPECT_TRUE(points.DeletePoints({"3"}));
    EXPECT_EQ(answers.told.size(), 1);
    ASSERT_TRUE(QFile::exists(table() + ".undo"));
    for (const char *ending : {".dbf", ".cpg", ".dbf.undo"})
        EXPECT_TRUE(
            QFile::copy(folder.filePath(QString("p_figures") + ending), folder.filePath(QString("next") + ending)));
    CFigures next(points, job, codes, model, answers);
    ASSERT_FALSE(next.Open(folder.filePath("next.dbf"), 0));
    ASSERT_EQ(next.GetFigureCount(), 1);
    EXPECT_EQ(written(*next.figures().front()), before.front());

    points.setListener(&figures);
    draw("6-7");
    EXPECT_EQ(drawn(), before + QStringList("KERB:2 6-7")) << "in the table, too";
    EXPECT_FALSE(QFile::exists(table() + ".undo"));
}

// The program ends after the figures were saved and before the points were.
TEST_F(Figures, LinesOutliveAnInterruptedStep)
{
    draw("1-2-3-4-5");
    draw("3-6");
    figures.SetActiveFigure(draw("8-9", "")->id);
    draw("9-(10-11");
    const QStringList before = drawn();
    struct Crash : PointListener {
        Figures &test;
        explicit Crash(Figures &test) : test(test) { }
        std::optional<Failure> follow(const std::vector<PointEvent> &events) override
        {
            EXPECT_FALSE(test.figures.follow(events));
            for (const char *ending : {".dbf", ".cpg", ".dbf.undo"}) {
                QFile::remove(test.folder.filePath(QString("crashed") + ending));
                EXPECT_TRUE(QFile::copy(test.folder.filePath(QString("p_figures") + ending),
                    test.folder.filePath(QString("crashed") + ending)));
            }
            test.figures.undo();
            return Failure{"crashed"};
        }
        void undo() override { }
    } crash(*this);
    points.setListener(&crash);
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
        EXPECT_TRUE(points.DeletePoints({name}));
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

// Expected values follow from closed formulas for a circle of radius 10 and a 3-4-5 triangle.
TEST_F(Figures, Geometry)
{
    constexpr double quarter = M_PI * 5;
    put("O", 0, 0, 1), put("N", 0, 10, 0), put("E", 10, 0, 8), put("S", 0, -10), put("W", -10, 0);
    put("NE", 6, 8); // on the circle even with the decimals of the point table
    const struct {
        const char *chain;
        double length, incoming;
    } rows[] = {
        {"N-E", std::sqrt(200.0), 135}, {"N-<O-E", quarter, 180}, // clockwise
        {"N->O-E", 3 * quarter, 0}, // the long way round
        {"N-(NE-E", quarter, 180}, {"N-(W-E", 3 * quarter, 0}, {"N-(O-S", 20, 180}, // three points on a line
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
    figures.finishOpening();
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
    Path drawn = Path::of(*figure); // like a line of a drawing, whose points have no names
    for (PathVertex &vertex : drawn.vertices)
        vertex.point.name.clear();
    const auto ofDrawing = drawn.toFigure();
    const QString nameless = figures.GetSegmentInfoText(at(ofDrawing.get(), 2));
    EXPECT_TRUE(nameless.contains("100.499") && !nameless.contains(" from ")) << qPrintable(nameless);
    put("8", 0, 200, undefined);
    const QString unlevelled = figures.GetSegmentInfoText(draw("1-3-8")->first());
    EXPECT_TRUE(unlevelled.endsWith("Along the slope: elevations missing")) << qPrintable(unlevelled);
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
    // Opens the figure table of before, while some of its points are gone and then come back one by one.
    QFile::copy(table(), folder.filePath("old.dbf"));
    points.setListener(nullptr);
    for (const char *name : {"2", "3", "5", "6"})
        points.DeletePoint(name, false);
    ASSERT_FALSE(figures.Open(folder.filePath("old.dbf"), figuresKey));
    points.setListener(&figures);
    put("2", 7, 7);
    figures.finishOpening();
    ASSERT_EQ(figures.GetFigureCount(), 1);
    EXPECT_EQ(written(*figures.FindFigureById(1)), "KERB:1 1-2-4");
    EXPECT_EQ(answers.told.size(), 1) << "the line work has lost more than an interrupted point";
    EXPECT_TRUE(QFile::exists(folder.filePath("old_before.dbf")));
    put("3", 0, 0); // a new point with the name of a deleted one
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
