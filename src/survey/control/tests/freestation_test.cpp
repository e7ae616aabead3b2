#include "corrections/editedrecords.h"
#include "corrections/giver.h"
#include "job/tests/jobfixture.h"
#include "survey/control/rawedit.h"
#include "survey/control/tests/heightedit.h"

#include <QRegularExpression>

namespace {

/// Three known points 100 m north, east and south of the free station F, which lies at E 1000, N 1000 and 100 high, and
/// a point H that was measured from it.
QStringList jobWith(const QString &station, const QString &prismSouth = "HR1.500", const QString &south = "EL100.0000")
{
    const QString used = "--Used for the position, used for the elevation", known = "SP,PN%1,N %2,E %3,%4,--";
    const QStringList points{known.arg("A", "1100.0000", "1000.0000", "EL100.0000"),
        known.arg("B", "1000.0000", "1100.0000", "EL100.0000"), known.arg("C", "900.0000", "1000.0000", south)};
    return QStringList{"MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0"} + points
        + QStringList{"--Resection", "--QM:Keep,PNA", points[0], "--QM:Keep,PNB", points[1], "--QM:Keep,PNC", points[2],
            used, "LS,HI1.500,HR1.500", "RS,PNA,CR0.00000,ZE90.00000,SD100.0000", used,
            "RS,PNB,CR90.00000,ZE90.00000,SD100.0000", used, "LS,HI1.500," + prismSouth,
            "RS,PNC,CR180.00000,ZE90.00000,SD100.0000", "--Precision of the resection: N 0.000m, E 0.000m",
            "SP,PNF," + station + ",--", "--QM:Measured,PNF", "LS,HI1.500,HR1.500", "OC,OPF," + station + ",--",
            "BK,OPF,BPA,BS0.00000,BC0.00000", "BR,OPF,BPA,AR0.00000,ZE90.00000,SD100.0000", "--Backsight report",
            "--Observed Hz: 0°00'00\" V: 90°00'00\" SD: 100.000m HD: 100.000m HT: 1.500m", "--Distance error: 0.000m",
            "--Measured elevation: 100.067m", "--Elevation error: 0.067m",
            "SS,OPF,FPH,AR90.00000,ZE90.00000,SD50.0000,--"};
}

struct CorrectedJob : Job {
    explicit CorrectedJob(const QStringList &lines)
    {
        state.scale.dcalc_applyScaleFactor(true);
        EXPECT_FALSE(raw.BackupFile(lines));
    }
    QStringList lines() const
    {
        QStringList lines;
        EXPECT_FALSE(readRawLines(raw, lines));
        return lines;
    }
    qsizetype lineOf(const char *begin) const
    {
        return lines().indexOf(QRegularExpression(u'^' + QString(begin) + ".*"));
    }
    /// How the sight to the backsight fits, as the file tells it.
    std::string report() const
    {
        const QStringList records = lines().filter(QRegularExpression("^--(Observed|Distance|Measured|Elevation) "));
        return records.join(' ').section("HT: ", 1).remove("--").toStdString();
    }
    static std::string told(const Consequences &found, const Corrected &corrected)
    {
        return (corrected.heldStations() + found.held + found.behind).join(' ').toStdString();
    }
    /// Returns what it would tell of stations that cannot be computed, and of all points that stay.
    std::string edit(RawEdit::Kind kind, const char *record, const QString &text = {})
    {
        const RawEdit edit{kind, lineOf(record), text};
        QStringList now = lines();
        const Corrected corrected = correctedBy(raw, now, edit);
        const Consequences found = findConsequences(raw, corrected.change(), nullptr);
        EXPECT_FALSE(applyRawEdit(raw, edit, now));
        return told(found, corrected);
    }
    std::string setPrism(const char *record, double height)
    {
        const Corrected corrected = changeHeight(raw, heightOf(lines(), lineOf(record), height));
        const Consequences found = findConsequences(raw, corrected.change(), nullptr);
        return told(found, corrected);
    }
    /// The point lies there, and always has.
    std::string typeOver(const QString &name, const PntXYZ &place)
    {
        Pnt point(place);
        point.name = name;
        const QStringList now = lines();
        const auto correction = correctionOfPlaces(raw, now, {point}, nullptr);
        if (!correction)
            return "no record";
        const Corrected corrected = correct(raw, now, *correction, nullptr);
        const Consequences found = findConsequences(raw, corrected.change(), nullptr);
        EXPECT_FALSE(raw.BackupFile(withOldRecords(corrected.change(), "Corrected")));
        return told(found, corrected);
    }
    void expectPlace(const QString &name, const PntXYZ &place)
    {
        const auto points = replay(ReplayMode::RecomputeAll).points;
        const auto point = std::ranges::find(points, name, [](const ReplayedPoint &each) { return each.record.name; });
        ASSERT_NE(point, points.end()) << qPrintable(name);
        EXPECT_TRUE(point->record.IsNear(place, 0.0003))
            << qPrintable(name) << ' ' << point->record.x << ' ' << point->record.y << ' ' << point->record.z;
    }
};

} // namespace

// The prism on C stood 0.2 m lower than typed, C itself 0.2 m higher than the others.
TEST(FreeStation, FollowsACorrectedPrismHeightAndBack)
{
    CorrectedJob job(jobWith("N 1000.0000,E 1000.0000,EL100.0667", "HR1.500", "EL100.2000"));
    for (const auto &[height, elevation] : {std::pair(1.3, 100.0), {1.5, 100.0667}, {1.3, 100.0}}) {
        SCOPED_TRACE(height);
        EXPECT_EQ(job.setPrism("RS,PNC", height), "");
        job.expectPlace("F", {1000, 1000, elevation});
        job.expectPlace("H", {1050, 1000, elevation});
    }
    EXPECT_TRUE(job.lines().contains("OC,OPF,N 1000.0000,E 1000.0000,EL100.0000,--"));
    EXPECT_EQ(job.report(), "1.500m Distance error: 0.000m Measured elevation: 100.000m Elevation error: 0.000m");
}

// The sight to the backsight is in the file twice, and the prism was the same.
TEST(FreeStation, FollowsThePrismOnItsBacksight)
{
    QStringList lines = jobWith("N 1000.0000,E 1000.0000,EL100.0667");
    lines.replaceInStrings("N 1100.0000,E 1000.0000,EL100.0000", "N 1100.0000,E 1000.0000,EL100.2000");
    for (const char *record : {"RS,PNA", "BK,OPF"}) {
        SCOPED_TRACE(record);
        CorrectedJob job(lines);
        EXPECT_EQ(job.setPrism(record, 1.3), "");
        job.expectPlace("F", {1000, 1000, 100});
        EXPECT_EQ(job.report(), "1.300m Distance error: 0.000m Measured elevation: 100.200m Elevation error: 0.000m");
    }
}

// One name after the other is put right. In between both sights name the same point, and give no station.
TEST(FreeStation, IsFoundAgainWhenTwoKnownPointsWereConfounded)
{
    QStringList lines = jobWith("N 1000.0000,E 1000.0000,EL100.0000").filter(QRegularExpression("^(?!RS,PNC)"));
    lines.replaceInStrings("RS,PNA", "RS,PNX")
        .replaceInStrings("RS,PNB", "RS,PNA")
        .replaceInStrings("RS,PNX", "RS,PNB");
    lines.replaceInStrings("BPA", "BPB").replaceInStrings("BS0", "BS270");
    lines.replaceInStrings("PNF,N 1000.0000,E 1000.0000", "PNF,N 1100.0000,E 1100.0000");
    lines.replaceInStrings("OPF,N 1000.0000,E 1000.0000", "OPF,N 1100.0000,E 1100.0000");
    CorrectedJob job(lines);
    EXPECT_EQ(job.edit(RawEdit::Replace, "RS,PNB", "RS,PNA,CR0.00000,ZE90.00000,SD100.0000"), "F F H");
    EXPECT_EQ(job.edit(RawEdit::Replace, "RS,PNA,CR90", "RS,PNB,CR90.00000,ZE90.00000,SD100.0000"), "");
    job.expectPlace("F", {1000, 1000, 100});
    job.expectPlace("H", {1050, 1000, 100});
    EXPECT_TRUE(job.lines().contains("BK,OPF,BPA,BS0.00000,BC0.00000"));
}

// Whoever corrects the name of its backsight has sighted another point with that reading.
TEST(FreeStation, IsFoundAgainWhenItsBacksightGetsAnotherName)
{
    const QStringList right = jobWith("N 1000.0000,E 1000.0000,EL100.0000").filter(QRegularExpression("^(?!RS,PNC)"));
    const QStringList wrong
        = QStringList(right).replaceInStrings(QRegularExpression("^RS,PNA"), "RS,PNC").replaceInStrings("BPA", "BPC");
    for (const char *record : {"BK,OPF", "BR,OPF"}) {
        SCOPED_TRACE(record);
        QStringList lines = wrong;
        lines.replaceInStrings("PNF,N 1000", "PNF,N 1007").replaceInStrings("OPF,N 1000", "OPF,N 1007");
        CorrectedJob job(lines);
        job.edit(RawEdit::Replace, record, QString(right.filter(record).first()));
        EXPECT_EQ(job.lines().filter(QRegularExpression("^RS,")), right.filter(QRegularExpression("^RS,")));
    }
}

// A has moved, and its sight is taken out. The direction comes from the next one.
TEST(FreeStation, IsOrientedByAnotherSightWithoutThatToItsBacksight)
{
    CorrectedJob job(jobWith("N 1000.0000,E 1000.0000,EL100.0000"));
    EXPECT_EQ(job.edit(RawEdit::Replace, "RS,PNA", "--RS,PNA"), "");
    EXPECT_TRUE(job.lines().contains("BK,OPF,BPB,BS90.00000,BC90.00000"));
    EXPECT_TRUE(job.lines().contains("BR,OPF,BPB,AR90.00000,ZE90.00000,SD100.0000"));
    job.expectPlace("H", {1050, 1000, 100});
}

// The pole was drawn out behind the known points. Whoever has said so is not asked again.
TEST(FreeStation, StaysWhereThePoleWasRightOnItsPoints)
{
    const QStringList lines = jobWith("N 1000.0000,E 1000.0000,EL100.0000");
    CorrectedJob job(lines);
    EXPECT_EQ(job.setPrism("SS,OPF", 1.7), "");
    job.expectPlace("F", {1000, 1000, 100});
    job.expectPlace("H", {1050, 1000, 99.8});
}

TEST(FreeStation, FollowsItsKnownPointsAndSights)
{
    const QString high = "N 1000.0000,E 1000.0000,EL100.0667";
    CorrectedJob corrected(jobWith(high, "HR1.500", "EL100.2000"));
    EXPECT_EQ(corrected.edit(RawEdit::Replace, "SP,PNC", "SP,PNC,N 900.0000,E 1000.0000,EL100.0000,--"), "");
    corrected.expectPlace("F", {1000, 1000, 100});
    corrected.expectPlace("H", {1050, 1000, 100});

    CorrectedJob without(jobWith(high, "HR1.500", "EL100.2000"));
    EXPECT_EQ(without.edit(RawEdit::Replace, "RS,PNC", "--RS,PNC"), "");
    without.expectPlace("H", {1050, 1000, 100});
    EXPECT_EQ(without.edit(RawEdit::Replace, "RS,PNB", "--RS,PNB"), "F F H") << "one sight gives no station";
}

// The wrong stations are from a least squares solution by another program.
TEST(FreeStation, FollowsTheScaleFactorAndAnglesAlone)
{
    QStringList scaled = jobWith("N 1000.0023,E 999.9933,EL100.0000");
    scaled.replaceInStrings("N 1100.0000", "N 1099.9600").replaceInStrings("E 1100.0000", "E 1099.9600");
    scaled.replaceInStrings("N 900.0000", "N 900.0400");
    CorrectedJob job(scaled);
    EXPECT_EQ(job.edit(RawEdit::Replace, "MO", "MO,AD0,UN1,SF0.999600,EC0,EO0.0,AU0"), "");
    job.expectPlace("F", {1000, 1000, 100});

    QStringList angles = jobWith("N 1000.0608,E 1000.0102,EL-99999999.0000");
    angles.replaceInStrings("N 1000.0000,E 1100.0000", "N 1000.1000,E 1100.0000");
    angles.replaceInStrings(QRegularExpression("^(RS.*),ZE.*"), "\\1");
    const qsizetype last = angles.indexOf(QRegularExpression("^RS,PNC.*"));
    angles.insert(last + 1, "RS,PND,CR315.00000");
    angles.insert(angles.indexOf("--Resection") + 1, "SP,PND,N 1070.0000,E 930.0000,EL100.0000,--");
    CorrectedJob byAngles(angles);
    EXPECT_EQ(byAngles.edit(RawEdit::Replace, "SP,PNB", "SP,PNB,N 1000.0000,E 1100.0000,EL100.0000,--"), "");
    byAngles.expectPlace("F", {1000, 1000});
}

TEST(FreeStation, FollowsTheOneBeforeIt)
{
    const QString used = "--Used for the position, used for the elevation";
    QStringList lines = jobWith("N 1000.0000,E 1000.0000,EL100.0667", "HR1.500", "EL100.2000");
    lines << "SS,OPF,FPI,AR0.00000,ZE90.00000,SD50.0000,--"
          << "SS,OPF,FPJ,AR270.00000,ZE90.00000,SD50.0000,--";
    for (const char *known : {"H,N 1000.0000,E 1050.0000", "I,N 1050.0000,E 1000.0000", "J,N 1000.0000,E 950.0000"})
        lines << "--QM:Keep,PN" + QString(known).left(1) << "SP,PN" + QString(known) + ",EL100.0667,--";
    for (const char *sight : {"H,CR90.00000", "I,CR0.00000", "J,CR270.00000"})
        lines << used << "RS,PN" + QString(sight) + ",ZE90.00000,SD50.0000";
    lines << "SP,PNG,N 1000.0000,E 1000.0000,EL100.0667,--"
          << "OC,OPG,N 1000.0000,E 1000.0000,EL100.0667,--"
          << "BK,OPG,BPI,BS0.00000,BC0.00000"
          << "SS,OPG,FPK,AR45.00000,ZE90.00000,SD10.0000,--";
    CorrectedJob job(lines);
    EXPECT_EQ(job.setPrism("RS,PNC", 1.3), "");
    job.expectPlace("G", {1000, 1000, 100});
    job.expectPlace("K", {1007.0711, 1007.0711, 100});
}

// Older files have no record for the heights of a free station that equalled those of the set-up before.
TEST(FreeStation, IsASetupOfItsOwn)
{
    QStringList lines = jobWith("N 1000.0000,E 1000.0000,EL100.0000");
    const qsizetype sights = lines.indexOf(QRegularExpression("^LS.*"));
    const QStringList before{"LS,HI1.500,HR1.500", "OC,OPB,N 1000.0000,E 1100.0000,EL100.0000,--",
        "BK,OPB,BPA,BS315.00000,BC315.00000", "BR,OPB,BPA,AR315.00000,ZE90.00000,SD141.4214",
        "SS,OPB,FPG,AR0.00000,ZE90.00000,SD50.0000,--"};
    lines = lines.first(4) + before + lines.sliced(4);
    QStringList older = lines;
    older.removeAt(sights + before.size());
    const struct {
        const char *behind, *now; // heights
        double shotBefore, station;
    } rows[] = {
        {"^OC,OPB.*", "LS,HI1.600,HR1.500", 100.1, 100},
        {"^OC,OPB.*", "LS,HI1.500,HR1.400", 100.1, 100},
        {"^OC,OPF.*", "LS,HI1.600,HR1.500", 100, 99.9},
    };
    for (const QStringList &file : {lines, older}) {
        for (const auto &row : rows) {
            SCOPED_TRACE(std::string(file == older ? "older, " : "") + row.behind + ' ' + row.now);
            CorrectedJob job(file);
            QStringList now = file;
            const qsizetype heights = file.indexOf(QRegularExpression(row.behind)) - 1;
            EXPECT_FALSE(applyRawEdit(job.raw, {RawEdit::Replace, heights, row.now}, now));
            job.expectPlace("G", {1100, 1050, row.shotBefore});
            job.expectPlace("F", {1000, 1000, row.station});
            job.expectPlace("H", {1050, 1000, 100});
        }
        CorrectedJob job(file);
        changeHeight(job.raw, {MeasuredHeight::Instrument, 1.6, {file.indexOf(QRegularExpression("^BK,OPF.*"))}});
        job.expectPlace("G", {1100, 1050, 100});
        job.expectPlace("F", {1000, 1000, 99.9});
        EXPECT_EQ(job.edit(RawEdit::Replace, "BK,OPB", "BK,OPB,BPC,BS225.00000,BC225.00000"), "");
        EXPECT_GE(job.lineOf("BK,OPF,BPA"), 0) << "has another backsight";
    }
}

TEST(FreeStation, StaysWhereALaterSetupOnItIsCorrected)
{
    const QStringList again{"LS,HI1.400,HR1.500", "OC,OPA,N 1100.0000,E 1000.0000,EL100.0000,--",
        "BK,OPA,BPB,BS135.00000,BC0.00000", "BR,OPA,BPB,AR0.00000,ZE90.00000,SD141.4214", "LS,HI1.500,HR1.500",
        "OC,OPF,N 1000.0000,E 1000.0000,EL100.0000,--", "BK,OPF,BPB,BS90.00000,BC0.00000",
        "BR,OPF,BPB,AR0.00000,ZE90.03260,SD100.0000", "SS,OPF,FPI,AR90.00000,ZE90.00000,SD50.0000,--"};
    const QStringList lines = jobWith("N 1000.0000,E 1000.0000,EL100.0000") + again;
    CorrectedJob job(lines);
    changeHeight(job.raw, {MeasuredHeight::Instrument, 1.4, {lines.size() - 1}});
    job.expectPlace("F", {1000, 1000, 100});
    job.expectPlace("H", {1050, 1000, 100});
    job.expectPlace("I", {1000, 950, 99.9});
}

// Nobody knows where he had it from.
TEST(FreeStation, StaysWhereTheSurveyorHasPutIt)
{
    CorrectedJob job(jobWith("N 1000.0000,E 1000.0000,EL99.0000", "HR1.500", "EL100.2000"));
    EXPECT_EQ(job.setPrism("RS,PNC", 1.3), "F F H");
    job.expectPlace("F", {1000, 1000, 99});
}

// The sight to it is the only one that gives the station its elevation.
TEST(StationWithABenchmark, FollowsThePrismOnIt)
{
    CorrectedJob job({"SP,PNA,N 1000.0000,E 1000.0000,EL0.0000,--", "LS,HI1.500,HR1.500",
        "OC,OPA,N 1000.0000,E 1000.0000,EL0.0000,--", "BK,OPA,BP0,BS0.00000,BC0.00000",
        "SS,OPA,FPH,AR90.00000,ZE90.00000,SD50.0000,--", "RE,OPA,FE50.000,ZE90.00000,SD20.0000,--Remote elev",
        "--QM:Benchmark,PNA", "AP,PNA,N 1000.0000,E 1000.0000,EL50.0000,--",
        "SS,OPA,FPI,AR90.00000,ZE90.00000,SD50.0000,--"});
    for (const double height : {1.3, 1.5}) {
        EXPECT_EQ(job.setPrism("RE,OPA", height), "");
        for (const char *point : {"H", "I"})
            job.expectPlace(point, {1050, 1000, 48.5 + height});
    }
}

TEST(StationWithABenchmark, FollowsTheElevationOfIt)
{
    CorrectedJob job({"SP,PNA,N 1000.0000,E 1000.0000,EL0.0000,--", "SP,PNHP,N 1000.0000,E 1020.0000,EL50.0000,--",
        "LS,HI1.500,HR1.500", "OC,OPA,N 1000.0000,E 1000.0000,EL0.0000,--", "BK,OPA,BP0,BS0.00000,BC0.00000",
        "RE,OPA,FE50.000,ZE90.00000,SD20.0000,--Remote elev", "--Computed,PNA,FPHP", "--QM:Benchmark,PNA",
        "AP,PNA,N 1000.0000,E 1000.0000,EL50.0000,--", "SS,OPA,FPH,AR90.00000,ZE90.00000,SD50.0000,--"});
    for (const char *elevation : {"50.1200", "50.0000"}) {
        const QString benchmark = QStringLiteral("SP,PNHP,N 1000.0000,E 1020.0000,EL%1,--").arg(elevation);
        EXPECT_EQ(job.edit(RawEdit::Replace, "SP,PNHP", benchmark), "");
        job.expectPlace("H", {1050, 1000, QString(elevation).toDouble()});
    }
}

namespace {

const QString benchmarkAt50 = "SP,PNHP,N 1000.0000,E 1020.0000,EL50.0000,--",
              shotFromA = "SS,OPA,FP%1,AR90.00000,ZE90.00000,SD50.0000,--";
const QStringList sightToBenchmark{"LS,HI1.500,HR1.500", "RE,OPA,FE50.000,ZE90.00000,SD20.0000,--Remote elev",
    "--Computed,PNA,FPHP", "--QM:Benchmark,PNA", "AP,PNA,N 1000.0000,E 1000.0000,EL50.0000,--"};

QStringList setupOnA(const QString &elevation)
{
    return {"LS,HI1.500,HR1.500", "OC,OPA,N 1000.0000,E 1000.0000,EL" + elevation + ",--",
        "BK,OPA,BP0,BS0.00000,BC0.00000"};
}

/// A lies at 50.02 until it gets another elevation.
QStringList typedA() { return {"SP,PNA,N 1000.0000,E 1000.0000,EL50.0200,--"}; }
QStringList measuredA()
{
    return {"SP,PNZ,N 1000.0000,E 900.0000,EL50.0200,--", "LS,HI1.500,HR1.500",
        "OC,OPZ,N 1000.0000,E 900.0000,EL50.0200,--", "BK,OPZ,BP0,BS0.00000,BC0.00000",
        "SS,OPZ,FPA,AR90.00000,ZE90.00000,SD100.0000,--"};
}
/// Which tells its points again.
const QStringList nextFile{"--Former,L1.raw", benchmarkAt50, "SP,PNA,N 1000.0000,E 1000.0000,EL50.0000,--", "--Program",
    "JB,NML1,DT03-05-2026,TM08:00:00"};
QStringList freeA()
{
    const QString used = "--Used for the position, used for the elevation";
    return {"SP,PNP,N 1100.0000,E 1000.0000,EL50.0200,--", "SP,PNQ,N 1000.0000,E 1100.0000,EL50.0200,--", "--Resection",
        used, "LS,HI1.500,HR1.500", "RS,PNP,CR0.00000,ZE90.00000,SD100.0000", used,
        "RS,PNQ,CR90.00000,ZE90.00000,SD100.0000", typedA().front(), "--QM:Measured,PNA"};
}

} // namespace

// The office has levelled it. What the benchmark gives does not count any more, until that is sighted once more.
TEST(StationWithABenchmark, HasTheElevationThatIsGivenSince)
{
    const QStringList fromNowOn = QStringList(sightToBenchmark).replaceInStrings("Benchmark", "Elevation")
        + QStringList("--QM:SameSetup") + setupOnA("50.0000");
    const struct {
        const char *name;
        QStringList station;
        bool hasSunk = false;
    } rows[] = {{"typed without an elevation", typedA().replaceInStrings("50.0200", "-99999999.0000")},
        {"measured from another one", measuredA()}, {"typed, and it has sunk", typedA(), true}};
    for (const auto &[name, station, hasSunk] : rows) {
        for (const double levelled : {49.97, 50.002}) {
            SCOPED_TRACE(name + std::to_string(levelled));
            const QStringList sight = hasSunk ? fromNowOn : sightToBenchmark;
            CorrectedJob job(QStringList(benchmarkAt50) + station
                + setupOnA(
                    station.last().startsWith("SP") ? station.last().section("EL", 1).section(',', 0, 0) : "50.0200")
                + QStringList(shotFromA.arg("H")) + sight + QStringList(shotFromA.arg("I")));
            const auto expectAll = [&](double elevation) {
                job.expectPlace("A", {1000, 1000, elevation});
                job.expectPlace("H", {1050, 1000, hasSunk ? 50.02 : elevation});
                job.expectPlace("I", {1050, 1000, elevation});
            };
            expectAll(50);
            for (const double given : {49.9, levelled}) {
                EXPECT_EQ(job.typeOver("A", {1000, 1000, given}), "");
                expectAll(given);
            }
            EXPECT_EQ(job.edit(RawEdit::Replace, "SP,PNHP", QString(benchmarkAt50).replace("EL50.0", "EL50.1")), "");
            EXPECT_EQ(job.setPrism("RE,OPA", 1.3), "");
            expectAll(levelled);
            EXPECT_FALSE(job.raw.BackupFile(job.lines() + sight));
            job.expectPlace("A", {1000, 1000, 50});
            job.expectPlace("I", {1050, 1000, hasSunk ? levelled : 50});
        }
    }
}

// A new raw data file tells its points again, and the next set-up its station. The last one is typed over on its page.
TEST(StationWithABenchmark, IsCorrectedInAnyRecordThatTellsItsElevation)
{
    const QString place = ",PNA,N 1000.0000,E 1000.0000,EL50.0000,--";
    for (const auto &[name, station] : {std::pair("typed", typedA()), {"measured", measuredA()}, {"free", freeA()}}) {
        for (const QString &record : {"AP" + place, "SP" + place, setupOnA("50.0000")[1], QString()}) {
            SCOPED_TRACE(name + (' ' + record.toStdString()));
            CorrectedJob job(QStringList(benchmarkAt50) + station + setupOnA("50.0200")
                + QStringList(shotFromA.arg("H")) + sightToBenchmark + nextFile + setupOnA("50.0000")
                + QStringList(shotFromA.arg("I")));
            EXPECT_EQ(record.isEmpty()
                    ? job.typeOver("A", {1000, 1000, 49.97})
                    : job.edit(RawEdit::Replace, record.toUtf8(), QString(record).replace("EL50.00", "EL49.97")),
                "");
            EXPECT_EQ(job.setPrism("RE,OPA", 1.3), "") << "it counts no more";
            job.expectPlace("A", {1000, 1000, 49.97});
            for (const char *point : {"H", "I"})
                job.expectPlace(point, {1050, 1000, 49.97});
        }
    }
}

// The set-up on A tells the elevation that a benchmark has given since, as it does once a correction has rewritten the
// file. G was measured before that, by the direction from Z to A.
TEST(StationWithABenchmark, TakesAlongWhatWasMeasuredByItsDirectionBefore)
{
    const QStringList fromZ{"SP,PNZ,N 900.0000,E 1000.0000,EL50.0000,--", "LS,HI1.500,HR1.500",
        "OC,OPZ,N 900.0000,E 1000.0000,EL50.0000,--", "BK,OPZ,BPA,BS0.00000,BC0.00000",
        "SS,OPZ,FPG,AR90.00000,ZE90.00000,SD100.0000,--"},
        received{"AH,DC2,MA2.000,ME2,RA2.000", "EP,TM1,LA51.00000000000,LN5.00000000000,HT50.0200,RH0.01,RV0.02",
            typedA().front().replace("SP", "GS")},
        renamed{"--QM:Rename,PNB,--A", "DP,PNB", "SP,PNA,N 1000.0000,E 1000.0000,EL50.0200,--"};
    const std::pair<const char *, QStringList> rows[]
        = {{"typed", typedA()}, {"without an elevation", typedA().replaceInStrings("50.0200", "-99999999.0000")},
            {"free", freeA()}, {"received", received}};
    for (const auto &[name, station] : rows) {
        enum { Nothing, Renamed, NextFile };
        for (const int since : {Nothing, Renamed, NextFile}) {
            SCOPED_TRACE(name + std::to_string(since));
            QStringList lines = QStringList(benchmarkAt50) + station + fromZ;
            if (since == Renamed)
                lines = lines.replaceInStrings("PNA", "PNB").replaceInStrings("BPA", "BPB") + renamed;
            CorrectedJob job(lines + setupOnA("50.0000") + QStringList(shotFromA.arg("H")) + sightToBenchmark
                + (since == NextFile ? nextFile : QStringList()) + setupOnA("50.0000")
                + QStringList(shotFromA.arg("I")));
            for (const PntXYZ &place :
                {PntXYZ{1000.1, 1000, 50}, {1000.1, 1000, 49.97}, {1000, 1000, 49.9}, {1000.1, 1000, 50.002}}) {
                EXPECT_EQ(job.typeOver("A", place), "");
                job.expectPlace("A", place);
                job.expectPlace("G", {1100, 900 - (place.x - 1000), 50});
                for (const char *point : {"H", "I"})
                    job.expectPlace(point, {place.x + 50, place.y, place.z});
            }
        }
    }
}

// It has sunk since the former raw data file, and what was measured before stays.
TEST(StationWithABenchmark, FollowsItFromNowOn)
{
    const QStringList setup{"LS,HI1.500,HR1.500", "OC,OPA,N 1000.0000,E 1000.0000,EL50.0000,--",
        "BK,OPA,BP0,BS0.00000,BC0.00000", "BR,OPA,BP0,AR0.00000,ZE90.00000,SD0.0000"};
    QStringList sunk = setup;
    sunk[1].replace("EL50.0000", "EL49.8000");
    const QStringList lines = QStringList("SP,PNA,N 1000.0000,E 1000.0000,EL50.0000,--") + setup
        + QStringList{"SS,OPA,FPH,AR90.00000,ZE90.00000,SD50.0000,--", "--Former,L1.raw",
            "SP,PNA,N 1000.0000,E 1000.0000,EL50.0000,--", "--Program", "JB,NML1,DT03-05-2026,TM08:00:00",
            "LS,HI1.500,HR1.300", "RE,OPA,FE50.000,ZE90.00000,SD20.0000,--Remote elev", "--QM:Elevation,PNA",
            "AP,PNA,N 1000.0000,E 1000.0000,EL49.8000,--", "--QM:SameSetup"}
        + sunk + QStringList("SS,OPA,FPI,AR90.00000,ZE90.00000,SD50.0000,--");
    CorrectedJob job(lines);
    for (const double height : {1.4, 1.3}) {
        EXPECT_EQ(job.setPrism("RE,OPA", height), "");
        job.expectPlace("H", {1050, 1000, 50});
        job.expectPlace("I", {1050, 1000, 48.5 + height});
    }

    const QStringList adjusted{
        "AP,PNA,N 1000.0000,E 1001.0000,EL49.7000,--", "AP,PNH,N 1000.0000,E 1051.0000,EL50.0000,--"};
    const auto with = [&job](const QStringList &before, const QStringList &records) {
        Correction correction;
        for (qsizetype i = 0; i < records.size(); ++i)
            correction.given.emplace(before.size() - records.size() + i, records[i]);
        return correct(job.raw, before, correction, nullptr).change().after;
    };
    const QStringList before = lines.first(6) + lines.sliced(10) + QStringList{"", ""}, // in one file
        after = with(before, adjusted);
    EXPECT_TRUE(after[2].endsWith("E 1001.0000,EL50.0000,--")) << "before it sank: " << qPrintable(after[2]);
    EXPECT_TRUE(after[12].endsWith("E 1001.0000,EL49.7000,--")) << qPrintable(after[12]);
    EXPECT_EQ(with(after, {"", ""}).join('\n').toStdString(), before.join('\n').toStdString()) << "taken out";
}
