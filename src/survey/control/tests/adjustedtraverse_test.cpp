#include "corrections/adjustment.h"
#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "job/footing/footingnotes.h"
#include "job/notes/computednote.h"
#include "job/notes/reprocessednote.h"
#include "job/tests/jobfixture.h"
#include "survey/control/rawedit.h"
#include "survey/control/tests/heightedit.h"

#include <QRegularExpression>

namespace {

/// Two legs of 100 m to the east, from A to K, which lies higher than measured. The first set-up has the instrument at
/// 1.5 m.
struct AdjustedJob : Job {
    explicit AdjustedJob(bool isInPlan = false, const char *start = "100.0000")
    {
        state.scale.dcalc_applyScaleFactor(true);
        EXPECT_FALSE(raw.BackupFile({QString("SP,PNA,N 0.0000,E 0.0000,EL%1,--").arg(start),
            "SP,PNK,N 0.0000,E 200.0000,EL100.1000,--", "LS,HI1.500,HR1.500", "BK,OPA,BP0,BS0.00000,BC0.00000",
            "TR,OPA,FPT,AR90.00000,ZE90.00000,SD100.0000,--", "SS,OPA,FPS,AR0.00000,ZE90.00000,SD10.0000,--",
            "LS,HI1.600,HR1.600", "BK,OPT,BPA,BS270.00000,BC0.00000",
            "TR,OPT,FPE,AR180.00000,ZE90.00000,SD100.0000,--"}));
        const double ofAll = QByteArray(start).toDouble();
        adjust(TraverseAdjustment::Coordinates, {ofAll, ofAll});
        if (!isInPlan)
            adjust(TraverseAdjustment::Elevations, {100.05, 100.1});
    }
    void adjust(TraverseAdjustment::Kind kind, std::pair<double, double> elevations)
    {
        const TraverseAdjustment adjustment{
            kind, {.kind = TraverseClosing::OnForesight, .backsight = makePoint("K", 200, 0, 100.1)}, {"A", "T", "E"}};
        RawRecords records = raw.records();
        const auto [ofT, ofE] = elevations;
        records.WriteLine("Traverse closure");
        records.WriteLine("Closing point: K");
        records.WriteLine("Vertical misclosure: 0.100m");
        adjustment.write(records, {makePoint("T", 100, 0, ofT), makePoint("E", 200, 0, ofE)});
        EXPECT_FALSE(raw.Append(records));
    }
    QStringList lines() const
    {
        QStringList lines;
        EXPECT_FALSE(readRawLines(raw, lines));
        return lines;
    }
    HeightChange instrumentAt(double height) const
    {
        return {MeasuredHeight::Instrument, height, {lines().indexOf(QRegularExpression("^TR,OPA.*"))}};
    }
    std::map<std::string, double> elevations()
    {
        std::map<std::string, double> found;
        for (const ReplayedPoint &point : replay(ReplayMode::RecomputeAll).points)
            found[point.record.name.toStdString()] = std::round(point.record.z * 1000) / 1000;
        return found;
    }
};

std::string left(const Consequences &found) { return (found.held + found.behind).join(' ').toStdString(); }

} // namespace

// The misclosure of 0.1 m was a wrong instrument height: without it nothing is left to spread.
TEST(AdjustedTraverse, IsAdjustedAgainFromCorrectedRecords)
{
    AdjustedJob job;
    std::map<std::string, double> before{{"A", 100}, {"E", 100.1}, {"K", 100.1}, {"S", 100}, {"T", 100.05}},
        after{{"A", 100}, {"E", 100.1}, {"K", 100.1}, {"S", 100.1}, {"T", 100.1}};
    EXPECT_EQ(job.elevations(), before);
    for (const double height : {1.6, 1.5, 1.6}) {
        SCOPED_TRACE(height);
        const Corrected corrected = changeHeight(job.raw, job.instrumentAt(height));
        const auto &again = corrected.traverses();
        ASSERT_EQ(again.size(), 2u);
        EXPECT_NEAR(again[1].before, height == 1.6 ? 0.1 : 0, 1e-6);
        EXPECT_NEAR(again[1].now, height == 1.6 ? 0 : 0.1, 1e-6);
        EXPECT_EQ(left(findConsequences(job.raw, corrected.change(), nullptr)), "");
        EXPECT_EQ(job.elevations(), height == 1.6 ? after : before);
        if (height == 1.5) { // what is adjusted for another reason is none of the traverse
            job.raw.WriteNote({ReplayNote::Replace, "B"});
            job.raw.WriteAddPoint(makePoint("B", 50, 50, 20));
            before["B"] = after["B"] = 20;
        }
    }
}

// A benchmark lifts its station, and neither it nor its mark moves what was adjusted before.
TEST(AdjustedTraverse, RestsOnTheBenchmarksThatItsStationsHadBefore)
{
    AdjustedJob job;
    const auto restsOnMark = [&job] {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, {"M"}, found, std::nullopt, {"M"}));
        return found.corrected.join(' ').toStdString();
    };
    const auto isLevelled = [&job] {
        FootingNotes notes;
        EXPECT_FALSE(readFooting(job.raw, notes));
        return notes.isLevelled(notes.named().find("T"));
    };
    job.raw.WriteStorePoint(makePoint("M", 110, 0, 100));
    EXPECT_EQ(restsOnMark(), "");
    EXPECT_FALSE(isLevelled());
    job.raw.WriteRemoteElevation(makePoint("T", 100, 0, 100.05), {0, 90, 10, 1.6}, 100);
    writeComputedNote(job.raw, {"T", {"M"}});
    job.raw.WriteNote({ReplayNote::Benchmark, "T"});
    job.raw.WriteAddPoint(makePoint("T", 100, 0, 100));
    EXPECT_EQ(restsOnMark(), "T");
    job.adjust(TraverseAdjustment::Coordinates, {100, 100});
    EXPECT_EQ(restsOnMark(), "T E");
    EXPECT_TRUE(isLevelled()) << "in plan it lies elsewhere";
    job.adjust(TraverseAdjustment::Elevations, {100.05, 100.1});
    EXPECT_EQ(restsOnMark(), "T E");
    EXPECT_FALSE(isLevelled());
}

TEST(AdjustedTraverse, FollowsItsStartWithACorrectionInTheRecords)
{
    AdjustedJob job;
    Consequences found;
    ASSERT_FALSE(findConsequences(job.raw, {"A"}, found));
    EXPECT_EQ(found.corrected.join(' ').toStdString(), "T S E");
    EXPECT_TRUE(found.toMeasureAgain.isEmpty());
    const QStringList lines = job.lines();
    const RawEdit edit{RawEdit::Replace, 0, "SP,PNA,N 0.0000,E 0.0000,EL100.1000,--"};
    EXPECT_EQ(left(findConsequences(job.raw, correctedBy(job.raw, lines, edit).change(), nullptr)), "");
    QStringList changed;
    ASSERT_FALSE(applyRawEdit(job.raw, edit, changed));
    const std::map<std::string, double> expected{{"A", 100.1}, {"E", 100.1}, {"K", 100.1}, {"S", 100.1}, {"T", 100.1}};
    EXPECT_EQ(job.elevations(), expected);
}

TEST(AdjustedTraverse, FollowsTheAntennaHeightOfItsFirstStation)
{
    AdjustedJob job;
    QStringList lines = job.lines();
    lines[0] = "GS,PNA,N 0.0000,E 0.0000,EL100.0000,--";
    lines
        = QStringList{"AH,DC2,MA2.000,ME2,RA2.000", "EP,TM1,LA51.00000000000,LN5.00000000000,HT140.0000,RH0.01,RV0.02"}
        + lines;
    ASSERT_FALSE(job.raw.BackupFile(lines));
    const Corrected corrected = changeHeight(job.raw, {MeasuredHeight::Antenna, 1.9, {1}});
    EXPECT_EQ(corrected.traverses().size(), 2u);
    EXPECT_EQ(left(findConsequences(job.raw, corrected.change(), nullptr)), "");
    const std::map<std::string, double> expected{{"A", 100.1}, {"E", 100.1}, {"K", 100.1}, {"S", 100.1}, {"T", 100.1}};
    EXPECT_EQ(job.elevations(), expected);
}

// It began at a point that a rover had measured. What was corrected of the base stands at the end.
TEST(AdjustedTraverse, IsAdjustedAgainOnceACorrectedBaseHasMovedItsStart)
{
    AdjustedJob job;
    for (const double by : {0.02, 0.06, 0.02}) {
        RawRecords records = job.raw.records();
        records.WriteBasePosition(makePoint("M", 500, 500, 100), 52, 5, 150);
        records.WriteAddPoint(makePoint("A", 0, 0, 100 + by));
        records.WriteComment(QString::fromLatin1(reprocessedNote.sliced(2)));
        std::optional<AdjustedFiles> corrected;
        ASSERT_FALSE(findStationsAnew(job.raw, records, nullptr, corrected));
        ASSERT_TRUE(corrected) << "the whole file is written";
        ASSERT_FALSE(corrected->write(job.raw));
        const std::map<std::string, double> after{
            {"A", 100 + by}, {"E", 100.1}, {"K", 100.1}, {"S", 100 + by}, {"T", 100.05 + by / 2}};
        EXPECT_EQ(job.elevations(), after) << by;
    }
}

// Its elevations are those that were measured, and rest on the benchmark, whenever that was sighted.
TEST(AdjustedTraverse, InPlanFollowsABenchmarkInHeight)
{
    for (const char *start : {"100.0000", "-99999999.0000"}) {
        SCOPED_TRACE(start);
        AdjustedJob job(true, start);
        for (const double by : {0.036, 0.06, 0.0}) {
            const Pnt station = makePoint("A", 0, 0, 100 + by);
            RawRecords records = job.raw.records();
            records.WriteHeights(1.5, 1.5, true);
            records.WriteRemoteElevation(station, {0, 90, 20, 1.5}, station.z);
            writeComputedNote(records, {"A", {QString()}});
            records.WriteNote({ReplayNote::Benchmark, "A"});
            records.WriteAddPoint(station);
            std::optional<AdjustedFiles> corrected;
            ASSERT_FALSE(findStationsAnew(job.raw, records, nullptr, corrected));
            ASSERT_TRUE(corrected) << "the whole file is written";
            ASSERT_FALSE(corrected->write(job.raw));
            const std::map<std::string, double> after{
                {"A", 100 + by}, {"E", 100 + by}, {"K", 100.1}, {"S", 100 + by}, {"T", 100 + by}};
            EXPECT_EQ(job.elevations(), after) << by;
        }
    }
}

// The benchmark was measured on the station in the middle. Its misclosure of 0.1 m stays that of the sights.
TEST(AdjustedTraverse, GoesAlongWithABenchmarkFromThatStationOn)
{
    const auto expected = [](double by) {
        const double ofT = std::round((100.05 + by) * 1000) / 1000, ofE = std::round((100.1 + by) * 1000) / 1000;
        return std::map<std::string, double>{{"A", 100}, {"E", ofE}, {"K", 100.1}, {"S", 100}, {"T", ofT}};
    };
    const auto raise = [](AdjustedJob &job, double elevation) {
        const Pnt station = makePoint("T", 100, 0, elevation);
        RawRecords records = job.raw.records();
        records.WriteHeights(1.5, 1.5, true);
        records.WriteRemoteElevation(station, {0, 90, 20, 1.5}, station.z);
        writeComputedNote(records, {"T", {QString()}});
        records.WriteNote({ReplayNote::Benchmark, "T"});
        records.WriteAddPoint(station);
        std::optional<AdjustedFiles> corrected;
        ASSERT_FALSE(findStationsAnew(job.raw, records, nullptr, corrected));
        ASSERT_FALSE(corrected ? corrected->write(job.raw) : job.raw.Append(records));
    };
    AdjustedJob withoutStart(true, "-99999999.0000");
    raise(withoutStart, 100.05);
    EXPECT_EQ(withoutStart.elevations()["E"], 100.05);

    AdjustedJob job;
    for (const double by : {0.06, 0.0, -0.04}) {
        SCOPED_TRACE(by);
        raise(job, 100.05 + by);
        EXPECT_EQ(job.elevations(), expected(by));
    }

    // Its elevation was misread, and is put right in its record.
    const QStringList lines = job.lines();
    const qsizetype sight = lines.lastIndexOf(QRegularExpression("^RE,.*"));
    const RawEdit edit{RawEdit::Replace, sight, QString(lines[sight]).replace("FE100.010", "FE100.050")};
    QStringList changed;
    ASSERT_FALSE(applyRawEdit(job.raw, edit, changed));
    EXPECT_EQ(job.elevations(), expected(0));

    // The misclosure was a wrong instrument height. The benchmark's station stays, and the next one at its level.
    changeHeight(job.raw, job.instrumentAt(1.6));
    const std::map<std::string, double> after{{"A", 100}, {"E", 100.05}, {"K", 100.1}, {"S", 100.1}, {"T", 100.05}};
    EXPECT_EQ(job.elevations(), after);
}

// What nobody can compute again stays, and the surveyor is told.
TEST(AdjustedTraverse, StaysWhereItIsNotWhatItsRecordsGive)
{
    const struct {
        const char *what, *record, *instead;
    } rows[] = {
        {"of an older program", "--Adjusted,.*", "--"},
        {"moved by hand since", "AP,PNT,.*EL100.0500,--", "AP,PNT,N 0.0000,E 100.0000,EL107.0000,--"},
        {"without its first sight", "TR,OPA.*", "SP,PNT,N 0.0000,E 100.0000,EL100.0000,--"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        AdjustedJob job;
        QStringList lines = job.lines();
        const QRegularExpression record(QRegularExpression::anchoredPattern(row.record));
        ASSERT_GE(lines.indexOf(record), 0);
        lines.replaceInStrings(record, row.instead);
        ASSERT_FALSE(job.raw.BackupFile(lines));
        const RawEdit edit{RawEdit::Replace, lines.indexOf("LS,HI1.600,HR1.600"), "LS,HI1.700,HR1.600"};
        const Corrected corrected = correctedBy(job.raw, lines, edit);
        EXPECT_NE(left(findConsequences(job.raw, corrected.change(), nullptr)), "");
        EXPECT_LE(corrected.traverses().size(), 1u) << "the coordinates, at most";
    }
}
