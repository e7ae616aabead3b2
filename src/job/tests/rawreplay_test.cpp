#include "datamodel/xml/enumerations.h"
#include "job/replay/rawreplay.h"
#include "job/tests/jobfixture.h"

#include <cmath>
#include <random>

namespace {

const ReplayedPoint *find(const ReplayResult &result, const QString &name)
{
    for (const ReplayedPoint &point : result.points) {
        if (point.record.name == name)
            return &point;
    }
    return nullptr;
}

// Records a day's work: two set-ups with sideshots, each with the last station as its backsight, and then GNSS points.
// `truth` receives the true coordinates.
void measureDay(Job &job, std::map<QString, Pnt> &truth)
{
    const Pnt stations[] = {makePoint("A", 1000, 2000, 100), makePoint("B", 1210.25, 2080.5, 103.2),
        makePoint("C", 1300.125, 2290.75, 99.1)};
    job.raw.WriteJob(true);
    job.raw.WriteUnits(0, unit::Metre, unit::Dms, 1, false);
    job.raw.WriteStorePoint(stations[0]);
    job.raw.WriteStorePoint(stations[1]);
    truth["A"] = stations[0];
    truth["B"] = stations[1];
    truth["C"] = stations[2];
    for (int i = 1; i < 3; ++i) {
        const Pnt &station = stations[i], &back = stations[i - 1];
        const double height = 1.5 + 0.1 * i, circle = 17.25 * i, azimuth = azm(station, back);
        job.state.orientation.instrumentHeight = height;
        job.raw.WriteHeights(height, 1.7, true);
        job.raw.WriteSetup(station, back, azimuth, shotcalc_shotToPnt(circle, azimuth, station, height, 1.7, back));
        for (int k = 0; k < 20; ++k) {
            Pnt point = makePoint(QStringLiteral("%1%2").arg(i).arg(k, 2, 10, QLatin1Char('0')),
                station.x + 30 * std::sin(k), station.y + (10 + k) * std::cos(k), station.z + k * 0.37, "TREE");
            job.raw.WriteSideshot(
                station, point, shotcalc_shotToPnt(circle, azimuth, station, height, 1.3 + 0.01 * k, point));
            truth[point.name] = point;
        }
        if (i == 1)
            job.raw.WriteTraverse(
                station, stations[2], shotcalc_shotToPnt(circle, azimuth, station, height, 1.7, stations[2]), true);
    }
    GnssPointRecord record;
    for (int k = 0; k < 10; ++k) {
        const Pnt point
            = makePoint(QStringLiteral("G%1").arg(k), 1400 + 7.7777 * k, 2100 - 3.3333 * k, 95 + 0.1234 * k, "MH");
        record.latitude = 48 + 0.001 * k;
        record.longitude = 11;
        record.height = 600;
        record.offset = k % 3 ? std::nullopt : std::optional(GnssPointRecord::Offset{90, 90, 10, 0, 0});
        job.raw.WriteGnssStatistics(point, 2, record);
        truth[point.name] = point;
    }
}

TEST(RawReplay, RecomputesADayTwiceWithTheSameResult)
{
    Job job;
    std::map<QString, Pnt> truth;
    measureDay(job, truth);
    const ReplayResult first = job.replay(ReplayMode::RecomputeAll);
    EXPECT_TRUE(first.damaged.empty());
    ASSERT_EQ(first.points.size(), truth.size());
    for (const ReplayedPoint &point : first.points) {
        SCOPED_TRACE(qPrintable(point.record.name));
        const Pnt &expected = truth.at(point.record.name);
        // Records round angles to 0.1", which is 0.1 mm over 230 m, and lengths to 0.1 mm. This counts twice if the
        // station itself was measured.
        EXPECT_NEAR(point.record.x, expected.x, 0.0004);
        EXPECT_NEAR(point.record.y, expected.y, 0.0004);
        EXPECT_NEAR(point.record.z, expected.z, 0.0011);
        job.points.points[point.record.name] = point.record;
    }
    const ReplayResult second = job.replay(ReplayMode::RecomputeAll);
    ASSERT_EQ(second.points.size(), first.points.size());
    for (std::size_t i = 0; i < first.points.size(); ++i) {
        EXPECT_EQ(second.points[i].record.name, first.points[i].record.name);
        EXPECT_EQ(second.points[i].record.x, first.points[i].record.x);
        EXPECT_EQ(second.points[i].record.y, first.points[i].record.y);
        EXPECT_EQ(second.points[i].record.z, first.points[i].record.z);
    }
    EXPECT_TRUE(job.replay(ReplayMode::RecomputeMissing).points.empty()) << "everything is there already";
}

TEST(RawReplay, OneSpoiledRecordCostsOnePoint)
{
    Job job;
    std::map<QString, Pnt> truth;
    measureDay(job, truth);
    QByteArray bytes = job.written();
    const qsizetype spoiled = bytes.indexOf("SS,OPB,FP107");
    const qint64 line = bytes.first(spoiled).count('\n') + 1;
    bytes[bytes.indexOf("SD", spoiled) + 3] = '#';
    QFile file(job.path());
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(bytes);
    file.close();
    const ReplayResult result = job.replay(ReplayMode::RecomputeAll);
    ASSERT_EQ(result.damaged.size(), 1u);
    EXPECT_EQ(result.damaged[0].line, line);
    EXPECT_EQ(result.points.size(), truth.size() - 1);
    EXPECT_EQ(find(result, "107"), nullptr);
    EXPECT_EQ(job.replay(ReplayMode::RestoreState).damaged.size(), 1u) << "opening the project reports it too";
}

// Other points must be recomputed where they are, or not at all, whatever happens to one line.
TEST(RawReplay, NoSpoiledRecordMovesAnotherPoint)
{
    Job job;
    std::map<QString, Pnt> truth;
    measureDay(job, truth);
    const QList<QByteArray> lines = job.written().chopped(1).split('\n');
    const std::function<QByteArray(QByteArray)> harms[] = {
        [](QByteArray line) { return line.left(line.size() / 2); },
        [](QByteArray line) { return '#' + line.mid(1); },
        [](QByteArray line) { return line.replace('.', '#'); },
        [](QByteArray line) { return QByteArray(line.size(), '\0'); },
    };
    for (qsizetype i = 0; i < lines.size(); ++i) {
        for (std::size_t harm = 0; harm < std::size(harms); ++harm) {
            RawReplay replay(job.points, job.state, ReplayMode::RecomputeAll);
            do {
                replay.beginPass();
                for (qsizetype k = 0; k < lines.size(); ++k)
                    replay.read(k == i ? harms[harm](lines[k]) : lines[k]);
            } while (replay.needsAnotherPass());
            const ReplayResult result = replay.finish();
            const QByteArray code = lines[i].left(2);
            if (code == "SS") {
                EXPECT_EQ(result.points.size(), truth.size() - 1) << lines[i].constData() << " harm " << harm;
            }
            for (const ReplayedPoint &point : result.points) {
                const Pnt &expected = truth.at(point.record.name);
                EXPECT_LT(std::hypot(point.record.x - expected.x, point.record.y - expected.y), 0.001)
                    << qPrintable(point.record.name) << " without " << lines[i].constData();
                EXPECT_FALSE(std::abs(point.record.z - expected.z) > 0.002)
                    << qPrintable(point.record.name) << " without " << lines[i].constData();
            }
        }
    }
}

// Run with the sanitizers, this finds invalid memory access.
TEST(RawReplay, ReadsAnyBytes)
{
    Job job;
    std::map<QString, Pnt> truth;
    measureDay(job, truth);
    for (int kind = ReplayNote::Replace; kind <= ReplayNote::BacksightZero; ++kind) {
        job.raw.WriteNote({ReplayNote::Kind(kind), "B", "C"});
        job.raw.WriteAddPoint(truth["B"]);
    }
    const QByteArray sound = job.written();
    std::mt19937 random(3);
    for (const auto &lines : {RawLines(), RawLines("pZ7kR2mV")}) {
        QByteArray file;
        for (const QByteArray &line : sound.split('\n'))
            file += lines.encode(QString::fromUtf8(line));
        for (int round = 0; round < 300; ++round) {
            QByteArray bytes = file.left(random() % file.size() + 1);
            for (unsigned change = random() % 20; change > 0; --change)
                bytes[random() % bytes.size()] = static_cast<char>(random());
            RawReplay replay(job.points, job.state, ReplayMode::RecomputeAll);
            replay.beginPass();
            qsizetype position = 0;
            QByteArrayView text;
            for (auto found = lines.next(bytes, position, text); found != RawLines::Found::End;
                 found = lines.next(bytes, position, text)) {
                if (found == RawLines::Found::Record)
                    replay.read(text);
                else
                    replay.skipDamagedRecord(text);
            }
            EXPECT_LE(replay.finish().points.size(), truth.size() + 20);
        }
    }
}

TEST(RawReplay, RestoresTheStateOfTheJob)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    job.points.add("1", 100, 200, 10);
    job.points.add("2", 100, 300, 10);
    job.raw.WriteUnits(1, unit::UsFoot, unit::Gon, 0.99960155, true);
    job.state.units.SetAngleUnits(unit::Gon);
    job.raw.WriteCoordSys("UTM", "UTM83-11");
    job.raw.WriteTransform2D({.originEast = 1, .originNorth = 2, .rotation = 0.25, .scale = 1.0001});
    structPntPairs pair;
    pair.point = makePoint("50%2", 0, 0);
    pair.sourceEast = 55;
    pair.usage = 2;
    job.raw.WriteControlPoint(pair);
    job.raw.WriteReferencePoint(pair);
    job.raw.WriteHeights(1.55, 1.7);
    job.raw.WriteSetup(job.points.points["1"], job.points.points["2"], 180, Shot{90, 91, 100, 1.7});
    job.raw.WriteSideshot(job.points.points["1"], makePoint("205", 0, 0), Shot{12, 90, 10, 1.7});
    job.raw.WriteSetup(job.points.points["1"], job.points.points["2"], 180, Shot{90, 91, 100, 1.7});
    const ReplayResult result = job.replay(ReplayMode::RestoreState);
    const JobState &state = result.state;
    EXPECT_TRUE(result.damaged.empty());
    EXPECT_TRUE(result.points.empty());
    EXPECT_EQ(state.units.GetDirectionType(), 1);
    EXPECT_EQ(CSurveyUtility::GetUnitCode(state.units.GetDistanceUnits()), 4);
    EXPECT_EQ(state.units.GetAngleUnits(), unit::Gon);
    EXPECT_DOUBLE_EQ(state.scale.cogoCalc_getScaleFactor(), 0.99960155);
    EXPECT_TRUE(state.curvature);
    EXPECT_EQ(state.coordinateSystem, "UTM83-11");
    EXPECT_DOUBLE_EQ(state.station.localization.rotation, 0.25);
    ASSERT_EQ(state.localizationPoints.size(), 1u);
    EXPECT_EQ(state.localizationPoints[0].point.name, "50%2");
    EXPECT_EQ(state.localizationPoints[0].usage, 2);
    EXPECT_DOUBLE_EQ(state.localizationPoints[0].sourceEast, 55);
    EXPECT_EQ(state.orientation.GetOccupiedPoint()->name, "1");
    EXPECT_NEAR(state.orientation.backsightShot.horizontal, 90, 1e-5);
    EXPECT_NEAR(state.orientation.backsightShot.zenith, 91, 1e-5);
    EXPECT_EQ(state.lastPointName, "205");
    EXPECT_EQ(job.state.units.GetDirectionType(), 0) << "reading changes nothing by itself";
}

TEST(RawReplay, TheNextPointGoesOnFromTheLastOneWhateverOthersAreCalled)
{
    const auto lastName = [](const QString &from, const QString &to) {
        Job job;
        for (const char *name : {"3", "4"})
            job.raw.WriteStorePoint(makePoint(name, 10, 20));
        job.raw.WriteNote({ReplayNote::Keep, from});
        job.raw.WriteStorePoint(makePoint(from, 10, 20));
        job.raw.WriteNote({ReplayNote::Rename, from, to});
        job.raw.WriteDeletePoint(from);
        job.raw.WriteStorePoint(makePoint(to, 10, 20));
        return job.replay(ReplayMode::RestoreState).state.lastPointName;
    };
    EXPECT_EQ(lastName("3", "S1"), "4");
    EXPECT_EQ(lastName("4", "S1"), "S1");
}

TEST(RawReplay, UnitsThatComeBackAreShownAsTheyWere)
{
    Job job;
    CSurveyUtility &units = job.state.units;
    units.SetDistanceUnits(unit::UsFootInches);
    units.SetDistanceDecimals(8);
    units.SetAngleUnits(unit::Gon);
    units.SetAngleDecimals(2);
    job.raw.WriteUnits(0, unit::Metre, unit::Dms, 1, false);
    const auto away = job.replay(ReplayMode::RestoreState).state.units;
    EXPECT_EQ(away.GetDistanceUnits(), unit::Metre);
    EXPECT_EQ(away.GetDistanceDecimals(), away.DefaultDistanceDecimals());
    EXPECT_EQ(away.GetAngleDecimals(), away.DefaultAngleDecimals());
    job.raw.WriteUnits(0, unit::UsFoot, unit::Gon, 1, false);
    const auto back = job.replay(ReplayMode::RestoreState).state.units;
    EXPECT_EQ(back.GetDistanceUnits(), unit::UsFootInches);
    EXPECT_EQ(back.GetDistanceDecimals(), 8);
    EXPECT_EQ(back.GetAngleUnits(), unit::Gon);
    EXPECT_EQ(back.GetAngleDecimals(), 2);
}

TEST(RawReplay, StoredPointsSurviveWhatTheRecordsSay)
{
    Job job;
    job.points.add("5", 1, 1, 1).note = "kept";
    job.raw.WriteStorePoint(makePoint("5", 9, 9, 9));
    job.raw.WriteDeletePoint("5"); // stored again later, without a record
    job.raw.WriteStorePoint(makePoint("6", 2, 2, 2));
    job.raw.WriteAddPoint(makePoint("6", 3, 3, 3));
    const ReplayResult missing = job.replay(ReplayMode::RecomputeMissing);
    ASSERT_EQ(missing.points.size(), 1u);
    EXPECT_DOUBLE_EQ(missing.points[0].record.x, 3) << "the later record counts";
    EXPECT_EQ(missing.points[0].role, 4);
    EXPECT_EQ(job.replay(ReplayMode::RecomputeAll).points.size(), 1u) << "a deletion is never repeated";
    job.raw.WriteStorePoint(makePoint("5", 8, 8, 8));
    const ReplayResult all = job.replay(ReplayMode::RecomputeAll);
    ASSERT_NE(find(all, "5"), nullptr);
    EXPECT_DOUBLE_EQ(find(all, "5")->record.x, 8);
    EXPECT_EQ(find(all, "5")->record.note, "kept");
}

// Coordinates of a station that are recorded after its observations move these, and so do still later ones, as from a
// second adjustment.
TEST(RawReplay, LaterCoordinatesMoveEarlierObservations)
{
    Job job;
    const Pnt station = makePoint("S", 100, 100, 10);
    job.raw.WriteHeights(1.5, 1.5);
    job.raw.WriteSetup(station, std::nullopt, 0, Shot{0, 90, 50});
    job.state.orientation.instrumentHeight = 1.5;
    QStringList observed;
    for (const double east : {200, 300}) {
        observed << "P" + QString::number(east);
        job.raw.WriteSideshot(station, makePoint(observed.last(), 0, 0), Shot{90, 90, 10, 1.5});
        job.raw.WriteAddPoint(makePoint("S", east, 100, 10));
        const ReplayResult result = job.replay(ReplayMode::RecomputeAll);
        EXPECT_NEAR(find(result, "S")->record.x, east, 1e-4);
        for (const QString &name : observed) {
            ASSERT_NE(find(result, name), nullptr);
            EXPECT_NEAR(find(result, name)->record.x, east + 10, 1e-4) << qPrintable(name);
        }
    }
}

// After a correction, the station moves in plan and keeps the elevation from its benchmark.
TEST(RawReplay, ABenchmarkGivesItsStationNothingButAnElevation)
{
    for (const bool isTyped : {true, false}) {
        SCOPED_TRACE(isTyped ? "typed" : "drawn");
        Job job;
        job.state.orientation.instrumentHeight = 1.5;
        const Pnt known = makePoint("known", 1000, 2000, 100);
        Pnt station = makePoint("station", 1050, 2000, 100);
        job.raw.WriteStorePoint(known);
        if (isTyped)
            job.raw.WriteStorePoint(station);
        else
            job.raw.WriteAzimuthShot(known, station, {90, 90, 50});
        job.raw.WriteHeights(1.5, 1.5, true);
        job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
        job.raw.WriteSideshot(station, makePoint("before", 1050, 2010, 100), {0, 90, 10, 1.5});
        station.z = 100.25;
        job.raw.WriteNote({ReplayNote::Benchmark, station.name});
        job.raw.WriteAddPoint(station);
        job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
        job.raw.WriteSideshot(station, makePoint("after", 1050, 2020, 100.25), {0, 90, 20, 1.5});

        QStringList lines = QString::fromUtf8(job.written()).split('\n', Qt::SkipEmptyParts);
        lines.replaceInStrings("SP,PNknown,N 2000.0000,E 1000", "SP,PNknown,N 2000.0000,E 1001");
        lines.replaceInStrings("SP,PNstation,N 2000.0000,E 1050", "SP,PNstation,N 2000.0000,E 1051");
        ASSERT_FALSE(job.raw.BackupFile(lines));
        const ReplayResult result = job.replay(ReplayMode::RecomputeAll);
        for (const auto &[name, north] : {std::pair("station", 2000.0), {"before", 2010}, {"after", 2020}}) {
            const ReplayedPoint *point = find(result, name);
            ASSERT_NE(point, nullptr);
            EXPECT_TRUE(point->record.IsNear({1051, north, 100.25}, 0.001)) << name << ' ' << point->record.x;
        }
        EXPECT_EQ(find(result, "station")->role,
            isTyped ? int(EnumSurveyRoleType::userEnteredPoint) : int(EnumSurveyRoleType::null));
    }
}

TEST(RawReplay, ACorrectedStationTakesAlongWhatWasMeasuredBeforeItsBenchmarks)
{
    Job job;
    job.state.orientation.instrumentHeight = 1.5;
    Pnt station = makePoint("station", 1050, 2000, 100);
    job.raw.WriteStorePoint(station);
    job.raw.WriteHeights(1.5, 1.5, true);
    std::vector<std::pair<QString, double>> shots;
    const auto shoot = [&] {
        shots.emplace_back("shot" + QString::number(shots.size()), station.z);
        job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
        job.raw.WriteSideshot(station, makePoint(qPrintable(shots.back().first), 0, 0, 0), {0, 90, 10, 1.5});
    };
    const auto expectElevations = [&] {
        const ReplayResult result = job.replay(ReplayMode::RecomputeAll);
        for (const auto &[name, elevation] : shots) {
            const ReplayedPoint *shot = find(result, qPrintable(name));
            ASSERT_NE(shot, nullptr);
            EXPECT_NEAR(shot->record.z, elevation, 1e-4) << qPrintable(name);
        }
    };
    shoot();
    for (const double elevation : {99.99, 99.97}) {
        station.z = elevation;
        job.raw.WriteNote({ReplayNote::Elevation, station.name});
        job.raw.WriteAddPoint(station);
        shoot();
        expectElevations();
    }
    station.y += 1;
    job.raw.WriteAddPoint(station); // in plan alone
    expectElevations();
    station.z = 100.5;
    job.raw.WriteAddPoint(station);
    for (auto &[name, elevation] : shots)
        elevation = 100.5;
    expectElevations();
}

TEST(RawReplay, AStationStaysThePointThatWasMeasured)
{
    Job job;
    GnssPointRecord record;
    record.latitude = 48, record.longitude = 11, record.height = 600;
    job.raw.WriteGnssStatistics(makePoint("S", 100, 100, 329.7238), 2, record);
    job.raw.WriteHeights(1.5, 1.5);
    job.raw.WriteSetup(makePoint("S", 100, 100, 329.7237), std::nullopt, 0, Shot{0, 90, 50});
    const ReplayResult result = job.replay(ReplayMode::RecomputeAll);
    ASSERT_NE(find(result, "S"), nullptr);
    EXPECT_EQ(find(result, "S")->role, EnumSurveyRoleType::measured);
}

// The set-up may have been corrected to the elevation that its station gets from a benchmark only later.
TEST(RawReplay, AFreeStationStaysMeasuredThoughItsSetupHasAnotherElevation)
{
    Job job;
    Pnt station = makePoint("FS", 1050, 2000, 100);
    job.raw.WriteStorePoint(station);
    job.raw.WriteNote({ReplayNote::Measured, station.name});
    station.z = 100.25;
    job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    EXPECT_EQ(find(job.replay(ReplayMode::RecomputeAll), "FS")->role, EnumSurveyRoleType::measured);
}

// Otherwise, a sideshot that was stored as a leg by mistake would end the traverse for good.
TEST(RawReplay, ATraverseGoesOnWithoutALegThatWasTakenBack)
{
    const QByteArray mistake = "TR,OPA,FP9,AR90.0,ZE90.0,SD50.0,--\n";
    const struct {
        const char *what;
        QByteArray records;
        const char *stations = "A 5 6";
    } rows[] = {
        {"no mistake", ""},
        {"taken back", mistake + "--QM:TakeBack,PN9\nDP,PN9\n"},
        {"deleted", mistake + "DP,PN9\n"},
        {"two, the first one first", "TR,OPA,FP8,AR9.0,ZE90.0,SD50.0,--\n" + mistake + "DP,PN8\nDP,PN9\n"},
        {"renamed before", mistake + "--QM:Rename,PN9,--B\nDP,PN9\nSP,PNB,N 0,E 0,EL0,--\nDP,PNB\n"},
        {"not taken back", mistake, "5 6"},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        Job job;
        for (const char *name : {"A", "5", "6", "8", "9", "B"})
            job.points.add(name, 0, 0, 100);
        RawReplay replay(job.points, job.state, ReplayMode::RestoreState);
        replay.beginPass();
        const QByteArray records = "LS,HI1.5,HR1.5\nBK,OPA,BP0,BS0.0,BC0.0\nTR,OPA,FP5,AR90.0,ZE90.0,SD50.0,--\n"
            + row.records + "BK,OP5,BP0,BS0.0,BC0.0\nTR,OP5,FP6,AR90.0,ZE90.0,SD50.0,--";
        for (const QByteArray &line : records.split('\n'))
            replay.read(line);
        const JobState state = replay.finish().state;
        QStringList stations;
        for (const TraverseStation &station : state.traverse)
            stations << station.point.name;
        stations << state.station.traverse.travForesight.name;
        EXPECT_EQ(stations.join(' ').toStdString(), row.stations);
    }
}

// Earlier versions recorded a point once more when a step was undone, at its coordinates of that time. These must not
// count as typed.
TEST(RawReplay, WhatAnEarlierVersionHasTakenBackFollowsItsStationAndItsReceiver)
{
    const QByteArray place = ",N 100.0000,E 110.0000,EL100.0000,--", told = "--QM:TakeBack,PN7\nSP,PN7" + place;
    const QByteArray shot = "SS,OPA,FP7,AR90.0,ZE90.0,SD10.0,--\n";
    const QByteArray received = "EP,TM1,LA48.00000000000,LN11.00000000000,HT500,RH0,RV0\nGS,PN7" + place + '\n';
    const QByteArray typed = "--QM:Step,PN7\n--QM:Replace,PN7\nSP,PN7,N 1.0,E 1.0,EL1.0,--\n";
    const struct {
        const char *what;
        QByteArray records;
        double east;
        bool hasPosition = false;
    } rows[] = {
        {"typed anew", shot + typed + told, 210},
        {"typed anew, twice", shot + typed + typed + told + '\n' + told, 210},
        {"typed anew and renamed",
            QByteArray(shot + typed).replace("P7", "P8").replace("PN7", "PN8")
                + "--QM:Rename,PN8,--7\nDP,PN8\nSP,PN7,N 1.0,E 1.0,EL1.0,--\n" + told,
            210},
        {"measured by GNSS", shot + "--QM:Step,PN7\n--QM:Replace,PN7\n" + received + told, 210},
        {"another code", received + "--QM:Step,PN7\n--QM:Keep,PN7\nSP,PN7" + place + "TREE\n" + told, 110, true},
        {"moved",
            received + "--QM:Step,PN7\n--QM:Move,PN7\nAP,PN7,N 1.0,E 1.0,EL1.0,--\n--QM:Move,PN7\nAP,PN7" + place
                + "\n--QM:TakeBack,PN7",
            110, true},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.what);
        Job job;
        RawReplay replay(job.points, job.state, ReplayMode::RecomputeAll);
        const QByteArray records = "SP,PNA,N 100.0,E 100.0,EL100.0,--\nLS,HI1.5,HR1.5\nBK,OPA,BP0,BS0.0,BC0.0\n"
            + row.records + "\nAP,PNA,N 100.0,E 200.0,EL100.0,--";
        do {
            replay.beginPass();
            for (const QByteArray &line : records.split('\n'))
                replay.read(line);
        } while (replay.needsAnotherPass());
        const ReplayResult result = replay.finish();
        ASSERT_NE(find(result, "7"), nullptr);
        EXPECT_NEAR(find(result, "7")->record.x, row.east, 1e-4);
        EXPECT_EQ(find(result, "7")->record.code, "");
        EXPECT_EQ(result.positions.contains("7"), row.hasPosition);
        EXPECT_FALSE(result.positions.value("7").isMoved);
    }
}

TEST(RawReplay, AnAdjustedPointKeepsTheCommasOfItsCode)
{
    Job job;
    const Pnt point = makePoint("7", 1, 1, 1, "KERB, OLD");
    RawRecords records = job.raw.records();
    records.WriteStorePoint(point);
    records.WriteNote({ReplayNote::Code, "7", point.code});
    records.WriteAddPoint(point);
    ASSERT_FALSE(job.raw.Append(records));
    const ReplayResult result = job.replay(ReplayMode::RecomputeAll);
    ASSERT_EQ(result.points.size(), 1u);
    EXPECT_EQ(result.points[0].record.code, point.code);
}

TEST(RawReplay, TheLastOfSeveralPointsOfOneNameRemains)
{
    Job job;
    job.raw.WriteAddPoint(makePoint("7", 1, 1));
    job.raw.WriteDeletePoint("7");
    job.raw.WriteAddPoint(makePoint("7", 2, 2));
    job.raw.WriteAddPoint(makePoint("7", 3, 3));
    const ReplayResult result = job.replay(ReplayMode::RecomputeAll);
    ASSERT_EQ(result.points.size(), 1u);
    EXPECT_DOUBLE_EQ(result.points[0].record.x, 3);
}

TEST(RawReplay, ReducesWithTheSetupThatTheRecordsGive)
{
    const QByteArray station = "MO,AD0,UN1,SF1.0,EC0,EO0.0,AU0\nOC,OPS,N 0,E 0,EL100,--\n";
    const QByteArray heights = "LS,HI1.5,HR2\n", byAzimuth = "BK,OPS,BP0,BS0.0,BC0.0\n";
    const struct {
        const char *name;
        QByteArray records;
        double east, elevation;
    } rows[] = {
        {"height changed after the set-up", heights + byAzimuth + "LS,HI1.7,HR2\n", 10, 99.7},
        {"height only after the set-up", byAzimuth + heights, 10, 99.5},
        {"backsight on face 2", heights + "BK,OPS,BP0,BS0.0,BC180.0\nBR,OPS,BP0,AR180.0,ZE270.0,SD5\n", 10, 99.5},
        {"a point named 0 is no backsight", "SP,PN0,N -9,E 0,EL1,--\n" + heights + byAzimuth, 10, 99.5},
        {"unless it is said", "SP,PN0,N -9,E 0,EL1,--\n--QM:BacksightZero\n" + byAzimuth + heights, -10, 99.5},
        {"south azimuths from here on", heights + byAzimuth + "MO,AD1,UN1,SF1.0,EC0,EO0.0,AU0\n", 10, 99.5},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.name);
        Job job;
        RawReplay replay(job.points, job.state, ReplayMode::RecomputeAll);
        replay.beginPass();
        for (const QByteArray &line : (station + row.records + "SS,OPS,FPP,AR90.0,ZE90.0,SD10,--").split('\n'))
            replay.read(line);
        const ReplayResult result = replay.finish();
        ASSERT_NE(find(result, "P"), nullptr);
        EXPECT_NEAR(find(result, "P")->record.x, row.east, 1e-6);
        EXPECT_NEAR(find(result, "P")->record.z, row.elevation, 1e-6);
    }
}

struct ShiftedPositions : PositionConverter {
    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        return latitude > 89 ? std::nullopt : std::optional(PntXYZ{longitude * 1000, latitude * 1000, height - 40});
    }
    GeodeticPosition toWgs84(const PntXYZ &point) override
    {
        return {PositionConverted, point.y / 1000, point.x / 1000, point.z + 40, {}};
    }
};

/// Converts positions with a grid that was turned by 90 degrees after the points were recorded.
struct TurnedSince : ShiftedPositions {
    bool isTurned = false;
    void follow(const JobState &state) override { isTurned = state.coordinateSystem == u"Turned"; }
    std::optional<PntXYZ> toProject(double latitude, double longitude, double height) override
    {
        const auto before = ShiftedPositions::toProject(latitude, longitude, height);
        return before && isTurned ? std::optional(PntXYZ{before->y, -before->x, before->z}) : before;
    }
};

TEST(RawReplay, ReprocessesGnssPoints)
{
    Job job;
    GnssPointRecord record;
    record.latitude = 48;
    record.longitude = 11;
    record.height = 600;
    job.raw.WriteGnssStatistics(makePoint("G1", 0, 0, 0, "MH"), 2, record);
    record.offset = GnssPointRecord::Offset{90, 90, 10, 1.5, 1};
    job.raw.WriteGnssStatistics(makePoint("G2", 0, 0, 0), 2, record);
    record.latitude = 89.5;
    record.offset.reset();
    job.raw.WriteGnssStatistics(makePoint("G3", 0, 0, 0), 2, record);
    job.raw.WriteComment("Reprocessed,GS,All");
    TurnedSince positions;
    const ReplayResult result = job.replay(ReplayMode::RecomputeAll, &positions);
    ASSERT_EQ(result.points.size(), 3u);
    EXPECT_NEAR(result.points[0].record.x, 11000, 1e-6);
    EXPECT_NEAR(result.points[0].record.z, 560, 1e-6);
    EXPECT_NEAR(result.points[1].record.x, 11010, 1e-6);
    EXPECT_NEAR(result.points[1].record.z, 560.5, 1e-6);
    EXPECT_EQ(result.withoutPosition, QStringList("G3"));

    // The point beside the pole stays where it is on the ground.
    job.raw.WriteCoordSys({}, "Turned");
    job.raw.WriteComment("Reprocessed,GS,All");
    const ReplayResult later = job.replay(ReplayMode::RecomputeAll, &positions);
    ASSERT_EQ(later.points.size(), 3u);
    EXPECT_NEAR(later.points[1].record.x, 48000, 1e-6);
    EXPECT_NEAR(later.points[1].record.y, -11010, 1e-6);
}

TEST(RawReplay, NoGnssPointTakesThePositionOfAnother)
{
    Job job;
    std::map<QString, Pnt> truth;
    measureDay(job, truth);
    const QList<QByteArray> lines = job.written().chopped(1).split('\n');
    ShiftedPositions positions;
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QByteArray code = lines[i].left(2);
        if (code != "EP" && code != "GO" && code != "GS")
            continue;
        for (const QByteArray &spoiled : {lines[i].left(lines[i].size() / 2), '#' + lines[i].mid(1)}) {
            RawReplay replay(job.points, job.state, ReplayMode::RecomputeAll, &positions);
            replay.beginPass();
            for (qsizetype k = 0; k < lines.size(); ++k)
                replay.read(k == i ? spoiled : lines[k]);
            replay.read("--Reprocessed,GS,All");
            const ReplayResult result = replay.finish();
            EXPECT_EQ(result.positions.size(), 9) << lines[i].constData();
            for (const ReplayedPoint &point : result.points) {
                if (!point.position)
                    continue;
                const int number = point.record.name.mid(1).toInt();
                EXPECT_NEAR(point.record.y, 48000 + number, 1e-6) << lines[i].constData();
                EXPECT_NEAR(point.record.x, number % 3 ? 11000 : 11010, 1e-6) << lines[i].constData();
            }
        }
    }
}

} // namespace
