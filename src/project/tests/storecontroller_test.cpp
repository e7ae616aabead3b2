#include "project/storecontroller.h"

#include "job/jobstate.h"
#include "project/tests/openproject.h"

namespace {

/// Answers as the test says, and logs the questions.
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
    TakenName askAboutTakenName(const QString &question, const QString &freeName) override
    {
        log << question + " [" + freeName + ']';
        return taken;
    }
    bool confirmUnknownCode(const QString &code) override { return code != "TREEE" || answer("code?", yes); }
    void showCorrected(const std::optional<Failure> &failure) override
    {
        log << (failure ? failure->text : "corrected");
    }
};

struct StoreControllers : testing::Test, ProjectWithSystem {
    StoreContext context{project, coding, coordSys};
    StoreAnswers answers;
    TopoState &topo = coding.topo();
    CFigures &figures = coding.figures();
    const PointOrigin measured = PointOrigin::measured(PointOrigin::OnGround);
    int north = 0;

    StoreControllers()
    {
        for (const char *code : {"KERB", "TREE", "WALL", "CREEK"})
            EXPECT_FALSE(coding.codes().addToList(code));
    }
    std::string asked() { return std::exchange(answers.log, {}).join(" | ").toStdString(); }
    using Entry = std::function<void(StoreController &)>;
    bool enter(const PointOrigin &origin, const Entry &entry = {})
    {
        StoreController course(context, answers);
        if (!origin.isStoredPoint() && origin.role() == EnumSurveyRoleType::measured)
            course.measuredWith = InstrumentKind::GnssRover;
        course.begin(Pnt(10, ++north, 5), origin);
        if (entry)
            entry(course);
        return course.store();
    }
    bool measure(const QString &code = {}, const Entry &entry = {})
    {
        return enter(measured, [&](StoreController &course) {
            if (!code.isEmpty())
                course.enterCode(code);
            if (entry)
                entry(course);
        });
    }
    bool correct(const QString &name, const Entry &entry)
    {
        StoreController course(context, answers);
        course.isNewPoint = false;
        course.mayRename = true;
        course.begin(*context.points.pointRecord(name), PointOrigin::correction());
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

TEST_F(StoreControllers, WhatIsWrongLeadsToItsField)
{
    EXPECT_FALSE(measure("A,B"));
    EXPECT_TRUE(asked().starts_with("code: "));
    EXPECT_FALSE(enter(PointOrigin::typed(), [](StoreController &course) { course.entry.point.x = undefined; }));
    EXPECT_TRUE(asked().starts_with("place: "));
    answers.yes = false;
    EXPECT_FALSE(measure("TREEE"));
    EXPECT_EQ(asked(), "code? | code");
    ASSERT_TRUE(measure("TREE:oak"));
    EXPECT_EQ(context.points.FindPoint("1")->getNote(), "oak");
    EXPECT_EQ(context.points.GetCount(), 1);
}

TEST_F(StoreControllers, PointsJoinTheActiveLineUnlessTheirPageSaysOtherwise)
{
    topo.SetDescription("KERB");
    topo.ToggleSelectionMode(DrawLine);
    const auto beside = [](StoreController &course) { course.toggleLine(DrawLine); };
    ASSERT_TRUE(measure() && measure("TREE", beside) && measure() && enter(PointOrigin::typed()) && measure("WALL"));
    EXPECT_EQ(lines(), "KERB:1 1-3-4-5");
    EXPECT_EQ(context.points.FindPoint("3")->getCode(), "TREE") << "as the field has shown it";
    Pnt station(50, 50, 5);
    station.name = "STN"; // typed for a set-up
    StoreController course(context, answers);
    course.begin(station, PointOrigin::typed(), PointEntry::KeepsNameAndCode);
    ASSERT_TRUE(course.store());
    EXPECT_EQ(lines(), "KERB:1 1-3-4-5");
}

TEST_F(StoreControllers, ATakenNameIsSettledBeforeAnythingIsStored)
{
    ASSERT_TRUE(measure("TREE"));
    const auto nameIt = [](StoreController &course) { course.enterName("1"); };
    EXPECT_FALSE(measure({}, nameIt));
    EXPECT_THAT(asked(), testing::HasSubstr("store the new one as 2? [2] | name"));
    EXPECT_EQ(context.points.GetCount(), 1);
    answers.taken = StoreQuestions::FreeName;
    EXPECT_TRUE(measure({}, nameIt));
    EXPECT_TRUE(context.points.PointExists("2"));
    answers.taken = StoreQuestions::Replace;
    EXPECT_TRUE(measure({}, nameIt));
    EXPECT_EQ(context.points.FindPoint("1")->getNorthing(), north);
    EXPECT_EQ(context.points.GetCount(), 2);
}

TEST_F(StoreControllers, TheCodeOfTheLastPointIsTheNextOneAlsoWhenItReplacesAnother)
{
    ASSERT_TRUE(measure("TREE") && measure("BUSH"));
    answers.taken = StoreQuestions::Replace;
    ASSERT_TRUE(measure("TREE", [](StoreController &course) { course.enterName("1"); }));
    EXPECT_EQ(topo.code(), "TREE");
}

TEST_F(StoreControllers, APlaceThatIsTypedOverAMeasurementHolds)
{
    const auto typeOver = [](StoreController &course) {
        course.writeRecords = [](RawWriter &records, const Pnt &point) {
            records.WriteSideshot(Pnt(0, 0, 0), point, {0, 90, 50, 1.5});
        };
        course.entry.attributes.role = EnumSurveyRoleType::userEnteredPoint;
        course.entry.point.x = 77;
    };
    ASSERT_TRUE(measure("TREE", typeOver));
    ASSERT_FALSE(project.recompute());
    EXPECT_EQ(context.points.pointRecord("1")->x, 77);
    EXPECT_EQ(context.points.FindPoint("1")->getRole(), EnumSurveyRoleType::userEnteredPoint);
}

TEST_F(StoreControllers, PointsOfALineThatAreMeasuredAgainStayInIt)
{
    topo.ToggleSelectionMode(DrawLine);
    for (int corner = 0; corner < 3; ++corner)
        ASSERT_TRUE(measure("KERB"));
    EXPECT_EQ(lines(), "KERB:1 1-2-3");
    answers.taken = StoreQuestions::Replace;
    ASSERT_TRUE(measure("KERB", [](StoreController &course) { course.enterName("2"); }));
    EXPECT_EQ(lines(), "KERB:1 1-2-3");
}

TEST_F(StoreControllers, TheLineGoesOnAfterUndo)
{
    const struct {
        const char *what;
        std::function<void()> change;
        const char *undone, *next;
    } rows[] = {
        {"nothing", [] {}, "1-2", "1-2-3"},
        {"reversed", [&] { figures.ReverseFigure(*figures.activeFigure()); }, "2-1", "2-1-3"},
        {"a corner deleted", [&] { ASSERT_FALSE(context.points.DeletePoints({"2"})); }, "1-2-3", "1-2-3-4"},
        {"all deleted",
            [&] {
                ASSERT_FALSE(context.points.DeletePoints({"1", "2", "3"}));
            },
            "1-2-3", "1-2-3-4"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        topo.ToggleSelectionMode(DrawLine);
        ASSERT_TRUE(measure("KERB") && measure("KERB") && measure("KERB"));
        row.change();
        context.points.UndoLastPoint();
        EXPECT_EQ(lines(), std::string("KERB:1 ") + row.undone);
        ASSERT_TRUE(measure("KERB"));
        EXPECT_EQ(lines(), std::string("KERB:1 ") + row.next);
        topo.SetSelectionMode(NoLineCommand);
        while (const CgPointQM *point = context.points.FirstPoint())
            ASSERT_TRUE(context.points.DeletePoint(point->getName(), false));
        context.nextName.SetNextPointIdText("1");
    }
}

TEST_F(StoreControllers, ANoteInTheCodeOfAStoredPointIsKept)
{
    Pnt point = namedPoint("1", 5, 6, 7, "TREE:oak"); // as some files have it
    point.note = "hollow";
    store(point);
    ASSERT_TRUE(correct("1", [](StoreController &course) { course.entry.point.y += 2; }));
    const CgPointQM *stored = context.points.FindPoint("1");
    EXPECT_EQ(stored->getCode(), "TREE");
    EXPECT_EQ(stored->getNote(), "hollow oak");
}

TEST_F(StoreControllers, WhatWasMeasuredFromATypedPointFollowsItsCorrection)
{
    ASSERT_TRUE(enter(PointOrigin::typed(), [](StoreController &course) { course.enterName("S"); }));
    const Pnt station = *context.points.pointRecord("S");
    RawRecords records = context.points.raw().records();
    records.WriteHeights(1.5, 1.5, true);
    records.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    Pnt shot(station.x, station.y + 50, station.z);
    shot.name = "shot";
    records.WriteSideshot(station, shot, {0, 90, 50, 1.5});
    ASSERT_FALSE(context.points.AddOrReplacePoint({.record = shot, .origin = measured}, records));
    answers.taken = StoreQuestions::Replace;
    ASSERT_TRUE(enter(PointOrigin::typed(), [&station](StoreController &course) { // rounded, as from the screen
        course.enterName("S");
        static_cast<PntXYZ &>(course.entry.point) = {station.x + 0.0003, station.y, station.z - 0.0003};
    }));
    asked();
    ASSERT_TRUE(correct("S", [](StoreController &course) { course.entry.point.x += 2; }));
    EXPECT_EQ(asked(), "corrected");
    EXPECT_EQ(project.recomputed().moved, QStringList({"S", "shot"}));
    EXPECT_NEAR(context.points.pointRecord("shot")->x, shot.x + 2, 0.001);
    openAgain();
    EXPECT_NEAR(context.points.pointRecord("shot")->x, shot.x + 2, 0.001);
}
