#include "corrections/adjustment.h"
#include "corrections/benchmarksights.h"
#include "corrections/formerplaces.h"
#include "corrections/recordline.h"
#include "corrections/resection.h"
#include "corrections/setuprecord.h"
#include "job/notes/computednote.h"
#include "job/notes/markreading.h"
#include "job/notes/sitemove.h"
#include "job/tests/jobfixture.h"

#include <ranges>

// A point on a wall was computed from a shot that the benchmark lifts; a height has been typed since.
TEST(Adjustment, NamesWhatItLeavesBehind)
{
    Job job;
    Pnt station = makePoint("1", 1000, 2000, 100);
    job.raw.WriteStorePoint(station);
    job.raw.WriteHeights(1.5, 1.5, true);
    job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(station, makePoint("shot", 1010, 2000, 100), {90, 90, 10, 1.5});
    writeComputedNote(job.raw, {"mean", {"shot", "1"}});
    job.raw.WriteStorePoint(makePoint("mean", 1005, 2000, 100));
    job.raw.WriteSetup(makePoint("mean", 1005, 2000, 100), std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(
        makePoint("mean", 1005, 2000, 100), makePoint("from mean", 1005, 2010, 100), {0, 90, 10, 1.5});
    job.raw.WriteStorePoint(makePoint("typed", 1, 2, 3));

    RawRecords records = job.raw.records();
    Consequences found;
    records.WriteAddPoint(station);
    ASSERT_FALSE(findConsequences(job.raw, records, nullptr, found));
    EXPECT_EQ(found.text().toStdString(), "") << "it stays where it is";
    RawRecords benchmark = job.raw.records();
    station.z += 0.25;
    benchmark.WriteAddPoint(station);
    ASSERT_FALSE(findConsequences(job.raw, benchmark, nullptr, found));
    EXPECT_EQ(found.held, QStringList("mean"));
    EXPECT_EQ(found.behind, QStringList("from mean"));

    RawRecords traverse = job.raw.records();
    traverse.WriteLine("Traverse closure");
    traverse.WriteLine("Angles adjusted evenly");
    traverse.WriteAddPoint(makePoint("shot", 1010, 2000, 98.5));
    traverse.WriteAddPoint(makePoint("from mean", 1005.01, 2010, 98.5));
    ASSERT_FALSE(findConsequences(job.raw, traverse, nullptr, found));
    EXPECT_EQ(found.text().toStdString(), "") << "the first point lies where it lay, and is right there";
}

// A new fit moves the points of the rover, and not what the total station measured from other control.
TEST(Adjustment, FindsAFreeStationAnewOnlyWhereAllItsControlMovesAlong)
{
    Job job;
    const Pnt a = makePoint("A", 1000, 2000, 100), b = makePoint("B", 1100, 2000, 100),
              station = makePoint("free", 1050, 2050, 100);
    CResection resection;
    resection.instrumentHeight = 1.5;
    for (const Pnt &known : {a, b}) {
        job.raw.WriteStorePoint(known);
        resection.AddObservation(known, {azm(station, known), 90, dist(station, known), 1.5});
    }
    ASSERT_TRUE(resection.Compute(reductionRules(job.state))) << qPrintable(resection.message);
    RawRecords found = job.raw.records();
    resection.writeRecords(found, job.state.units);
    found.WriteStorePoint(station);
    found.WriteSetup(station, a, azm(station, a), {azm(station, a), 90, dist(station, a), 1.5});
    found.WriteSideshot(station, makePoint("shot", 1050, 2060, 100), {0, 90, 10, 1.5});
    ASSERT_FALSE(job.raw.Append(found));

    const auto adjust = [&job](const std::vector<Pnt> &moved) {
        RawRecords records = job.raw.records();
        for (Pnt point : moved) {
            point.x += 0.1;
            records.WriteAddPoint(point);
        }
        return records;
    };
    std::optional<AdjustedFiles> anew;
    Consequences consequences;
    ASSERT_FALSE(findStationsAnew(job.raw, adjust({a, b}), nullptr, anew));
    EXPECT_TRUE(anew);
    ASSERT_FALSE(findConsequences(job.raw, adjust({a, b}), nullptr, consequences));
    EXPECT_EQ(consequences.text().toStdString(), "");

    ASSERT_FALSE(findStationsAnew(job.raw, adjust({b}), nullptr, anew));
    EXPECT_FALSE(anew);
    ASSERT_FALSE(findConsequences(job.raw, adjust({b}), nullptr, consequences));
    EXPECT_EQ(consequences.held, QStringList("free"));
    EXPECT_EQ(consequences.behind, QStringList("shot"));
}

// The total station sights a benchmark from a mark that GNSS was fitted to.
TEST(Adjustment, ASiteFitGoesAlongWithItsControl)
{
    Job job;
    const QString typed = "VA,PV3,N 0.0000,E 0.0000,LZ0.7000,SO0.00000,SA0.00000,GNEllipsoidal";
    for (const auto &[fit, shift] : {std::pair(QString(typed).replace("0.7000", "0.4000"), 0.6), {typed, 0.7}}) {
        ASSERT_FALSE(job.raw.BackupFile(
            {"SP,PNK1,N 100.0000,E 200.0000,EL10.4000,--", "SP,PNK2,N 300.0000,E 200.0000,EL10.4000,--",
                "RP,PNK1,N 100.0000,E 200.0000,EL10.0000,--", "RP,PNK2,N 300.0000,E 200.0000,EL10.0000,--",
                "HA,N 0.0000,E 0.0000,TH0.0000,TE0.0000,RT0.000000000,SC1.0000000000", fit}));
        RawRecords adjustment = job.raw.records();
        for (const auto &[name, north] : {std::pair("K1", 100), {"K2", 300}})
            adjustment.WriteAddPoint(makePoint(name, 200, north, 10.6));
        std::optional<AdjustedFiles> anew;
        ASSERT_FALSE(findStationsAnew(job.raw, adjustment, nullptr, anew));
        ASSERT_EQ(anew.has_value(), shift == 0.6);
        if (anew)
            EXPECT_NEAR(numberIn(anew->corrected.change().after[5], 4), shift, 1e-9);
    }
}

// A levelling crew has the list while the control is corrected twice.
TEST(FormerPlaces, AreThoseOfMeasuredPointsBeforeTheirControlWasCorrected)
{
    Job job;
    ASSERT_FALSE(job.raw.BackupFile({"--Edited, was: SP,PNA,N 100.0000,E 200.0000,EL50.0000,--",
        "--Edited, was: SP,PNA,N 100.0500,E 200.0000,EL50.0000,--", "SP,PNA,N 100.0800,E 200.0000,EL50.0000,--",
        "LS,HI1.500,HR1.500", "BK,OPA,BP0,BS0.00000,BC0.00000", "SS,OPA,FPP,AR0.00000,ZE90.00000,SD10.0000,--",
        "SS,OPA,FPQ,AR90.00000,ZE90.00000,SD10.0000,--"}));
    for (const double north : {110.0, 110.05, 110.07}) {
        const QHash<QString, PntXYZ> places{{"P", {200, north}}, {"Q", {210.1, 100}}};
        EXPECT_EQ(findUncorrected(job.raw, places, {}, nullptr), north < 110.06 ? QStringList("P") : QStringList())
            << north;
    }
}

// The surveyor's own list comes back from the office with codes.
TEST(FormerPlaces, AreTheHeightsBeforeThePoleWasCorrectedAndWhereStonesWereMeasured)
{
    Job job;
    ASSERT_FALSE(job.raw.BackupFile({"SP,PNA,N 100.0000,E 200.0000,EL50.0000,--", "LS,HI1.500,HR1.500",
        "BK,OPA,BP0,BS0.00000,BC0.00000", "--Heights of a correction", "LS,HI1.500,HR1.600",
        "SS,OPA,FPP,AR0.00000,ZE90.00000,SD10.0000,--", "SS,OPA,FPS,AR0.00000,ZE90.00000,SD20.0000,--",
        "--QM:Replace,PNS", "SP,PNS,N 120.0120,E 200.0000,EL49.9000,--"}));
    const struct {
        const char *name;
        double north, elevation;
        const char *found;
    } rows[] = {
        {"P", 110, 50, "P"},
        {"P", 110, 49.95, ""},
        {"S", 120, 50, "S"},
        {"S", 120, 49.9, "S"},
        {"S", 120, undefined, "S"},
        {"S", 120.03, 50, ""},
    };
    for (const auto &row : rows) {
        const QHash<QString, PntXYZ> places{{row.name, {200, row.north, row.elevation}}};
        const bool isStone = *row.name == 'S';
        EXPECT_EQ(findUncorrected(job.raw, isStone ? QHash<QString, PntXYZ>() : places,
                      isStone ? places : QHash<QString, PntXYZ>(), nullptr)
                      .join(' ')
                      .toStdString(),
            row.found)
            << row.name << ' ' << row.north << ' ' << row.elevation;
    }
}

namespace {

void writeBenchmark(RawWriter &raw, Pnt station, double elevation, const Shot &shot, const QString &point = {},
    double instrumentHeight = 1.5)
{
    station.z = elevation + shot.targetHeight - instrumentHeight;
    raw.WriteHeights(instrumentHeight, shot.targetHeight, true);
    if (isDefined(shot.horizontal))
        writeMarkReading(raw, shot);
    raw.WriteRemoteElevation(station, shot, elevation);
    writeComputedNote(raw, {station.name, {point}});
    raw.WriteNote({ReplayNote::Benchmark, station.name});
    raw.WriteAddPoint(station);
}

} // namespace

// Misread from the sheet, it was typed on two stations. Whoever learns that on one of them is asked for the other.
TEST(Adjustment, AsksForTheSameElevationOfABenchmarkOnOtherStations)
{
    const double toMark = qRadiansToDegrees(std::atan2(12, 16)); // which stands 20 m from both stations
    const struct {
        const char *name;
        double elevation, distance; // of the last sight
        const char *first, *point; // by which the benchmark is known
        const char *asked;
        double reading; // on the first station
    } rows[] = {{"misread", 101, 20, "", "", "K1", toMark},
        {"misread, and found in the list since", 101, 20, "", "BM", "K1", toMark},
        {"confirmed", 100.964, 20, "", "", "", toMark}, {"another benchmark", 101, 30, "", "", "K1", toMark},
        {"the first station had a known point", 101, 20, "BM", "", "", 0},
        {"the first station had another mark of that elevation", 101, 20, "", "", "", toMark + 2},
        {"an older file", 101, 20, "", "", "K1", undefined}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Job job;
        job.state.orientation.instrumentHeight = 1.5;
        const Pnt stations[] = {makePoint("K1", 1000, 2000, undefined), makePoint("K2", 1024, 2000, undefined)};
        job.raw.WriteStorePoint(makePoint("BM", 1000, 2500, 100.964));
        for (const Pnt &station : stations)
            job.raw.WriteStorePoint(station);
        for (const auto &[station, shot, benchmark, reading] :
            {std::tuple(stations[0], "A", row.first, row.reading), {stations[1], "B", "", 360 - toMark}}) {
            job.raw.WriteHeights(1.5, 1.5, true);
            job.raw.WriteSetup(station, makePoint("BM", 1000, 2500, 100.964), 0, {0, 90, 10, 1.5});
            writeBenchmark(job.raw, station, 100.964, {reading, 90, 20, 1.5}, benchmark);
            job.raw.WriteSideshot(station, makePoint(shot, 0, 0, 0), {90, 90, 10, 1.5});
        }
        RawRecords records = job.raw.records();
        writeBenchmark(records, stations[1], row.elevation, {360 - toMark, 90, row.distance, 1.5}, row.point);
        const bool isAsked = *row.asked != 0;
        for (const bool takesAlike : {false, true}) {
            AdjustedFiles adjusted;
            ASSERT_FALSE(adjustFiles(job.raw, records, nullptr, adjusted, takesAlike));
            const Consequences found = findConsequences(job.raw, adjusted.corrected.change(), nullptr);
            EXPECT_EQ(found.alike.join(' ').toStdString(), takesAlike ? "" : row.asked);
            std::map<QString, double> elevations;
            for (const ReplayedPoint &point : adjusted.replay(job.raw).points)
                elevations[point.record.name] = point.record.z;
            for (const char *moved : {"K1", "A"})
                EXPECT_NEAR(elevations[moved], takesAlike && isAsked ? 101 : 100.964, 1e-6) << moved;
            for (const char *moved : {"K2", "B"})
                EXPECT_NEAR(elevations[moved], row.elevation, 1e-6) << moved;
        }
    }
}

// Who knows a mark's right elevation need not stand where it was misread, nor measure the same mark.
TEST(Adjustment, AsksForStationsWhoseBenchmarkNoLongerFits)
{
    constexpr double misread = 100.964, right = 101;
    const Pnt first = makePoint("K1", 1000, 2000, undefined), second = makePoint("K2", 1024, 2000, undefined),
              third = makePoint("K3", 1012, 1990, undefined);
    const PntXYZ mark{1012, 2016}, other{1012, 1980}, peg{1050, 2000};
    struct Sight {
        const Pnt &station;
        PntXYZ mark;
        double elevation, instrumentHeight = 1.5;
        const char *point = ""; // of the list, which has another elevation for it
    };
    const struct {
        const char *name;
        std::vector<Sight> sights; // the last one is new
        const char *asked;
    } rows[] = {{"right on the next station", {{first, mark, misread}, {second, mark, right}}, "K1"},
        {"by another mark", {{first, mark, misread}, {second, mark, misread}, {second, other, right}}, "K1"},
        {"by another mark, after a check that agreed",
            {{first, mark, misread}, {second, mark, misread}, {second, peg, misread, 1.5, "P"}, {second, other, right}},
            "K1"},
        {"after one that did not agree",
            {{first, mark, misread}, {second, mark, misread}, {second, peg, right + 1, 1.5, "P"},
                {second, other, right}},
            ""},
        {"a check was misread, and by it the first station had been put wrong",
            {{first, mark, misread}, {second, mark, right}, {second, other, right - 0.1}, {second, other, right}},
            "K1"},
        {"within what a sight is off",
            {{first, mark, misread}, {second, mark, misread}, {second, other, misread + 0.003}}, ""},
        {"the instrument's height was wrong",
            {{first, mark, misread}, {second, mark, misread}, {second, other, misread, 1.4}}, ""},
        {"the first station has the right one since",
            {{first, mark, misread}, {first, other, right}, {second, mark, misread}, {second, other, right}}, ""},
        {"the same mark again, 10 mm off", {{first, mark, right}, {second, mark, right}, {first, mark, right, 1.49}},
            ""},
        {"two marks", {{first, mark, misread}, {second, other, right}}, ""},
        {"corrected once more", {{first, mark, misread, 1.5, "BM"}, {second, mark, misread}, {third, mark, right}},
            "K1 K2"},
        {"answered on the station before", {{first, mark, misread}, {second, mark, right}, {third, mark, right}}, ""}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Job job;
        for (const Pnt &station : {first, second, third})
            job.raw.WriteStorePoint(station);
        const Pnt *setup = nullptr;
        const auto setUp = [&](const Sight &sight) {
            if (std::exchange(setup, &sight.station) == &sight.station)
                return;
            job.raw.WriteHeights(1.5, 1.5, true);
            job.raw.WriteSetup(sight.station, makePoint("B", 1000, 2500, 100), 0, {0, 90, 10, 1.5});
        };
        const auto write = [](RawWriter &raw, const Sight &sight) {
            const double east = sight.mark.x - sight.station.x, north = sight.mark.y - sight.station.y;
            const Shot shot{qRadiansToDegrees(std::atan2(east, north)), 90, std::hypot(east, north), 1.5};
            writeBenchmark(raw, sight.station, sight.elevation, shot, sight.point, sight.instrumentHeight);
        };
        for (const Sight &sight : row.sights | std::views::take(row.sights.size() - 1)) {
            setUp(sight);
            write(job.raw, sight);
            job.raw.WriteSideshot(sight.station, makePoint("A" + sight.station.name, 0, 0, 0), {90, 90, 10, 1.5});
        }
        setUp(row.sights.back());
        RawRecords records = job.raw.records();
        write(records, row.sights.back());
        AdjustedFiles adjusted;
        ASSERT_FALSE(adjustFiles(job.raw, records, nullptr, adjusted));
        const Consequences found = findConsequences(job.raw, adjusted.corrected.change(), nullptr);
        EXPECT_EQ(found.alike.join(' ').toStdString(), row.asked);
    }
}

// What was measured from the station before goes along, too. The year's first sight gives the mark its official
// elevation, as the whole site has it by then.
TEST(Adjustment, ComparesBenchmarksWhereTheSiteLiesNow)
{
    const Pnt first = makePoint("K1", 1000, 2000, undefined), second = makePoint("K2", 1024, 2000, undefined);
    const PntXYZ mark{1012, 2016}, other{1012, 1980};
    const SiteMove raised{.rise = 47.2836, .from = first, .to = first},
        slightly{.rise = 0.03, .from = first, .to = first},
        ontoMap{.turn = 30, .rise = 100, .from = first, .to = {302000, 5001000}};
    const struct {
        const char *name;
        SiteMove move;
        bool isUndone;
        PntXYZ mark;
        double elevation; // by the last sight, from K2
        const char *asked;
        double now; // of K1, if that was wrong
    } rows[] = {{"it went along", raised, false, mark, 147.784, "", 147.7836},
        {"by some centimetres", slightly, false, mark, 100.53, "", 100.53},
        {"it has its elevation still", slightly, false, mark, 100.5, "", 100.53},
        {"it was misread before", raised, false, mark, 147.884, "K1", 147.884},
        {"which another mark tells", raised, false, other, 147.884, "K1", 147.884},
        {"another mark agrees", raised, false, other, 147.785, "", 147.7836},
        {"the site was put back", raised, true, mark, 100.5, "", 100.5},
        {"and it was misread", raised, true, mark, 100.6, "K1", 100.6},
        {"it was turned, too", ontoMap, false, mark, 200.6, "K1", 200.6}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Job job;
        job.state.orientation.instrumentHeight = 1.5;
        const auto sightFrom = [](RawWriter &raw, const Pnt &station, const PntXYZ &to, double elevation) {
            const double direction = qRadiansToDegrees(std::atan2(to.x - station.x, to.y - station.y));
            raw.WriteHeights(1.5, 1.5, true);
            raw.WriteSetup(station, makePoint("B", 1000, 2500, 100), 0, {0, 90, 10, 1.5});
            writeBenchmark(raw, station, elevation, {direction, 90, dist(station, to), 1.5});
        };
        for (const Pnt &station : {first, second}) {
            job.raw.WriteStorePoint(station);
            sightFrom(job.raw, station, mark, 100.5);
        }
        const Pnt shot = makePoint("P", 1024, 2010, 100.5); // from K2
        job.raw.WriteSideshot(second, shot, {90, 90, 10, 1.5});
        const auto put = [&](Pnt station, const SiteMove &move) {
            station.z = 100.5;
            static_cast<PntXYZ &>(station) = move.placeAfter(station);
            job.raw.WriteNote({ReplayNote::Replace, station.name});
            job.raw.WriteAddPoint(station);
            return station;
        };
        Pnt now; // K2
        for (const Pnt &point : {first, shot, second}) {
            job.raw.WriteNote({ReplayNote::Remember, point.name, row.move.text()});
            now = put(point, row.move);
        }
        for (const Pnt &point : row.isUndone ? std::vector{first, shot, second} : std::vector<Pnt>()) {
            now = put(point, {});
            job.raw.WriteNote({ReplayNote::Restore, point.name});
        }
        RawRecords records = job.raw.records();
        const PntXYZ there = row.isUndone ? row.mark : row.move.placeAfter(row.mark);
        sightFrom(records, now, there, row.elevation);
        for (const bool takesAlike : {false, true}) {
            AdjustedFiles adjusted;
            ASSERT_FALSE(adjustFiles(job.raw, records, nullptr, adjusted, takesAlike));
            EXPECT_EQ(findConsequences(job.raw, adjusted.corrected.change(), nullptr).alike.join(' ').toStdString(),
                takesAlike ? "" : row.asked);
            for (const ReplayedPoint &point : adjusted.replay(job.raw).points) {
                if (point.record.name != first.name)
                    EXPECT_NEAR(point.record.z, row.elevation, 0.0006) << point.record.name.toStdString();
                else if (takesAlike)
                    EXPECT_NEAR(point.record.z, row.now, 0.0006);
            }
        }
    }
}

namespace {

QStringList raise(const QString &station, const QString &mark, const QString &elevation)
{
    return {"RE,OP" + station + ",FE" + elevation + ",ZE90.00000,SD20.0000,--Remote elev",
        "--Computed,PN" + station + ",FP" + mark, "--QM:Benchmark,PN" + station,
        "AP,PN" + station + ",N 1000.0000,E 2000.0000,EL" + elevation + "0,--"};
}

QStringList shot(const QString &station, const QString &point)
{
    return {"SS,OP" + station + ",FP" + point + ",AR0.00000,ZE90.00000,SD20.0000,--"};
}

/// By a new sight behind those lines.
RecordChange changeBy(QStringList lines, const QStringList &sight)
{
    const Job job;
    lines.prepend("LS,HI1.500,HR1.500");
    std::map<qsizetype, QString> coming;
    for (const QString &record : sight) {
        coming.emplace(lines.size(), QString(record).replace("SD20", "SD30"));
        lines << QString();
    }
    return correct(job.raw, lines, {.given = coming}, nullptr).change();
}

} // namespace

// A peg's elevation tells nothing of the mark that it came from.
TEST(Adjustment, AsksForNoMarkThatTheNewOneWasLevelledFrom)
{
    const QString peg = "SP,PNH,N 1020.0000,E 2000.0000,EL49.9500,--";
    const struct {
        const char *name;
        QStringList lines; // that gave the peg its elevation
        const char *asked;
    } rows[] = {{"from the mark", raise("K1", "A", "50.000") + shot("K1", "H"), ""},
        {"from the mark, and a check has agreed",
            raise("K1", "A", "50.000") + raise("K1", "B", "50.000") + shot("K1", "H"), ""},
        {"before its station was", shot("K1", "H") + raise("K1", "A", "50.000"), ""},
        {"over another peg",
            raise("K1", "A", "50.000") + shot("K1", "P") + raise("K4", "P", "50.000") + shot("K4", "H"), ""},
        {"and told again by the next file", raise("K1", "A", "50.000") + shot("K1", "H") + QStringList(peg), ""},
        {"from another mark", raise("K1", "B", "50.000") + shot("K1", "H"), "K3"},
        {"and typed since", raise("K1", "A", "50.000") + shot("K1", "H") + QStringList{"--QM:Replace,PNH", peg},
            "K1 K3"}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        const QStringList lines = row.lines + raise("K3", "A", "50.000") + raise("K2", "A", "50.000");
        QStringList asked;
        for (const auto &[line, record] : changeBy(lines, raise("K2", "H", "49.950")).alike)
            asked << fieldOf(record, 1);
        EXPECT_EQ(asked.join(' ').toStdString(), row.asked);
    }
}

// A file that was begun since, or a new name, only tells the elevation again that the mark gave.
TEST(Adjustment, AsksForTheFormerMarkOfAStationThatWasToldAgain)
{
    const QString station = "SP,PNK1,N 1000.0000,E 2000.0000,EL50.0000,--";
    const QStringList nextFile{"--Former,site.raw", station};
    const struct {
        const char *name;
        QStringList since;
        const char *asked;
        const char *levelled = "K1";
    } rows[] = {{"in the same file", {}, "K3"}, {"in the one before", nextFile, "K3"},
        {"two files ago", nextFile + nextFile, "K3"},
        {"typed since", nextFile + QStringList{"--QM:Replace,PNK1", station}, ""},
        {"typed before the next file", QStringList{"--QM:Replace,PNK1", station} + nextFile, ""},
        {"deleted, and another one typed", QStringList{"DP,PNK1", station} + nextFile, ""},
        {"deleted, and another one typed in the next file", QStringList{"DP,PNK1"} + nextFile, ""},
        {"another crew's", {"--Joined,site.raw", station}, ""},
        {"renamed since", {"--QM:Rename,PNK0,--K1", "DP,PNK0", station}, "K3", "K0"}};
    for (const auto &row : rows) {
        const QStringList lines = raise(row.levelled, "A", "50.000") + raise("K3", "A", "50.000") + row.since;
        QStringList asked;
        for (const auto &[line, record] : changeBy(lines, raise("K1", "C", "50.050")).alike)
            asked << fieldOf(record, 1);
        EXPECT_EQ(asked.join(' ').toStdString(), row.asked) << row.name;
    }
}

// Nobody knows whether the first station was off, or the peg between has moved since.
TEST(Adjustment, NamesTheStationsThatTheWrongElevationCameFrom)
{
    const QStringList setup{"OC,OPK2,N 1000.0000,E 2000.0000,EL50.0000,--"},
        without = QStringList(setup).replaceInStrings("50.0000", "-99999999.0000");
    const QStringList first = raise("K1", "A", "50.000") + shot("K1", "H") + shot("K1", "G"),
                      next = first + setup + raise("K2", "H", "50.000"), known = raise("K2", "C", "49.950");
    const struct {
        const char *name;
        QStringList lines, sight;
        const char *doubtful;
    } rows[] = {{"over a peg", next, known, "K1"}, {"by a shot", first + shot("K1", "K2") + setup, known, "K1"},
        {"over two pegs", next + shot("K2", "P") + raise("K3", "P", "50.000"), raise("K3", "C", "49.950"), "K2 K1"},
        {"no more off than usual", next, raise("K2", "C", "49.986"), ""},
        {"a second mark agreed on the first station", raise("K1", "B", "50.000") + next, known, ""},
        {"a second mark agreed on the next one", next + raise("K2", "B", "50.000"), known, ""},
        {"another peg from there", next, raise("K2", "G", "49.950"), ""},
        {"from the mark itself", raise("K1", "A", "50.000") + setup + raise("K2", "A", "50.000"), known, ""},
        {"without an elevation so far", first + without, known, ""}};
    const Job job;
    for (const auto &row : rows) {
        const DoubtfulStations found = doubtfulBehind(changeBy(row.lines, row.sight), job.state.units);
        EXPECT_EQ(found.names.join(' ').toStdString(), row.doubtful) << row.name;
        EXPECT_NEAR(found.error, *row.doubtful ? 0.05 : 0, 1e-9) << row.name;
    }
}

// It had been believed against another mark, which was right all the time.
TEST(Adjustment, AsksForTheMarkThatAWrongOneHadPutWrong)
{
    const QString wrong = "SP,PNC,N 1020.0000,E 2000.0000,EL50.0500,--";
    const QStringList checked = raise("K1", "A", "50.050") + raise("K2", "A", "50.000") + raise("K2", "C", "50.050");
    const struct {
        const char *name;
        QStringList lines;
        const char *right, *asked;
    } rows[]
        = {{"back to the former elevation", checked, "EL50.0000", "K1"}, {"to another one", checked, "EL50.0200", ""},
            {"the station has another benchmark since", checked + raise("K2", "D", "50.100"), "EL50.0000", ""}};
    for (const auto &row : rows) {
        const Job job;
        const QString right = QString(wrong).replace("EL50.0500", row.right);
        const QStringList lines = QStringList{"LS,HI1.500,HR1.500", wrong} + row.lines;
        QStringList asked;
        for (const auto &[line, record] : correct(job.raw, lines, {.given = {{1, right}}}, nullptr).change().alike)
            asked << fieldOf(record, 1);
        EXPECT_EQ(asked.join(' ').toStdString(), row.asked) << row.name;
    }
}

// Whoever types the right elevation of a station knows more of the mark than it was given there.
TEST(Adjustment, AsksForTheBenchmarkOfAStationWhoseElevationIsCorrected)
{
    const QStringList lines{"RE,OPK1,FE100.964,ZE90.00000,SD20.0000,--Remote elev", "--QM:Benchmark,PNK1",
        "AP,PNK1,N 1000.0000,E 2000.0000,EL100.9640,--", "RE,OPK2,FE100.964,ZE90.00000,SD20.0000,--Remote elev",
        "--QM:Benchmark,PNK2", "AP,PNK2,N 1024.0000,E 2000.0000,EL100.9640,--"};
    const QStringList check{
        "RE,OPK2,FE99.300,ZE89.00000,SD90.0000,--Remote elev", "--Computed,PNK2,FPH", lines[4], lines[5]};
    const struct {
        const char *right, *other;
        QStringList since = {};
    } rows[] = {{"EL101.0000", "RE,OPK1,FE101.000,ZE90.00000,SD20.0000,--Remote elev"}, {"EL100.9670", ""},
        {"EL101.0000", "RE,OPK1,FE101.000,ZE90.00000,SD20.0000,--Remote elev", check}};
    for (const auto &row : rows) {
        SCOPED_TRACE(row.right);
        Job job;
        const QStringList all = lines + row.since;
        const QString right = QString(all.last()).replace("EL100.9640", row.right);
        const Corrected corrected = correct(job.raw, all, {.given = {{all.size() - 1, right}}}, nullptr);
        QStringList asked;
        for (const auto &[line, record] : corrected.change().alike)
            asked << record;
        EXPECT_EQ(asked.join(' ').toStdString(), row.other);
    }
}
