// After any sequence of actions, the points must be the same in the open project, after reopening, after recomputing,
// and after the table was lost. A new tool that stores points adds its action to the list at the end.
#include "exchange/points/coordinateimport.h"
#include "foundation/files/freename.h"
#include "job/jobstate.h"
#include "job/notes/depthnote.h"
#include "job/points/pointstore.h"
#include "job/raw/gnssrecords.h"
#include "job/replay/rawreplay.h"
#include "truthday.h"

#include <QFile>

#include <gtest/gtest.h>

Pnt TruthDay::anyPoint()
{
    const double origin = scale == 1 ? 1000 : 2500000;
    Pnt point(origin + pick(2000000) / 1e4, 2 * origin + pick(2000000) / 1e4, 100 + pick(100000) / 1e4);
    point.name = anyName();
    point.code = QStringList{"", "KERB", "TREE", "WALL, OLD"}[pick(4)];
    return point;
}

void TruthDay::store(const PointToStore &point, const RawRecords &records, bool hasStatistics)
{
    take(point.record.name, [&] {
        const auto failure = project.points().AddOrReplacePoint(point, records);
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    });
    points[point.record.name]
        = {point.record, point.record.code, point.position.value_or(GnssPosition()).latitude, hasStatistics};
}

void TruthDay::take(const QString &name, const std::function<void()> &step)
{
    Step taken{name, !points.contains(name), *this, project.rawFile().size()};
    step();
    taken.end = project.rawFile().size();
    undoable.push_front(std::move(taken));
    undoable.resize(std::min<std::size_t>(undoable.size(), 10));
}

void TruthDay::remove(const QString &name)
{
    points.erase(name);
    std::erase_if(undoable, [&](const Step &step) { return step.name == name; });
    if (setup && (setup->station == name || setup->backsight == name))
        setup.reset();
}

namespace {

double azimuthOf(const PntXYZ &from, const PntXYZ &to) { return std::atan2(to.x - from.x, to.y - from.y) * 180 / M_PI; }
double inCircle(double angle) { return std::fmod(angle + 1080, 360); }
double apart(const PntXYZ &a, const PntXYZ &b) { return std::hypot(a.x - b.x, a.y - b.y); }

Shot onEitherFace(TruthDay &day, const Shot &shot)
{
    return day.pick(2) ? shot : Shot{inCircle(shot.horizontal + 180), 360 - shot.zenith, shot.slope, shot.targetHeight};
}

void recordUnits(TruthDay &day)
{
    const CSurveyUtility &units = day.project.job().units;
    day.project.rawFile().WriteUnits(
        units.GetDirectionType(), units.GetDistanceUnits(), units.GetAngleUnits(), day.scale, false);
}

void type(TruthDay &day)
{
    day.store({.record = day.anyPoint(), .origin = PointOrigin::correction(), .replace = true}, day.records());
}

void calculate(TruthDay &day)
{
    const Pnt point = day.anyPoint();
    RawRecords records = day.records();
    records.WriteAddPoint(point);
    day.store({.record = point, .origin = PointOrigin::correction(), .replace = true}, records);
}

void measure(TruthDay &day)
{
    const Pnt point = day.anyPoint();
    GnssPointRecord epoch;
    epoch.latitude = 48 + day.pick(100000) / 1e7;
    epoch.longitude = 11;
    epoch.height = 500;
    epoch.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK Fixed"};
    epoch.staked = day.pick(4) == 0;
    RawRecords records = day.records();
    records.WriteGnssStatistics(point, 2, epoch);
    day.store({.record = point,
                  .origin = PointOrigin::correction(),
                  .replace = true,
                  .position = GnssPosition{epoch.latitude, 11, 500}},
        records, true);
}

void setInstrumentHeight(TruthDay &day)
{
    if (!day.setup)
        return;
    JobState &job = day.project.job();
    job.orientation.instrumentHeight = day.setup->height = 1.4 + day.pick(300) / 1e3;
    day.project.rawFile().WriteHeights(day.setup->height, 1.8);
}

void setUp(TruthDay &day)
{
    const QString station = day.storedName(), backsight = day.pick(3) ? day.storedName() : QString();
    if (station.isEmpty() || station == backsight)
        return;
    day.setup = {station, backsight, double(day.pick(360)), double(day.pick(360)), 0, day.points[station].place,
        backsight.isEmpty() ? PntXYZ() : day.points[backsight].place};
    JobState &job = day.project.job();
    COrientate &orientation = job.orientation;
    orientation.SetOccupiedPoint(station);
    orientation.SetBacksightPoint(backsight);
    orientation.backsightAzimuth = day.setup->azimuth;
    orientation.ComputeBacksightAzimuth();
    orientation.backsightShot = onEitherFace(day, {day.setup->circle, 89, 50, 1.5});
    orientation.azimuthSet = orientation.observationSet = orientation.heightSet = true;
    setInstrumentHeight(day);
    day.project.rawFile().WriteSetupCheck();
}

void shoot(TruthDay &day)
{
    const Pnt point = day.anyPoint();
    if (!day.holdsSetup() || point.name == day.setup->station)
        return;
    const TruthDay::Setup &setup = *day.setup;
    const PntXYZ station = day.points[setup.station].place;
    // A short backsight would magnify the rounding of the records.
    if (!setup.backsight.isEmpty() && apart(station, day.points[setup.backsight].place) < 40)
        return;
    const double back
        = setup.backsight.isEmpty() ? setup.azimuth : azimuthOf(station, day.points[setup.backsight].place);
    const double across = apart(station, point) / day.scale, up = point.z + 1.8 - station.z - setup.height;
    const Shot shot{inCircle(azimuthOf(station, point) - back + setup.circle), std::atan2(across, up) * 180 / M_PI,
        std::hypot(across, up), 1.8};
    RawRecords records = day.records();
    records.WriteSideshot(*day.project.points().pointRecord(setup.station), point, onEitherFace(day, shot));
    day.store({.record = point, .origin = PointOrigin::correction(), .replace = true}, records);
}

void tapeDown(TruthDay &day)
{
    const auto above = day.project.points().pointRecord(day.storedName());
    Pnt point = day.anyPoint();
    if (!above || point.name == above->name || (day.setup && point.name == day.setup->backsight))
        return;
    const double depth = day.pick(5000) / 1e3;
    static_cast<PntXYZ &>(point) = {above->x, above->y, above->z - depth};
    RawRecords records = day.records();
    records.WriteLine(DepthNote{above->name, point.name, depth}.comment());
    records.WriteStorePoint(point);
    day.store({.record = point, .origin = PointOrigin::computedDetail({above->name}), .replace = true}, records);
}

// Edits the texts of a point as its dialog does.
void editTexts(TruthDay &day)
{
    auto point = day.project.points().pointRecord(day.storedName());
    if (!point)
        return;
    point->note = "seen again";
    point->code = day.anyPoint().code;
    TruePoint edited = day.points[point->name];
    edited.code = point->code;
    day.store({.record = *point, .origin = PointOrigin::correction(), .replace = true}, day.records());
    day.points[point->name] = edited;
}

void editElevation(TruthDay &day)
{
    const QString name = day.storedName();
    if (name.isEmpty())
        return;
    TruePoint &point = day.points[name];
    point = {{point.place.x, point.place.y, point.place.z + 1}, point.code};
    EXPECT_FALSE(day.project.points().EditPoint(name, [&](CgPointQM &edited) { edited.setElevation(point.place.z); }));
}

/// Types an elevation for a point. Its plan position still follows from its records.
void typeElevation(TruthDay &day)
{
    auto point = day.project.points().pointRecord(day.storedName());
    if (!point)
        return;
    point->z = 200 + day.pick(100000) / 1e4;
    point->code = day.anyPoint().code;
    RawRecords records = day.records();
    records.WriteAddPoint(*point);
    day.store({.record = *point, .origin = PointOrigin::correction(), .replace = true}, records);
}

void renamePoint(TruthDay &day)
{
    const QString from = day.storedName(), to = day.anyName();
    if (from.isEmpty() || day.points.contains(to))
        return;
    EXPECT_FALSE(day.project.points().RenamePoint(from, to));
    day.points[to] = day.points[from];
    day.points.erase(from);
    const auto follow = [&](QString &name) { name = name == from ? to : name; };
    for (TruthDay::Step &step : day.undoable)
        follow(step.name);
    if (day.setup) {
        follow(day.setup->station);
        follow(day.setup->backsight);
    }
}

void deletePoint(TruthDay &day)
{
    const QString name = day.storedName();
    if (name.isEmpty())
        return;
    day.beforeDeletion = {day, day.undoable};
    EXPECT_TRUE(day.project.points().DeletePoint(name, true));
    day.remove(name);
}

void undo(TruthDay &day)
{
    const qint64 size = day.project.rawFile().size();
    TrueState &state = day;
    if (!day.project.points().UndoLastPoint().isEmpty()) {
        std::tie(state, day.undoable) = day.beforeDeletion;
        return;
    }
    if (day.undoable.empty())
        return;
    const TruthDay::Step last = day.undoable.front();
    day.undoable.pop_front();
    if (last.isNew)
        day.remove(last.name);
    else if (last.end == size)
        state = last.before;
    else
        std::erase_if(day.undoable, [&last](const TruthDay::Step &each) { return each.name == last.name; });
    if (last.end == size && !day.undoable.empty() && day.undoable.front().end == last.begin)
        day.undoable.front().end = day.project.rawFile().size();
}

void import(TruthDay &day)
{
    QFile file(day.folder.filePath("in.csv"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    const auto before = day.points;
    for (int i = 0; i < 3; ++i) {
        const Pnt point = day.anyPoint();
        file.write(QString::asprintf(
            "%s,%.4f,%.4f,%.4f,%s\n", qPrintable(point.name), point.y, point.x, point.z, qPrintable(point.code))
                       .toUtf8());
        if (day.points.contains(point.name))
            std::erase_if(day.undoable, [&point](const auto &stored) { return stored.name == point.name; });
        const QString code
            = point.code.isEmpty() && before.contains(point.name) ? before.at(point.name).code : point.code;
        day.points[point.name] = {point, code}; // an empty code keeps the old one
    }
    file.close();
    CoordinateImport import(day.project.points(), day.project.job());
    ASSERT_FALSE(import.open(file.fileName()));
    ImportOptions options;
    options.layout.isNorthingFirst = options.replaces = true;
    CoordinateImport::Result result;
    EXPECT_FALSE(import.run(options, result));
}

void transform(TruthDay &day)
{
    const QString name = day.storedName();
    if (name.isEmpty())
        return;
    const auto shifted = [](const PntXYZ &place) { return PntXYZ{place.x + 3, place.y - 4, place.z}; };
    day.take(name, [&] { EXPECT_EQ(day.project.points().TransformSelected({name}, shifted), 1); });
    day.points[name].place = shifted(day.points[name].place);
    day.setup.reset();
}

void switchNorthAndSouth(TruthDay &day)
{
    JobState &job = day.project.job();
    job.units.SetDirectionType(job.units.GetDirectionType() == 0 ? 1 : 0);
    recordUnits(day);
}

void expectTruth(TruthDay &day, const char *when)
{
    SCOPED_TRACE(when);
    CSvPnts &store = day.project.points();
    EXPECT_EQ(store.GetCount(), int(day.points.size()));
    QHash<QString, GnssStatistics> statistics;
    ASSERT_FALSE(readGnssStatistics(store.raw(), statistics));
    for (const auto &[name, expected] : day.points) {
        SCOPED_TRACE(qPrintable("point " + name));
        const CgPointQM *point = store.FindPoint(name);
        ASSERT_NE(point, nullptr);
        EXPECT_NEAR(point->getEasting(), expected.place.x, 0.005);
        EXPECT_NEAR(point->getNorthing(), expected.place.y, 0.005);
        EXPECT_NEAR(point->getElevation(), expected.place.z, 0.005);
        EXPECT_EQ(point->getCode().toStdString(), expected.code.toStdString());
        EXPECT_NEAR(point->hasGeodetic() ? point->getLatitude() : 0,
            isDefined(expected.latitude) ? expected.latitude : 0, 1e-10);
        EXPECT_EQ(statistics.contains(name), expected.hasStatistics);
    }
    if (!day.holdsSetup())
        day.setup.reset(); // a point of the set-up has moved away
    const COrientate &orientation = day.project.job().orientation;
    EXPECT_EQ(orientation.GetOccupiedPoint().value_or(Pnt()).name, day.setup ? day.setup->station : QString());
    EXPECT_EQ(orientation.GetBacksightPoint().value_or(Pnt()).name, day.setup ? day.setup->backsight : QString());
}

void reopen(TruthDay &day)
{
    ASSERT_TRUE(day.project.OnOpenDocument(day.place));
    day.undoable.clear();
    expectTruth(day, "reopened");
}

/// Begins a new raw data file, which starts with the present state of the job.
void beginNewRawFile(TruthDay &day)
{
    day.surveyor.review = [](ProjectFiles &files) {
        files.rawFile = freeName(files.place.folder, "Site.raw");
        files.startsNewRawFile = true;
    };
    SCOPED_TRACE("new raw data file");
    reopen(day);
    day.surveyor.review = {};
}

void recompute(TruthDay &day)
{
    const int replays = day.project.points().replays();
    ASSERT_FALSE(day.project.Replay(ReplayMode::RecomputeAll));
    if (day.project.points().replays() != replays) { // a point at the end of a long sight may have moved slightly
        for (TruthDay::Step &step : day.undoable)
            step.end = 0;
    }
    expectTruth(day, "recomputed");
}

void loseTable(TruthDay &day)
{
    day.project.OnCloseDocument();
    ASSERT_TRUE(QFile::remove(day.place + "/Site.dbf"));
    SCOPED_TRACE("rebuilt");
    reopen(day);
}

const struct {
    void (*run)(TruthDay &);
    int weight;
} actions[]
    = {{type, 3}, {calculate, 2}, {measure, 5}, {setUp, 4}, {setInstrumentHeight, 2}, {shoot, 12}, {tapeDown, 3},
        {editTexts, 3}, {editElevation, 1}, {typeElevation, 3}, {renamePoint, 4}, {deletePoint, 3}, {undo, 4},
        {import, 1}, {transform, 1}, {switchNorthAndSouth, 1}, {reopen, 1}, {beginNewRawFile, 1}, {recompute, 1}};

void begin(TruthDay &day, bool isAwkward)
{
    day.scale = day.settings.defaults.scaleFactor = isAwkward ? 0.99960155 : 1;
    day.settings.defaults.lengthUnit = isAwkward ? unit::UsFoot : unit::Metre;
    day.settings.defaults.angleUnit = isAwkward ? unit::Gon : unit::Dms;
    day.settings.program.timeStamp = isAwkward;
    ASSERT_TRUE(day.project.CreateProject(day.place));
    recordUnits(day);
}

TEST(OneTruth, HoldsAfterAnySequenceOfActions)
{
    std::vector<int> weights;
    for (const auto &action : actions)
        weights.push_back(action.weight);
    std::discrete_distribution<std::size_t> anyAction(weights.begin(), weights.end());
    const RandomDays days(100, 60);
    for (int seed = days.first; seed < days.end && !HasFailure(); ++seed) {
        TruthDay day(static_cast<unsigned>(seed));
        begin(day, seed % 2);
        for (int step = 0; step < days.steps && !HasFailure(); ++step) {
            actions[anyAction(day.random)].run(day);
            expectTruth(day, "live");
        }
        for (const auto check : {reopen, recompute, loseTable}) {
            if (!HasFailure())
                check(day);
        }
        QFile raw(day.project.rawFile().fileName());
        if (HasFailure() && raw.open(QIODevice::ReadOnly))
            ADD_FAILURE() << "day " << seed << ":\n" << raw.readAll().constData();
    }
}

struct FurtherEast : PositionConverter {
    std::optional<PntXYZ> toProject(double, double, double) override { return PntXYZ{1100, 2000, 100}; }
};

TEST(OneTruth, ReprocessingMovesOnlyWhatRestsOnAPosition)
{
    TruthDay day(0);
    begin(day, false);
    CSvPnts &store = day.project.points();
    Pnt point(1000, 2000, 100);
    GnssPointRecord epoch;
    epoch.latitude = epoch.longitude = epoch.height = 48;
    epoch.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK Fixed"};
    for (const char *name : {"station", "deleted", "typed"}) {
        point.name = name;
        RawRecords records = day.records();
        records.WriteGnssStatistics(point, 2, epoch);
        day.store({.record = point, .origin = PointOrigin::typed(), .position = GnssPosition{48, 48, 48}}, records);
    }
    RawRecords records = day.records();
    const Pnt station = *store.pointRecord("station");
    records.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 0});
    point = Pnt(1010, 2000, 100);
    point.name = "shot";
    records.WriteSideshot(station, point, {90, 90, 10, 0});
    day.store({.record = point, .origin = PointOrigin::typed()}, records);
    point = Pnt(1000, 2000, 98);
    point.name = "below";
    RawRecords taped = day.records();
    taped.WriteLine(DepthNote{"station", "below", 2}.comment());
    taped.WriteStorePoint(point);
    day.store({.record = point, .origin = PointOrigin::computedDetail({"station"})}, taped);
    point = Pnt(1010, 2000, 100);
    point.name = "typed";
    day.store({.record = point, .origin = PointOrigin::correction(), .replace = true}, day.records());
    ASSERT_TRUE(store.DeletePoint("deleted", false));
    ASSERT_FALSE(store.RenamePoint("station", "renamed"));
    ASSERT_FALSE(store.EditPoints({"renamed", "shot"}, [](CgPointQM &edited) { edited.setCode("NAIL"); }));

    FurtherEast positions;
    ASSERT_FALSE(day.project.reprocess(positions, day.project.rawFile().records()));
    day.points = {{"renamed", {{1100, 2000, 100}, "NAIL", 48, true}}, {"shot", {{1110, 2000, 100}, "NAIL"}},
        {"below", {{1100, 2000, 98}}}, {"typed", {{1010, 2000, 100}}}};
    day.setup = {.station = "renamed", .backsight = {}, .stationPlace = {1100, 2000, 100}};
    expectTruth(day, "reprocessed");
    loseTable(day);
}

TEST(OneTruth, APointMovedByHandStaysInTheNextRawDataFileToo)
{
    TruthDay day(0);
    begin(day, false);
    for (const char *name : {"moved", "other"}) {
        Pnt point(1000, 2000, 100);
        point.name = name;
        day.store(
            {.record = point, .origin = PointOrigin::typed(), .position = GnssPosition{48, 48, 48}}, day.records());
    }
    const auto shifted = [](const PntXYZ &place) { return PntXYZ{place.x + 3, place.y, place.z}; };
    ASSERT_EQ(day.project.points().TransformSelected({"moved"}, shifted), 1);
    day.points["moved"].place.x += 3;
    beginNewRawFile(day);
    FurtherEast positions;
    ASSERT_FALSE(day.project.reprocess(positions, day.project.rawFile().records()));
    day.points["other"].place.x = 1100;
    expectTruth(day, "reprocessed");
    loseTable(day);
}

} // namespace
