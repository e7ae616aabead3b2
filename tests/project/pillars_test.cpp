// A slope that is watched from pillars: prisms measured in sets on two days, with instruments of two makers whose own
// errors are larger than the movements that are looked for.
#include "foundation/geometry/cogocalc.h"
#include "job/jobstate.h"
#include "silentsurveyor.h"
#include "support/stationrig.h"
#include "survey/control/multiset.h"
#include "survey/control/rawedit.h"
#include "survey/control/tests/heightedit.h"
#include "survey/setup/setupcommit.h"
#include "totalstation/plainfront.h"

#include <gtest/gtest.h>

#include <QRegularExpression>
#include <QTemporaryDir>

#include <ranges>

namespace {

constexpr int pillarCount = 4, prismCount = 20, setCount = 4;
constexpr double instrumentHeight = 0.235, prismHeight = 0.1; // above the pillars' plates
constexpr double wrongHeight = 0.15; // of the backsight's prism, until it is corrected

PntXYZ pillar(int number)
{
    const PntXYZ places[] = {{1000, 2000, 100}, {1380, 2110, 104}, {1250, 2710, 109}, {930, 2420, 103}};
    return places[number - 1];
}

/// The one from which a prism is sighted, 50 to 150 m away.
int pillarOf(int prism) { return prism % pillarCount + 1; }
int backsightOf(int pillar) { return (pillar + 1) % pillarCount + 1; }

PntXYZ prism(int number)
{
    const PntXYZ from = pillar(pillarOf(number));
    const double metres = 50 + number * 100.0 / (prismCount - 1);
    PntXYZ place = traversed(from, 40 + number * 14, metres);
    place.z = from.z + 3 * std::sin(number);
    return place;
}

struct Slope {
    Slope()
    {
        EXPECT_TRUE(project.CreateProject(folder.filePath("Slope")));
        for (int number = 1; number <= pillarCount; ++number) {
            Pnt point(pillar(number));
            point.name = pillarName(number);
            EXPECT_FALSE(project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
        }
    }
    static QString pillarName(int number) { return QStringLiteral("P%1").arg(number); }
    static QString prismName(const QString &day, int number) { return day + QString::number(number); }
    SetupRecord setup(int pillar)
    {
        SetupRecord setup{.orientation = COrientate(&project.points())};
        setup.orientation.SetOccupiedPoint(pillarName(pillar));
        setup.orientation.SetBacksightPoint(pillarName(backsightOf(pillar)));
        setup.orientation.instrumentHeight = instrumentHeight;
        return setup;
    }
    PntXYZ place(const QString &name) { return project.points().pointRecord(name).value_or(Pnt()); }
    void expectNoMovement(const char *when)
    {
        SCOPED_TRACE(when);
        for (int number = 0; number < prismCount; ++number) {
            const PntXYZ first = place(prismName("A", number)), second = place(prismName("B", number));
            EXPECT_NEAR(std::hypot(second.x - first.x, second.y - first.y), 0, 0.0015) << number;
            EXPECT_NEAR(second.z, first.z, 0.0015) << number;
            EXPECT_LT(dist(first, prism(number)), 0.003) << number;
        }
    }

    QStringList lines()
    {
        QStringList lines;
        EXPECT_FALSE(readRawLines(project.rawFile(), lines));
        return lines;
    }
    static std::string told(const Consequences &found)
    {
        return (found.firstMoved.join(' ') + '|' + (found.held + found.behind).join(' ')).toStdString();
    }
    /// These return who moves, and who is named as staying.
    std::string correct(qsizetype line, MeasuredHeight::Of of, double height)
    {
        CTDSRaw &raw = project.rawFile();
        if (of == MeasuredHeight::Backsight) // which the second record of a set-up tells
            line = lines().indexOf(QRegularExpression("^BR.*"), line);
        const Corrected corrected = changeHeight(raw, {of, height, {line}});
        const Consequences found = findConsequences(raw, corrected.change(), nullptr);
        EXPECT_FALSE(project.Replay(ReplayMode::RecomputeAll));
        return told(found);
    }
    std::string edit(qsizetype line, const QString &record)
    {
        CTDSRaw &raw = project.rawFile();
        QStringList now = lines();
        const RawEdit edit{RawEdit::Replace, line, record};
        const Consequences found = findConsequences(raw, correctedBy(raw, now, edit).change(), nullptr);
        EXPECT_FALSE(applyRawEdit(raw, edit, now));
        EXPECT_FALSE(project.Replay(ReplayMode::RecomputeAll));
        return told(found);
    }

    QTemporaryDir folder;
    ProgramSettings settings;
    SilentSurveyor surveyor;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
};

struct Instrument : StationRig {
    Instrument(t2::ModelId model, std::unique_ptr<StationFront> front, double circleZero, double misadjusted)
        : StationRig(model, std::move(front))
    {
        sim.change([&](StationWorld &world) {
            world.height = instrumentHeight;
            world.circleZero = circleZero;
            world.noise = {.seconds = 1, .millimetres = 1};
            world.misadjustment = {.collimationSeconds = 5 * misadjusted, .indexSeconds = 8 * misadjusted};
        });
        EXPECT_TRUE(connect().isGood());
    }
    void carryTo(const PntXYZ &mark)
    {
        sim.change([&](StationWorld &world) { world.mark = {mark.x, mark.y, mark.z}; });
    }
    void sight(structMultiSetListRec &target, const PntXYZ &centre, int face, double height)
    {
        sim.change([&](StationWorld &world) {
            world.prisms = {{{centre.x, centre.y, centre.z}, prismMm}};
            world.aimAt(world.prisms.front().centre, face);
        });
        T2Result result = measure();
        ASSERT_TRUE(result.isGood()) << result.message.toStdString();
        result.shot.targetHeight = height;
        target.AddObservation(result.shot);
    }

    double prismMm = StationWorld::roundPrismMm; // as the first target of its list has it
};

/// By the means of the first set.
void setUp(Slope &slope, MultiSet &sets)
{
    ASSERT_TRUE(sets.hasRound());
    JobState &job = slope.project.job();
    SetupRecord setup{.orientation = sets.meanOrientation()};
    ComputeOrientationResult(setup, job);
    EXPECT_NEAR(setup.distanceDifference, 0, 0.002);
    EXPECT_NEAR(setup.elevationDifference, prismHeight - wrongHeight, 0.006) << "at 750 m";
    const auto failure = putSetupInForce(setup, {}, slope.project.points(), job);
    ASSERT_FALSE(failure) << qPrintable(failure->text);
    sets.rest(job.orientation);
}

/// Some sight each prism more often on face 1.
void measureSets(Slope &slope, Instrument &instrument, int station, const QString &day, int sightsOnFaceOne)
{
    MultiSet sets;
    sets.NewList(slope.setup(station).orientation);
    std::vector<int> prisms;
    for (int number = station - 1; number < prismCount; number += pillarCount) {
        prisms.push_back(number);
        sets.AddTarget(Slope::prismName(day, number));
    }
    instrument.carryTo(pillar(station));
    const PntXYZ mark = pillar(backsightOf(station));
    const auto sightAll = [&](int face) {
        for (std::size_t target = 0; target < prisms.size(); ++target)
            instrument.sight(sets.targets[target + 1], prism(prisms[target]), face, 0);
    };
    const auto sightBacksight = [&](int face) {
        instrument.sight(sets.targets.front(), {mark.x, mark.y, mark.z + prismHeight}, face, wrongHeight);
    };
    for (int set = 0; set < setCount; ++set) {
        for (int sight = 0; sight < sightsOnFaceOne; ++sight) {
            sightBacksight(1);
            sightAll(1);
        }
        sightAll(2);
        sightBacksight(2);
        if (!sets.isSetUp())
            setUp(slope, sets);
    }
    JobState &job = slope.project.job();
    for (const structMultiSetListRec &target : sets.targets | std::views::drop(1)) {
        const Shot mean = target.ReduceTarget().mean;
        job.orientation = sets.meanOrientation();
        const auto place = reduceObservation(mean, job.orientation, reductionRules(job));
        ASSERT_TRUE(place);
        Pnt point(*place);
        point.name = target.name;
        RawRecords records = slope.project.rawFile().records();
        sets.WriteRawRecords(records, target, point, 0);
        records.WriteSideshot(*job.orientation.GetOccupiedPoint(), point, mean);
        const auto failure = slope.project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround)}, records);
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }
}

/// The end of a traverse leg from the first pillar, whose elevation is the mean of the ways there and back. The
/// surveyor has typed some heights wrongly.
struct MeanStation : Slope {
    struct Heights {
        double firstInstrument = instrumentHeight, leg = prismHeight;
        double secondInstrument = instrumentHeight, back = prismHeight;
    };
    MeanStation(const Heights &heights, bool isMeanAtOnce) : typed(heights)
    {
        SetupRecord first = setup(1);
        first.orientation.instrumentHeight = typed.firstInstrument;
        first.orientation.backsightShot = sight(pillar(1), pillar(3), prismHeight);
        EXPECT_FALSE(putSetupInForce(first, {}, project.points(), job));
        store("T", sight(pillar(1), station, typed.leg), nullptr);
        followLeg(project.points(), job, "T");

        SetupRecord next = proposedSetup(job);
        next.orientation.instrumentHeight = typed.secondInstrument;
        sets.NewList(next.orientation);
        sightBacksight();
        if (!isMeanAtOnce) {
            putInForce(false);
            measure("before");
            sightBacksight();
        }
        putInForce(true); // "Store reciprocal", or a plain set-up
        measure("after");
    }
    /// The circle reads azimuths.
    static Shot sight(const PntXYZ &from, const PntXYZ &to, double typedPrism, double truePrism = prismHeight)
    {
        const double away = dist(from, to), rise = to.z + truePrism - from.z - instrumentHeight;
        return {azm(from, to), cogo_radToDeg(std::atan2(away, rise)), std::hypot(away, rise), typedPrism};
    }
    void sightBacksight() { sets.targets.front().AddObservation(sight(station, pillar(1), typed.back)); }
    void putInForce(bool isMean)
    {
        SetupRecord check{.orientation = sets.meanOrientation()};
        ComputeOrientationResult(check, job);
        check.storesTraversePoint = isMean;
        check.hasStayed = sets.isSetUp();
        EXPECT_FALSE(putSetupInForce(check, {}, project.points(), job));
        sets.rest(job.orientation);
    }
    void measure(const QString &name)
    {
        structMultiSetListRec &sighted = *sets.AddTarget(name);
        sighted.AddObservation(sight(station, target, pole, pole));
        job.orientation = sets.meanOrientation();
        store(name, sighted.ReduceTarget().mean, &sighted);
    }
    void store(const QString &name, const Shot &shot, const structMultiSetListRec *sighted)
    {
        Pnt point(reduceObservation(shot, job.orientation, reductionRules(job)).value_or(PntXYZ()));
        point.name = name;
        const Pnt occupied = job.orientation.GetOccupiedPoint().value_or(Pnt());
        RawRecords records = project.rawFile().records();
        if (sighted) {
            sets.WriteRawRecords(records, *sighted, point, pole);
            records.WriteSideshot(occupied, point, shot);
        } else {
            records.WriteTraverse(occupied, point, shot, true);
        }
        EXPECT_FALSE(project.points().AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround)}, records));
    }

    static constexpr double pole = 0.4; // of the targets
    const PntXYZ station{1100, 2050, 101}, target{1140, 2010, 103};
    const Heights typed;
    JobState &job = project.job();
    MultiSet sets;
};

} // namespace

TEST(Pillars, NothingMovesBetweenTwoInstrumentsAndUnequalFaces)
{
    for (const int sightsOnFaceOne : {1, 2}) {
        SCOPED_TRACE(sightsOnFaceOne);
        Slope slope;
        Instrument first(t2::model::TpsRobot, StationRig::geoCom(t2::model::TpsRobot), 45, 1);
        Instrument second(t2::model::Srx, makeFront(t2::GetModelName(t2::model::Srx).toLatin1()), 211, -1);
        second.prismMm = 0;
        for (int station = 1; station <= pillarCount; ++station)
            measureSets(slope, first, station, "A", 1);
        for (int station = 1; station <= pillarCount; ++station)
            measureSets(slope, second, station, "B", sightsOnFaceOne);
        slope.expectNoMovement("live");
        const QString folder = slope.project.place().folder;
        slope.project.OnCloseDocument();
        ASSERT_TRUE(slope.project.OnOpenDocument(folder));
        slope.expectNoMovement("after a restart");
        ASSERT_FALSE(slope.project.Replay(ReplayMode::RecomputeAll));
        slope.expectNoMovement("recomputed");
        HeightChange toBacksights{.of = MeasuredHeight::Backsight, .height = prismHeight};
        const QStringList lines = slope.lines();
        for (qsizetype line = 0; line < lines.size(); ++line) {
            if (isRecord(lines[line], "BR"))
                toBacksights.lines.push_back(line);
        }
        changeHeight(slope.project.rawFile(), toBacksights);
        ASSERT_FALSE(slope.project.Replay(ReplayMode::RecomputeAll));
        slope.expectNoMovement("after a corrected height of the backsight's prism");
    }
}

TEST(Pillars, TheMeanElevationOfAStationFollowsEachHeightThatIsCorrected)
{
    constexpr double wrong = MeanStation::pole; // so that one record of heights serves both
    const struct {
        const char *what;
        MeanStation::Heights typed;
        const char *record;
        MeasuredHeight::Of of;
        double right;
        const char *told;
    } rows[] = {
        {"the prism back", {.back = wrong}, "BK,OPT", MeasuredHeight::Backsight, prismHeight, "T after|"},
        {"the instrument on the station", {.secondInstrument = wrong}, "BK,OPT", MeasuredHeight::Instrument,
            instrumentHeight, "before T after|"},
        {"the prism of the leg", {.leg = wrong}, "TR,OPP1", MeasuredHeight::Target, prismHeight, "before T after|"},
        {"the instrument of the leg", {.firstInstrument = wrong}, "BK,OPP1", MeasuredHeight::Instrument,
            instrumentHeight, "before T after|"},
    };
    for (const auto &row : rows) {
        for (const int way : {0, 1, 2, 3, 4, 5, 6, 7}) {
            const bool isMeanAtOnce = way & 1, isByRecord = way & 2, isLast = way & 4;
            const bool isOnce = row.record != QString("BK,OPT"); // only the station's own set-up is told again
            const bool isOfPole = row.of != MeasuredHeight::Instrument; // its record has that of the targets, too
            if ((isLast && isOnce) || (isByRecord && isOfPole))
                continue;
            SCOPED_TRACE(row.what + std::to_string(way));
            MeanStation day(row.typed, isMeanAtOnce);
            EXPECT_GT(std::abs(day.place("after").z - day.target.z), 0.05);
            const QStringList lines = day.lines();
            const QRegularExpression record(row.record + QString(".*"));
            const qsizetype line = isLast ? lines.lastIndexOf(record) : lines.indexOf(record),
                            heights = lines.lastIndexOf(QRegularExpression("LS.*"), line);
            const QString right = QString(lines[heights]).replace("0.400", QString::number(row.right, 'f', 3));
            const std::string told = isByRecord ? day.edit(heights, right) : day.correct(line, row.of, row.right);
            EXPECT_EQ(told, QString(row.told).remove(isMeanAtOnce ? "before " : "-").toStdString());
            EXPECT_NEAR(day.place("T").z, day.station.z, 0.0005);
            EXPECT_EQ(day.lines().filter(QRegularExpression("^RF.*HR0.400.*")).size(), isMeanAtOnce ? 1 : 2);
            for (const QString &name : isMeanAtOnce ? QStringList{"after"} : QStringList{"before", "after"})
                EXPECT_LT(dist(day.place(name), day.target) + std::abs(day.place(name).z - day.target.z), 0.0007);
        }
    }
}
