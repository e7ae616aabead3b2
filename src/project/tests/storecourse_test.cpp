#include "project/storecourse.h"

#include "job/jobstate.h"
#include "project/tests/openproject.h"

namespace {

/// The surveyor answers as the test says, and remembers what he was asked.
struct StoreAnswers : StoreQuestions {
    TakenName taken = OtherName;
    bool yes = true;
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
    bool allowsLetters(const QString &) override { return answer("letters?", yes); }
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
    EXPECT_EQ(asked(), "letters? | name");
    EXPECT_TRUE(measure({}, nameIt("A1"))) << "allowed by now";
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
    surveyor.yes = false;
    EXPECT_FALSE(enter(PointOrigin::typed(), [](StoreCourse &course) { course.entry.point.x = 5e6; }));
    EXPECT_EQ(asked(), "place");
    EXPECT_EQ(desk.points.GetCount(), 1);
}

TEST_F(StoreCourses, PointsJoinTheActiveLineUnlessTheirPageSaysOtherwise)
{
    topo.SetDescription("KERB");
    topo.ToggleSelectionMode(DrawLine);
    const auto beside = [](StoreCourse &course) { course.toggleLine(DrawLine); };
    ASSERT_TRUE(measure() && measure("TREE", beside) && measure() && enter(PointOrigin::typed()) && measure("WALL"));
    EXPECT_EQ(lines(), "KERB:1 1-3-4-5");
    EXPECT_EQ(desk.points.FindPoint("3")->getCode(), "KERB");
    Pnt station(50, 50, 5);
    station.name = "STN"; // typed for a set-up
    StoreCourse course(desk, answers);
    course.begin(station, PointOrigin::typed(), PointEntry::KeepsNameAndCode);
    ASSERT_TRUE(course.store());
    EXPECT_EQ(lines(), "KERB:1 1-3-4-5");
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
