#include "project/tests/projectfixture.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/reduction.h"
#include "job/replay/rawreplay.h"
#include "kit/geodesy/dictionary.h"
#include "project/baserecords.h"
#include "project/basischange.h"
#include "project/projectlist.h"
#include "text_app.h"
#include "text_coordsys.h"

#include <QCoreApplication>
#include <QRegularExpression>

namespace {

struct Session : testing::Test, Office {
    CQuillmarkDoc project{settings, settingsFile(), surveyor};

    void add(const QString &name, double east = 1, double north = 2)
    {
        const auto failure = project.points().AddOrReplacePoint(
            {.record = namedPoint(name, east, north, 3), .origin = PointOrigin::typed()});
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }
    /// Creates a raw data file in another folder, which the surveyor chooses at the next opening.
    void bringForeignRawFile(const QByteArray &records)
    {
        QFile foreign(folder.filePath("Job7.raw"));
        ASSERT_TRUE(foreign.open(QIODevice::WriteOnly));
        foreign.write(records);
        surveyor.review = [path = foreign.fileName()](ProjectFiles &files) {
            files.rawFile = path;
            files.points = ReplayMode::RecomputeMissing;
        };
    }
};

TEST_F(Session, AProjectIsCreatedWorkedInAndReopened)
{
    settings.defaults.angleUnit = unit::Gon;
    ASSERT_TRUE(project.CreateProject(folderOfProject())) << qPrintable(surveyor.told.join('\n'));
    EXPECT_EQ(project.place().name, "Job7");
    EXPECT_EQ(project.nextPointId().GetNextPointIdString(), "1");
    project.rawFile().WriteJob(true);
    add("100");
    add("101");
    project.settings().jobTexts[0] = "Ann, Bob";
    project.OnCloseDocument();
    EXPECT_FALSE(project.isOpen());
    EXPECT_EQ(read("Job7_automap.csv").left(9), "KEY,DESC ");

    ASSERT_TRUE(project.OnOpenDocument(folderOfProject() + '/'));
    EXPECT_EQ(project.points().GetCount(), 2);
    EXPECT_EQ(project.points().FindPoint("100")->getRole(), EnumSurveyRoleType::userEnteredPoint);
    EXPECT_EQ(project.nextPointId().GetNextPointIdString(), "102");
    EXPECT_EQ(project.settings().jobTexts[0], "Ann, Bob");
    EXPECT_EQ(project.job().units.GetAngleUnits(), unit::Gon);
    EXPECT_TRUE(surveyor.told.isEmpty()) << qPrintable(surveyor.told.join('\n'));
}

TEST_F(Session, TheNextNameGoesOnFromTheLastPointAfterARestart)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    for (const char *stored : {"1", "2", "3", "4"})
        add(stored);
    for (int day = 0; day < 2; ++day) {
        project.OnCloseDocument();
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_EQ(project.nextPointId().GetNextPointIdString(), "5");
        add("5");
        project.points().UndoLastPoint(); // which the records tell, too
    }
}

TEST_F(Session, AbandoningACreationLeavesNothing)
{
    surveyor.yes = false;
    EXPECT_FALSE(project.CreateProject(folderOfProject()));
    EXPECT_FALSE(QDir(folderOfProject()).exists());
    surveyor.yes = true;
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    project.OnCloseDocument();
    EXPECT_FALSE(project.CreateProject(folderOfProject())) << "it exists";
    EXPECT_TRUE(QFile::exists(file("Job7.dbf")));
}

TEST_F(Session, WorkDoesNotBeginWithoutARawDataFile)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1");
    project.OnCloseDocument();
    QFile::remove(file("Job7.raw"));
    QDir(folderOfProject()).mkdir("Job7.raw"); // a folder cannot be written as a file
    EXPECT_FALSE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(surveyor.told.size(), 1);
    surveyor.otherRawFile = file("second.raw");
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    add("2");
    EXPECT_TRUE(read("second.raw").contains("SP,PN2"));
    project.OnCloseDocument();
    EXPECT_TRUE(read("Job7.ini").contains("RAW=second.raw"));
}

TEST_F(Session, MissingRecordsAreNoticed)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1");
    project.OnCloseDocument();
    QFile::remove(file("Job7.raw"));
    EXPECT_FALSE(project.OnOpenDocument(folderOfProject()));
    EXPECT_FALSE(QFile::exists(file("Job7.raw")));
    surveyor.otherRawFile = file("Job7.raw");
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(project.points().GetCount(), 1);
}

TEST_F(Session, ADamagedTableIsRebuiltFromTheRecords)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    for (int i = 1; i <= 5; ++i)
        add(QString::number(i), i, i);
    project.OnCloseDocument();
    write("Job7.dbf", "not a table");
    surveyor.yes = true;
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject())) << qPrintable(surveyor.told.join('\n'));
    EXPECT_EQ(surveyor.asked.size(), 1);
    EXPECT_EQ(project.points().GetCount(), 5);
    EXPECT_DOUBLE_EQ(project.points().FindPoint("4")->getEasting(), 4);
    EXPECT_EQ(read("Job7_damaged.dbf"), "not a table");
}

TEST_F(Session, ALostTableNeverLooksLikeDeletedPoints)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    for (int i = 1; i <= 5; ++i)
        add(QString::number(i), i, i);
    project.OnCloseDocument();
    QByteArray records = read("Job7.raw");
    const StepInDoubt last{.begin = records.lastIndexOf("SP,PN5"), .end = records.size(), .witness = "5"};
    records += last.mark().toUtf8() + '\n'; // as after a crash
    for (const bool wasDamaged : {false, true}) {
        SCOPED_TRACE(wasDamaged);
        write("Job7.raw", records);
        QFile::remove(file("Job7.dbf"));
        if (wasDamaged)
            write("Job7.dbf", "not a table");
        surveyor.yes = false;
        EXPECT_FALSE(project.OnOpenDocument(folderOfProject()));
        EXPECT_EQ(read("Job7.raw"), records) << "nothing is made worse";
        surveyor.yes = true;
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_EQ(project.points().GetCount(), 5);
        EXPECT_FALSE(read("Job7.raw").contains("DP,"));
        project.OnCloseDocument();
    }
}

// An older table may come from a backup, or from a copy made while somebody worked.
TEST_F(Session, AnOlderTableDoesNotHideThePointsSince)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    for (int i = 1; i <= 4; ++i)
        add(QString::number(i), i, i);
    const QByteArray older = read("Job7.dbf");
    add("5", 5, 5);
    add("6", 6, 6);
    ASSERT_TRUE(project.points().DeletePoint("6", false));
    for (const bool computes : {false, true}) {
        SCOPED_TRACE(computes);
        project.OnCloseDocument();
        write("Job7.dbf", older);
        surveyor.asked.clear();
        surveyor.refuses = computes ? "" : "it lacks the last change to point 5.";
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_EQ(surveyor.asked.size(), 1);
        EXPECT_EQ(project.points().GetCount(), computes ? 5 : 4);
        EXPECT_EQ(project.nextPointId().GetNextPointIdString(), "6") << "5 is taken in the records";
    }
    EXPECT_TRUE(surveyor.told.join('\n').contains("staking list"));
    EXPECT_EQ(read("Job7_damaged.dbf"), older);
    surveyor.asked.clear();
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_TRUE(surveyor.asked.isEmpty());
}

// A table from a backup may have all names, and only one point at its old place. This is noticed whatever was recorded
// last.
TEST_F(Session, AnyOfTheNewestPointsTellsAnOlderTable)
{
    const auto observe = [this](double circle) {
        JobState &job = project.job();
        const Shot shot{circle, 90, 10, 0};
        Pnt point(reduceObservation(shot, job.orientation, {job.units}).value());
        point.name = "7";
        RawRecords records = project.rawFile().records();
        records.WriteSideshot(*project.points().pointRecord("1"), point, shot);
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::correction(), .replace = true}, records));
    };
    const auto type = [this](const QString &name) {
        ASSERT_FALSE(project.points().AddOrReplacePoint(
            {.record = namedPoint(name, 50, 60, 3), .origin = PointOrigin::correction(), .replace = true}));
    };
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1", 0, 0);
    add("2", 0, 100);
    add("3", 5, 5);
    project.rawFile().WriteSetup(
        *project.points().pointRecord("1"), project.points().pointRecord("2"), 0, Shot{0, 90, 100, 0});
    ASSERT_FALSE(project.Replay(ReplayMode::RestoreState));
    observe(10);
    const struct {
        const char *told;
        std::function<void()> since;
    } rows[] = {{"point 3", [&] { type("3"); }}, {"point 7", [&] { observe(20); }}, {"point 8", [&] {
                                                                                         type("8");
                                                                                         type("8");
                                                                                     }}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.told);
        const QByteArray noon = read("Job7.dbf");
        row.since();
        project.OnCloseDocument();
        surveyor.asked.clear();
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_TRUE(surveyor.asked.isEmpty()) << qPrintable(surveyor.asked.join('\n'));
        const auto stored = project.points().pointRecord(QString(row.told).split(' ')[1]);
        project.OnCloseDocument();
        write("Job7.dbf", noon);
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        ASSERT_EQ(surveyor.asked.size(), 1);
        EXPECT_TRUE(surveyor.asked[0].contains(row.told)) << qPrintable(surveyor.asked[0]);
        EXPECT_TRUE(project.points().pointRecord(stored->name)->IsNear(*stored, 0.001));
    }
}

// echo "649217.87496 5318235.61388 600" | cs2cs -f %.11f EPSG:32632 EPSG:4326
TEST_F(Session, ARebuiltTableHasTheOwnPositionsOfOffsetPoints)
{
    geodesy::Dictionary dictionary;
    ASSERT_TRUE(dictionary.openFolder(folder.path()));
    project.setDictionary(&dictionary);
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    project.OnCloseDocument();
    write("Job7.raw",
        "CS,CO3,ZGUTM,ZNUTM84-32N,DN\n"
        "VA,PV3,N 0.0000,E 0.0000,LZ0.0000,SO0.00000,SA0.00000,GN"
            + CLoadStr(text::EllipsoidHeights).toUtf8()
            + "\n"
              "EP,TM08:00:00.0000,LA48.00000000000,LN11.00000000000,HT600.0000,RH0.0100,RV0.0200,DH1.0,DV1.0,GM3,CL1\n"
              "GO,PN1,AZ90.0000,ZE90.0000,SD30.0000,HI0.000,HR0.000,--\n"
              "GS,PN1,N 5318235.6139,E 649217.8750,EL600.0000,--\n");
    write("Job7.dbf", "not a table");
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject())) << qPrintable(surveyor.told.join('\n'));
    const CgPointQM *point = project.points().FindPoint("1");
    ASSERT_NE(point, nullptr);
    EXPECT_NEAR(point->getLatitude(), 47.99999299891, 1e-9);
    EXPECT_NEAR(point->getLongitude(), 11.00040192360, 1e-9);
    EXPECT_NEAR(point->getHeight(), 600, 1e-3);
}

TEST_F(Session, ATableInUseElsewhereStaysAsItIs)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1");
    const QByteArray before = read("Job7.dbf");
    Surveyor other;
    CQuillmarkDoc second(settings, settingsFile(), other);
    EXPECT_FALSE(second.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(other.told.size(), 1);
    EXPECT_TRUE(other.asked.isEmpty());
    EXPECT_TRUE(deleteProject(folder.path(), "Job7"));
    add("2");
    EXPECT_EQ(project.points().GetCount(), 2);
    project.OnCloseDocument();
    EXPECT_FALSE(deleteProject(folder.path(), "Job7"));
    EXPECT_FALSE(QDir(folderOfProject()).exists());
}

TEST_F(Session, LostSettingsComeFromTheRecordsWithTheDecimalsOfTheirUnits)
{
    settings.defaults.lengthUnit = unit::UsFoot;
    settings.defaults.lengthDecimals = 2;
    settings.defaults.angleUnit = unit::Gon;
    settings.defaults.angleDecimals = 4;
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    ASSERT_FALSE(project.changeBasis({.units = project.units()}));
    add("1");
    project.OnCloseDocument();
    write("Job7.ini", {});
    settings.defaults = {};
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(project.units().angleUnit, unit::Gon);
    EXPECT_EQ(project.units().angleDecimals, 4);
    EXPECT_EQ(project.units().distanceUnit, unit::UsFoot);
    EXPECT_EQ(project.units().distanceDecimals, 2);
}

// A Mac writes ü as u with a separate accent, and the folder may have either form.
TEST_F(Session, FilesWithTheirAccentsSpelledInTheOtherFormAreFound)
{
    const QString name = QStringLiteral("M\u00fcller"), onMac = name.normalized(QString::NormalizationForm_D);
    const QString place = folder.filePath(name);
    ASSERT_TRUE(project.CreateProject(place));
    add("1");
    project.settings().layers = {{place + '/' + name + ".dxf", {}}};
    project.OnCloseDocument();
    QFile plan(place + '/' + name + ".dxf");
    ASSERT_TRUE(plan.open(QIODevice::WriteOnly));
    QDir files(place);
    for (const QString &file : files.entryList(QDir::Files))
        ASSERT_TRUE(files.rename(file, file.normalized(QString::NormalizationForm_D)));
    for (const QString &folderName : {name, onMac}) {
        ASSERT_TRUE(folderName == name || QDir(folder.path()).rename(name, onMac));
        ASSERT_EQ(projectsIn(folder.path()).size(), 1u);
        EXPECT_TRUE(checkProjectName(folder.path(), name));
        ASSERT_TRUE(project.OnOpenDocument(place));
        EXPECT_EQ(project.points().GetCount(), folderName == name ? 1 : 2);
        EXPECT_TRUE(QFile::exists(project.settings().layers.at(0).file));
        add(folderName == name ? "2" : "3");
        project.OnCloseDocument();
    }
    EXPECT_EQ(QDir(folder.filePath(onMac)).entryList({"*.raw"}).size(), 1);
    EXPECT_TRUE(surveyor.told.isEmpty()) << qPrintable(surveyor.told.join('\n'));
    EXPECT_TRUE(surveyor.asked.isEmpty());
}

TEST_F(Session, ARenamedProjectGoesOnWithItsRawDataFile)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1");
    project.OnCloseDocument();
    QDir files(folderOfProject());
    for (const QString &file : files.entryList(QDir::Files))
        ASSERT_TRUE(files.rename(file, QString(file).replace("Job7", "Job8")));
    ASSERT_TRUE(QDir(folder.path()).rename("Job7", "Job8"));
    ASSERT_TRUE(project.OnOpenDocument(folder.filePath("Job8")));
    EXPECT_TRUE(project.rawFile().fileName().endsWith("Job8.raw"));
    EXPECT_GT(project.rawFile().size(), 0);
    EXPECT_EQ(surveyor.told.size(), 1) << qPrintable(surveyor.told.join('\n'));
}

TEST_F(Session, ForeignRawDataFilesAreCopiedUnderAFreeName)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1");
    project.OnCloseDocument();
    bringForeignRawFile("SP,PN50,N 5.0000,E 6.0000,EL7.0000,--OLD\nSP,PN1,N 9.0000,E 9.0000,EL9.0000,--\n");
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_TRUE(read("Job7.raw").contains("SP,PN1,N 2.0000")) << "the project's own records stay";
    EXPECT_TRUE(read("Job7_2.raw").contains("PN50"));
    ASSERT_NE(project.points().FindPoint("50"), nullptr);
    EXPECT_EQ(project.points().FindPoint("50")->getCode(), "OLD");
    EXPECT_DOUBLE_EQ(project.points().FindPoint("1")->getEasting(), 1) << "stored points are kept";
}

TEST_F(Session, PointsInMetresGetNoRawDataFileInFeet)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1");
    project.OnCloseDocument();
    bringForeignRawFile("MO,AD0,UN2,SF1.000000,EC0,EO0.0,AU0\nSP,PN50,N 5.0000,E 6.0000,EL7.0000,--OLD\n");
    EXPECT_FALSE(project.OnOpenDocument(folderOfProject()));
    EXPECT_TRUE(surveyor.told.join(' ').contains("a different unit")) << qPrintable(surveyor.told.join('\n'));
    surveyor.review = {};
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_TRUE(project.rawFile().fileName().endsWith("Job7.raw"));
    EXPECT_EQ(project.points().GetCount(), 1);
}

TEST_F(Session, ANewRawDataFileGoesOnWhereTheLastOneEnded)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    project.rawFile().WriteCoordSys({}, "UTM32");
    project.rawFile().WriteTransform2D({.shiftEast = 569, .scale = 1.0001});
    project.rawFile().WriteVerticalAdjust({.heightShift = 10}, "EGM96");
    const auto expectSite = [this] {
        EXPECT_EQ(project.job().coordinateSystem, "UTM32");
        EXPECT_EQ(project.job().geoid, "EGM96");
        EXPECT_EQ(project.job().station.localization.shiftEast, 569);
        EXPECT_EQ(project.job().station.localization.heightShift, 10);
    };
    for (const char *name : {"second.raw", "third.raw"}) {
        SCOPED_TRACE(name);
        surveyor.review = [&](ProjectFiles &files) {
            files.rawFile = file(name);
            files.startsNewRawFile = true;
        };
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        expectSite();
        surveyor.review = {};
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        expectSite();
        add(name); // the first one began without any point
    }
    EXPECT_TRUE(surveyor.told.isEmpty()) << qPrintable(surveyor.told.join('\n'));
}

TEST_F(Session, ATraverseGoesOnInANewRawDataFile)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    std::vector<Pnt> stations;
    for (const auto &[name, place] : {std::pair("B", PntXYZ{0, 0, 50}), {"1", {0, 100, 50}}, {"2", {80, 160, 50}},
             {"3", {150, 150, 50}}, {"4", {200, 90, 50}}})
        stations.emplace_back(place).name = name;
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = stations[0], .origin = PointOrigin::typed()}));
    ASSERT_FALSE(project.points().AddOrReplacePoint({.record = stations[1], .origin = PointOrigin::typed()}));
    const auto measureLeg = [&](std::size_t from) {
        const Pnt &back = stations[from - 1], &station = stations[from], &next = stations[from + 1];
        RawRecords records = project.rawFile().records();
        records.WriteHeights(1.5, 1.7, true);
        records.WriteSetup(station, back, azm(station, back), {azm(station, back), 91, dist(station, back), 1.6});
        records.WriteTraverse(station, next, {azm(station, next), 89, dist(station, next), 1.7}, false);
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = next, .origin = PointOrigin::typed()}, records));
    };
    const auto traverse = [&] {
        const TscStat::Traverse &last = project.job().station.traverse;
        QStringList texts;
        for (const TraverseStation &each : project.job().traverse)
            texts << each.point.name + QString::number(each.kind);
        texts << last.occupied.name << last.backsight.name << last.previousBacksight.name << last.travStation.name
              << last.travForesight.name;
        for (const double value : {last.previousInstrumentHeight, last.previousAzimuth, last.travLength,
                 double(last.travLegs), last.previousBacksightShot.horizontal, last.previousBacksightShot.zenith,
                 last.previousBacksightShot.slope, last.previousBacksightShot.targetHeight, last.travShot.horizontal,
                 last.travShot.zenith, last.travShot.slope, last.travShot.targetHeight})
            texts << QString::number(value, 'f', 3);
        return texts.join(u'|').toStdString();
    };
    measureLeg(1);
    measureLeg(2);
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    const std::string before = traverse();
    EXPECT_EQ(project.job().traverse.size(), 3u);
    surveyor.review = [&](ProjectFiles &files) {
        files.rawFile = file("second.raw");
        files.startsNewRawFile = true;
    };
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    surveyor.review = {};
    EXPECT_EQ(traverse(), before);
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(traverse(), before);
    measureLeg(3);
    for (const auto mode : {ReplayMode::RestoreState, ReplayMode::RecomputeAll}) {
        ASSERT_FALSE(project.Replay(mode));
        ASSERT_EQ(project.job().traverse.size(), 4u);
        EXPECT_EQ(project.job().traverse.back().point.name, "3");
        EXPECT_EQ(project.job().station.traverse.travLegs, 2);
    }
    EXPECT_TRUE(project.report().damagedRecords.empty());
}

TEST_F(Session, SpoiledRecordsAreReported)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    for (int i = 1; i <= 9; ++i)
        add(QString::number(i));
    project.OnCloseDocument();
    QByteArray records = read("Job7.raw");
    records.replace("PN4,N 2.0000", "PN4,N 2#0000");
    write("Job7.raw", records);
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    ASSERT_EQ(project.report().damagedRecords.size(), 1u);
    EXPECT_EQ(project.report().damagedRecords[0].line, 4);
    EXPECT_EQ(project.points().GetCount(), 9);
}

TEST_F(Session, EncipheredProjectsOpenWithTheirKey)
{
    surveyor.review = [&](ProjectFiles &files) {
        if (files.isNewProject) {
            files.isEnciphered = true;
            files.rawFile = file("Job7.rae");
        }
    };
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    add("1");
    project.OnCloseDocument();
    EXPECT_FALSE(read("Job7.rae").contains("PN1"));
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_EQ(project.nextPointId().GetNextPointIdString(), "2");
    project.OnCloseDocument();
    const QByteArray before = read("Job7.rae");
    settings.program.rawFileKey = "another1";
    for (int i = 0; i < 100; ++i)
        surveyor.otherRawFile.reset();
    project.OnOpenDocument(folderOfProject());
    EXPECT_TRUE(read("Job7.rae").startsWith(before)) << "with a wrong key nothing is lost";
}

TEST_F(Session, UnitsThatNobodyCouldChooseAreReplacedAndTold)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    const struct {
        const char *stored, *wrong;
    } rows[] = {{"AnglePrec=0", "AnglePrec=2000000000"}, {"AngleUnit=8", "AngleUnit=99"},
        {"LengthPrec=3", "LengthPrec=999"}, {"LengthUnit=1", "LengthUnit=-7"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.wrong);
        project.OnCloseDocument();
        QByteArray file = read("Job7.ini");
        ASSERT_TRUE(file.contains(row.stored)) << file.toStdString();
        write("Job7.ini", file.replace(row.stored, row.wrong));
        surveyor.told.clear();
        ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
        EXPECT_EQ(surveyor.told, QStringList(CLoadStr(text::OpeningUnitsWrong)));
        EXPECT_EQ(project.job().units.FormatAngle(30.5), u"30°30'00\"");
        EXPECT_EQ(project.job().units.FormatDistance(1.5), u"1.500m");
    }
}

TEST_F(Session, FeetAndInchesOfTheProgramSettingsAreNoDamage)
{
    constexpr int sixteenths = 16;
    settings.defaults.lengthUnit = unit::FootInches;
    settings.defaults.lengthDecimals = sixteenths;
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    EXPECT_EQ(surveyor.told, QStringList());
    EXPECT_EQ(project.job().units.FormatDistance(1.5), u"1'6\"");
}

TEST_F(Session, SettingsComeBack)
{
    ASSERT_TRUE(project.CreateProject(folderOfProject()));
    project.settings().layers = {{file("plan.dxf"), "on"}, {"/elsewhere/GROUND.NVB", "set 1"}};
    project.settings().grid.originX = 12.5;
    ASSERT_TRUE(project.SaveProjectIni());
    project.OnCloseDocument();
    EXPECT_TRUE(read("Job7.ini").contains("File00=plan.dxf"));
    write("Job7.ini", read("Job7.ini") + "[OTHER]\nkey=kept\n");
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    ASSERT_EQ(project.settings().layers.size(), 2u);
    EXPECT_EQ(project.settings().layers[0].file, file("plan.dxf"));
    EXPECT_TRUE(project.settings().layers[1].isSurfaceSet());
    EXPECT_DOUBLE_EQ(project.settings().grid.originX, 12.5);
    project.settings().layers.clear();
    project.OnCloseDocument();
    EXPECT_TRUE(read("Job7.ini").contains("key=kept"));
    ASSERT_TRUE(project.OnOpenDocument(folderOfProject()));
    EXPECT_TRUE(project.settings().layers.empty());
}

} // namespace
