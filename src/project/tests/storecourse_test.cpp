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
    TakenName settleTakenName(const QString &question, const QString &freeName) override
    {
        log << question + " [" + freeName + ']';
        return taken;
    }
    bool isCodeMeant(const QString &code) override { return code != "TREEE" || answer("code?", yes); }
    void tellCorrected(const std::optional<Failure> &failure) override
    {
        log << (failure ? failure->text : "corrected");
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
    EXPECT_EQ(desk.points.GetCount(), 1);
}

TEST_F(StoreCourses, PointsJoinTheActiveLineUnlessTheirPageSaysOtherwise)
{
    topo.SetDescription("KERB");
    topo.ToggleSelectionMode(DrawLine);
    const auto beside = [](StoreCourse &course) { course.toggleLine(DrawLine); };
    ASSERT_TRUE(measure() && measure("TREE", beside) && measure() && enter(PointOrigin::typed()) && measure("WALL"));
    EXPECT_EQ(lines(), "KERB:1 1-3-4-5");
    EXPECT_EQ(desk.points.FindPoint("3")->getCode(), "TREE") << "as the field has shown it";
    Pnt station(50, 50, 5);
    station.name = "STN"; // typed for a set-up
    StoreCourse course(desk, answers);
    course.begin(station, PointOrigin::typed(), PointEntry::KeepsNameAndCode);
    ASSERT_TRUE(course.store());
    EXPECT_EQ(lines(), "KERB:1 1-3-4-5");
}

TEST_F(StoreCourses, ATakenNameIsSettledBeforeAnythingIsStored)
{
    ASSERT_TRUE(measure("TREE"));
    const auto nameIt = [](StoreCourse &course) { course.enterName("1"); };
    EXPECT_FALSE(measure({}, nameIt));
    EXPECT_THAT(asked(), testing::HasSubstr("store the new one as 2? [2] | name"));
    EXPECT_EQ(desk.points.GetCount(), 1);
    answers.taken = StoreQuestions::FreeName;
    EXPECT_TRUE(measure({}, nameIt));
    EXPECT_TRUE(desk.points.PointExists("2"));
    answers.taken = StoreQuestions::Replace;
    EXPECT_TRUE(measure({}, nameIt));
    EXPECT_EQ(desk.points.FindPoint("1")->getNorthing(), north);
    EXPECT_EQ(desk.points.GetCount(), 2);
}

TEST_F(StoreCourses, TheCodeOfTheLastPointIsTheNextOneAlsoWhenItReplacesAnother)
{
    ASSERT_TRUE(measure("TREE") && measure("BUSH"));
    answers.taken = StoreQuestions::Replace;
    ASSERT_TRUE(measure("TREE", [](StoreCourse &course) { course.enterName("1"); }));
    EXPECT_EQ(topo.code(), "TREE");
}

TEST_F(StoreCourses, APlaceThatIsTypedOverAMeasurementHolds)
{
    const auto typeOver = [](StoreCourse &course) {
        course.writeRecords = [](RawWriter &records, const Pnt &point) {
            records.WriteSideshot(Pnt(0, 0, 0), point, {0, 90, 50, 1.5});
        };
        course.entry.attributes.role = EnumSurveyRoleType::userEnteredPoint;
        course.entry.point.x = 77;
    };
    ASSERT_TRUE(measure("TREE", typeOver));
    ASSERT_FALSE(project.recompute());
    EXPECT_EQ(desk.points.pointRecord("1")->x, 77);
    EXPECT_EQ(desk.points.FindPoint("1")->getRole(), EnumSurveyRoleType::userEnteredPoint);
}

TEST_F(StoreCourses, PointsOfALineThatAreMeasuredAgainStayInIt)
{
    topo.ToggleSelectionMode(DrawLine);
    for (int corner = 0; corner < 3; ++corner)
        ASSERT_TRUE(measure("KERB"));
    EXPECT_EQ(lines(), "KERB:1 1-2-3");
    answers.taken = StoreQuestions::Replace;
    ASSERT_TRUE(measure("KERB", [](StoreCourse &course) { course.enterName("2"); }));
    EXPECT_EQ(lines(), "KERB:1 1-2-3");
}

TEST_F(StoreCourses, WhatWasMeasuredFromATypedPointFollowsItsCorrection)
{
    ASSERT_TRUE(enter(PointOrigin::typed(), [](StoreCourse &course) { course.enterName("S"); }));
    const Pnt station = *desk.points.pointRecord("S");
    RawRecords records = desk.points.raw().records();
    records.WriteHeights(1.5, 1.5, true);
    records.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    Pnt shot(station.x, station.y + 50, station.z);
    shot.name = "shot";
    records.WriteSideshot(station, shot, {0, 90, 50, 1.5});
    ASSERT_FALSE(desk.points.AddOrReplacePoint({.record = shot, .origin = measured}, records));
    answers.taken = StoreQuestions::Replace;
    ASSERT_TRUE(enter(PointOrigin::typed(), [&station](StoreCourse &course) { // as the screen may have shown it
        course.enterName("S");
        static_cast<PntXYZ &>(course.entry.point) = {station.x + 0.0003, station.y, station.z - 0.0003};
    }));
    asked();
    ASSERT_TRUE(correct("S", [](StoreCourse &course) { course.entry.point.x += 2; }));
    EXPECT_EQ(asked(), "corrected");
    EXPECT_EQ(project.recomputed().moved, QStringList({"S", "shot"}));
    EXPECT_NEAR(desk.points.pointRecord("shot")->x, shot.x + 2, 0.001);
    openAgain();
    EXPECT_NEAR(desk.points.pointRecord("shot")->x, shot.x + 2, 0.001);
}
