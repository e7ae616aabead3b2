#include "coordsys/localtransformation.h"
#include "corrections/correction.h"
#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "job/notes/depthnote.h"
#include "job/notes/keptelevation.h"
#include "job/raw/gnsspointrecord.h"
#include "job/tests/jobfixture.h"

#include <set>

namespace {

/// By kind of record: the fields that nobody tells again. What stands neither here nor in told.cpp has been forgotten,
/// and would stay wrong after a correction.
const std::map<QString, std::set<int>> given{
    // Typed for a pair. One that was measured goes by its position.
    {"RP", {2, 3, 4}},
    // What rovers heard of their base stays. A word at the end corrects it.
    {"AH", {2, 4}},
    {"BP", {4}},
    // What was told at a stake.
    {"CF", {2, 5}},
    {"DE", {2, 3, 4}},
    {"SD", {1, 2, 3}},
    {"SL", {4}},
    {"SR", {4}},
};

/// What one crew has typed.
struct Typed {
    PntXYZ station{2000, 1000, 100};
    double instrument = 1.5, target = 1.6, antenna = 2, scale = 1;
};

/// All that a job can have on a day. On the second one everything is told again.
void work(Job &job, const Typed &typed, bool isAgain)
{
    CTDSRaw &raw = job.raw;
    const Pnt a = makePoint("A", typed.station.x, typed.station.y, typed.station.z),
              b = makePoint("B", 2100, 1000, 100), c = makePoint("C", 2050, 1050, 100),
              mark = makePoint("mark", 2000, 1000, 100 + typed.target - typed.instrument);
    const Shot shot{10, 90, 50, typed.target};
    job.state.scale.cogoCalc_setScaleFactor(typed.scale);
    job.state.orientation.instrumentHeight = typed.instrument;
    raw.WriteUnits(0, unit::Metre, unit::Dms, typed.scale, false);
    for (const Pnt &point : {a, b}) {
        if (isAgain)
            raw.WriteNote({ReplayNote::Keep, point.name});
        raw.WriteStorePoint(point);
    }
    if (isAgain)
        raw.WriteSameSetup();
    raw.WriteHeights(typed.instrument, typed.target, true);
    raw.WriteSetup(a, b, azm(a, b), shot);
    raw.WriteSideshot(a, c, shot);
    raw.WriteTraverse(a, c, shot, true);
    raw.WriteAzimuthShot(a, c, shot);
    raw.WriteRoundBacksight(a, b, shot);
    raw.WriteRoundForesight(a, c, shot);
    TscStat found;
    found.stake = {.design = a, .staked = b, .station = 10, .elevation = b.z, .offset = 1, .designElevation = a.z};
    for (const auto method : {TscStat::HorizontalAngleOffset, TscStat::VerticalAngleOffset, TscStat::DistanceOffset,
             TscStat::VerticalPlane, TscStat::StakedPoint, TscStat::StakedOffset, TscStat::StakedSlope}) {
        found.method = method;
        raw.WriteStakeRecords(found);
    }
    found.stake.offset = 0;
    raw.WriteStakeRecords(found); // without a hub
    raw.WriteStakeShot(a, c, shot);
    raw.WriteRemoteElevation(a, shot, 100);
    raw.WriteAddPoint(mark);
    raw.WriteDeletePoint("gone");

    GnssPointRecord epoch;
    epoch.latitude = 52, epoch.longitude = 5, epoch.height = 102 - typed.antenna;
    epoch.baseline = {1, 2, 3};
    epoch.covariance = {1, 2, 3, 4, 5, 6};
    epoch.offset = GnssPointRecord::Offset{.azimuth = 10, .slope = 20};
    for (const char *name : {"G", "K"}) {
        epoch.staked = *name == 'K';
        raw.WriteGnssStatistics(makePoint(name, 0, 0, epoch.height), typed.antenna, epoch);
    }
    raw.WriteAntenna(typed.antenna, typed.antenna, false, {});
    raw.WriteBasePosition(a, 52, 5, 50 + typed.station.z);

    raw.WriteCoordSys("UTM", "UTM83-12");
    raw.WriteTransform2D({});
    raw.WriteVerticalAdjust({}, "Ellipsoidal");
    structPntPairs pair = newPair("A");
    pair.point = a;
    std::tie(pair.sourceNorth, pair.sourceEast, pair.sourceElevation) = std::tuple(a.y, a.x, a.z);
    raw.WriteControlPoint(pair);
    raw.WriteReferencePoint(pair);
    if (!isAgain)
        return;
    raw.WriteHeights(1.4, 1.3, true); // on another tripod
    raw.WriteResectionObs("B", shot);
}

/// Its degrees count 100 km, and its heights go as they are.
struct FlatSite : PositionConverter {
    void follow(const JobState &state) override { fit = state.station.localization; }
    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        return TransformPoint(fit, {longitude * 1e5, latitude * 1e5, height});
    }
    GeodeticPosition toWgs84(const PntXYZ &place) override
    {
        const PntXYZ grid = TransformPointBack(fit, place).value_or(PntXYZ());
        return {PositionConverted, grid.y / 1e5, grid.x / 1e5, grid.z, {}};
    }
    LocalTransformation fit;
};

QStringList recordsOf(const Typed &typed, qsizetype *secondDay = nullptr)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    work(job, typed, false);
    if (secondDay)
        *secondDay = job.written().count('\n');
    work(job, typed, true);
    QStringList lines;
    EXPECT_FALSE(readRawLines(job.raw, lines));
    return lines;
}

} // namespace

TEST(Told, ARecordSaysWhatItWouldHaveSaidOrItsValueWasGiven)
{
    qsizetype again = 0;
    const QStringList wrong = recordsOf({}, &again);
    const Typed right{{2010, 1020, 100.5}, 1.53, 1.67, 2.11, 0.9996};
    const QStringList lines = recordsOf(right);
    ASSERT_EQ(lines.size(), wrong.size());
    Correction correction;
    for (qsizetype line = 0; line < again; ++line) {
        if (wrong[line] != lines[line])
            correction.given.emplace(line, lines[line]);
    }
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    const QStringList after = correct(job.raw, wrong, correction, nullptr).change().after;
    for (qsizetype line = again; line < lines.size(); ++line) {
        const QStringList is = after[line].split(','), expected = lines[line].split(',');
        ASSERT_EQ(is.size(), expected.size()) << qPrintable(after[line]);
        const auto list = given.find(lines[line].left(2));
        for (int field = 0; field < is.size(); ++field) {
            EXPECT_TRUE(is[field] == expected[field] || (list != given.end() && list->second.contains(field)))
                << qPrintable(after[line]) << " for " << qPrintable(lines[line]) << ": is it given, or told again?";
        }
    }
}

// The antenna was 0.2 m lower than typed, at the pairs and at a point measured later.
TEST(Told, ASiteFitIsThatOfItsPairsAgain)
{
    const QStringList control{"SP,PNK1,N 100.0000,E 200.0000,EL10.4000,--",
        "SP,PNK2,N 300.0000,E 200.0000,EL10.4000,--", "AH,DC2,MA2.000,ME2,RA2.000",
        "EP,TM1,LA0.00100000000,LN0.00200000000,HT10.0000,RH0,RV0", "CT,PNK1,DM2,RH0.000,RV0.000",
        "RP,PNK1,N 100.0000,E 200.0000,EL10.0000,--", "EP,TM2,LA0.00300000000,LN0.00200000000,HT10.0000,RH0,RV0",
        "CT,PNK2,DM2,RH0.000,RV0.000", "RP,PNK2,N 300.0000,E 200.0000,EL10.0000,--",
        "RP,PNK1,N 100.0000,E 200.0000,EL10.0000,--", // in a list of all
        "HA,N 0.0000,E 0.0000,TH0.0000,TE0.0000,RT0.000000000,SC1.0000000000"};
    const QString point = "EP,TM3,LA0.00200000000,LN0.00200000000,HT12.0000,RH0,RV0";
    const struct {
        const char *name, *fit, *measured;
        double rightFit, rightElevation;
        bool movesFit;
        QStringList pairsToFit;
    } rows[] = {
        {"computed from them", "VA,PV3,N 0.0000,E 0.0000,LZ0.4000,SO0.00000,SA0.00000,GNEllipsoidal",
            "GS,PNG,N 200.0000,E 200.0000,EL12.4000,--", 0.2, 12.4, true, {}},
        {"typed", "VA,PV3,N 0.0000,E 0.0000,LZ0.5000,SO0.00000,SA0.00000,GNEllipsoidal",
            "GS,PNG,N 200.0000,E 200.0000,EL12.5000,--", 0.5, 12.7, false, {"K1", "K2"}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const QString fittedAgain = QString(row.measured).replace("GS,", "AP,");
        const QStringList lines = control + QStringList{row.fit, point, row.measured, fittedAgain};
        Job job;
        FlatSite positions;
        const Corrected corrected = correct(job.raw, lines, {.given = {{2, "AH,DC2,MA1.800,ME2,RA1.800"}}}, &positions);
        const QStringList &after = corrected.change().after;
        EXPECT_EQ(after[5], "RP,PNK1,N 100.0000,E 200.0000,EL10.2000,--");
        EXPECT_EQ(after[9], after[5]);
        EXPECT_NEAR(numberIn(after[11], elevationField), row.rightFit, 1e-9);
        EXPECT_NEAR(numberIn(after[13], elevationField), row.rightElevation, 1e-9);
        EXPECT_NEAR(numberIn(after[14], elevationField), row.rightElevation, 1e-9);
        EXPECT_EQ(corrected.movesFit(), row.movesFit);
        EXPECT_EQ(corrected.pairsToFit(), row.pairsToFit);
        const Consequences found = findConsequences(job.raw, corrected.change(), &positions);
        EXPECT_EQ(found.held, QStringList()) << "right by two equal faults, or moved";
        EXPECT_FALSE(found.ofFit);
    }
}

// Nobody knows from what it was taken.
TEST(Told, ATypedHeightShiftIsNamedWhereItMayHaveTheWrongPole)
{
    const QString epoch = "EP,TM1,LA0.00100000000,LN0.00200000000,HT10.0000,RH0,RV0",
                  benchmark = "GS,PNBM,N 100.0000,E 200.0000,EL10.0000,--",
                  check = "--Checked,PNBM,N 100.0000,E 200.0000,EL10.0000",
                  shift = "VA,PV3,N 0.0000,E 0.0000,LZ0.4000,SO0.00000,SA0.00000,GNEllipsoidal",
                  none = QString(shift).replace("LZ0.4", "LZ0.0");
    const struct {
        const char *name;
        QStringList lines;
        bool isNamed;
    } rows[] = {
        {"behind a point", {epoch, benchmark, shift}, true},
        {"behind one that was only checked", {epoch, check, shift}, true},
        {"before all points", {shift, epoch, benchmark}, false},
        {"told again", {shift, epoch, benchmark, shift}, false},
        {"ended since", {epoch, benchmark, shift, none}, false},
        {"computed from a pair",
            {"SP,PNK,N 100.0000,E 200.0000,EL10.4000,--", epoch, "GS,PNM,N 100.0000,E 200.0000,EL10.0000,--",
                "CT,PNK,DM2,RH0.000,RV0.000", "RP,PNK,N 100.0000,E 200.0000,EL10.0000,--", shift},
            false},
    };
    for (const auto &[name, lines, isNamed] : rows) {
        Job job;
        FlatSite positions;
        const Corrected corrected = correct(job.raw, QStringList("AH,DC2,MA2.000,ME2,RA2.000") + lines,
            {.given = {{0, "AH,DC2,MA1.800,ME2,RA1.800"}}}, &positions);
        EXPECT_EQ(findConsequences(job.raw, corrected.change(), &positions).ofHeightShift, isNamed) << name;
    }
}

// Whoever reads the file elsewhere takes the station's last record for its place.
TEST(Told, AFitTellsTheElevationOfALevelledStationAgain)
{
    const QStringList lines{"SP,PNBM,N 100.0000,E 250.0000,EL10.0000,--",
        "EP,TM1,LA0.00100000000,LN0.00200000000,HT10.0300,RH0,RV0", "GS,PNS,N 100.0000,E 200.0000,EL10.0300,--",
        "LS,HI1.500,HR1.500", "RE,OPS,FE10.000,ZE90.00000,SD50.0000,--Remote elev", "--Computed,PNS,FPBM",
        "--QM:Benchmark,PNS", "AP,PNS,N 100.0000,E 200.0000,EL10.0000,--",
        "VA,PV3,N 0.0000,E 0.0000,LZ-0.0200,SO0.00000,SA0.00000,GNEllipsoidal", "--QM:InPlan,PNS",
        "AP,PNS,N 100.0000,E 200.0000,EL10.0000,--"};
    Job job;
    FlatSite positions;
    const Corrected corrected
        = correct(job.raw, lines, {.given = {{0, "SP,PNBM,N 100.0000,E 250.0000,EL10.1000,--"}}}, &positions);
    for (const int line : {7, 10})
        EXPECT_EQ(corrected.change().after[line], "AP,PNS,N 100.0000,E 200.0000,EL10.1000,--") << line;
}

// Each peg was measured before its station got an elevation, and gives one to the next mark.
TEST(Told, ABenchmarkCorrectsAllMarksThatItsElevationWasCarriedOnTo)
{
    QStringList lines{"SP,PNBM,N 100.0000,E 250.0000,EL10.0000,--"};
    constexpr int marks = 4;
    for (int mark = 0; mark < marks; ++mark)
        lines << QStringLiteral("SP,PNK%1,N 100.0000,E 20%1.0000,EL-99999999.0000,--").arg(mark);
    for (int mark = 0; mark < marks; ++mark) {
        const QString station = QStringLiteral("K%1").arg(mark),
                      place = QStringLiteral("N 100.0000,E 20%1.0000").arg(mark),
                      peg = mark == 0 ? QStringLiteral("BM") : QStringLiteral("H%1").arg(mark - 1);
        lines << "LS,HI1.500,HR1.500"
              << "OC,OP" + station + ',' + place + ",EL-99999999.0000,--"
              << "BK,OP" + station + ",BP0,BS0.00000,BC0.00000"
              << QStringLiteral("SS,OP%1,FPH%2,AR0.00000,ZE90.00000,SD20.0000,--").arg(station).arg(mark)
              << "RE,OP" + station + ",FE10.000,ZE90.00000,SD50.0000,--Remote elev"
              << "--Computed,PN" + station + ",FP" + peg << "--QM:Benchmark,PN" + station
              << "AP,PN" + station + ',' + place + ",EL10.0000,--";
    }
    for (int mark = 0; mark < marks; ++mark) // set up there again
        lines << QStringLiteral("OC,OPK%1,N 100.0000,E 20%1.0000,EL10.0000,--").arg(mark)
              << QStringLiteral("BK,OPK%1,BP0,BS0.00000,BC0.00000").arg(mark);
    Job job;
    const Corrected corrected
        = correct(job.raw, lines, {.given = {{0, "SP,PNBM,N 100.0000,E 250.0000,EL10.1000,--"}}}, nullptr);
    for (qsizetype line = 0; line < lines.size(); ++line)
        EXPECT_EQ(corrected.change().after[line],
            QString(lines[line]).replace("EL10.0000", "EL10.1000").replace("FE10.000", "FE10.100"));
}

// K1 has its elevation from the benchmark, K2 from K1's peg, and K1 in the end from that of K2.
TEST(Told, ALevelThatIsClosedOnItsBeginningTakesEachCorrectionOnce)
{
    const auto level = [](const QString &station, const QString &peg, const QString &from) {
        const QString place = QStringLiteral("N 100.0000,E 20%1.0000").arg(station.last(1));
        QStringList lines{"LS,HI1.500,HR1.500", "OC,OP" + station + ',' + place + ",EL10.0000,--",
            "BK,OP" + station + ",BP0,BS0.00000,BC0.00000"};
        if (!peg.isEmpty())
            lines << "SS,OP" + station + ",FP" + peg + ",AR0.00000,ZE90.00000,SD20.0000,--";
        return lines << "LS,HI1.500,HR1.500"
                     << "RE,OP" + station + ",FE10.000,ZE90.00000,SD50.0000,--Remote elev"
                     << "--Computed,PN" + station + ",FP" + from << "--QM:Benchmark,PN" + station
                     << "AP,PN" + station + ',' + place + ",EL10.0000,--";
    };
    const auto elevations = [](const QStringList &lines, const std::map<qsizetype, QString> &given) {
        Job job;
        const Corrected corrected = correct(job.raw, lines, {.given = given}, nullptr);
        QStringList found;
        for (const QString &record : corrected.change().after)
            if (isRecord(record, "AP"))
                found << QString::number(numberIn(record, elevationField), 'f', 3);
        return found;
    };
    for (const bool isReceived : {false, true}) {
        SCOPED_TRACE(isReceived ? "marks that a receiver has measured" : "marks without an elevation");
        QStringList lines{"SP,PNBM,N 100.0000,E 250.0000,EL10.0000,--"};
        for (const char *mark : {"K1,N 100.0000,E 201.0000,EL", "K2,N 100.0000,E 202.0000,EL"})
            lines << (isReceived ? "EP,TM1,LA0.00100000000,LN0.00200000000,HT9.9000,RH0,RV0" : "--")
                  << (isReceived ? "GS,PN" : "SP,PN") + QString(mark)
                    + (isReceived ? "9.9000,--" : "-99999999.0000,--");
        lines += level("K1", "H1", "BM") + level("K2", "H2", "H1") + level("K1", {}, "H2");
        EXPECT_EQ(elevations(lines, {{0, "SP,PNBM,N 100.0000,E 250.0000,EL10.1000,--"}}),
            QStringList({"10.100", "10.100", "10.100"}));
        EXPECT_EQ(elevations(lines, {{18, "LS,HI1.500,HR1.510"}}), QStringList({"10.000", "10.010", "10.010"}));
        // Its benchmark is sighted again, and has told the wrong elevation until now.
        const QStringList again = lines + level("K1", {}, "BM");
        EXPECT_EQ(elevations(again, {{again.size() - 4, "RE,OPK1,FE10.100,ZE90.00000,SD50.0000,--Remote elev"}}).mid(1),
            QStringList({"10.100", "10.100", "10.100"}));
    }
}

// The pairs may have fitted so well that a free scale would have come out as 1, too.
TEST(Told, ASiteFitKeepsItsScaleAtOneWhereItHadBeenKept)
{
    const struct {
        const char *name, *control, *fit;
        double scale;
    } rows[] = {
        {"kept at 1", "310.0000", "TH210.0000,TE200.0000,RT0.000000000,SC1.0000000000", 1},
        {"and its base was corrected since", "310.0000", "TH210.0000,TE200.0000,RT0.000000000,SC1.0000000313", 1},
        {"free", "310.0200", "TH210.0100,TE200.0000,RT0.000000000,SC1.0001000000", 1.0005},
    };
    for (const auto &[name, control, fit, scale] : rows) {
        SCOPED_TRACE(name);
        const QStringList lines{"SP,PNK1,N 110.0000,E 200.0000,EL10.0000,--",
            QStringLiteral("SP,PNK2,N %1,E 200.0000,EL10.0000,--").arg(control), "CT,PNK1,DM3,RH0.000,RV0.000",
            "RP,PNK1,N 100.0000,E 200.0000,EL10.0000,--", "CT,PNK2,DM3,RH0.000,RV0.000",
            "RP,PNK2,N 300.0000,E 200.0000,EL10.0000,--", QStringLiteral("HA,N 200.0000,E 200.0000,") + fit};
        Job job;
        FlatSite positions;
        const Corrected corrected
            = correct(job.raw, lines, {.given = {{1, "SP,PNK2,N 310.1000,E 200.0000,EL10.0000,--"}}}, &positions);
        const QString after = corrected.change().after.last();
        EXPECT_NEAR(numberIn(after, 6), scale, 1e-9);
        EXPECT_NEAR(numberIn(after, 3) + (200 - numberIn(after, 1)) * scale, 210.05, 1e-5) << "amid the pairs";
    }
}

// "GNSS scale" was tapped after the pairs were computed, or one pair was known to lie on a turned site.
TEST(Told, ASiteFitKeepsWhatWasSetBesideItsPairs)
{
    const QStringList first{"SP,PNK1,N 110.0000,E 200.0000,EL10.0000,--", "CT,PNK1,DM3,RH0.000,RV0.000",
        "RP,PNK1,N 100.0000,E 200.0000,EL10.0000,--"},
        second{"SP,PNK2,N 310.0000,E 200.0000,EL10.0000,--", "CT,PNK2,DM3,RH0.000,RV0.000",
            "RP,PNK2,N 300.0000,E 200.0000,EL10.0000,--"},
        ofFirst{"HA,N 100.0000,E 200.0000,TH110.0000,TE200.0000,RT0.000000000,SC1.0000000000"},
        ofBoth{"HA,N 200.0000,E 200.0000,TH210.0000,TE200.0000,RT0.000000000,SC1.0000000000"};
    const struct {
        const char *name;
        QStringList lines;
        double north, rotation, scale;
    } rows[] = {
        {"scale of two", first + second + ofBoth + QStringList(QString(ofBoth[0]).replace("SC1.0000", "SC1.0004")),
            210.05, 0, 1.0004},
        {"and at once", first + second + QStringList(QString(ofBoth[0]).replace("SC1.0000", "SC1.0004")), 210.05, 0,
            1.0004},
        {"scale of one", first + ofFirst + QStringList(QString(ofFirst[0]).replace("SC1.0000", "SC1.0004")), 110.1, 0,
            1.0004},
        {"rotation of one", first + ofFirst + QStringList(QString(ofFirst[0]).replace("RT0.0", "RT23.0")), 110.1, 23,
            1},
        {"and at once", first + QStringList(QString(ofFirst[0]).replace("RT0.0", "RT23.0")), 110.1, 23, 1},
    };
    for (const auto &[name, lines, north, rotation, scale] : rows) {
        SCOPED_TRACE(name);
        Job job;
        FlatSite positions;
        const Corrected corrected
            = correct(job.raw, lines, {.given = {{0, "SP,PNK1,N 110.1000,E 200.0000,EL10.0000,--"}}}, &positions);
        const QString after = corrected.change().after.last();
        EXPECT_NEAR(numberIn(after, 3), north, 1e-5);
        EXPECT_NEAR(numberIn(after, 5), rotation, 1e-9);
        EXPECT_NEAR(numberIn(after, 6), scale, 1e-9);
        EXPECT_TRUE(corrected.movesFit());
    }
}

// Under a geoid that was chosen since, the base lies 13 m lower, and so does what was measured from it. Its pole was
// 0.2 m higher than typed.
TEST(Told, APairFollowsAPositionWhoseBaseLiesElsewhereSince)
{
    const QString base = "BP,PN0,LA0.00100000000,LN0.00100000000,HT%1.0000,SG0", antenna = "AH,DC1,MA2.000,ME2,RA2.000";
    const QStringList lines{antenna, base.arg(5), "AH,DC2,MA1.800,ME2,RA1.800", "--Heard,NR0",
        "EP,TM1,LA0.00100000000,LN0.00200000000,HT10.0000,RH0,RV0", "GS,PNG,N 100.0000,E 200.0000,EL10.0000,--",
        "--Base,SameBase,Known,NR0,LA0.00100000000,LN0.00100000000,OnGrid", antenna, base.arg(-8),
        "SP,PNK,N 100.0000,E 200.0000,EL-2.9000,--", "CT,PNK,DM4,RH0.000,RV0.000",
        "RP,PNK,N 100.0000,E 200.0000,EL-3.0000,--"};
    Job job;
    FlatSite positions;
    const Corrected corrected = correct(job.raw, lines, {.given = {{2, "AH,DC2,MA2.000,ME2,RA2.000"}}}, &positions);
    EXPECT_NEAR(numberIn(corrected.change().after.last(), elevationField), -3.2, 1e-4);
}

// By then its pairs were taken again, so the transformation only rounds. The receiver's base does not rest on their
// points.
TEST(Told, AnOldListThatLiesOnTheSiteLeavesReceiversAlone)
{
    const struct {
        const char *name;
        int listed; // coordinates in the list are so much larger
        const char *fit;
        bool movesFit;
    } rows[] = {
        {"as it came", 1000, "HA,N 1200.0000,E 1200.0000,TH200.0000,TE200.0000,RT0.000000000,SC1.0000000000", true},
        {"on the site", 0, "HA,N 200.0000,E 200.0000,TH200.00001,TE200.0000,RT0.000001000,SC1.0000000100", false},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const auto pair = [&row](int north) {
            return QStringLiteral("RP,PNK%1,N %2.0000,E %3.0000,EL10.0000,--")
                .arg(north / 200 + 1)
                .arg(north + row.listed)
                .arg(200 + row.listed);
        };
        const QStringList lines{"SP,PNK1,N 100.0000,E 200.0000,EL10.0000,--",
            "SP,PNK2,N 300.0000,E 200.0000,EL10.0000,--", "CT,PNK1,DM3,RH0.000,RV0.000", pair(100),
            "CT,PNK2,DM3,RH0.000,RV0.000", pair(300), row.fit, "AH,DC2,MA2.000,ME2,RA2.000",
            "EP,TM3,LA0.00200000000,LN0.00200000000,HT12.0000,RH0,RV0", "GS,PNG,N 200.0000,E 200.0000,EL12.0000,--"};
        Job job;
        FlatSite positions;
        const Corrected corrected
            = correct(job.raw, lines, {.given = {{1, "SP,PNK2,N 300.0000,E 200.1000,EL10.0000,--"}}}, &positions);
        EXPECT_EQ(corrected.movesFit(), row.movesFit);
        EXPECT_EQ(corrected.change().after[6] != row.fit, row.movesFit);
        EXPECT_FALSE(findConsequences(job.raw, corrected.change(), &positions).ofFit);
    }
}

// The pole was drawn out overnight, or it was not: only the surveyor knows.
TEST(Told, TheSameAntennaHeightOnAnotherDayMayBeRight)
{
    const QString antenna = "AH,DC2,MA1.800,ME2,RA1.800", right = "AH,DC2,MA2.000,ME2,RA2.000",
                  epoch = "EP,TM1,LA0.00100000000,LN0.00200000000,HT10.0000,RH0,RV0",
                  point = "GS,PN%1,N 100.0000,E 200.0000,EL10.0000,--";
    for (const char *day : {"01-02-2026", "01-03-2026"}) {
        const QStringList lines{"JB,NMYard,DT01-02-2026,TM08:00:00", antenna, epoch, point.arg("A"),
            QString("JB,NMYard,DT%1,TM12:00:00").arg(day), antenna, epoch, point.arg("B")};
        Job job;
        FlatSite positions;
        const RecordChange change = correct(job.raw, lines, {.given = {{1, right}}}, &positions).change();
        const bool isSameDay = lines.front().contains(day);
        EXPECT_EQ(change.after[5] == right, isSameDay) << day;
        EXPECT_EQ(change.alike.empty(), isSameDay) << day;
        const QStringList untold = lines.first(5) + lines.sliced(6);
        EXPECT_NE(correct(job.raw, untold, {.given = {{1, right}}}, &positions).change().after[5], epoch)
            << "the pole stands as it was";
    }
}

// The phase centre was typed in between, and the pole stayed as it was.
TEST(Told, TheSameAntennaHeightWithAnotherPhaseCentreMayBeWrongToo)
{
    const QString epoch = "EP,TM1,LA0.00100000000,LN0.00200000000,HT10.0000,RH0,RV0",
                  point = "GS,PN%1,N 100.0000,E 200.0000,EL10.0000,--";
    const QStringList lines{"AH,DC2,MA1.800,ME2,RA1.800", epoch, point.arg("A"), "AH,DC2,MA1.800,ME2,RA1.860", epoch,
        point.arg("B"), "AH,DC2,MA1.900,ME2,RA1.960", epoch, point.arg("C")};
    Job job;
    FlatSite positions;
    Correction correction{.given = {{0, "AH,DC2,MA2.000,ME2,RA2.000"}}};
    const RecordChange change = correct(job.raw, lines, correction, &positions).change();
    EXPECT_EQ(change.after.sliced(3), lines.sliced(3));
    EXPECT_EQ(findConsequences(job.raw, change, &positions).alike, QStringList("B"));
    correction.takesAlike = true;
    EXPECT_EQ(correct(job.raw, lines, correction, &positions).change().after[3], "AH,DC2,MA2.000,ME2,RA2.060");
}

// Two poles were typed with the same height, and only that of the rover was wrong. Or one pole stood on all of them.
TEST(Told, ABacksightMayHaveRightlyWhatWasWrongForThePointsOfItsSetup)
{
    const QString pole = "LS,HI1.500,HR2.000", right = "LS,HI1.500,HR2.150";
    const QStringList lines{"SP,PNK1,N 100.0000,E 200.0000,EL10.0000,--", "SP,PNK2,N 200.0000,E 200.0000,EL10.0000,--",
        "SP,PNK3,N 100.0000,E 300.0000,EL10.0000,--", pole, "OC,OPK1,N 100.0000,E 200.0000,EL10.0000,--",
        "BK,OPK1,BPK2,BS0.00000,BC0.00000", "BR,OPK1,BPK2,AR0.00000,ZE90.00000,SD100.0000",
        "SS,OPK1,FPA,AR10.00000,ZE90.00000,SD10.0000,--", pole, "OC,OPK3,N 100.0000,E 300.0000,EL10.0000,--",
        "BK,OPK3,BPK2,BS315.00000,BC0.00000", "BR,OPK3,BPK2,AR0.00000,ZE90.00000,SD141.4214", "--Backsight report",
        "--VS,A", "SS,OPK3,FPB,AR10.00000,ZE90.00000,SD10.0000,--"};
    Job job;
    Correction correction{.given = {{3, pole}}, .inserted = {{7, right}}, .settled = {3}};
    const Corrected asked = correct(job.raw, lines, correction, nullptr);
    EXPECT_EQ(asked.change().after, lines);
    EXPECT_EQ(asked.change().alikeMarks, std::vector<qsizetype>{11});
    correction.takesAlike = correction.takesMarks = true;
    EXPECT_EQ(correct(job.raw, lines, correction, nullptr).change().after[8], right);
    correction.takesMarks = false;
    const RecordChange change = correct(job.raw, lines, correction, nullptr).change();
    EXPECT_EQ(change.after, lines);
    EXPECT_EQ(change.inserted, (std::vector<std::pair<qsizetype, QString>>{{7, right}, {13, right}}));
}

// From T a free station is found, and F was measured from there. S got its elevation between C and D.
TEST(Told, MarksMayHaveHadAnotherPoleThanThePointsOfTheirStation)
{
    const QString pole = "LS,HI1.500,HR2.000", right = "LS,HI1.500,HR2.150",
                  shot = "SS,OP%1,FP%2,AR10.00000,ZE90.00000,SD10.0000,--";
    const QStringList lines{"SP,PNK1,N 0.0000,E 0.0000,EL10.0000,--", "SP,PNK2,N 100.0000,E 0.0000,EL10.0000,--",
        "SP,PNS,N 0.0000,E 100.0000,EL10.0000,--", "LS,HI1.500,HR2.001", "OC,OPK1", "BK,OPK1,BPK2,BS0.00000,BC0.00000",
        "BR,OPK1,BPK2,AR0.00000,ZE90.00000,SD100.0000", pole, shot.arg("K1", "A"), pole,
        "RS,PNK1,CR225.00000,ZE90.00000,SD70.7107", "RS,PNK2,CR315.00000,ZE90.00000,SD70.7107",
        "SP,PNT,N 50.0000,E 50.0000,EL10.0000,--", pole, "OC,OPT,N 50.0000,E 50.0000,EL10.0000,--",
        "BK,OPT,BPK1,BS225.00000,BC225.00000", "BR,OPT,BPK1,AR225.00000,ZE90.00000,SD70.7107", shot.arg("T", "F"), pole,
        "OC,OPS,N 0.0000,E 100.0000,EL10.0000,--", "BK,OPS,BPK1,BS270.00000,BC0.00000",
        "BR,OPS,BPK1,AR0.00000,ZE90.00000,SD100.0000", shot.arg("S", "C"),
        "RE,OPS,FE10.000,ZE90.00000,SD20.0000,--Remote elev", "--QM:Benchmark,PNS",
        "AP,PNS,N 0.0000,E 100.0000,EL10.5000,--", shot.arg("S", "D")};
    Job job;
    for (const bool takesAlike : {false, true}) {
        for (const bool takesMarks : {false, true}) {
            SCOPED_TRACE(std::string(takesAlike ? "wrong" : "right") + " points, "
                + (takesMarks ? "wrong marks" : "right marks"));
            const Correction correction{.given = {{7, right}}, .takesAlike = takesAlike, .takesMarks = takesMarks};
            const RecordChange change = correct(job.raw, lines, correction, nullptr).change();
            if (!takesAlike && !takesMarks) {
                EXPECT_EQ(findConsequences(job.raw, change, nullptr).alike, QStringList({"F", "C", "D"}));
                EXPECT_EQ(change.alikeMarks, (std::vector<qsizetype>{10, 11, 16, 21, 23}));
            }
            QString heights;
            auto inserted = change.inserted.begin();
            for (qsizetype line = 0; line < lines.size(); ++line) {
                for (; inserted != change.inserted.end() && inserted->first == line; ++inserted)
                    heights = inserted->second;
                if (lines[line].startsWith("LS"))
                    heights = change.after[line];
                const bool isPoint = lines[line].startsWith("SS");
                if (line > 9 && (isPoint || std::ranges::binary_search(change.alikeMarks, line)))
                    EXPECT_EQ(heights, (isPoint ? takesAlike : takesMarks) ? right : pole) << lines[line].toStdString();
            }
        }
    }
}

// One set-up is as it was, the other one has got another pole.
TEST(Told, PointsWithALaterCodeFollowTheSetupThatTheyWereShotFrom)
{
    QStringList lines{"SP,PNS,N 100.0000,E 200.0000,EL10.0000,--", "SP,PNB,N 200.0000,E 200.0000,EL10.0000,--"};
    QStringList recoded;
    std::vector<qsizetype> heights;
    for (const auto &[record, points] : {std::pair("LS,HI1.500,HR1.100", "CD"), {"LS,HI1.600,HR1.200", "EF"}}) {
        heights.push_back(lines.size());
        lines += {record, "OC,OPS,N 100.0000,E 200.0000,EL10.0000,--", "BK,OPS,BPB,BS0.00000,BC0.00000",
            "BR,OPS,BPB,AR0.00000,ZE90.00000,SD100.0000"};
        for (const QString point : QString(points)) {
            lines << "SS,OPS,FP" + point + ",AR0.00000,ZE90.00000,SD10.0000,--";
            recoded << "--QM:Keep,PN" + point << "SP,PN" + point + ",N 110.0000,E 200.0000,EL10.4000,--KERB";
        }
    }
    for (const qsizetype line : heights) {
        const QString right = lines[line].chopped(5) + "2.000";
        const QStringList after
            = correct(Job().raw, lines + recoded, {.given = {{line, right}}}, nullptr).change().after;
        std::vector<double> elevations;
        for (qsizetype told = lines.size() + 1; told < after.size(); told += 2)
            elevations.push_back(numberIn(after[told], elevationField));
        EXPECT_EQ(
            elevations, line == heights[0] ? std::vector({9.5, 9.5, 10.4, 10.4}) : std::vector({10.4, 10.4, 9.6, 9.6}));
    }
}

// The first fix was bad, so the set-up got the place of the second one. That has a corrected pole.
TEST(Told, AStationFollowsItsMeasurementThatCameAfterTheSetup)
{
    const QString place = "N 100.0000,E 200.0000,EL10.0000,--";
    for (const char *station : {"S", "T"}) {
        SCOPED_TRACE(station);
        const QStringList lines{"SP,PNB,N 200.0000,E 200.0000,EL10.0000,--",
            "GS,PNS,N 100.0400,E 200.0000,EL10.0300,--", "LS,HI1.500,HR1.500", QString("OC,OP%1,").arg(station) + place,
            QString("BK,OP%1,BPB,BS0.00000,BC0.00000").arg(station),
            QString("BR,OP%1,BPB,AR0.00000,ZE90.00000,SD100.0000").arg(station),
            QString("SS,OP%1,FPA,AR0.00000,ZE90.00000,SD10.0000,--").arg(station), "AH,DC2,MA2.000,ME2,RA2.000",
            QString("--QM:Replace,PN") + station, "EP,TM1,LA0.00100000000,LN0.00200000000,HT10.0000,RH0,RV0",
            QString("GS,PN%1,").arg(station) + place};
        Job job;
        FlatSite positions;
        const auto after = [&](qsizetype line, const char *record) {
            return correct(job.raw, lines, {.given = {{line, record}}}, &positions).change().after;
        };
        EXPECT_EQ(numberIn(after(7, "AH,DC2,MA2.100,ME2,RA2.100")[3], elevationField), 9.9);
        EXPECT_EQ(after(1, "GS,PNS,N 100.0400,E 200.0000,EL11.0000,--")[3], lines[3]) << "it does not stand there";
    }
}

// A manhole's invert follows the cover. The note above it tells where that lay, by which a cut sheet knows whether it
// has.
TEST(Told, APointThatFollowsAnotherTellsWhereThatLies)
{
    const QStringList lines{"LS,HI1.500,HR1.600", "BK,OPA,BP0,BS0.00000,BC0.00000",
        "SS,OPA,FPM,AR0.00000,ZE90.00000,SD10.0000,--", "--Computed,PNU,FPM,N 110.0000,E 200.0000,EL49.9000",
        DepthNote{"M", "U", 1.5}.comment().prepend("--"), "SP,PNU,N 110.0000,E 200.0000,EL48.4000,--",
        "--Computed,PNB,FPM,N 110.0000,E 200.0000,EL49.9000", "SP,PNB,N 115.0000,E 200.0000,EL49.9000,--"};
    Job job;
    const QStringList all = QStringList("SP,PNA,N 100.0000,E 200.0000,EL50.0000,--") + lines;
    const QStringList after = correct(job.raw, all, {.given = {{1, "LS,HI1.500,HR1.800"}}}, nullptr).change().after;
    EXPECT_EQ(after[4], "--Computed,PNU,FPM,N 110.0000,E 200.0000,EL49.7000");
    EXPECT_EQ(after[6], "SP,PNU,N 110.0000,E 200.0000,EL48.2000,--");
    EXPECT_EQ(after.sliced(7), all.sliced(7)) << "that one stays";
}

// A registry's list has no heights: it moves a measured boundary stone in plan, and the pole was wrong.
TEST(Told, AStoneWithOfficialCoordinatesKeepsTheElevationThatWasMeasured)
{
    const QStringList lines{"SP,PNA,N 100.0000,E 200.0000,EL50.0000,--", "LS,HI1.500,HR1.600",
        "BK,OPA,BP0,BS0.00000,BC0.00000", "SS,OPA,FPM,AR0.00000,ZE90.00000,SD10.0000,--", keptElevationNote("M"),
        "--QM:Replace,PNM", "SP,PNM,N 110.0200,E 200.0100,EL49.9000,--", "--QM:Replace,PNM",
        "SP,PNM,N 110.0300,E 200.0100,EL49.9000,--"};
    Job job;
    const auto after = [&](qsizetype line, const char *record) {
        return correct(job.raw, lines, {.given = {{line, record}}}, nullptr).change().after;
    };
    const QStringList lowered = after(1, "LS,HI1.500,HR1.800"),
                      moved = after(0, "SP,PNA,N 101.0000,E 200.0000,EL50.0000,--");
    EXPECT_EQ(lowered[6], "SP,PNM,N 110.0200,E 200.0100,EL49.7000,--");
    EXPECT_EQ(lowered[8], lines[8]) << "typed";
    EXPECT_EQ(moved.sliced(1), lines.sliced(1));
}
