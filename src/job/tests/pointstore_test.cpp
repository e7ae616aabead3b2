#include "foundation/files/wholefile.h"
#include "job/points/nextpointid.h"
#include "job/points/pointstore.h"
#include "job/replay/rawreplay.h"
#include "job/tests/answers.h"
#include "job/tests/jobfixture.h"

#include <QSignalSpy>

namespace {

/// A project's points without a project: table and raw data file in a folder of their own.
struct PointStore : testing::Test {
    PointStore() { open(); }

    void open()
    {
        store = std::make_unique<CSvPnts>(job, answers);
        auto points = std::make_unique<CgPointsQM>();
        const auto problem = points->OpenPointTable(folder.filePath("p.dbf"));
        ASSERT_FALSE(problem) << qPrintable(problem->text);
        ASSERT_FALSE(points->LoadPoints());
        store->Attach(std::move(points), folder.path() + '/');
        store->raw().SetEnciphered(isEnciphered, "key");
        const auto failure = store->raw().OpenFile(rawPath());
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }
    QString rawPath() const { return folder.filePath("p.raw"); }
    QByteArray written() const
    {
        QFile file(rawPath());
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    void add(const QString &name, double east, double north, const QString &code = {})
    {
        const auto failure = store->AddOrReplacePoint(
            {.record = makePoint(name, east, north, 1, code), .origin = PointOrigin::typed()});
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }

    QTemporaryDir folder;
    bool isEnciphered = false;
    JobState job;
    Answers answers;
    std::unique_ptr<CSvPnts> store;
};

TEST_F(PointStore, StoresPointAndRecordsAsOneStep)
{
    RawRecords records = store->raw().records();
    const Shot shot{10, 90, 50, 1.5};
    const Pnt point = makePoint("101", 1.23456789, 2, 3, "TREE");
    records.WriteSideshot(makePoint("1", 0, 0), point, shot);
    std::vector<PointEvent> events;
    QObject::connect(store.get(), &CSvPnts::pointsChanged, [&](const auto &changes) { events = changes; });
    ASSERT_FALSE(
        store->AddOrReplacePoint({.record = point, .origin = PointOrigin::measured(PointOrigin::OnGround)}, records));
    EXPECT_EQ(written(), "LS,HI0.000,HR1.500\nSS,OP1,FP101,AR10.00000,ZE90.00000,SD50.0000,--TREE\n");
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].kind, PointEvent::Added);
    // Another store reads what this one left.
    store.reset();
    open();
    const CgPointQM *stored = store->FindPoint("101");
    ASSERT_NE(stored, nullptr);
    EXPECT_NEAR(stored->getEasting(), 1.234568, 1e-9);
    EXPECT_EQ(stored->getRole(), EnumSurveyRoleType::measured);
    EXPECT_FALSE(stored->getTimeStamp().isEmpty());
}

TEST_F(PointStore, APointIsAsOldAsItsLastMeasurement)
{
    const QString morning = "2001-05-04T07:30:00";
    add("1", 10, 10);
    const struct {
        const char *how;
        PointOrigin origin;
        bool isAnew;
    } rows[] = {{"corrected", PointOrigin::correction(), false}, {"adjusted", PointOrigin::correction(true), false},
        {"typed again", PointOrigin::typed(), false}, {"from a list", PointOrigin::imported(), false},
        {"measured", PointOrigin::measured(PointOrigin::OnGround), true}, {"staked", PointOrigin::staked("1"), true}};
    for (const auto &[how, origin, isAnew] : rows) {
        SCOPED_TRACE(how);
        ASSERT_FALSE(store->EditPoints({"1"}, [&](CgPointQM &point) { point.setTimeStamp(morning); }));
        ASSERT_FALSE(store->AddOrReplacePoint({.record = makePoint("1", 10, 10.2), .origin = origin, .replace = true}));
        EXPECT_EQ(store->FindPoint("1")->getTimeStamp() > morning, isAnew);
    }
}

TEST_F(PointStore, ChangesNothingWhenTheRecordsCannotBeWritten)
{
    add("1", 10, 10);
    QFile::rename(rawPath(), folder.filePath("gone.raw"));
    QSignalSpy events(store.get(), &CSvPnts::pointsChanged);
    EXPECT_TRUE(store->AddOrReplacePoint({.record = makePoint("2", 5, 5), .origin = PointOrigin::typed()}));
    EXPECT_TRUE(store->AddOrReplacePoint(
        {.record = makePoint("1", 99, 99), .origin = PointOrigin::correction(), .replace = true}));
    EXPECT_FALSE(store->DeletePoint("1", false));
    EXPECT_TRUE(store->RenamePoint("1", "7"));
    EXPECT_EQ(events.count(), 0);
    EXPECT_EQ(store->GetCount(), 1);
    ASSERT_NE(store->FindPoint("1"), nullptr);
    EXPECT_DOUBLE_EQ(store->FindPoint("1")->getEasting(), 10);
    QFile::rename(folder.filePath("gone.raw"), rawPath());
    store.reset();
    open();
    EXPECT_EQ(store->GetCount(), 1);
    EXPECT_DOUBLE_EQ(store->FindPoint("1")->getEasting(), 10);
}

TEST_F(PointStore, RefusesNamesThatCannotBeKept)
{
    add("1", 0, 0);
    for (const QString &name :
        {QString(), QStringLiteral("..\\x"), QStringLiteral("a,b"), QStringLiteral("a\nb"), QString(33, 'x')})
        EXPECT_TRUE(store->AddOrReplacePoint({.record = makePoint(name, 1, 1), .origin = PointOrigin::typed()}))
            << qPrintable(name);
    EXPECT_TRUE(store->AddOrReplacePoint({.record = makePoint("1", 1, 1), .origin = PointOrigin::typed()}))
        << "the name is taken";
    EXPECT_FALSE(
        store->AddOrReplacePoint({.record = makePoint(QString(32, 'x'), 1, 1), .origin = PointOrigin::typed()}));
    store->setAlphaNumericIds(false);
    EXPECT_TRUE(store->AddOrReplacePoint({.record = makePoint("A1", 1, 1), .origin = PointOrigin::typed()}));
    EXPECT_FALSE(store->AddOrReplacePoint({.record = makePoint("17", 1, 1), .origin = PointOrigin::typed()}));
    EXPECT_EQ(store->GetCount(), 3);
}

TEST_F(PointStore, NamesThatDifferInAnAccentAreTwoPoints)
{
    const QStringList names{"A1", QString::fromUtf8("Ł1"), QString::fromUtf8("Á1"), QString::fromUtf8("А1"), "a1"};
    for (int i = 0; i < names.size(); ++i)
        add(names[i], i, i);
    store.reset();
    open();
    ASSERT_EQ(store->GetCount(), names.size());
    for (int i = 0; i < names.size(); ++i)
        EXPECT_DOUBLE_EQ(store->FindPoint(names[i])->getEasting(), i) << qPrintable(names[i]);
}

TEST_F(PointStore, UndoRestoresWhatWasThere)
{
    for (int i = 1; i <= 11; ++i)
        add(QString::number(i), i, i);
    const QByteArray before = written();
    ASSERT_FALSE(store->AddOrReplacePoint(
        {.record = makePoint("5", 50, 50, 50, "NEW"), .origin = PointOrigin::correction(), .replace = true}));
    store->UndoLastPoint();
    ASSERT_NE(store->FindPoint("5"), nullptr);
    EXPECT_DOUBLE_EQ(store->FindPoint("5")->getEasting(), 5);
    EXPECT_EQ(written(), before) << "as if it had not been";
    store->UndoLastPoint();
    EXPECT_EQ(store->FindPoint("11"), nullptr);
    EXPECT_TRUE(written().endsWith("DP,PN11\n"));
    ASSERT_TRUE(store->DeletePoint("10", false));
    EXPECT_EQ(store->UndoLastPoint(), QStringList{"10"});
    EXPECT_EQ(store->lastStored(), "10");
    while (!store->lastStored().isEmpty())
        store->UndoLastPoint();
    EXPECT_EQ(store->GetCount(), 2) << "ten steps can be taken back: the replacement and nine points";
    answers.told.clear();
    store->UndoLastPoint();
    EXPECT_EQ(answers.told.size(), 1);
}

TEST_F(PointStore, WhatWasReplacedReturnsWhileNothingElseWasRecorded)
{
    const auto put = [this](const char *name, double east) {
        ASSERT_FALSE(store->AddOrReplacePoint(
            {.record = makePoint(name, east, 0), .origin = PointOrigin::correction(), .replace = true}));
    };
    const auto east = [this] { return store->FindPoint("5")->getEasting(); };
    put("4", 1), put("5", 1), put("5", 2), put("6", 1), put("5", 3);
    for (const double before : {2, 2, 1}) { // the second undo only deletes point 6
        store->UndoLastPoint();
        EXPECT_EQ(east(), before);
    }
    put("5", 4);
    store->raw().WriteHeights(1.5, 1.5, true);
    store->UndoLastPoint();
    EXPECT_EQ(east(), 4);
    EXPECT_EQ(answers.told.size(), 1);
    store->UndoLastPoint();
    EXPECT_TRUE(store->PointExists("5")) << "nor is it taken from below the one that stays";
    EXPECT_FALSE(store->PointExists("4"));
}

// The role stays, whether it comes from the kind of record or from the surveyor.
TEST_F(PointStore, ACorrectedRecordLeavesAPointItsKind)
{
    using Role = EnumSurveyRoleType;
    const auto store5 = [this](double east, int role, const RawRecords &records) {
        PointToStore point{.record = makePoint("5", east, 50), .origin = PointOrigin::correction(), .replace = true};
        if (role)
            point.chosen = PointAttributes{.role = role, .geometry = EnumPointGeometryType::point};
        ASSERT_FALSE(store->AddOrReplacePoint(point, records));
    };
    const auto moveByCalculation = [&] {
        RawRecords records = store->raw().records();
        records.WriteAddPoint(makePoint("5", 70, 50));
        store5(70, 0, records);
    };
    const auto call = [&](int role) { store5(store->FindPoint("5")->getEasting(), role, store->raw().records()); };
    const struct {
        const char *what;
        std::function<void()> change;
        int role;
    } cases[] = {
        {"moved", [&] { moveByCalculation(); }, Role::userEnteredPoint},
        {"called an assistance point", [&] { call(Role::assistancePoint); }, Role::assistancePoint},
        {"and then moved", [&] { call(Role::assistancePoint), moveByCalculation(); }, Role::assistancePoint},
        {"called a calculated one", [&] { call(Role::calculated); }, Role::calculated},
        {"and typed again", [&] { call(Role::calculated), call(Role::userEnteredPoint); }, Role::userEnteredPoint},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.what);
        if (store->PointExists("5"))
            ASSERT_TRUE(store->DeletePoint("5", false));
        add("5", 50, 50);
        each.change();
        ASSERT_EQ(store->FindPoint("5")->getRole(), each.role);
        QStringList lines = QString::fromUtf8(written()).split('\n', Qt::SkipEmptyParts);
        lines.replaceInStrings("N 50.0000", "N 50.0400");
        ASSERT_FALSE(store->raw().BackupFile(lines));
        ReplayResult recomputed;
        ASSERT_FALSE(store->raw().Replay(ReplayMode::RecomputeAll, recomputed));
        ASSERT_FALSE(store->applyReplay(recomputed));
        EXPECT_NEAR(store->FindPoint("5")->getNorthing(), 50.04, 1e-6);
        EXPECT_EQ(store->FindPoint("5")->getRole(), each.role);
    }
}

TEST_F(PointStore, UndoLeavesAnotherPointOfTheNameAlone)
{
    add("7", 1, 1);
    ASSERT_TRUE(store->DeletePoint("7", false));
    const PointToStore imported{.record = makePoint("7", 2, 2), .origin = PointOrigin::imported(), .replace = true};
    ASSERT_FALSE(store->AddOrReplacePoint(imported));
    store->UndoLastPoint();
    EXPECT_TRUE(store->PointExists("7"));
    EXPECT_EQ(answers.told.size(), 1);
    add("8", 1, 1);
    ASSERT_FALSE(store->AddOrReplacePoint(
        {.record = makePoint("8", 3, 3), .origin = PointOrigin::correction(), .replace = true}));
    ASSERT_FALSE(store->MovePoints({makePoint("8", 30, 30)}, store->raw().records(), false));
    for (const double before : {3, 1}) {
        store->UndoLastPoint();
        EXPECT_DOUBLE_EQ(store->FindPoint("8")->getEasting(), before);
    }
}

TEST_F(PointStore, UndoFreesTheStakedPoint)
{
    ASSERT_FALSE(store->AddOrReplacePoint(
        {.record = makePoint("26", 1, 1), .origin = PointOrigin::designed(EnumSurveyRoleType::toStakeOut)}));
    ASSERT_FALSE(store->AddOrReplacePoint(
        {.record = makePoint("27", 2, 2), .origin = PointOrigin::designed(EnumSurveyRoleType::toStakeOut)}));
    EXPECT_EQ(store->FindPoint("27")->GetStakeOrder(), 2);
    ASSERT_FALSE(store->AddOrReplacePoint({.record = makePoint("1026", 1, 1.01), .origin = PointOrigin::staked("26")}));
    EXPECT_EQ(store->FindPoint("26")->getRole(), EnumSurveyRoleType::stakedOut);
    store->UndoLastPoint();
    EXPECT_EQ(store->FindPoint("26")->getRole(), EnumSurveyRoleType::toStakeOut);
}

TEST_F(PointStore, WhatWasSaidOfTheGroundHoldsThroughEveryReplacement)
{
    using Dtm = EnumDTMAttributeType;
    add("7", 5, 5);
    for (const int marked : {Dtm::ground, Dtm::donotinclude, Dtm::determinebyfeature}) {
        ASSERT_FALSE(store->EditPoint("7", [marked](CgPointQM &point) { point.setDTMAttribute(marked); }));
        for (const PointOrigin &origin : {PointOrigin::imported(), PointOrigin::typed(),
                 PointOrigin::measured(PointOrigin::OnGround), PointOrigin::staked({})}) {
            PointToStore again{.record = makePoint("7", 5, 5, 7), .origin = origin, .replace = true};
            ASSERT_FALSE(store->AddOrReplacePoint(again));
            EXPECT_EQ(store->FindPoint("7")->getDTMAttribute(), marked);
            again.chosen = PointAttributes::of(origin); // from the point's page, with nothing changed there
            ASSERT_FALSE(store->AddOrReplacePoint(again));
            EXPECT_EQ(store->FindPoint("7")->getDTMAttribute(), marked);
        }
    }
}

TEST_F(PointStore, APointThatIsStoredAgainHasTheNewNote)
{
    const struct {
        const char *how;
        PointOrigin origin;
        const char *note = "";
    } rows[] = {
        {"measured", PointOrigin::measured(PointOrigin::OnGround)},
        {"typed with another note", PointOrigin::typed(), "leans"},
        {"its note taken away on its page", PointOrigin::correction()},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.how);
        const auto put = [&](double east, const PointOrigin &origin, const char *note) {
            Pnt point = makePoint("7", east, 5, 7, "HW");
            point.note = note;
            ASSERT_FALSE(store->AddOrReplacePoint({.record = point, .origin = origin, .replace = true}));
        };
        put(5, PointOrigin::typed(), "photo 0810");
        put(6, row.origin, row.note);
        EXPECT_EQ(store->FindPoint("7")->getNote(), row.note);
        ReplayResult recorded;
        ASSERT_FALSE(store->raw().Replay(ReplayMode::RecomputeAll, recorded));
        ASSERT_EQ(recorded.points.size(), 1);
        EXPECT_EQ(recorded.points.front().record.note, row.note);
    }
}

TEST_F(PointStore, UndoGivesThePointItsVoiceNoteBack)
{
    const QString ofNew = folder.filePath("NewVoice.wav"), ofPoint = folder.filePath("Voice_7.wav");
    const auto store7 = [&](const QByteArray &voice) {
        if (!voice.isEmpty())
            ASSERT_FALSE(writeWholeFile(ofNew, voice));
        ASSERT_FALSE(store->AddOrReplacePoint(
            {.record = makePoint("7", 1, 1), .origin = PointOrigin::correction(), .replace = true}));
        ASSERT_FALSE(store->takeNewVoiceNote("7"));
    };
    const auto heard = [&] {
        QFile file(ofPoint);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "nothing";
    };
    for (const char *voice : {"", "first", "", "second"})
        store7(voice);
    for (const char *before : {"first", "first", "nothing"}) {
        store->UndoLastPoint();
        EXPECT_EQ(heard(), before);
    }
}

TEST_F(PointStore, PhotosFollowTheirPoint)
{
    add("7", 1, 1);
    for (const char *file : {"7.jpg", "Voice_7.wav", "8x.jpg"})
        QFile(folder.filePath(file)).open(QIODevice::WriteOnly);
    ASSERT_FALSE(store->RenamePoint("7", "9"));
    EXPECT_TRUE(QFile::exists(folder.filePath("9.jpg")));
    EXPECT_TRUE(QFile::exists(folder.filePath("Voice_9.wav")));
    EXPECT_TRUE(written().endsWith("DP,PN7\nSP,PN9,N 1.0000,E 1.0000,EL1.0000,--\n"));
    ASSERT_TRUE(store->DeletePoint("9", true));
    EXPECT_FALSE(QFile::exists(folder.filePath("9.jpg")));
    EXPECT_TRUE(QFile::exists(folder.filePath("8x.jpg")));
    EXPECT_EQ(store->UndoLastPoint(), QStringList("9"));
    EXPECT_TRUE(QFile::exists(folder.filePath("9.jpg")) && QFile::exists(folder.filePath("Voice_9.wav")));
    ASSERT_TRUE(store->DeletePoint("9", true));
    add("9", 2, 2);
    EXPECT_EQ(QDir(folder.path()).entryList({"*9*"}), QStringList()) << "another point has none of them";
    EXPECT_TRUE(answers.asked.isEmpty()) << "it was neither station nor backsight";
}

TEST_F(PointStore, AsksBeforeTheStationGoes)
{
    add("1", 0, 0);
    job.orientation.SetOccupiedPoint("1");
    answers.yes = false;
    EXPECT_FALSE(store->DeletePoint("1", true));
    EXPECT_TRUE(store->PointExists("1"));
    answers.yes = true;
    QSignalSpy lost(store.get(), &CSvPnts::orientationLost);
    EXPECT_TRUE(store->DeletePoint("1", true));
    EXPECT_EQ(lost.count(), 1);
    EXPECT_FALSE(job.orientation.GetOccupiedPoint());

    const PointToStore corners[] = {{.record = makePoint("2", 0, 0, 1), .origin = PointOrigin::typed()},
        {.record = makePoint("3", 9, 0, 1), .origin = PointOrigin::typed()}};
    ASSERT_FALSE(store->AddOrReplacePoints({corners, corners + 2}));
    job.orientation.SetOccupiedPoint("2");
    answers.asked.clear();
    answers.yes = false;
    store->UndoLastPoint();
    ASSERT_EQ(answers.asked.size(), 1) << "with the other point";
    EXPECT_TRUE(answers.asked[0].contains("uses point 2"));
}

TEST_F(PointStore, ASetupEndsWhereItsNameGoesToAnotherMark)
{
    add("S", 0, 0);
    add("B", 100, 0);
    job.orientation.SetOccupiedPoint("S");
    job.orientation.SetBacksightPoint("B");
    store->raw().WriteSetup(*store->pointRecord("S"), *store->pointRecord("B"), 90, {0, 90, 100, 1.5});
    const auto measureAgain = [this](double east, double north) {
        return store->AddOrReplacePoint(
            {.record = makePoint("B", east, north, 5), .origin = PointOrigin::typed(), .replace = true});
    };
    const auto holds = [this] {
        ReplayResult reopened;
        EXPECT_FALSE(store->raw().Replay(ReplayMode::RestoreState, reopened));
        EXPECT_EQ(reopened.state.orientation.usesPoint("S"), job.orientation.usesPoint("S"));
        return job.orientation.usesPoint("S");
    };
    ASSERT_FALSE(measureAgain(200, 0));
    EXPECT_TRUE(holds()) << "the instrument looks the same way";
    ASSERT_FALSE(measureAgain(200, 50));
    EXPECT_FALSE(holds());
    store->UndoLastPoint();
    EXPECT_TRUE(holds());
    ASSERT_TRUE(store->DeletePoint("S", false));
    EXPECT_FALSE(holds());
    store->UndoLastPoint();
    EXPECT_TRUE(holds());
}

struct Reluctant : PointListener {
    bool refuses = true;
    int takenBack = 0;
    std::optional<Failure> follow(const std::vector<PointEvent> &) override
    {
        return refuses ? std::optional(Failure{"no"}) : std::nullopt;
    }
    void undo() override { ++takenBack; }
};

TEST_F(PointStore, FollowersBelongToTheStep)
{
    Reluctant figures;
    store->setListener(&figures);
    const auto failure = store->AddOrReplacePoint({.record = makePoint("1", 0, 0), .origin = PointOrigin::typed()});
    ASSERT_TRUE(failure);
    EXPECT_EQ(failure->text, "no");
    EXPECT_EQ(store->GetCount(), 0);
    EXPECT_EQ(written(), "");
    figures.refuses = false;
    EXPECT_FALSE(store->AddOrReplacePoint({.record = makePoint("1", 0, 0), .origin = PointOrigin::typed()}));
    EXPECT_EQ(figures.takenBack, 0);
}

TEST_F(PointStore, WalksPointsByNumber)
{
    for (const char *name : {"10", "9", "100"})
        add(name, 0, 0);
    Pnt record;
    QStringList names;
    while (store->NextPointRecord(record))
        names << record.name;
    EXPECT_EQ(names, QStringList({"9", "10", "100"}));
    EXPECT_TRUE(store->PrevPointRecord(record));
    EXPECT_EQ(record.name, "10");
    EXPECT_EQ(store->PointFromHandle(record.id)->getName(), "10");
    ASSERT_TRUE(store->DeletePoint("10", false));
    EXPECT_EQ(store->PointFromHandle(record.id), nullptr);
}

TEST_F(PointStore, FindsTheNextFreeName)
{
    NextPointId next(*store);
    next.SetNextPointIdText({});
    EXPECT_EQ(next.GetNextPointIdString(), "1");
    add("100", 0, 0);
    add("101", 0, 0);
    next.SetNextPointIdText("100");
    EXPECT_EQ(next.GetNextPointIdString(), "102");
    next.SetNextPointIdText({});
    EXPECT_EQ(next.GetNextPointIdString(), "102");
    next.setRange(500, false);
    next.SetNextPointIdAfterReplay("7");
    EXPECT_EQ(next.GetNextPointIdString(), "500");
}

TEST_F(PointStore, VerticesReuseThePointAtTheirPlace)
{
    add("1", 10, 10);
    NextPointId next(*store);
    next.ClearNextPointId();
    Pnt vertex(10, 10, 1), other(11, 10, 1);
    ASSERT_FALSE(store->StoreGeneratedPoint(vertex, next));
    ASSERT_FALSE(store->StoreGeneratedPoint(other, next, "corner"));
    EXPECT_EQ(vertex.name, "1");
    EXPECT_EQ(other.name, "2");
    EXPECT_EQ(store->FindPoint("2")->getNote(), "corner");
    EXPECT_EQ(next.GetNextPointIdString(), "3");
    Pnt again(11, 10, 1);
    ASSERT_FALSE(store->StoreGeneratedPoint(again, next));
    EXPECT_EQ(again.name, "2");
    EXPECT_EQ(answers.asked.size(), 1) << "one answer holds for the whole run";
}

TEST_F(PointStore, RecomputingKeepsWhatNoRecordTells)
{
    PointToStore kerb{.record = makePoint("1", 1, 1, 1, "KERB"), .origin = PointOrigin::typed()};
    kerb.chosen = PointAttributes{.role = EnumSurveyRoleType::controlPoint, .geometry = EnumPointGeometryType::curve};
    ASSERT_FALSE(store->AddOrReplacePoint(kerb));
    add("2", 2, 2);
    std::vector<PointEvent> events;
    QObject::connect(store.get(), &CSvPnts::pointsChanged, [&](const auto &changes) { events = changes; });
    const auto replayed = [](const Pnt &record) { return ReplayedPoint{.record = record, .role = 6}; };
    ReplayResult result;
    result.points = {replayed(makePoint("1", 5, 5, 5, "KERB")), replayed(makePoint("2", 2, 2, 1))};
    ASSERT_FALSE(store->applyReplay(result));
    const CgPointQM &point = *store->FindPoint("1");
    EXPECT_DOUBLE_EQ(point.getEasting(), 5);
    EXPECT_EQ(point.getRole(), EnumSurveyRoleType::controlPoint);
    EXPECT_EQ(point.getPointGeometry(), EnumPointGeometryType::curve);
    ASSERT_EQ(events.size(), 1u) << "the other one is where it was";
}

// In an interrupted step, the records have reached the disk, but the table has not.
TEST_F(PointStore, TakesBackTheRecordsOfAnInterruptedStep)
{
    const auto interrupt = [this] {
        RawRecords records = store->raw().records();
        records.WriteStorePoint(makePoint("1", 22, 22, 1));
        ASSERT_FALSE(store->raw().beginStep(records, {.witness = "1", .before = store->pointRecord("1")}));
        store.reset();
        open();
    };
    EXPECT_FALSE(store->raw().rollBackInterruptedStep());
    add("1", 1, 1, "a, b");
    const QByteArray acknowledged = written();
    interrupt();
    EXPECT_EQ(store->raw().rollBackInterruptedStep(), "1");
    EXPECT_TRUE(written().startsWith(acknowledged + "--Storing"));
    EXPECT_TRUE(written().endsWith("\n-- SP,PN1,N 22.0000,E 22.0000,EL1.0000,--\n"));
    store.reset();
    open();
    EXPECT_FALSE(store->raw().rollBackInterruptedStep()) << "records and table agree now";

    store.reset();
    QFile::remove(rawPath());
    isEnciphered = true;
    open();
    interrupt();
    EXPECT_EQ(store->raw().rollBackInterruptedStep(), "1");
    EXPECT_FALSE(store->raw().rollBackInterruptedStep());
}

// After a power cut, any part of many records may be on the disk.
TEST_F(PointStore, TakesBackAnyPartOfALargeStep)
{
    add("1", 1, 1);
    const QByteArray acknowledged = written();
    RawRecords records = store->raw().records();
    for (int i = 2; i < 500; ++i)
        records.WriteStorePoint(makePoint(QString::number(i), i, i, 1));
    ASSERT_FALSE(store->raw().beginStep(records, {.witness = "2"}));
    QFile mark(rawPath() + ".step");
    ASSERT_TRUE(mark.open(QIODevice::ReadOnly));
    const QByteArray whole = written(), doubt = mark.readAll();
    for (const qsizetype length :
        {acknowledged.size(), acknowledged.size() + 10, whole.size() / 2, whole.size() - 3, whole.size()}) {
        SCOPED_TRACE(length);
        store.reset();
        ASSERT_FALSE(writeWholeFile(mark.fileName(), doubt));
        ASSERT_FALSE(writeWholeFile(rawPath(), whole.first(length)));
        open();
        EXPECT_EQ(store->raw().rollBackInterruptedStep().has_value(), length > acknowledged.size());
        EXPECT_TRUE(written().startsWith(acknowledged));
        EXPECT_FALSE(written().contains("\nSP,PN2"));
        EXPECT_FALSE(mark.exists());
    }
    // A mark is left over, and the surveyor has gone on working.
    const QByteArray later = acknowledged + "SP,PN7,N 1.0000,E 1.0000,EL1.0000,--\n";
    store.reset();
    ASSERT_FALSE(writeWholeFile(mark.fileName(), doubt));
    ASSERT_FALSE(writeWholeFile(rawPath(), later));
    open();
    EXPECT_FALSE(store->raw().rollBackInterruptedStep());
    EXPECT_EQ(written(), later);
}

// Disks write whole blocks, so only the records before the end of a block may be there.
TEST_F(PointStore, TakesBackAPartOfAStepAcrossABorderOfTheDisk)
{
    add("1", 1, 1);
    constexpr qsizetype border = 4096;
    RawRecords filling = store->raw().records();
    filling.WriteComment(QString(100, u'-'));
    while (written().size() + 100 < border)
        ASSERT_FALSE(store->raw().Append(filling));
    const QByteArray acknowledged = written();
    RawRecords records = store->raw().records();
    for (const char *name : {"2", "3", "4", "5"})
        records.WriteStorePoint(makePoint(name, 2, 2, 1));
    ASSERT_FALSE(store->raw().beginStep(records, {.witness = "2"}));
    const QByteArray cut = written().first(border);
    EXPECT_TRUE(cut.contains("\nSP,PN2"));
    store.reset();
    ASSERT_FALSE(writeWholeFile(rawPath(), cut));
    open();
    EXPECT_TRUE(store->raw().rollBackInterruptedStep());
    EXPECT_FALSE(written().contains("\nSP,PN2"));
}

TEST_F(PointStore, AMarkThatOutlivesItsStepDoesNoHarm)
{
    add("1", 1, 1);
    const QByteArray records = written();
    EXPECT_TRUE(records.endsWith("EL1.0000,--\n"));
    const StepInDoubt step{.begin = 0, .end = records.size(), .witness = "1"};
    const QByteArray mark = step.mark().toUtf8() + '\n';
    // After a power cut, the mark that was removed may be back at the end of the file, or a part of it.
    for (const qsizetype length : {mark.size(), mark.size() - 3, qsizetype(5)}) {
        SCOPED_TRACE(length);
        store.reset();
        ASSERT_FALSE(writeWholeFile(rawPath(), records + mark.first(length)));
        open();
        EXPECT_FALSE(store->raw().rollBackInterruptedStep());
        EXPECT_TRUE(length == mark.size() ? written() == records : written().startsWith(records));
        ReplayResult result;
        ASSERT_FALSE(store->raw().Replay(ReplayMode::RecomputeAll, result));
        EXPECT_EQ(result.points.size(), 1u);
        EXPECT_TRUE(result.damaged.empty());
    }
}

} // namespace
