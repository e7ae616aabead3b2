#include "corrections/adjustment.h"
#include "corrections/giver.h"
#include "corrections/rawfiles.h"
#include "job/notes/reprocessednote.h"
#include "job/tests/jobfixture.h"

namespace {

void write(const Job &job, const char *name, const char *former, const char *time, const QByteArray &records)
{
    QFile file(job.folder.filePath(name));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QByteArray("JB,NMSite,DT") + time + "\n--Former," + former + "\nMO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0\n"
        + records);
}

} // namespace

// The surveyor went back to the first day's file for a correction, and began the third day's there. The points of
// another crew, which has a file of that name, too, are none of his.
TEST(RawFiles, TheLaterOnesTellWhereThePointsAreByNow)
{
    Job job;
    job.raw.WriteStorePoint(makePoint("A", 1, 1, 1));
    job.raw.WriteStorePoint(makePoint("deleted", 2, 2, 2));
    write(job, "b.raw", "site.raw", "12-30-2026,TM08:00:00",
        "SP,PNA,N 1.0000,E 1.0000,EL1.0000,--\nSP,PNdeleted,N 2.0000,E 2.0000,EL2.0000,--\nDP,PNdeleted\n"
        "--QM:Replace,PNA\nSP,PNA,N 5.0000,E 5.0000,EL5.0000,--\nSP,PNB,N 6.0000,E 6.0000,EL6.0000,--\n");
    write(job, "a.raw", "site.raw", "01-02-2027,TM07:00:00", "SP,PNC,N 7.0000,E 7.0000,EL7.0000,--\n");
    write(job, "other.raw", "elsewhere.raw", "12-31-2026,TM08:00:00", "SP,PNA,N 9.0000,E 9.0000,EL9.0000,--\n");

    RawFiles files;
    ASSERT_FALSE(files.read(job.raw));
    QStringList names;
    for (const RawFiles::File &file : files.files)
        names << QFileInfo(file.path).fileName();
    EXPECT_EQ(names, QStringList({"site.raw", "b.raw", "a.raw"}));

    ReplayResult found;
    ASSERT_FALSE(replayFiles(job.raw, ReplayMode::RecomputeAll, found, nullptr));
    std::map<QString, double> places;
    for (const ReplayedPoint &point : found.points)
        places[point.record.name] = point.record.x;
    EXPECT_EQ(places, (std::map<QString, double>{{"A", 5}, {"B", 6}, {"C", 7}}));
}

// Yard was copied for the next month, and its files renamed.
TEST(RawFiles, AreFoundInACopyOfTheProjectUnderAnotherName)
{
    Job job;
    const QDir folder(job.folder.filePath("Month"));
    ASSERT_TRUE(folder.mkpath("."));
    for (const auto &[name, records] : {std::pair("Month.raw", "JB,NMYard,DT03-04-2026,TM08:00:00\n"),
             {"b.raw", "JB,NMYard,DT03-05-2026,TM08:00:00\n--Former,Yard.raw\n"},
             {"c.raw", "JB,NMYard,DT03-06-2026,TM08:00:00\n--Former,b.raw\n"},
             {"other.raw", "JB,NMYard,DT03-06-2026,TM08:00:00\n--Former,gone.raw\n"}}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(records);
    }
    for (const char *inUse : {"Month.raw", "b.raw", "c.raw"}) {
        ASSERT_FALSE(job.raw.OpenFile(folder.filePath(inUse)));
        EXPECT_EQ(filesOfProject(job.raw), QStringList({"Month.raw", "b.raw", "c.raw"})) << inUse;
    }
}

// The surveyor goes back to the first day's file, and moves and deletes points there that the second day's tells again.
TEST(RawFiles, WhatWasSaidInAFormerFileSinceHolds)
{
    Job job;
    job.raw.WriteJob(true);
    for (const char *name : {"moved", "deleted", "changed"})
        job.raw.WriteStorePoint(makePoint(name, 1, 1, 1));
    write(job, "b.raw", "site.raw", "03-05-2026,TM08:00:00",
        "SP,PNmoved,N 1.0000,E 1.0000,EL1.0000,--\nSP,PNdeleted,N 1.0000,E 1.0000,EL1.0000,--\n"
        "SP,PNchanged,N 1.0000,E 1.0000,EL1.0000,--\n--QM:Replace,PNchanged\nSP,PNchanged,N 3.0000,E "
        "3.0000,EL3.0000,--\n");
    job.state.now = [] { return QDateTime(QDate(2026, 3, 6), QTime(7, 0)); };
    RawRecords records = job.raw.records();
    records.WriteJob(true);
    records.putLine("--QM:Replace,PNmoved");
    records.WriteStorePoint(makePoint("moved", 2, 2, 2));
    records.putLine("DP,PNdeleted");
    ASSERT_FALSE(job.raw.Append(records));
    for (const char *inUse : {"site.raw", "b.raw"}) {
        SCOPED_TRACE(inUse);
        ASSERT_FALSE(job.raw.OpenFile(job.folder.filePath(inUse)));
        ReplayResult found;
        ASSERT_FALSE(replayFiles(job.raw, ReplayMode::RecomputeAll, found, nullptr));
        std::map<QString, double> places;
        for (const ReplayedPoint &point : found.points)
            places[point.record.name] = point.record.x;
        EXPECT_EQ(places, (std::map<QString, double>{{"changed", 3}, {"moved", 2}}));
    }
}

// A station is adjusted on the second day, and once more in the first day's file. Shots of both days go along, and do
// so when they are corrected later.
TEST(RawFiles, ShotsFollowTheLastAdjustmentOfTheirStationInWhicheverFile)
{
    Job job;
    const QByteArray station = "PNT,N 1000.0000,E 2050.0000,EL100.";
    const auto shotTo = [&](const char *name) {
        return "LS,HI1.500,HR1.500\nOC,OPT,N 1000.0000,E 2050.0000,EL100.0000,--\nBK,OPT,BP0,BS0.00000,BC0.00000\n"
               "SS,OPT,FP"
            + QByteArray(name) + ",AR90.00000,ZE90.00000,SD10.0000,--";
    };
    RawRecords monday = job.raw.records();
    monday.WriteJob(true);
    monday.putLine("SP," + station + "0000,--\n" + shotTo("monday"));
    ASSERT_FALSE(job.raw.Append(monday));
    write(job, "b.raw", "site.raw", "03-05-2026,TM08:00:00",
        "SP," + station + "0000,--\n" + shotTo("tuesday") + '\n' + inAllFilesNote.toByteArray() + "\nAP," + station
            + "4000,--\n");
    job.state.now = [] { return QDateTime(QDate(2026, 3, 6), QTime(7, 0)); };
    job.raw.WriteJob(true);
    RawRecords adjustment = job.raw.records();
    adjustment.putLine("AP," + station + "2000,--");
    std::optional<AdjustedFiles> adjusted;
    ASSERT_FALSE(findStationsAnew(job.raw, adjustment, nullptr, adjusted));
    ASSERT_TRUE(adjusted);
    ASSERT_FALSE(adjusted->write(job.raw));
    for (const char *inUse : {"site.raw", "b.raw"}) {
        SCOPED_TRACE(inUse);
        ASSERT_FALSE(job.raw.OpenFile(job.folder.filePath(inUse)));
        ReplayResult found;
        ASSERT_FALSE(replayFiles(job.raw, ReplayMode::RecomputeAll, found, nullptr));
        std::map<QString, double> elevations;
        for (const ReplayedPoint &point : found.points)
            elevations[point.record.name] = point.record.z;
        EXPECT_EQ(elevations, (std::map<QString, double>{{"T", 100.2}, {"monday", 100.2}, {"tuesday", 100.2}}));
    }
}

// It has sunk on the first day, between two shots. The second day's file tells that again, and what it corrects there
// was so since.
TEST(RawFiles, AStationThatHasSunkIsCorrectedSinceThen)
{
    const QString first = "T,N 1000.0000,E 2050.0000,EL100.1000,--", sunk = QString(first).replace("100.1", "100.0"),
                  right = QString(first).replace("100.1", "100.4"), note = "--QM:Elevation,PNT",
                  shot = "SS,OPT,FP%1,AR90.00000,ZE90.00000,SD10.0000,--";
    const QStringList lines{"SP,PN" + first, "LS,HI1.500,HR1.500", "OC,OP" + first, "BK,OPT,BP0,BS0.00000,BC0.00000",
        shot.arg("before"), note, "AP,PN" + sunk, shot.arg("since"), "--Former,site.raw", "SP,PN" + sunk, note,
        "SP,PN" + sunk, QString::fromLatin1(inAllFilesNote), "--QM:Benchmark,PNT", "AP,PN" + right};
    std::map<QString, double> elevations;
    for (const ReplayedPoint &point : RawFiles(lines).replay(Job().raw, ReplayMode::RecomputeAll, nullptr).points)
        elevations[point.record.name] = point.record.z;
    EXPECT_EQ(elevations, (std::map<QString, double>{{"T", 100.4}, {"before", 100.1}, {"since", 100.4}}));
}

// Somebody corrects a known point in today's file, which only tells it again.
TEST(RawFiles, APointIsCorrectedInTheFileThatGaveIt)
{
    Job job;
    job.raw.WriteStorePoint(makePoint("A", 1, 1, 1));
    write(job, "b.raw", "site.raw", "12-30-2026,TM08:00:00", "SP,PNA,N 1.0000,E 1.0000,EL1.0000,--\n");
    RawFiles files;
    ASSERT_FALSE(files.read(job.raw));
    const QString right = QString(files.lines.back()).replace("EL1.0000", "EL2.0000");
    const Correction correction = correctionOf(job.raw, files.lines, files.lines.size() - 1, right, nullptr);
    EXPECT_EQ(correction.given.size(), 2u);
    EXPECT_TRUE(correction.given.begin()->second.contains("EL2.0000"));
    EXPECT_LT(correction.given.begin()->first, files.files.back().begin);
}

// The office's list came while the first day's file stood open again, and its record is corrected, too.
TEST(RawFiles, ALaterOneThatTellsTheOldPlaceOfATypedPointFollows)
{
    const QString old = "SP,PNK,N 1000.0000,E 2000.0000,EL100.0000,--", now = QString(old).replace("EL100", "EL102");
    const QStringList lines{"JB,NMSite,DT03-04-2026,TM08:00:00", old, "JB,NMSite,DT03-06-2026,TM12:00:00",
        "--QM:Replace,PNK", now, "JB,NMSite,DT03-05-2026,TM08:00:00", "--Former,site.raw", old};
    Job job;
    QStringList lifted = lines;
    lifted[3] = "--QM:Elevation,PNK";
    for (const QStringList &each : {lines, lifted}) {
        SCOPED_TRACE(qPrintable(each[3]));
        EXPECT_EQ(correct(job.raw, each, {.given = {{1, now}}}, nullptr).change().after.last(), now);
        EXPECT_EQ(correct(job.raw, each, {}, nullptr).change().after.last(), old)
            << "what was measured from there stays until then";
    }
    QStringList typedBefore = lines;
    typedBefore[2].replace("03-06", "03-04");
    EXPECT_EQ(correct(job.raw, typedBefore, {.given = {{1, now}}}, nullptr).change().after.last(), old);
}

// Its new elevation was given there, and its place with it.
TEST(RawFiles, APointThatWasLoweredInALaterOneStaysWhole)
{
    const QString typed = "SP,PNK,N 1000.0000,E 2000.0000,EL100.0000,--",
                  now = QString(typed).replace("1000.0", "1000.1"),
                  lowered = "AP,PNK,N 1000.0000,E 2000.0000,EL99.9450,--";
    const QStringList lines{typed, "JB,NMSite,DT03-05-2026,TM08:00:00", "--Former,site.raw", typed, "--Program",
        "JB,NMSite,DT03-05-2026,TM08:00:00", "--QM:Move,PNK", lowered};
    Job job;
    const QStringList after = correct(job.raw, lines, {.given = {{0, now}}}, nullptr).change().after;
    EXPECT_EQ(after[3], now);
    EXPECT_EQ(after.last(), lowered);
}

// Only the results of the first two stakes were kept, so their places stand in no point's record.
TEST(RawFiles, ALaterOneTellsWhereAStakeIsThatIsNoPoint)
{
    const QString stake = "--Staked:GK,PN,N 1000.0000,E 2010.0000,EL100.0000,--",
                  byReceiver = "--Staked:GK,PN,N 1000.0000,E 2020.0000,EL100.0000,--";
    const QStringList lines{"SP,PNK,N 1000.0000,E 2000.0000,EL100.0000,--", "LS,HI1.500,HR1.500",
        "OC,OPK,N 1000.0000,E 2000.0000,EL100.0000,--", "BK,OPK,BP0,BS0.00000,BC0.00000",
        "SK,OPK,FP,AR90.00000,ZE90.00000,SD10.0000,--", "GK,PN,N 1000.0000,E 2020.0000,EL100.0000,--",
        "--QM:Replace,PNpeg", "SK,OPK,FPpeg,AR90.00000,ZE90.00000,SD30.0000,--", "--Former,site.raw", stake,
        "--Staked,PN,FPP", byReceiver, "--Staked,PN,FPP"};
    Job job;
    const QStringList after = correct(job.raw, lines, {.given = {{1, "LS,HI1.600,HR1.500"}}}, nullptr).change().after;
    EXPECT_EQ(after[9], QString(stake).replace("EL100.0000", "EL100.1000"));
    EXPECT_EQ(after[11], byReceiver) << "it stands on another instrument";
}

// Its heights are alike by chance, and the surveyor is asked about them.
TEST(RawFiles, AnotherCrewHasItsOwnPole)
{
    Job job;
    const QByteArray day = "MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0\nSP,PNK,N 100.0000,E 0.0000,EL3.0000,--\n"
                           "SP,PNT,N 100.0000,E 100.0000,EL3.0000,--\nLS,HI1.500,HR1.600\n"
                           "OC,OPT,N 100.0000,E 100.0000,EL3.0000,--\nBK,OPT,BPK,BS270.00000,BC0.00000\n"
                           "BR,OPT,BPK,AR0.00000,ZE90.00000,SD100.0000\n";
    QFile ours(job.path()), theirs(job.folder.filePath("crew2.raw"));
    ASSERT_TRUE(ours.open(QIODevice::WriteOnly) && theirs.open(QIODevice::WriteOnly));
    ours.write("JB,NMSite,DT03-04-2026,TM07:00:00\n" + day + "SS,OPT,FPA,AR90.00000,ZE90.00000,SD10.0000,--\n");
    theirs.write("JB,NMSite,DT03-04-2026,TM17:00:00\n--Joined,site.raw\n" + day
        + "SS,OPT,FPB,AR90.00000,ZE90.00000,SD20.0000,--\n");
    ours.close();
    theirs.close();
    ASSERT_FALSE(job.raw.OpenFile(job.path()));
    RawFiles files;
    ASSERT_FALSE(files.read(job.raw));
    ASSERT_EQ(files.files.size(), 2u);
    const qsizetype heights = files.lines.indexOf("LS,HI1.500,HR1.600");
    const Corrected corrected = correct(job.raw, files.lines, {.given = {{heights, "LS,HI1.500,HR1.700"}}}, nullptr);
    const RecordChange &change = corrected.change();
    for (qsizetype line = files.files[1].begin; line < change.after.size(); ++line)
        EXPECT_EQ(change.after[line], change.before[line]);
    ASSERT_EQ(change.alike.size(), 1u);
    EXPECT_GT(change.alike.front().first, files.files[1].begin);
}
