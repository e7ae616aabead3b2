#include "project/storecourse.h"

#include "job/jobstate.h"
#include "project/tests/openproject.h"

namespace {

/// The surveyor answers as the test says, and remembers what he was asked.
struct StoreAnswers : StoreQuestions {
    TakenName taken = OtherName;
    bool yes = true, closes = false;
    WayOfLine way = RunsPast;
    QStringList log;

    bool answer(const QString &question, bool isYes)
    {
        log << question;
        return isYes;
    }
    void refuse(Field field, const QString &why) override
    {
        log << QStringList{"stays", "place", "name", "code"}[field] + (why.isEmpty() ? "" : ": " + why);
    }
    TakenName settleTakenName(const QString &question, const QString &freeName) override
    {
        log << question + " [" + freeName + ']';
        return taken;
    }
    bool isCodeMeant(const QString &code) override { return code != "TREEE" || answer("code?", yes); }
    PlaceChange changesPlace(const QString &question, const Pnt &, bool) override
    {
        return answer(question, yes) ? MovesAlone : StaysThere;
    }
    bool goesOn(const OpenLine &line) override { return answer(line.question, yes); }
    bool closesLine(const QString &question) override { return answer(question, closes); }
    bool isOnlyAgain(const QString &question) override { return answer(question, yes); }
    WayOfLine wayOfLine(const QString &question, bool) override
    {
        log << question;
        return way;
    }
    bool leavesLines(const QString &question, bool) override { return answer(question, yes); }
};

struct StoreCourses : testing::Test, ProjectWithSystem {
    StoreDesk desk{project, coding, coordSys};
    StoreAnswers answers;
    TopoState &topo = coding.topo();
    CFigures &figures = coding.figures();
    const PointOrigin measured = PointOrigin::measured(PointOrigin::OfGround);
    int north = 0;

    StoreCourses()
    {
        for (const char *code : {"KERB", "TREE", "WALL", "CREEK"})
            EXPECT_FALSE(coding.codes().addToList(code));
    }
    std::string asked() { return std::exchange(answers.log, {}).join(" | ").toStdString(); }
    using Entry = std::function<void(StoreCourse &)>;
    bool enter(const PointOrigin &origin, const Entry &entry = {})
    {
        StoreCourse course(desk, answers);
        if (!origin.isStoredPoint() && origin.role() == EnumSurveyRoleType::measured)
            course.measuredWith = InstrumentKind::GnssRover;
        course.begin(Pnt(10, ++north, 5), origin);
        if (entry)
            entry(course);
        return course.store();
    }
    bool measure(const QString &code = {}, const Entry &entry = {})
    {
        return enter(measured, [&](StoreCourse &course) {
            if (!code.isEmpty())
                course.enterCode(code);
            if (entry)
                entry(course);
        });
    }
    bool correct(const QString &name, const Entry &entry)
    {
        StoreCourse course(desk, answers);
        course.isNewPoint = false;
        course.mayRename = true;
        course.begin(*desk.points.pointRecord(name), PointOrigin::asBefore());
        entry(course);
        return course.store();
    }
    void openAgain()
    {
        project.OnCloseDocument();
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject())) << qPrintable(surveyor.told.join('\n'));
    }
    std::string lines() const
    {
        QStringList all;
        for (const auto &line : figures.figures()) {
            QStringList names;
            for (const PathVertex &vertex : line->vertices)
                names << vertex.point.name;
            all << figures.GetFigureLabel(line.get()) + ' ' + names.join('-');
        }
        return all.join('|').toStdString();
    }
};

} // namespace

TEST_F(StoreCourses, ATakenNameIsSettledBeforeAnythingIsStored)
{
    ASSERT_TRUE(measure("TREE"));
    const auto nameIt = [](const char *name) { return [name](StoreCourse &course) { course.enterName(name); }; };
    EXPECT_FALSE(measure({}, nameIt("1")));
    EXPECT_EQ(asked(),
        "Point 1 exists. Replace it, or store the new one as 2?\n\nThe new one lies 1.000m from it, and 0.000m in "
        "height. [2] | name");
    EXPECT_EQ(desk.points.GetCount(), 1);
    answers.taken = StoreQuestions::FreeName;
    EXPECT_TRUE(measure({}, nameIt("1")));
    EXPECT_TRUE(desk.points.PointExists("2"));
    answers.taken = StoreQuestions::Replace;
    EXPECT_TRUE(measure({}, nameIt("1")));
    EXPECT_EQ(desk.points.FindPoint("1")->getNorthing(), north);
    EXPECT_EQ(desk.points.GetCount(), 2);
    EXPECT_FALSE(measure({}, nameIt("")));
    asked();
    for (const char *const question :
        {"would be lost", "0.000m in height. ["}) { // a stake may take another one's place
        ASSERT_TRUE(enter(PointOrigin::staked({}), nameIt("1")));
        EXPECT_THAT(asked(), testing::HasSubstr(question));
    }

    desk.names = {.allowsLetters = false, .lowest = 1, .highest = 9};
    asked();
    EXPECT_FALSE(measure({}, nameIt("A1")));
    EXPECT_THAT(asked(), testing::StartsWith("name: Point names are numbers"));
}

TEST_F(StoreCourses, AnotherThingUnderATakenNameDoesNotGetItsNoteUnasked)
{
    ASSERT_TRUE(measure("TREE:oak"));
    answers.taken = StoreQuestions::Replace;
    const auto measureAs1 = [this](const char *code) {
        return measure({}, [code](StoreCourse &course) {
            course.enterName("1");
            course.enterCode(code);
        });
    };
    ASSERT_TRUE(measureAs1("TREE"));
    EXPECT_THAT(asked(), testing::HasSubstr("Its note stays, and would belong to the new one: oak."));
    ASSERT_TRUE(measureAs1("TREE:elm"));
    EXPECT_THAT(asked(), testing::Not(testing::HasSubstr("note")));
    QFile photo(desk.points.files().photo("1"));
    ASSERT_TRUE(photo.open(QFile::WriteOnly));
    ASSERT_TRUE(measureAs1("TREE:elm"));
    EXPECT_THAT(asked(), testing::HasSubstr("Its photo or voice note stays"));
}

TEST_F(StoreCourses, AnOfficialPlaceWithoutAnElevationLeavesTheMeasuredOne)
{
    Pnt mark(0, 0, 40);
    mark.name = "A";
    ASSERT_FALSE(desk.points.AddOrReplacePoint({.record = mark, .origin = PointOrigin::typed()}));
    answers.taken = StoreQuestions::Replace;
    const PointOrigin computed = PointOrigin::computed({"A"}, PointOrigin::OfOther);
    const struct {
        const char *name;
        PointOrigin origin;
        double away, elevation, stored;
        const char *told;
    } rows[] = {
        {"typed", PointOrigin::typed(), 0.02, undefined, 5, "Its elevation stays: 5.000m."},
        {"computed", computed, 0.02, undefined, 5, "Its elevation stays: 5.000m."},
        {"with that of the point it is computed from", computed, 0.02, 40, 5, "Its elevation stays: 5.000m."},
        {"with one of its own", computed, 0.02, 41, 41, "and 36.000m in height."},
        {"typed with one", PointOrigin::typed(), 0.02, 40, 40, "and 35.000m in height."},
        {"another mark", PointOrigin::typed(), 2, undefined, undefined, "It has an elevation, 5.000m, and the new one"},
        {"measured from a station without one", measured, 0.02, undefined, undefined, "It has an elevation, 5.000m"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        ASSERT_TRUE(measure());
        const QString name = desk.points.lastStored();
        const double east = desk.points.FindPoint(name)->getEasting(), north = this->north;
        asked();
        StoreCourse course(desk, answers);
        if (row.origin.isMeasured())
            course.measuredWith = InstrumentKind::GnssRover;
        course.begin(Pnt(east + row.away, north, row.elevation), row.origin);
        course.enterName(name);
        ASSERT_TRUE(course.store());
        const CgPointQM &after = *desk.points.FindPoint(name);
        EXPECT_EQ(after.getEasting(), east + row.away);
        EXPECT_TRUE(after.getElevation() == row.stored || !(isDefined(after.getElevation()) || isDefined(row.stored)));
        EXPECT_THAT(asked(), testing::HasSubstr(row.told));
        if (row.stored == 5)
            EXPECT_EQ(after.getDTMAttribute(), EnumDTMAttributeType::determinebyfeature) << "it is ground still";
    }
}

TEST_F(StoreCourses, WhatIsWrongLeadsToItsField)
{
    EXPECT_FALSE(measure("A,B"));
    EXPECT_TRUE(asked().starts_with("code: "));
    EXPECT_FALSE(enter(PointOrigin::typed(), [](StoreCourse &course) { course.entry.point.x = undefined; }));
    EXPECT_TRUE(asked().starts_with("place: "));
    answers.yes = false;
    EXPECT_FALSE(measure("TREEE"));
    EXPECT_EQ(asked(), "code? | code");
    ASSERT_TRUE(measure("TREE:oak"));
    EXPECT_EQ(desk.points.FindPoint("1")->getNote(), "oak");
}

TEST_F(StoreCourses, APointJoinsTheLineThatThePageShows)
{
    topo.ToggleSelectionMode(DrawLine);
    const auto shows = [](int command, const char *words = "") {
        return [=](StoreCourse &course) {
            EXPECT_EQ(course.lineCommand(), command);
            EXPECT_EQ(course.wayOfLine().left(qsizetype(strlen(words))), words);
        };
    };
    const auto toggle = [](int command, const char *words = "") {
        return [=](StoreCourse &course) {
            course.toggleLine(command);
            EXPECT_EQ(course.wayOfLine().left(qsizetype(strlen(words))), words);
        };
    };
    EXPECT_TRUE(measure("KERB", shows(DrawLine))) << "it was switched on before the code was known";
    EXPECT_TRUE(measure({}, shows(DrawLine)));
    EXPECT_TRUE(measure("CREEK", [&](StoreCourse &course) {
        shows(DrawLine, "Joins the line KERB:1")(course);
        course.toggleLine(DrawLine);
        shows(NoLineCommand)(course);
    }));
    EXPECT_EQ(topo.code(), "KERB") << "the line goes on with the next point";
    EXPECT_EQ(asked(), "");
    EXPECT_TRUE(measure("TREE"));
    EXPECT_TRUE(asked().starts_with("The line KERB:1 is being measured, and this point has the code TREE."));
    EXPECT_TRUE(measure("TREE", shows(NoLineCommand))) << "as for the tree before";
    EXPECT_EQ(lines(), "KERB:1 1-2");

    topo.ToggleSelectionMode(DrawArcThrough);
    EXPECT_TRUE(measure({}, shows(DrawArcThrough, "Lies on the arc from 2")));
    EXPECT_TRUE(measure({}, shows(DrawLine, "Ends the arc through 6")));
    EXPECT_TRUE(measure("CREEK", toggle(DrawSpline, "Begins a new line CREEK")));
    EXPECT_TRUE(measure("KERB", shows(DrawLine, "Goes on with the line KERB:1")));
    EXPECT_EQ(asked(), "");
    answers.way = StoreQuestions::IsNewLine;
    EXPECT_TRUE(measure("WALL"));
    EXPECT_EQ(lines(), "KERB:1 1-2-6-7-9|CREEK:1 8|WALL:1 10");
    asked();

    for (const bool goesOn : {false, true}) {
        topo.SelectFigure(nullptr); // the wall is closed
        answers.yes = goesOn;
        EXPECT_TRUE(measure("KERB"));
        EXPECT_EQ(asked(), "The line KERB:1 was left open. Does it go on here?");
        EXPECT_EQ(topo.selectionMode(), goesOn ? int(DrawLine) : int(NoLineCommand));
    }
    EXPECT_EQ(lines(), "KERB:1 1-2-6-7-9-12|CREEK:1 8|WALL:1 10");
}

TEST_F(StoreCourses, SwitchedOffAndOnAgainTheLineBeginsAnewAndThePageSaysSo)
{
    const auto toggle = [this](int times, const char *words) {
        return measure("KERB", [=](StoreCourse &course) {
            for (int i = 0; i < times; ++i)
                course.toggleLine(DrawLine);
            EXPECT_EQ(course.wayOfLine().toStdString(), words);
        });
    };
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(toggle(0, "") && toggle(0, ""));
    ASSERT_TRUE(toggle(4, "")) << "a slip that was put right";
    ASSERT_TRUE(toggle(1, "")) << "beside it";
    ASSERT_TRUE(toggle(2, "Begins a new line KERB. To go on with KERB:1, switch the line off above, and on again."));
    ASSERT_TRUE(toggle(0, ""));
    EXPECT_EQ(lines(), "KERB:1 1-2-3|KERB:2 5-6");
}

TEST_F(StoreCourses, ALineThatIsMeasuredAgainIsTheSameLine)
{
    answers.taken = StoreQuestions::Replace;
    const auto measureAs = [this](const char *name, bool joins = true) {
        return measure("KERB", [=, this](StoreCourse &course) {
            course.enterName(name);
            if (joins && !course.lineCommand())
                course.toggleLine(DrawLine);
            asked();
        });
    };
    const auto isAsked = [this](const char *question) {
        const std::string all = asked();
        return all.find(question) != std::string::npos;
    };
    const char *const again = "KERB:1 runs through", *const open = "KERB:1 was left open";
    for (const char *name : {"1", "2", "3", "4"})
        ASSERT_TRUE(measureAs(name));
    for (const bool isOnInBar : {false, true}) {
        topo.SelectFigure(nullptr);
        topo.SetDescription("KERB");
        if (isOnInBar)
            topo.ToggleSelectionMode(DrawLine);
        for (const char *name : {"4", "1", "2"}) {
            ASSERT_TRUE(measureAs(name));
            EXPECT_EQ(isAsked(again), name[0] == '4') << name;
            EXPECT_EQ(lines(), "KERB:1 1-2-3-4");
        }
        EXPECT_EQ(figures.FindFigureById(1)->vertices[1].point.y, north);
    }
    ASSERT_TRUE(measureAs("5"));
    EXPECT_TRUE(isAsked(open));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4-5");
    ASSERT_TRUE(measureAs("2"));
    EXPECT_FALSE(isAsked(again)) << "it is the line that is being measured";

    // Beside another line, which goes on.
    topo.beginLine();
    ASSERT_TRUE(measureAs("6") && measureAs("7") && measureAs("3") && measureAs("4"));
    EXPECT_FALSE(isAsked(again));
    ASSERT_TRUE(measureAs("8") && measureAs("4"));
    EXPECT_TRUE(isAsked(again));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4-5|KERB:2 6-7-8");
    answers.yes = false; // it ends at a corner, or runs along an edge that both have
    topo.keepLine(2);
    ASSERT_TRUE(measureAs("9") && measureAs("4"));
    EXPECT_TRUE(isAsked(again));
    ASSERT_TRUE(measureAs("3"));
    EXPECT_FALSE(isAsked(again));
    topo.beginLine();
    ASSERT_TRUE(measureAs("2") && measureAs("10"));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4-5|KERB:2 6-7-8-9-4-3|KERB:3 2-10");
    // The mean of two measurements needs both points, but the line only one corner.
    topo.keepLine(3);
    answers.taken = StoreQuestions::FreeName;
    ASSERT_TRUE(measure("KERB", [&](StoreCourse &course) {
        course.enterName("10");
        static_cast<PntXYZ &>(course.entry.point) = *desk.points.pointRecord("10");
    }));
    EXPECT_TRUE(desk.points.PointExists("11"));
    answers.taken = StoreQuestions::Replace;
    // The bar's line button was off, and the point beside it has another code.
    topo.SelectFigure(nullptr);
    answers.yes = true;
    ASSERT_TRUE(measureAs("1"));
    answers.yes = false;
    ASSERT_TRUE(measureAs("12", false));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4-5|KERB:2 6-7-8-9-4-3|KERB:3 2-10");
}

TEST_F(StoreCourses, ANewPointBesideACornerMeasuredAgainLiesThere)
{
    answers.taken = StoreQuestions::Replace;
    const auto measureAt = [this](const char *name, double y) {
        ASSERT_TRUE(measure("KERB", [=](StoreCourse &course) {
            course.entry.point.y = y;
            course.enterName(name);
            if (!course.lineCommand())
                course.toggleLine(DrawLine);
        }));
    };
    for (const double y : {1, 2, 3, 4})
        measureAt(qPrintable(QString::number(y)), 10 * y);
    topo.SelectFigure(nullptr);
    measureAt("2", 20.1);
    asked();
    measureAt("21", 23);
    EXPECT_THAT(asked(), testing::HasSubstr("Point 2 of the line KERB:1 was measured again"));
    measureAt("22", 26);
    desk.points.UndoLastPoint();
    measureAt("22", 26);
    measureAt("3", 30.1);
    EXPECT_THAT(asked(), testing::Not(testing::HasSubstr("KERB:1")));
    EXPECT_EQ(lines(), "KERB:1 1-2-21-22-3-4");
    measureAt("1", 10.1);
    measureAt("0", 5);
    measureAt("4", 40.1);
    measureAt("5", 50);
    measureAt("6", 60);
    EXPECT_EQ(lines(), "KERB:1 0-1-2-21-22-3-4-5-6");
    for (int taken = 0; taken < 7; ++taken)
        desk.points.UndoLastPoint();
    EXPECT_EQ(lines(), "KERB:1 1-2-21-3-4");

    ASSERT_TRUE(figures.CloseFigure(*figures.FindFigureById(1)));
    for (const double y : {33., 80.}) { // beside it, and the next house
        topo.SelectFigure(nullptr);
        measureAt("3", 30);
        asked();
        measureAt(y < 50 ? "31" : "51", y);
        EXPECT_EQ(asked().find("measured again just now") == std::string::npos, y > 50);
    }
    EXPECT_EQ(lines(), "KERB:1 1-2-21-3-31-4-1|KERB:2 51");
}

TEST_F(StoreCourses, APointMeasuredAgainKeepsItsCode)
{
    answers.taken = StoreQuestions::Replace;
    const auto beginLine = [this](const char *code) {
        topo.SelectFigure(nullptr);
        topo.chooseCode(code);
        topo.SetSelectionMode(DrawLine);
    };
    beginLine("KERB");
    ASSERT_TRUE(measure() && measure() && measure());
    const auto measureAs = [this](const char *name, const char *code = nullptr) {
        asked();
        EXPECT_TRUE(measure({}, [=](StoreCourse &course) {
            course.enterName(name);
            if (!code)
                return;
            course.noteCodeChosen();
            course.enterCode(code);
        }));
        return desk.points.FindPoint(name)->getCode().toStdString();
    };
    topo.SetSelectionMode(NoLineCommand);
    ASSERT_TRUE(measure("TREE"));
    EXPECT_EQ(measureAs("2"), "KERB") << "a tree was measured last";
    EXPECT_EQ(topo.code(), "TREE") << "and so is the next point";
    EXPECT_EQ(measureAs("2", "TREE"), "TREE");
    EXPECT_EQ(lines(), "KERB:1 1-3") << "he said so";
    // While another line is being measured.
    beginLine("WALL");
    ASSERT_TRUE(measure() && measure());
    EXPECT_EQ(measureAs("3"), "KERB");
    ASSERT_TRUE(measure());
    EXPECT_EQ(lines(), "KERB:1 1-3|WALL:1 5-6-7");
    // The right code for a whole line.
    beginLine("CREEK");
    EXPECT_EQ(measureAs("1") + measureAs("3"), "CREEKCREEK");
    EXPECT_EQ(lines(), "CREEK:1 1-3|WALL:1 5-6-7");
}

TEST_F(StoreCourses, ALineClosesWhereItBegan)
{
    answers.taken = StoreQuestions::Replace;
    const auto measureAs
        = [this](const char *name) { return measure("WALL", [name](StoreCourse &course) { course.enterName(name); }); };
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measureAs("1") && measureAs("2") && measureAs("1") && measureAs("3"));
    asked();
    for (const bool closes : {false, true}) {
        ASSERT_TRUE(measureAs("3"));
        answers.closes = closes;
        asked();
        ASSERT_TRUE(measureAs("1"));
        EXPECT_THAT(asked(), testing::HasSubstr("The line WALL:1 began at 1."));
        EXPECT_EQ(lines(), closes ? "WALL:1 1-2-3-1" : "WALL:1 1-2-3");
    }
    EXPECT_EQ(topo.selectionMode(), NoLineCommand) << "it was closed";
    ASSERT_TRUE(measureAs("4"));
    EXPECT_EQ(lines(), "WALL:1 1-2-3-1");
    // The last side is of the kind that the line buttons show.
    for (const int command : {DrawSpline, DrawLine}) {
        const std::string first = std::to_string(command), second = first + "b", third = first + "c";
        topo.SetSelectionMode(DrawSpline);
        ASSERT_TRUE(measureAs(first.c_str()) && measureAs(second.c_str()) && measureAs(third.c_str()));
        topo.SetSelectionMode(command);
        ASSERT_TRUE(measureAs(first.c_str()));
        const auto &closed = figures.figures().back()->vertices;
        ASSERT_EQ(closed.size(), 4u);
        EXPECT_EQ(closed.back().kind, command == DrawSpline ? SplineCurve : Straight);
    }
}

TEST_F(StoreCourses, TypedPointsOfALineAgain)
{
    answers.taken = StoreQuestions::Replace;
    const auto type = [this](const char *name, int toggled = 0) {
        return enter(PointOrigin::typed(), [=](StoreCourse &course) {
            course.enterName(name);
            course.enterCode("KERB");
            if (toggled)
                course.toggleLine(toggled);
        });
    };
    ASSERT_TRUE(type("1", DrawLine) && type("2") && type("3") && type("9", DrawLine));
    ASSERT_TRUE(type("4", DrawLine) && type("5") && type("2") && type("3") && type("6"));
    EXPECT_EQ(lines(), "KERB:1 1-2-3|KERB:2 4-5-6");
}

TEST_F(StoreCourses, LinesGoOnAsIfACorrectedCodeHadBeenRightAtOnce)
{
    const QStringList codes{"KERB", "KERB", "WALL", "WALL", "KERB", "KERB", "WALL"};
    const struct {
        int wrong; // this point
        const char *code; // was measured with this one
        StoreQuestions::WayOfLine way = StoreQuestions::IsNewLine; // that a line takes those of another code
    } rows[] = {{2, "TREE"}, {2, "WALL"}, {3, "KERB"}, {3, "TREE"}, {4, "KERB"}, {4, "CREEK"}, {5, "WALL"}, {6, "TREE"},
        {6, "CREEK", StoreQuestions::RunsPast}, {7, "KERB"}};
    int first = 1;
    for (const auto &row : rows) {
        SCOPED_TRACE(std::to_string(row.wrong) + " as " + row.code);
        while (!figures.figures().empty())
            ASSERT_TRUE(figures.DeleteFigure(*figures.figures().front()));
        topo.SelectFigure(nullptr);
        topo.ToggleSelectionMode(DrawLine);
        QHash<QString, QStringList> expected;
        QString before;
        for (const QString &code : codes) {
            const QString name = QString::number(first + expected["KERB"].size() + expected["WALL"].size());
            const bool isWrong = name.toInt() == first + row.wrong - 1;
            answers.way = isWrong ? row.way : StoreQuestions::IsNewLine;
            ASSERT_TRUE(measure(isWrong ? row.code : code == before ? QString() : code)); // typed where it changes
            answers.way = StoreQuestions::IsNewLine;
            const auto asMeasured = std::pair(lines(), topo.code());
            const auto correctIt = [&] { return correct(name, [&](StoreCourse &course) { course.enterCode(code); }); };
            if (isWrong) {
                ASSERT_TRUE(correctIt());
                desk.points.UndoLastPoint();
                EXPECT_EQ(std::pair(lines(), topo.code()), asMeasured);
                ASSERT_TRUE(correctIt());
            }
            EXPECT_EQ(topo.code(), code);
            expected[code] << name;
            before = code;
        }
        EXPECT_EQ(
            lines(), ("KERB:1 " + expected["KERB"].join('-') + "|WALL:1 " + expected["WALL"].join('-')).toStdString());
        first += int(codes.size());
    }
}

TEST_F(StoreCourses, ACorrectedCodeLeavesThePointOnTheArcThatItWasMeasuredFor)
{
    answers.way = StoreQuestions::IsNewLine;
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measure("KERB") && measure());
    topo.ToggleSelectionMode(DrawArcThrough);
    ASSERT_TRUE(measure("WALL") && correct("3", [](StoreCourse &course) { course.enterCode("KERB"); }) && measure());
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4");
    EXPECT_EQ(figures.figures().front()->vertices[2].kind, ArcThrough);
    EXPECT_EQ(figures.figures().front()->vertices[3].kind, Straight);
}

TEST_F(StoreCourses, AnArcIsForTheNextPointOfTwoLinesThatAreMeasuredInTurn)
{
    enum Order { ArcThenCode, ArcThenChosenCode, CodeThenArcOnPage, ArcOnPageThenCode };
    const auto corner = [this](const QString &code, Order order) {
        if (order == ArcThenCode || order == ArcThenChosenCode)
            topo.ToggleSelectionMode(DrawArcThrough);
        if (order == ArcThenChosenCode)
            topo.chooseCode(code);
        return enter(measured, [&](StoreCourse &course) {
            if (order == ArcOnPageThenCode)
                course.toggleLine(DrawArcThrough);
            course.enterCode(code);
            if (order == CodeThenArcOnPage) {
                EXPECT_TRUE(course.canDrawArc()) << "the arc of the other line has no end yet";
                course.toggleLine(DrawArcThrough);
            }
            EXPECT_EQ(course.lineCommand(), DrawArcThrough);
        });
    };
    topo.ToggleSelectionMode(DrawLine);
    answers.way = StoreQuestions::IsNewLine;
    ASSERT_TRUE(measure("KERB") && measure("WALL"));
    asked();
    QStringList kerb{"1"}, wall{"2"};
    for (const Order order : {ArcThenCode, ArcThenChosenCode, CodeThenArcOnPage, ArcOnPageThenCode}) {
        SCOPED_TRACE(order);
        const int first = desk.points.GetCount() + 1;
        ASSERT_TRUE(corner("KERB", order) && corner("WALL", CodeThenArcOnPage) && measure("KERB") && measure("WALL"));
        kerb << QString::number(first) << QString::number(first + 2);
        wall << QString::number(first + 1) << QString::number(first + 3);
        EXPECT_EQ(lines(), ("KERB:1 " + kerb.join('-') + "|WALL:1 " + wall.join('-')).toStdString());
        for (const auto &line : figures.figures()) {
            EXPECT_EQ(line->vertices[line->vertices.size() - 2].kind, ArcThrough);
            EXPECT_FALSE(isArcKind(line->vertices.back().kind));
        }
    }
    EXPECT_EQ(asked(), "");
    // Taken back, the arc is still for the next point.
    topo.ToggleSelectionMode(DrawArcThrough);
    ASSERT_TRUE(measure("KERB"));
    desk.points.UndoLastPoint();
    ASSERT_TRUE(measure("KERB"));
    EXPECT_EQ(figures.FindFigureById(1)->vertices.back().kind, ArcThrough);
}

TEST_F(StoreCourses, TypedPointsKeepTheirCodeAndTheirLine)
{
    const PointOrigin typed = PointOrigin::typed();
    const auto shows = [](const char *code, int command, const char *words = "") {
        return [=](StoreCourse &course) {
            EXPECT_EQ(course.code(), code);
            EXPECT_EQ(course.lineCommand(), command);
            EXPECT_EQ(course.wayOfLine().left(qsizetype(strlen(words))), words);
        };
    };
    const auto enterAs = [](const char *code, int toggled = 0) {
        return [=](StoreCourse &course) {
            course.enterCode(code);
            if (toggled)
                course.toggleLine(toggled);
        };
    };
    EXPECT_TRUE(enter(typed, enterAs("KERB", DrawLine)));
    EXPECT_TRUE(enter(typed, shows("KERB", DrawLine)));
    EXPECT_TRUE(enter(typed, shows("KERB", DrawLine)));
    EXPECT_EQ(lines(), "KERB:1 1-2-3");
    // A measured kerb is another one.
    EXPECT_EQ(topo.selectionMode(), NoLineCommand);
    topo.chooseCode("KERB");
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measure() && measure());
    EXPECT_TRUE(enter(typed, shows("KERB", DrawLine)));
    openAgain();
    EXPECT_TRUE(enter(typed, shows("KERB", DrawLine))) << "on the next day";
    desk.points.UndoLastPoint();
    EXPECT_TRUE(enter(typed, enterAs("TREE")));
    EXPECT_TRUE(enter(typed, shows("TREE", NoLineCommand))) << "while two lines are open";
    openAgain();
    topo.chooseCode("KERB");
    ASSERT_TRUE(measure());
    EXPECT_EQ(lines(), "KERB:1 1-2-3-6|KERB:2 4-5-9");
    EXPECT_TRUE(enter(typed, [&](StoreCourse &course) {
        course.enterCode("KERB");
        shows("KERB", DrawLine, "Goes on with the line KERB:1")(course);
        course.toggleLine(DrawArcThrough);
        shows("KERB", DrawArcThrough)(course);
    }));
    EXPECT_TRUE(enter(typed, shows("KERB", DrawLine, "Ends the arc through 10")));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-6-10-11|KERB:2 4-5-9");
    EXPECT_EQ(figures.FindFigureById(1)->vertices[4].kind, ArcThrough);
    desk.points.UndoLastPoint();
    EXPECT_TRUE(enter(typed, shows("KERB", DrawLine, "Ends the arc through 10"))) << "as before the one taken back";
    // Switched off, it stays off, and the next line is another one.
    EXPECT_TRUE(enter(typed, enterAs("KERB", DrawLine)));
    EXPECT_TRUE(enter(typed, shows("KERB", NoLineCommand)));
    EXPECT_TRUE(enter(typed, enterAs("KERB", DrawLine)));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-6-10-11|KERB:2 4-5-9|KERB:3 14");
    ASSERT_TRUE(measure());
    EXPECT_EQ(topo.figureText(), "KERB:2");
    EXPECT_EQ(asked(), "");
}

TEST_F(StoreCourses, ALineThatWasLeftMayGoOnOnAnotherDay)
{
    for (const char *code : {"WALL", "CREEK"}) {
        topo.chooseCode(code);
        topo.ToggleSelectionMode(DrawLine);
        ASSERT_TRUE(measure() && measure());
        topo.ToggleSelectionMode(DrawLine);
    }
    for (const int day : {1, 2, 3}) {
        SCOPED_TRACE(day);
        EXPECT_TRUE(measure("WALL", [](StoreCourse &course) { course.toggleLine(DrawLine); }));
        EXPECT_EQ(asked(), "The line WALL:1 was left open. Does it go on here?");
        topo.ToggleSelectionMode(DrawLine);
        openAgain();
        openAgain(); // and nothing is measured
    }
    answers.yes = false;
    EXPECT_TRUE(measure("WALL", [](StoreCourse &course) { course.toggleLine(DrawLine); }));
    EXPECT_EQ(lines(), "WALL:1 1-2-5-6-7|CREEK:1 3-4|WALL:2 8");
}

// After a wall, the kerb on the other side of the street.
TEST_F(StoreCourses, ALineThatWouldGoOnIsSwitchedOffAndOnForANewOne)
{
    const auto switchOffAndOn = [](const char *code) {
        return [code](StoreCourse &course) {
            course.enterCode(code);
            EXPECT_EQ(course.wayOfLine().left(19), "Goes on with the li") << code;
            course.toggleLine(DrawLine);
            EXPECT_EQ(course.wayOfLine(), "");
            course.toggleLine(DrawLine);
            EXPECT_EQ(course.wayOfLine().left(6), "Begins") << course.wayOfLine().toStdString();
        };
    };
    topo.SetDescription("KERB");
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measure() && measure());
    answers.way = StoreQuestions::IsNewLine;
    ASSERT_TRUE(measure("WALL"));
    asked();
    EXPECT_TRUE(measure("KERB", switchOffAndOn("KERB")));
    openAgain(); // while it was being drawn
    EXPECT_TRUE(measure("KERB", switchOffAndOn("KERB")));
    EXPECT_TRUE(measure());
    EXPECT_EQ(lines(), "KERB:1 1-2|WALL:1 3|KERB:2 4|KERB:3 5-6");
    EXPECT_EQ(asked(), "");
}

TEST_F(StoreCourses, ATypedPointBetweenMeasuredKerbsIsNone)
{
    topo.SetDescription("KERB");
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measure() && enter(PointOrigin::typed()) && measure());
    EXPECT_EQ(desk.points.FindPoint("2")->getCode(), "");
    EXPECT_EQ(lines(), "KERB:1 1-3");
    // Where no line is measured, codes are handed on both ways.
    topo.SetSelectionMode(NoLineCommand);
    topo.SetDescription("TREE");
    ASSERT_TRUE(enter(PointOrigin::typed()));
    EXPECT_EQ(desk.points.FindPoint("4")->getCode(), "TREE");
    const auto type = [this](const char *code, int toggled = 0) {
        return enter(PointOrigin::typed(), [=](StoreCourse &course) {
            course.enterCode(code);
            if (toggled)
                course.toggleLine(toggled);
        });
    };
    ASSERT_TRUE(type("WALL"));
    EXPECT_EQ(topo.code(), "WALL");
    // But not beside a typed line, which goes on.
    ASSERT_TRUE(type("KERB", DrawLine) && type("TREE") && type("KERB"));
    EXPECT_EQ(topo.code(), "WALL");
}

TEST_F(StoreCourses, ATraverseLegLeavesTheLineAndItsCode)
{
    topo.SetDescription("KERB");
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measure());
    StoreCourse leg(desk, answers);
    leg.begin(Pnt(20, 20, 5), measured);
    ASSERT_TRUE(leg.store(true));
    EXPECT_EQ(desk.points.FindPoint("2")->getCode(), "");
    EXPECT_EQ(lines(), "KERB:1 1");
    ASSERT_TRUE(measure());
    EXPECT_EQ(lines(), "KERB:1 1-3");
}

TEST_F(StoreCourses, ACorrectedPointTellsWhatRestsOnIt)
{
    ASSERT_TRUE(enter(PointOrigin::typed()));
    ASSERT_TRUE(enter(PointOrigin::computed({"1"}, PointOrigin::OfGround)));
    const auto move = [](StoreCourse &course) { course.entry.point.x += 1; };
    answers.yes = false;
    EXPECT_FALSE(correct("1", move));
    EXPECT_TRUE(asked().starts_with("Change the coordinates of 1?"));
    EXPECT_EQ(desk.points.FindPoint("1")->getEasting(), 10);
    answers.yes = true;
    EXPECT_TRUE(correct("1", move));
    EXPECT_EQ(desk.points.FindPoint("1")->getEasting(), 11);
    asked();
    const auto rename = [](StoreCourse &course) { course.enterName("2"); };
    EXPECT_FALSE(correct("1", rename));
    EXPECT_EQ(asked(), "name: There is a point 2 already.");
    EXPECT_TRUE(correct("1", [](StoreCourse &course) { course.enterName("7"); }));
    EXPECT_TRUE(desk.points.PointExists("7"));
}

TEST_F(StoreCourses, ADeletedCornerOfTheLineBeingMeasuredIsAskedForBeforeItJoinsBehindTheLastOne)
{
    const struct {
        const char *deleted;
        bool goesOnBefore, isSame, isAsked;
        const char *lines;
    } rows[] = {
        {"3", false, true, true, "KERB:1 1-2-3-4-5-6"},
        {"1", false, true, true, "KERB:1 1-2-3-4-5-6"},
        {"3", false, false, true, "KERB:1 1-2|KERB:2 4-5-3-6"},
        {"5", false, false, false, "KERB:1 1-2-3-4-5-6"},
        {"5", true, true, true, "KERB:1 1-2-3-4-7-6"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(std::string(row.deleted) + (row.isSame ? " again" : " is another one"));
        const auto measureAs = [&](const QString &name) {
            return measure("KERB", [&](StoreCourse &course) { course.enterName(name); });
        };
        topo.SetDescription("KERB");
        topo.SetSelectionMode(DrawLine);
        for (const char *name : {"1", "2", "3", "4", "5"})
            ASSERT_TRUE(measureAs(name));
        const std::vector<Pnt> former{*desk.points.pointRecord(row.deleted)};
        ASSERT_TRUE(desk.points.DeletePoint(row.deleted, false));
        ASSERT_TRUE(!row.goesOnBefore || measureAs("7"));
        surveyor.asked.clear();
        surveyor.told.clear();
        surveyor.yes = row.isSame;
        ASSERT_TRUE(measureAs(row.deleted));
        EXPECT_EQ(surveyor.told.size(), row.goesOnBefore) << "of the line as it is";
        EXPECT_EQ(figures.followAnew(former), "");
        EXPECT_EQ(surveyor.asked.size(), row.isAsked) << "once";
        ASSERT_TRUE(measureAs("6"));
        EXPECT_EQ(lines(), row.lines);
        surveyor.yes = true;
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
        topo.SetSelectionMode(NoLineCommand);
        ASSERT_FALSE(desk.points.DeletePoints({"1", "2", "3", "4", "5", "6"}, desk.points.raw().records()));
    }
}

TEST_F(StoreCourses, ADeletedCornerMeasuredAgainLetsItsLineGoOn)
{
    const auto measureAs = [&](const QString &name, const QString &code = "KERB") {
        return measure(code, [&](StoreCourse &course) { course.enterName(name); });
    };
    topo.SetDescription("KERB");
    topo.SetSelectionMode(DrawLine);
    for (const char *name : {"1", "2", "3", "4", "5"})
        ASSERT_TRUE(measureAs(name));
    ASSERT_TRUE(desk.points.DeletePoint("3", false));
    openAgain();
    ASSERT_TRUE(measureAs("3") && measureAs("6"));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4-5-6") << "it was interrupted";

    answers.way = StoreQuestions::IsNewLine;
    ASSERT_TRUE(measureAs("11", "WALL") && measureAs("12", "WALL"));
    ASSERT_TRUE(desk.points.DeletePoint("3", false));
    ASSERT_TRUE(measureAs("3"));
    desk.points.UndoLastPoint();
    ASSERT_TRUE(measureAs("3") && measureAs("13", "WALL") && measureAs("7"));
    EXPECT_EQ(lines(), "WALL:1 11-12-13|KERB:1 1-2-3-4-5-6-7") << "it was left for the wall";
}

TEST_F(StoreCourses, DeletedCornersGoBackIntoTheirLineWithLineOn)
{
    enum Next { Nothing, Begun }; // another line
    const struct {
        const char *name;
        bool isClosed;
        QStringList deleted;
        Next next;
        bool isSame;
        int asked;
        const char *lines;
    } rows[] = {
        {"a whole line", false, {"1", "2", "3", "4", "5"}, Nothing, true, 1, "KERB:1 1-2-3-4-5-11-12"},
        {"a whole outline", true, {"5", "4", "3", "2", "1"}, Nothing, true, 1, "KERB:1 5-4-3-2-1-11-12"},
        {"one", true, {"2"}, Nothing, true, 1, "KERB:1 1-2-3-4-5-1|KERB:2 11-12"},
        {"two beside each other", true, {"2", "3"}, Nothing, true, 2, "KERB:1 1-2-3-4-5-1|KERB:2 11-12"},
        {"two apart", true, {"2", "4"}, Nothing, true, 2, "KERB:1 1-2-3-4-5-1|KERB:2 11-12"},
        {"all but one", true, {"1", "2", "3", "4"}, Nothing, true, 4, "KERB:1 1-2-3-4-5-1|KERB:2 11-12"},
        {"another corner", true, {"2"}, Nothing, false, 1, "KERB:1 3-4-5-1|KERB:2 2-11-12"},
        {"of an open line", false, {"2"}, Nothing, true, 1, "KERB:1 1-2-3-4-5|KERB:2 11-12"},
        {"while another line is measured", true, {"2"}, Begun, true, 1, "KERB:2 21-22-11-12|KERB:1 1-2-3-4-5-1"},
        {"the same, of an open line", false, {"5", "1"}, Begun, true, 2, "KERB:2 21-22-11-12|KERB:1 1-2-3-4-5"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto measureAs = [&](const QString &name) {
            return measure("KERB", [&](StoreCourse &course) { course.enterName(name); });
        };
        topo.SetDescription("KERB");
        topo.SetSelectionMode(DrawLine);
        for (const char *name : {"1", "2", "3", "4", "5"})
            ASSERT_TRUE(measureAs(name));
        ASSERT_TRUE(!row.isClosed || figures.CloseFigure(*figures.activeFigure()));
        answers.yes = false; // what comes next lies beside the line
        topo.SelectFigure(nullptr);
        topo.SetSelectionMode(DrawLine);
        ASSERT_TRUE(row.next == Nothing || (measureAs("21") && measureAs("22")));
        for (const QString &name : row.deleted)
            ASSERT_TRUE(desk.points.DeletePoint(name, false));
        surveyor.asked.clear();
        asked();
        surveyor.yes = row.isSame;
        answers.yes = true;
        for (const QString &name : row.deleted) {
            ASSERT_TRUE(measureAs(name));
            EXPECT_EQ(figures.followAnew({*desk.points.pointRecord(name)}), "");
        }
        EXPECT_EQ(surveyor.asked.size(), row.asked);
        EXPECT_EQ(asked(), "") << "nothing else";
        answers.yes = false;
        ASSERT_TRUE(measureAs("11") && measureAs("12"));
        EXPECT_EQ(lines(), row.lines);
        surveyor.yes = answers.yes = true;
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
        topo.SetSelectionMode(NoLineCommand);
        for (const char *name : {"1", "2", "3", "4", "5", "11", "12", "21", "22"})
            desk.points.DeletePoint(name, false);
    }
}

TEST_F(StoreCourses, DeletedCornersComeBackAlsoWhenTheEndOfTheLineIsMeasuredFirst)
{
    for (const QStringList &deleted : {QStringList{"8", "6"}, {"8", "5"}, {"8", "3"}, {"8", "6", "2"}}) {
        SCOPED_TRACE(deleted.join(u' ').toStdString());
        const auto measureAs = [&](const QString &name) {
            return measure("KERB", [&](StoreCourse &course) { course.enterName(name); });
        };
        topo.SetDescription("KERB");
        topo.SetSelectionMode(DrawLine);
        ASSERT_TRUE(measureAs("1") && measureAs("2") && measureAs("3") && measureAs("4"));
        topo.beginLine();
        ASSERT_TRUE(measureAs("5") && measureAs("6") && measureAs("7") && measureAs("8"));
        ASSERT_FALSE(desk.points.DeletePoints(deleted, desk.points.raw().records()));
        asked();
        for (const QString &name : deleted)
            ASSERT_TRUE(measureAs(name));
        ASSERT_TRUE(measureAs("9"));
        EXPECT_EQ(asked(), "");
        QStringList found = QString::fromStdString(lines()).split(u'|');
        found.sort();
        EXPECT_EQ(found.join(u'|').toStdString(), "KERB:1 1-2-3-4|KERB:2 5-6-7-8-9");
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
        topo.SetSelectionMode(NoLineCommand);
        for (int i = 1; i < 10; ++i)
            desk.points.DeletePoint(QString::number(i), false);
    }
}

TEST_F(StoreCourses, ADeletedCornerIsAskedForBeforeALineThatWasLeftOpenGoesOn)
{
    const char *const whole = "KERB:1 1-2-3-4-5";
    const struct {
        const char *name, *deleted;
        int command; // with which the last but one was measured
        bool isSame, goesOn;
        int asked; // for the corner
        const char *lines;
        bool isNextBegun = false; // and waits for its first point
    } rows[] = {
        {"the first", "1", DrawLine, true, true, 1, whole},
        {"an inner one", "3", DrawLine, true, true, 1, whole},
        {"on an arc", "4", DrawArcThrough, true, true, 1, whole},
        {"an arc's end", "5", DrawArcThrough, true, true, 1, whole},
        {"the last", "5", DrawLine, true, true, 1, whole},
        {"another point, with which it goes on", "3", DrawLine, false, true, 1, "KERB:1 1-2|KERB:2 4-5-3"},
        {"another point beside it", "3", DrawLine, false, false, 1, "KERB:1 1-2|KERB:2 4-5"},
        {"beside a new line", "3", DrawLine, true, true, 1, "KERB:2 |KERB:1 1-2-3-4-5", true},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto measureAs = [&](const QString &name, const char *code = "KERB") {
            return measure(code, [&](StoreCourse &course) { course.enterName(name); });
        };
        topo.SetDescription("KERB");
        for (const char *name : {"1", "2", "3", "4", "5"}) {
            topo.SetSelectionMode(*name == '4' ? row.command : int(DrawLine));
            ASSERT_TRUE(measureAs(name));
        }
        topo.SetSelectionMode(NoLineCommand);
        ASSERT_TRUE(!row.isNextBegun || figures.BeginFigure("KERB", {}));
        topo.SetSelectionMode(NoLineCommand);
        ASSERT_TRUE(measureAs("6", "TREE"));
        ASSERT_TRUE(desk.points.DeletePoint(row.deleted, false));
        surveyor.asked.clear();
        asked();
        surveyor.yes = row.isSame;
        answers.yes = row.goesOn;
        ASSERT_TRUE(measureAs(row.deleted));
        EXPECT_EQ(figures.followAnew({*desk.points.pointRecord(row.deleted)}), "");
        EXPECT_EQ(surveyor.asked.size(), row.asked);
        EXPECT_EQ(asked().empty(), row.isSame && row.asked) << "whether the line goes on";
        EXPECT_EQ(lines(), row.lines);
        surveyor.yes = answers.yes = true;
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
        topo.SetSelectionMode(NoLineCommand);
        for (const char *name : {"1", "2", "3", "4", "5", "6"})
            desk.points.DeletePoint(name, false);
    }
}

TEST_F(StoreCourses, AfterItsCornersWereMeasuredAgainALineThatWasLeftMayGoOn)
{
    const std::string open = "The line KERB:1 was left open. Does it go on here?";
    const struct {
        const char *name;
        bool hasTree; // behind it
        QStringList deleted, again;
        bool isOn; // the next point is measured with the line on
        std::string asked;
    } rows[] = {
        {"none", false, {}, {}, true, ""},
        {"an inner one", true, {"2"}, {"2"}, true, open},
        {"the last one", true, {"4"}, {"4"}, true, open},
        {"both", true, {"4", "3"}, {"4", "3"}, true, open},
        {"replaced", true, {}, {"2"}, true, open},
        {"only for that", false, {"2"}, {"2"}, true, open},
        {"only for that, replaced", false, {}, {"2"}, true, open},
        {"only for the last one", false, {"4"}, {"4"}, true, open},
        {"only for the last one, replaced", false, {}, {"4"}, true, open},
        {"with the line still off", true, {"2"}, {"2"}, false, open},
        {"a single kerb stone", false, {}, {"2"}, false, ""},
    };
    answers.taken = StoreQuestions::Replace;
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto measureAs = [&](const QString &name, const char *code = "KERB") {
            return measure(code, [&](StoreCourse &course) { course.enterName(name); });
        };
        topo.SetDescription("KERB");
        topo.SetSelectionMode(DrawLine);
        ASSERT_TRUE(measureAs("1") && measureAs("2") && measureAs("3") && measureAs("4"));
        topo.ToggleSelectionMode(DrawLine);
        ASSERT_TRUE(!row.hasTree || measureAs("6", "TREE"));
        for (const QString &name : row.deleted)
            ASSERT_TRUE(desk.points.DeletePoint(name, false));
        for (const QString &name : row.again) {
            ASSERT_TRUE(measureAs(name));
            EXPECT_EQ(figures.followAnew({*desk.points.pointRecord(name)}), "");
        }
        EXPECT_EQ(topo.selectionMode(), NoLineCommand);
        if (row.isOn)
            topo.ToggleSelectionMode(DrawLine);
        asked();
        ASSERT_TRUE(measureAs("5"));
        EXPECT_EQ(asked(), row.asked);
        EXPECT_EQ(
            lines(), row.asked.empty() ? row.isOn ? "KERB:1 1-2-3-4|KERB:2 5" : "KERB:1 1-2-3-4" : "KERB:1 1-2-3-4-5");
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
        topo.SetSelectionMode(NoLineCommand);
        for (const char *name : {"1", "2", "3", "4", "5", "6"})
            desk.points.DeletePoint(name, false);
    }
}

TEST_F(StoreCourses, ACodeBeginsItsNextLineAlsoAfterACornerWasMeasuredAgain)
{
    EXPECT_FALSE(coding.codes().automap().AddCode("FENCE")->SetConnect(true));
    const auto measureAs = [&](const QString &name, const char *code) {
        return measure(code, [&](StoreCourse &course) { course.enterName(name); });
    };
    topo.SetDescription("FENCE");
    for (const char *name : {"1", "2", "3", "4"})
        ASSERT_TRUE(measureAs(name, "FENCE"));
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measureAs("5", "TREE"));
    ASSERT_TRUE(desk.points.DeletePoint("3", false));
    ASSERT_TRUE(measureAs("3", "FENCE"));
    desk.points.UndoLastPoint();
    ASSERT_TRUE(measureAs("3", "FENCE") && measureAs("6", "TREE"));
    ASSERT_TRUE(desk.points.DeletePoint("4", false));
    ASSERT_TRUE(measureAs("4", "FENCE"));
    answers.yes = false;
    ASSERT_TRUE(measureAs("7", "FENCE") && measureAs("8", "FENCE"));
    EXPECT_EQ(lines(), "FENCE:1 1-2-3-4|FENCE:2 7-8");
}

TEST_F(StoreCourses, ALineThatWasLeftForACornerOfAnotherOneMayGoOn)
{
    const auto measureAs = [&](const QString &name, const char *code) {
        return measure(code, [&](StoreCourse &course) { course.enterName(name); });
    };
    for (const char *code : {"KERB", "WALL"}) {
        topo.SetDescription(code);
        topo.SetSelectionMode(DrawLine);
        for (int i = 0; i < 4; ++i)
            ASSERT_TRUE(measure(code));
        topo.ToggleSelectionMode(DrawLine);
    }
    ASSERT_TRUE(desk.points.DeletePoint("3", false));
    ASSERT_TRUE(measureAs("3", "KERB"));
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measureAs("9", "WALL"));
    EXPECT_EQ(asked(), "The line WALL:1 was left open. Does it go on here?");
    answers.taken = StoreQuestions::Replace;
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measureAs("2", "KERB"));
    topo.ToggleSelectionMode(DrawLine);
    asked();
    ASSERT_TRUE(measureAs("10", "WALL"));
    EXPECT_EQ(asked(), "The line WALL:1 was left open. Does it go on here?");
    ASSERT_TRUE(measureAs("10", "WALL")); // before the line ends there
    asked();
    topo.ToggleSelectionMode(DrawLine);
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measureAs("11", "WALL") && measureAs("12", "WALL"));
    EXPECT_EQ(asked(), "");
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(desk.points.DeletePoint("7", false) && measureAs("7", "WALL"));
    EXPECT_EQ(figures.followAnew({*desk.points.pointRecord("7")}), "");
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measureAs("13", "WALL"));
    EXPECT_EQ(asked(), "The line WALL:2 was left open. Does it go on here?");
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4|WALL:2 11-12-13|WALL:1 5-6-7-8-9-10");
    topo.ToggleSelectionMode(DrawLine);
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(measureAs("14", "WALL") && measureAs("15", "WALL"));
    topo.ToggleSelectionMode(DrawLine);
    ASSERT_TRUE(desk.points.DeletePoint("15", false) && measureAs("15", "WALL")); // without it there was no line
    EXPECT_EQ(figures.followAnew({*desk.points.pointRecord("15")}), "");
    topo.ToggleSelectionMode(DrawLine);
    asked();
    ASSERT_TRUE(measureAs("16", "WALL"));
    EXPECT_EQ(asked(), "The line WALL:3 was left open. Does it go on here?");
}

TEST_F(StoreCourses, EachLineThatWasLeftIsAskedForBeforeItGoesOnBesideAnother)
{
    const std::string ofEdge = "The line EDGE:1 was left open. Does it go on here?",
                      ofKerb = "The line KERB:1 was left open. Does it go on here?";
    const struct {
        const char *name;
        bool hasEdge, goesOn, takesBack; // the last point, after the line was switched off
        std::string asked;
        const char *lines;
    } rows[] = {
        {"the other side", true, false, false, ofEdge + " | " + ofKerb, "EDGE:1 1-3|KERB:1 2-4|EDGE:2 5-7|KERB:2 6-8"},
        {"the same side", true, true, false, ofEdge, "EDGE:1 1-3-5-7|KERB:1 2-4-6-8"},
        {"an edge on the other side alone", false, false, false, ofKerb, "KERB:1 1-2|EDGE:1 3-5|KERB:2 4-6"},
        {"switched off too early", true, false, true, "", "EDGE:1 1-3-5-7|KERB:1 2-4-6-8"},
    };
    answers.way = StoreQuestions::IsNewLine;
    for (const bool isChosenInBar : {false, true})
        for (const auto &row : rows) {
            SCOPED_TRACE(row.name + std::string(isChosenInBar ? ", in the bar" : ""));
            topo.SetDescription("KERB");
            topo.SetSelectionMode(DrawLine);
            for (const char *code : {"EDGE", "KERB", "EDGE", "KERB"})
                ASSERT_TRUE((!row.hasEdge && *code == 'E') || measure(code));
            topo.ToggleSelectionMode(DrawLine);
            asked();
            if (row.takesBack) {
                desk.points.UndoLastPoint();
                ASSERT_TRUE(measure("KERB"));
            } else {
                topo.ToggleSelectionMode(DrawLine);
            }
            answers.yes = row.goesOn;
            for (const char *code : {"EDGE", "KERB", "EDGE", "KERB"}) {
                if (isChosenInBar && *code == 'K')
                    topo.chooseCode(code);
                ASSERT_TRUE(measure(isChosenInBar && *code == 'K' ? "" : code));
            }
            EXPECT_EQ(asked(), row.asked);
            EXPECT_EQ(lines(), row.lines);
            answers.yes = true;
            while (!figures.figures().empty())
                figures.DeleteFigure(*figures.figures().front());
            topo.SetSelectionMode(NoLineCommand);
            for (int i = 1; i < 9; ++i)
                desk.points.DeletePoint(QString::number(i), false);
            topo.SetPointId("1");
        }
}

TEST_F(StoreCourses, TheLastCornerOfAnOutlineClosesItAgain)
{
    topo.SetDescription("KERB");
    topo.SetSelectionMode(DrawLine);
    for (int corner = 0; corner < 4; ++corner)
        ASSERT_TRUE(measure("KERB"));
    ASSERT_TRUE(figures.CloseFigure(*figures.activeFigure()));
    topo.SetSelectionMode(NoLineCommand);
    desk.points.UndoLastPoint();
    topo.SetSelectionMode(DrawLine);
    ASSERT_TRUE(measure("KERB"));
    answers.yes = false; // what comes next lies beside it
    ASSERT_TRUE(measure("KERB") && measure("KERB"));
    EXPECT_EQ(lines(), "KERB:1 1-2-3-4-1|KERB:2 5-6");
}

TEST_F(StoreCourses, CornersGoBackIntoAnOutlineWhileALineEndsAtIt)
{
    const char *const whole = "KERB:1 1-2-3-4-1|KERB:2 11-12-3-13";
    const struct {
        const char *name;
        QStringList deleted;
        bool isSame;
        const char *lines;
    } rows[] = {
        {"where it ends", {"3"}, true, whole},
        {"another point", {"3"}, false, "KERB:1 4-1-2|KERB:2 11-12-3-13"},
        {"beside that", {"2"}, true, whole},
        {"both", {"3", "2"}, true, whole},
        {"both, the other way round", {"2", "3"}, true, whole},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto measureAs = [&](const QString &name) {
            return measure("KERB", [&](StoreCourse &course) { course.enterName(name); });
        };
        topo.SetDescription("KERB");
        topo.SetSelectionMode(DrawLine);
        for (const char *name : {"1", "2", "3", "4"})
            ASSERT_TRUE(measureAs(name));
        ASSERT_TRUE(figures.CloseFigure(*figures.activeFigure()));
        topo.SelectFigure(nullptr);
        topo.SetSelectionMode(DrawLine);
        answers.yes = false; // it lies beside the outline
        ASSERT_TRUE(measureAs("11") && measureAs("12"));
        figures.AddPointToFigure(*desk.points.pointRecord("3"), DrawLine, nullptr, figures.activeFigure());
        ASSERT_FALSE(desk.points.DeletePoints(row.deleted, desk.points.raw().records()));
        surveyor.asked.clear();
        surveyor.yes = row.isSame;
        answers.yes = true;
        for (const QString &name : row.deleted) {
            ASSERT_TRUE(measureAs(name));
            EXPECT_EQ(figures.followAnew({*desk.points.pointRecord(name)}), "");
        }
        EXPECT_EQ(surveyor.asked.size(), row.deleted.size()) << "once for each";
        answers.yes = false;
        ASSERT_TRUE(measureAs("13"));
        QStringList found = QString::fromStdString(lines()).split(u'|');
        found.sort();
        EXPECT_EQ(found.join(u'|').toStdString(), row.lines);
        surveyor.yes = answers.yes = true;
        while (!figures.figures().empty())
            figures.DeleteFigure(*figures.figures().front());
        topo.SetSelectionMode(NoLineCommand);
        for (const char *name : {"1", "2", "3", "4", "11", "12", "13"})
            desk.points.DeletePoint(name, false);
    }
}
