// What rests on what in a raw data file: beside a plain model of random days, and by trying every number of them.
#include "foundation/files/wholefile.h"
#include "job/footing/consequences.h"
#include "job/footing/footingnotes.h"
#include "job/footing/savedsurfaces.h"
#include "job/notes/computednote.h"
#include "job/notes/depthnote.h"
#include "job/notes/keptelevation.h"
#include "job/notes/sightnote.h"
#include "job/reduction.h"
#include "job/replay/rawreplay.h"
#include "job/tests/jobfixture.h"
#include "job/tests/pointproject.h"
#include "surface/records/nvbfile.h"

#include <QDir>

#include <random>
#include <set>

namespace {

/// A point as the objects that it was made from.
struct Made {
    std::set<const Made *> from;
};

struct Day : PointProject {
    explicit Day(unsigned seed) : random(seed)
    {
        job.orientation.setPoints(&points);
        job.scale.dcalc_applyScaleFactor(true);
        points.raw().WriteUnits(0, unit::Metre, unit::Dms, 1, false);
    }
    int pick(int count) { return int(random() % unsigned(count)); }
    QString anyName() { return QString::number(pick(7)); }
    QString storedName()
    {
        return present.empty() ? QString() : std::next(present.begin(), pick(int(present.size())))->first;
    }
    Pnt anyPoint()
    {
        Pnt point(1000 + pick(200000) / 1e3, 2000 + pick(200000) / 1e3, 100 + pick(9000) / 1e3);
        point.name = anyName();
        return point;
    }
    void store(const Pnt &point, int role, const RawRecords &records, std::set<const Made *> from)
    {
        ASSERT_FALSE(points.AddOrReplacePoint(
            {.record = point, .origin = PointOrigin::designed(role), .replace = true}, records));
        steps.push_front({point.name, present.contains(point.name) ? present[point.name] : nullptr});
        steps.resize(std::min<std::size_t>(steps.size(), CSvPnts::mostRecent));
        make(point.name, std::move(from));
    }
    void make(const QString &name, std::set<const Made *> from)
    {
        all.push_back(std::make_unique<Made>(Made{std::move(from)}));
        present[name] = all.back().get();
    }
    QList<QByteArray> lines() const
    {
        QList<QByteArray> lines = read("site.raw").split('\n');
        lines.removeLast();
        return lines;
    }

    std::mt19937 random;
    std::vector<std::unique_ptr<Made>> all;
    std::map<QString, const Made *> present;
    struct Step {
        QString name;
        const Made *before;
        bool isPast = false; // the point was moved by hand since
    };
    std::deque<Step> steps; // that can be taken back, the last one first
    QString station, backsight;
};

void type(Day &day) { day.store(day.anyPoint(), EnumSurveyRoleType::userEnteredPoint, day.points.raw().records(), {}); }

void compute(Day &day)
{
    const Pnt point = day.anyPoint();
    const QString one = day.storedName(), other = day.storedName();
    if (one.isEmpty() || one == point.name || other == point.name)
        return;
    RawRecords records = day.points.raw().records();
    writeComputedNote(records, {point.name, {one, other}});
    records.WriteStorePoint(point);
    day.store(point, EnumSurveyRoleType::calculated, records, {day.present[one], day.present[other]});
}

void findStation(Day &day)
{
    const Pnt point = day.anyPoint();
    const QString known = day.storedName();
    if (known.isEmpty() || known == point.name)
        return;
    RawRecords records = day.points.raw().records();
    records.WriteResectionObs(known, {12, 91, 40, 1.5});
    records.WriteStorePoint(point);
    day.store(point, EnumSurveyRoleType::measured, records, {day.present[known]});
}

void setUp(Day &day)
{
    const QString station = day.storedName(), backsight = day.pick(4) ? day.storedName() : QString();
    if (station.isEmpty() || station == backsight)
        return;
    day.station = station;
    day.backsight = backsight;
    COrientate &setup = day.job.orientation;
    setup.SetOccupiedPoint(station);
    setup.SetBacksightPoint(backsight);
    setup.backsightAzimuth = day.pick(360);
    setup.backsightShot = {double(day.pick(360)), 89, 50, 1.5};
    setup.azimuthSet = setup.observationSet = setup.heightSet = true;
    setup.instrumentHeight = 1.4 + day.pick(300) / 1e3;
    day.points.raw().WriteSetupCheck();
}

void shoot(Day &day)
{
    const Pnt point = day.anyPoint();
    if (day.station.isEmpty() || point.name == day.station)
        return;
    RawRecords records = day.points.raw().records();
    const double ownLength = 20 + day.pick(50) + double(day.all.size()) / 100; // a backsight hit again is the same one
    const Shot shot{double(day.pick(360)), 90, ownLength, 1.5 + day.pick(3) / 1e1};
    records.WriteSideshot(*day.points.pointRecord(day.station), point, shot);
    std::set<const Made *> from{day.present[day.station]};
    if (!day.backsight.isEmpty())
        from.insert(day.present[day.backsight]);
    day.store(point, EnumSurveyRoleType::measured, records, std::move(from));
}

/// The station is the same point at another height, and takes along what was measured from it.
void raiseStation(Day &day)
{
    auto station = day.points.pointRecord(day.station);
    if (!station)
        return;
    station->z += 0.25;
    RawRecords records = day.points.raw().records();
    records.WriteHeights(1.5, 1.8, true);
    records.WriteRemoteElevation(*station, {0, 91, 30, 1.8}, station->z);
    records.WriteAddPoint(*station);
    ASSERT_FALSE(day.points.raw().Append(records));
}

/// It rests on what it was, wherever that should have been.
void moveByHand(Day &day)
{
    const QString name = day.storedName();
    if (name.isEmpty())
        return;
    ASSERT_EQ(day.points.TransformSelected({name}, [](const PntXYZ &at) { return PntXYZ{at.x + 3, at.y, at.z}; }), 1);
    day.make(name, {day.present[name]});
    day.station.clear();
    bool isPast = false;
    for (Day::Step &step : day.steps) {
        isPast |= step.name == name && step.before;
        step.isPast |= step.name == name && isPast;
    }
}

void gone(Day &day, const QString &name)
{
    day.present.erase(name);
    std::erase_if(day.steps, [&](const Day::Step &step) { return step.name == name; });
    if (name == day.station || name == day.backsight)
        day.station.clear();
}

void deletePoint(Day &day)
{
    if (const QString name = day.storedName(); !name.isEmpty()) {
        ASSERT_TRUE(day.points.DeletePoint(name, true));
        gone(day, name);
    }
}

void renamePoint(Day &day)
{
    const QString from = day.storedName(), to = day.anyName();
    if (from.isEmpty() || day.present.contains(to))
        return;
    ASSERT_FALSE(day.points.RenamePoint(from, to));
    day.present[to] = day.present[from];
    day.present.erase(from);
    for (Day::Step &step : day.steps)
        step.name = step.name == from ? to : step.name;
    for (QString *name : {&day.station, &day.backsight})
        *name = *name == from ? to : *name;
}

void changeCode(Day &day)
{
    auto point = day.points.pointRecord(day.storedName());
    if (!point)
        return;
    point->code = "X" + day.anyName();
    const Made *same = day.present[point->name];
    day.store(*point, 0, day.points.raw().records(), {});
    day.present[point->name] = same;
}

void takeBack(Day &day)
{
    if (day.steps.empty())
        return;
    day.points.UndoLastPoint();
    const auto [name, before, isPast] = day.steps.front();
    day.steps.pop_front();
    if (isPast)
        return;
    if (!before)
        gone(day, name);
    else
        day.present[name] = before;
}

void liveThrough(Day &day)
{
    const struct {
        void (*run)(Day &);
        int weight;
    } actions[] = {{type, 4}, {compute, 2}, {findStation, 1}, {setUp, 4}, {shoot, 6}, {raiseStation, 1},
        {moveByHand, 1}, {deletePoint, 1}, {renamePoint, 2}, {changeCode, 1}, {takeBack, 3}};
    std::vector<int> weights;
    for (const auto &action : actions)
        weights.push_back(action.weight);
    std::discrete_distribution<std::size_t> any(weights.begin(), weights.end());
    for (int step = 0; step < 40 && !testing::Test::HasFatalFailure(); ++step)
        actions[any(day.random)].run(day);
}

unsigned daysTo(int usual) { return unsigned(std::max(usual, qEnvironmentVariableIntValue("QUILLMARK_TRUTH_DAYS"))); }

std::string restingInModel(const Day &day, const QString &on)
{
    const Made *base = day.present.at(on);
    QStringList names;
    for (const auto &[name, point] : day.present) {
        std::set<const Made *> below;
        for (std::vector<const Made *> next{point}; !next.empty();) {
            const Made *made = next.back();
            next.pop_back();
            for (const Made *from : made->from) {
                if (below.insert(from).second)
                    next.push_back(from);
            }
        }
        if (below.contains(base) && name != on)
            names << name;
    }
    return names.join(' ').toStdString();
}

QStringList restingOn(Footing::Value value, const FootingNotes &notes)
{
    QStringList names = notes.names(notes.footing().fatesAfter({value}), {Footing::Follows});
    names.sort();
    return names;
}

TEST(Footing, KnowsWhatRestsOnEachPoint)
{
    for (unsigned seed = 0; seed < daysTo(16) && !HasFailure(); ++seed) {
        Day day(seed);
        liveThrough(day);
        for (const auto points : {FootingNotes::InUse, FootingNotes::All}) {
            RawReplay replay = day.points.raw().newReplay(
                points == FootingNotes::All ? ReplayMode::RecomputeAll : ReplayMode::RestoreState);
            replay.footing().keep(points);
            ASSERT_FALSE(day.points.raw().readInto(replay));
            const FootingNotes &notes = replay.footing();
            QStringList free, based;
            for (const auto &[name, made] : day.present) {
                SCOPED_TRACE("on " + name.toStdString() + (points == FootingNotes::All ? ", recomputed" : ""));
                QStringList names = restingOn(notes.named().find(name), notes);
                names.removeAll(name);
                EXPECT_EQ(names.join(' ').toStdString(), restingInModel(day, name));
                free << name;
                based << names;
            }
            QStringList left = free;
            notes.removeBased(left);
            free.removeIf([&based](const QString &name) { return based.contains(name); });
            EXPECT_EQ(left.join(' ').toStdString(), free.join(' ').toStdString()) << "rest on none";
        }
        if (HasFailure())
            ADD_FAILURE() << "day " << seed << ":\n" << day.read("site.raw").constData();
    }
}

struct Recomputed {
    explicit Recomputed(const QList<QByteArray> &lines)
    {
        JobState start;
        start.scale.dcalc_applyScaleFactor(true);
        const KnownPoints none;
        RawReplay replay(none, start, ReplayMode::RecomputeAll);
        replay.footing().keep(FootingNotes::All);
        do {
            replay.beginPass();
            for (const QByteArray &line : lines)
                replay.read(line);
        } while (replay.needsSecondPass());
        notes = replay.footing();
        for (const ReplayedPoint &point : replay.finish().points)
            places[point.record.name] = point.record;
    }
    FootingNotes notes;
    std::map<QString, Pnt> places;
};

/// The numbers that points are computed from.
QList<int> numbersIn(const QByteArray &code)
{
    static const QHash<QByteArray, QList<int>> fields{{"SP", {2, 3, 4}}, {"AP", {2, 3, 4}}, {"GS", {2, 3, 4}},
        {"OC", {2, 3, 4}}, {"LS", {1, 2}}, {"BK", {3, 4}}, {"BR", {3, 4, 5}}, {"SS", {3, 4, 5}}, {"TR", {3, 4, 5}},
        {"SK", {3, 4, 5}}, {"OB", {3, 4, 5}}, {"MO", {3}}};
    return fields.value(code);
}

/// Changes each number in turn. Answers how many points that has moved.
int expectForeseen(const QList<QByteArray> &lines)
{
    int moved = 0;
    const Recomputed before(lines);
    for (qsizetype line = 0; line < lines.size(); ++line) {
        for (const int field : numbersIn(lines[line].left(2))) {
            QList<QByteArray> changed = lines, fields = lines[line].split(',');
            if (field >= fields.size())
                continue;
            fields[field] = fields[field].left(2) + QByteArray::number(fields[field].mid(2).toDouble() + 1, 'f', 6);
            changed[line] = fields.join(',');
            const Recomputed after(changed);
            QStringList foreseen;
            for (const int which : {0, 1}) {
                if (lines[line].startsWith("LS") && which != field - 1)
                    continue;
                const Footing::Value value = Footing::valueAt(line + 1, which);
                foreseen += restingOn(value, before.notes) + restingOn(value, after.notes);
            }
            for (const auto &[name, place] : after.places) {
                const auto was = before.places.find(name);
                const bool hasMoved = was == before.places.end() || !isAtPlace(place, was->second);
                moved += hasMoved;
                EXPECT_TRUE(!hasMoved || foreseen.contains(name))
                    << name.toStdString() << " rests on field " << field << " of " << line + 1 << ": "
                    << lines[line].constData();
            }
        }
    }
    return moved;
}

TEST(Footing, ForeseesWhateverAChangedNumberMoves)
{
    int moved = 0;
    for (unsigned seed = 0; seed < daysTo(20) && !HasFailure(); ++seed) {
        Day day(seed);
        liveThrough(day);
        moved += expectForeseen(day.lines());
        if (HasFailure())
            ADD_FAILURE() << "day " << seed << ":\n" << day.read("site.raw").constData();
    }
    EXPECT_GT(moved, 100);
}

/// Tries all raw data files in a folder, such as those that other tests have made.
TEST(Footing, ForeseesWhateverMovesInGivenFiles)
{
    const QDir folder(qEnvironmentVariable("QUILLMARK_RAW_FILES"));
    if (!qEnvironmentVariableIsSet("QUILLMARK_RAW_FILES"))
        GTEST_SKIP() << "QUILLMARK_RAW_FILES names no folder";
    for (const QString &name : folder.entryList({"*.raw"}, QDir::Files)) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        SCOPED_TRACE(qPrintable(name));
        const int moved = expectForeseen(file.readAll().trimmed().split('\n'));
        std::printf("%s: %d moved\n", qPrintable(name), moved);
    }
}

TEST(Footing, AStationWithABenchmarkIsHeldOnlyInItsElevation)
{
    Job job;
    const Pnt known = makePoint("known", 1000, 2000, 100);
    job.raw.WriteStorePoint(known);
    job.raw.WriteStorePoint(makePoint("mark", 1100, 2100, 101));
    job.raw.WriteAzimuthShot(known, makePoint("station", 1050, 2000, 100), {90, 90, 50});
    writeComputedNote(job.raw, {"station", {"mark"}});
    job.raw.WriteNote({ReplayNote::Benchmark, "station"});
    job.raw.WriteAddPoint(makePoint("station", 1050, 2000, 100.25));
    const QStringList lines = QString::fromUtf8(job.written()).split('\n', Qt::SkipEmptyParts);
    const struct {
        const char *wrong, *right;
        QStringList left;
    } rows[] = {
        {"E 1000.0000", "E 1001.0000", {}}, {"SD50.0000", "SD51.0000", {}}, {"EL101.0000", "EL102.0000", {"station"}}};
    for (const auto &[wrong, right, left] : rows) {
        QStringList corrected = lines;
        corrected.replaceInStrings(wrong, right);
        const Consequences found = findConsequences(job.raw, {.before = lines, .after = corrected}, nullptr);
        EXPECT_EQ(found.held + found.behind, left) << right;
    }
}

// The station had that elevation from the beginning, or has sunk since it was measured from.
TEST(Footing, WhatWasMeasuredBeforeABenchmarkRaisedItsStationDoesNotRestOnThat)
{
    const struct {
        ReplayNote::Kind since;
        const char *behindMark, *behindStation, *behindElevation;
    } rows[] = {{ReplayNote::Benchmark, "station, today, after", "last week, beside, today, after",
                    "last week, beside, today, after"},
        {ReplayNote::Elevation, "station, after", "last week, beside, today, after", "after"}};
    for (const auto &[since, behindMark, behindStation, behindElevation] : rows) {
        Job job;
        const Pnt station = makePoint("station", 1000, 2000, 100);
        const auto shoot = [&](const char *name) {
            job.raw.WriteSideshot(station, makePoint(name, 1000, 2010, 100), {0, 90, 10, 1.5});
        };
        job.raw.WriteStorePoint(station);
        for (const auto &[name, base] : {std::pair("last week", "station"), {"beside", "last week"}}) {
            writeComputedNote(job.raw, {name, {base}});
            job.raw.WriteStorePoint(makePoint(name, 1050, 2000, 100));
        }
        job.raw.WriteStorePoint(makePoint("mark", 1100, 2100, 101));
        job.raw.WriteHeights(1.5, 1.5, true);
        job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
        shoot("today");
        writeComputedNote(job.raw, {"station", {"mark"}});
        job.raw.WriteNote({since, "station"});
        job.raw.WriteAddPoint(makePoint("station", 1000, 2000, 100.25));
        shoot("after");
        const auto moving = [&job](const char *moved, const QStringList &lifted = {}) {
            Consequences found;
            EXPECT_FALSE(findConsequences(job.raw, {moved}, found, std::nullopt, lifted));
            return found;
        };
        EXPECT_EQ(moving("station", {"station"}).behind.join(", ").toStdString(), behindElevation);
        EXPECT_EQ(moving("mark").behind.join(", ").toStdString(), behindMark);
        EXPECT_EQ(moving("mark").toMeasureAgain, QStringList("station"));
        EXPECT_EQ(moving("station").behind.join(", ").toStdString(), behindStation);
    }
}

TEST(Footing, AStationWithABenchmarkStaysWhenWhatItWasMeasuredFromIsLifted)
{
    const Pnt known = makePoint("known", 1000, 2000, 100), station = makePoint("station", 1050, 2000, 100);
    Job job;
    job.raw.WriteStorePoint(known);
    job.raw.WriteStorePoint(makePoint("mark", 1100, 2100, 101));
    job.raw.WriteHeights(1.5, 1.5, true);
    job.raw.WriteSetup(known, std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(known, makePoint("beside", 1005, 2000, 100), {90, 90, 5, 1.5});
    job.raw.WriteTraverse(known, station, {90, 90, 50, 1.5}, false);
    job.raw.WriteSetup(station, known, 270, {0, 90, 50, 1.5});
    job.raw.WriteSideshot(station, makePoint("shot", 1040, 2000, 100), {0, 90, 10, 1.5});
    job.raw.WriteRemoteElevation(station, {0, 89, 50, 1.5}, 101);
    writeComputedNote(job.raw, {"station", {"mark"}});
    job.raw.WriteNote({ReplayNote::Benchmark, "station"});
    job.raw.WriteAddPoint(makePoint("station", 1050, 2000, 100.1273));
    const auto behind = [&job](const char *moved, const QStringList &lifted) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, {moved}, found, std::nullopt, lifted));
        return found.behind.join(' ').toStdString();
    };
    EXPECT_EQ(behind("known", {"known"}), "beside");
    EXPECT_EQ(behind("known", {}), "beside station shot");
    EXPECT_EQ(behind("mark", {"mark"}), "station shot");
}

// It has still the elevation that was measured, and nothing else may have been measured from there.
TEST(Footing, ACorrectionTakesAlongTheElevationOfAStoneWithAnOfficialPlace)
{
    const Pnt station = makePoint("station", 1000, 2000, 100), stone = makePoint("stone", 1000.012, 2010, 100);
    Job job;
    job.raw.WriteStorePoint(station);
    job.raw.WriteHeights(1.5, 1.5, true);
    job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(station, makePoint("stone", 1000, 2010, 100), {0, 90, 10, 1.5});
    job.raw.WriteComment(keptElevationNote("stone").sliced(2));
    job.raw.WriteNote({ReplayNote::Replace, "stone"});
    job.raw.WriteStorePoint(stone);
    job.raw.WriteSetup(stone, std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(stone, makePoint("shot", 1000.012, 2020, 100), {0, 90, 10, 1.5});
    const QStringList moved("station"), none;
    const struct {
        QStringList lifted, inPlan, corrected;
    } rows[] = {{moved, none, {"stone", "shot"}}, {none, none, {"stone", "shot"}}, {none, moved, none}};
    for (const auto &[lifted, inPlan, corrected] : rows) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, moved, found, std::nullopt, lifted, inPlan));
        EXPECT_EQ(found.corrected, corrected) << lifted.size() << inPlan.size();
        EXPECT_EQ(found.behind, corrected);
        EXPECT_EQ(found.toMeasureAgain, none);
    }
}

// Its elevation follows that of the mark, wherever the mark lies in plan.
TEST(Footing, ACorrectionTakesAStationAlongWithTheBenchmarkThatItSighted)
{
    const Pnt station = makePoint("station", 1000, 2000, 100);
    Job job;
    job.raw.WriteStorePoint(station);
    job.raw.WriteStorePoint(makePoint("mark", 1100, 2100, 101));
    job.raw.WriteHeights(1.5, 1.5, true);
    job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(station, makePoint("shot", 1000, 2010, 100), {0, 90, 10, 1.5});
    job.raw.WriteRemoteElevation(station, {0, 90, 50, 1.5}, 101);
    writeComputedNote(job.raw, {"station", {"mark"}});
    job.raw.WriteNote({ReplayNote::Benchmark, "station"});
    job.raw.WriteAddPoint(makePoint("station", 1000, 2000, 101));
    const QStringList mark("mark"), none;
    const struct {
        QStringList lifted, inPlan, corrected;
    } rows[] = {{mark, none, {"station", "shot"}}, {none, none, {"station", "shot"}}, {none, mark, none}};
    for (const auto &[lifted, inPlan, corrected] : rows) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, mark, found, std::nullopt, lifted, inPlan));
        EXPECT_EQ(found.corrected, corrected) << lifted.size() << inPlan.size();
        EXPECT_EQ(found.behind, corrected);
        EXPECT_EQ(found.toMeasureAgain, none);
    }
}

// A level is closed on the station that it began from.
TEST(Footing, AStationStillRestsOnTheBenchmarkThatItsLevelBeganFrom)
{
    const Pnt station = makePoint("station", 1000, 2000, 100), peg = makePoint("peg", 1000, 2010, 100);
    Job job;
    job.raw.WriteStorePoint(station);
    job.raw.WriteStorePoint(makePoint("mark", 1100, 2100, 101));
    job.raw.WriteHeights(1.5, 1.5, true);
    job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(station, peg, {0, 90, 10, 1.5});
    for (const char *benchmark : {"mark", "peg"}) {
        job.raw.WriteRemoteElevation(station, {0, 90, 50, 1.5}, 101);
        writeComputedNote(job.raw, {"station", {benchmark}});
        job.raw.WriteNote({ReplayNote::Benchmark, "station"});
        job.raw.WriteAddPoint(makePoint("station", 1000, 2000, 101));
    }
    Consequences found;
    EXPECT_FALSE(findConsequences(job.raw, {"mark"}, found, std::nullopt, {"mark"}));
    EXPECT_EQ(found.corrected, QStringList({"station", "peg"}));
}

// Later files tell the points again. The benchmark of the last one leaves what was measured before.
TEST(Footing, WhatMovesUnderALaterBenchmarkIsCounted)
{
    const auto recordsWith = [](const char *pole, const char *station, const char *shot) {
        const QString t = QString("N 1000.0000,E 2050.0000,EL%1,--").arg(station),
                      b = QString("N 1000.0000,E 2060.0000,EL%1,--").arg(shot);
        return QStringList{"MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0", "SP,PNK,N 1000.0000,E 2000.0000,EL100.0000,--",
            QString("LS,HI1.500,HR") + pole, "OC,OPK,N 1000.0000,E 2000.0000,EL100.0000,--",
            "BK,OPK,BP0,BS0.00000,BC0.00000", "SS,OPK,FPT,AR90.00000,ZE90.00000,SD50.0000,--", "--Former,Monday.raw",
            "SP,PNT," + t, "--QM:Measured,PNT", "LS,HI1.500,HR1.500", "OC,OPT," + t, "BK,OPT,BP0,BS0.00000,BC0.00000",
            "SS,OPT,FPB,AR90.00000,ZE90.00000,SD10.0000,--", "--Former,Tuesday.raw", "SP,PNB," + b, "--QM:Measured,PNB",
            "SP,PNT," + t, "--QM:Measured,PNT", "OC,OPT," + t, "BK,OPT,BP0,BS0.00000,BC0.00000",
            "RE,OPT,FE100.000,ZE90.00000,SD30.0000,--Remote elev", "--QM:Benchmark,PNT",
            "AP,PNT,N 1000.0000,E 2050.0000,EL100.0000,--"};
    };
    Job job;
    const Consequences found = findConsequences(job.raw,
        {.before = recordsWith("1.500", "100.0000", "100.0000"), .after = recordsWith("1.550", "99.9500", "99.9500")},
        nullptr);
    EXPECT_EQ(found.firstMoved, QStringList("B"));
}

// It does not reach back to where its station lay before.
// Older records of a move do not tell whether it takes corrections along.
TEST(Footing, WhatWasMeasuredBeforeTheSiteMovedFollowsItsBenchmarkOrIsNamed)
{
    const auto shootFrom = [](const char *station, const char *point) {
        return QStringList{"LS,HI1.500,HR1.500", QString("OC,OPS,") + station, "BK,OPS,BP0,BS0.00000,BC0.00000",
            QString("SS,OPS,FP%1,AR90.00000,ZE90.00000,SD50.0000,--").arg(point)};
    };
    const auto move = [](const char *point, const char *how, const char *place) {
        return QStringList{QString("--QM:Remember,PN%1%2").arg(point, how), QString("--QM:Replace,PN") + point,
            QString("AP,PN%1,%2").arg(point, place)};
    };
    const char byPlaces[] = ",--0,1,0,2000.00000,1000.00000,3000.00000,5000.00000";
    const char before[] = "N 1000.0000,E 2000.0000,EL100.0000,--", now[] = "N 5000.0000,E 3000.0000,EL100.0000,--";
    const struct {
        const char *how; // the site was moved
        const char *behind, *moved;
    } rows[] = {{nullptr, "", "S early late"}, {byPlaces, "", "S early late"}, {"", "early", "S late"}};
    for (const auto &[how, behind, moved] : rows) {
        const char *there = how ? now : before;
        QStringList lines = QStringList{"MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0", QString("SP,PNS,") + before}
            + shootFrom(before, "early");
        if (how)
            lines += move("S", how, now) + move("early", how, "N 5000.0000,E 3050.0000,EL100.0000,--");
        const qsizetype moves = lines.size();
        lines += shootFrom(there, "late");
        const QStringList benchmark{"RE,OPS,FE100.250,ZE90.00000,SD30.0000,--Remote elev", "--QM:Benchmark,PNS",
            QString("AP,PNS,") + QString(there).replace("EL100.0000", "EL100.2500")};
        Job job;
        QStringList after = lines + benchmark;
        for (qsizetype line = 0; line < moves; ++line) { // as a correction does it
            if (how == byPlaces && after[line].startsWith("AP,"))
                after[line].replace("EL100.0000", "EL100.2500");
        }
        const Consequences found
            = findConsequences(job.raw, {.before = lines + QStringList{"", "", ""}, .after = after}, nullptr);
        EXPECT_EQ(found.behind.join(' ').toStdString(), behind);
        EXPECT_EQ(found.firstMoved.join(' ').toStdString(), moved);
    }
}

TEST(Footing, AMovedPointTellsWhatHasToBeMeasuredAgainWhateverIsCorrectedInTheRecords)
{
    const Pnt known = makePoint("1", 1000, 2000, 100), shot = makePoint("2", 1000, 2010, 100);
    const auto begin = [&known](Job &job) {
        job.raw.WriteStorePoint(known);
        job.raw.WriteHeights(1.5, 1.5, true);
    };
    const auto shoot = [](Job &job, const Pnt &station, const char *name) {
        job.raw.WriteSetup(station, std::nullopt, 0, {0, 90, 10, 1.5}); // tells the station again
        job.raw.WriteSideshot(station, makePoint(name, station.x, 2010, 100), {0, 90, 10, 1.5});
    };
    const auto shootFromFreeStation = [&shoot](Job &job, const char *name = "4", bool isAnew = false) {
        const Pnt station = makePoint("F", 1020 + isAnew, 2000, 100);
        job.raw.WriteResectionObs("1", {270, 90, 20.0 + isAnew, 1.5});
        if (isAnew)
            job.raw.WriteNote({ReplayNote::Replace, "F"});
        job.raw.WriteStorePoint(station);
        shoot(job, station, name);
    };
    const auto textOfMove = [](const Job &job) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, {"1"}, found));
        return found.text().section(": ", 1).toStdString();
    };
    Job job, other;
    begin(job);
    shoot(job, known, "2");
    writeSightNote(job.raw, "corner", {90, 90, 20, 1.5});
    job.raw.WriteStorePoint(makePoint("corner", 1020, 2000, 100));
    shoot(job, shot, "3");
    writeComputedNote(job.raw, {"invert", {"2"}});
    job.raw.WriteLine(DepthNote{"2", "invert", 2.5}.comment());
    job.raw.WriteStorePoint(makePoint("invert", 1000, 2010, 97.5));
    EXPECT_EQ(textOfMove(job), "2, corner, 3, invert. A correction in the raw data file takes them along.");
    writeComputedNote(job.raw, {"mean", {"2", "3"}});
    job.raw.WriteStorePoint(makePoint("mean", 1000, 2015, 100));
    EXPECT_EQ(textOfMove(job),
        "2, corner, 3, invert, mean. Measure or compute again: mean. "
        "A correction in the raw data file takes the others along.");
    shootFromFreeStation(job);
    EXPECT_EQ(textOfMove(job),
        "2, corner, 3, invert, mean, F, 4. Measure or compute again: mean. "
        "A correction in the raw data file takes the others along.");
    shootFromFreeStation(job, "5", true);
    EXPECT_EQ(textOfMove(job),
        "2, corner, 3, invert, mean, 4, F, 5. Measure or compute again: mean. "
        "A correction in the raw data file takes the others along.");
    begin(other);
    writeComputedNote(other.raw, {"mean", {"1"}});
    const Pnt mean = makePoint("mean", 1020, 2000, 100);
    other.raw.WriteStorePoint(mean);
    shoot(other, mean, "4");
    EXPECT_EQ(
        textOfMove(other), "mean, 4. Measure or compute again: mean. You are then told what becomes of the others.");

    // The station's peg was knocked and is set anew under its name.
    Job knocked;
    begin(knocked);
    for (const char *name : {"before", "after"}) {
        writeComputedNote(knocked.raw, {"mean", {"1"}});
        knocked.raw.WriteNote({ReplayNote::Replace, "mean"});
        knocked.raw.WriteStorePoint(makePoint("mean", mean.x + (*name == 'a'), mean.y, mean.z));
        shoot(knocked, makePoint("mean", mean.x + (*name == 'a'), mean.y, mean.z), name);
        shoot(knocked, makePoint(name, mean.x, 2010, 100), *name == 'a' ? "from after" : "from before");
    }
    EXPECT_EQ(textOfMove(knocked),
        "before, from before, mean, after, from after. Measure or compute again: mean, before. You are then told what "
        "becomes of the others.");

    // The next day's file only tells where they lie.
    Job nextDay;
    begin(nextDay);
    shootFromFreeStation(nextDay);
    for (const char *name : {"1", "F", "4"})
        nextDay.points.add(name, 1, 2); // which the project has still
    const QString path = nextDay.folder.filePath("tuesday.raw");
    ASSERT_FALSE(writeWholeFile(path,
        "--Former,site.raw\n--Computed,PNF,FP1\n--Computed,PN4,FPF\nSP,PNF,N 2000.0000,E 1020.0000,EL100.0000,--\n"
        "SP,PN4,N 2010.0000,E 1020.0000,EL100.0000,--\nSP,PN1,N 2000.0000,E 1000.0000,EL100.0000,--\n"));
    ASSERT_FALSE(nextDay.raw.OpenFile(path));
    EXPECT_EQ(textOfMove(nextDay), "F, 4. A correction in the raw data file takes them along.");
}

TEST(Footing, WhatWasMeasuredBeforeTheSiteMovedIsKnownWhateverMoveWasUndoneSince)
{
    const Pnt known = makePoint("1", 1000, 2000, 100);
    const auto shoot = [&known](Job &job, const char *name) {
        job.raw.WriteSetup(known, std::nullopt, 0, {0, 90, 10, 1.5});
        job.raw.WriteSideshot(known, makePoint(name, 1000, 2010, 100), {0, 90, 10, 1.5});
    };
    const auto put = [&known](Job &job, double elevation) {
        job.raw.WriteNote({ReplayNote::Replace, known.name});
        job.raw.WriteAddPoint(makePoint("1", known.x, known.y, elevation));
    };
    for (const char *moves : {"+", "+-", "++-", "+++-", "++-+-", "+-++-"}) { // one can be undone after the other
        Job job;
        job.raw.WriteStorePoint(known);
        job.raw.WriteHeights(1.5, 1.5, true);
        shoot(job, "2");
        double elevation = known.z;
        for (const char *move = moves; *move; ++move) {
            elevation += *move == '+' ? 10 : -10;
            if (*move == '+')
                job.raw.WriteNote(
                    {ReplayNote::Remember, known.name, SiteMove{.rise = 10, .from = known, .to = known}.text()});
            put(job, elevation);
            if (*move == '-')
                job.raw.WriteNote({ReplayNote::Restore, known.name});
        }
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, {"1"}, found));
        EXPECT_EQ(found.behind.join(' ').toStdString(), "2") << moves;
    }
}

TEST(Footing, SavedSurfacesWithAMovedPointAreNamed)
{
    Job job;
    for (const char *name : {"1", "2", "3"})
        job.raw.WriteStorePoint(makePoint(name, 1000, 2000 + 10 * name[0], 100));
    const QDir folder = QFileInfo(job.raw.fileName()).dir();
    const auto save = [&folder](const QString &name, const QStringList &points) {
        nv_surface surface{.name = "GROUND", .point_names = points};
        for (const QString &point : points)
            surface.points.push_back({1000, 2000 + point.toDouble(), 100});
        if (!points.isEmpty())
            surface.saved_on = QDateTime(QDate(2026, 5, 4), QTime(7, 30));
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(nvbBytes({surface}));
    };
    const auto named = [&job](const QStringList &moved) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, moved, found));
        EXPECT_EQ(found.text().contains(".nvb"), !found.savedSurfaces.isEmpty());
        return found.savedSurfaces.join(u' ').toStdString();
    };
    save("april.nvb", {"1", "2"});
    save("may.nvb", {"2", "3"});
    EXPECT_EQ(named({"1"}), "april.nvb");
    EXPECT_EQ(named({"2", "7"}), "april.nvb may.nvb");
    EXPECT_EQ(named({"7"}), "");
    save("older.nvb", {}); // nobody can tell
    EXPECT_EQ(named({"7"}), "older.nvb");

    const QString june = folder.filePath("june.nvb");
    EXPECT_TRUE(mayHoldPointsOf(job.points, folder.filePath("older.nvb")));
    save("june.nvb", {"2", "3"});
    job.points.add("3", 1500, 2003, 100);
    EXPECT_FALSE(mayHoldPointsOf(job.points, june)) << "another mark of that name";
    job.points.add("2", 1000, 2002, 100);
    EXPECT_TRUE(mayHoldPointsOf(job.points, june));
}

TEST(Footing, ATypedElevationHidesNothingOfWhatWasComputedBefore)
{
    Job job;
    job.raw.WriteStorePoint(makePoint("1", 1000, 2000, 100));
    const auto compute = [&job](const char *name, const char *from, double north) {
        writeComputedNote(job.raw, {name, {from}});
        job.raw.WriteStorePoint(makePoint(name, 1000, north, 100));
    };
    compute("2", "1", 2010);
    compute("3", "2", 2020);
    for (const double elevation : {105, 106}) {
        job.raw.WriteNote({ReplayNote::Elevation, "2"});
        job.raw.WriteAddPoint(makePoint("2", 1000, 2010, elevation));
    }
    const auto moving = [&job](const char *name, const QStringList &lifted = {}) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, {name}, found, std::nullopt, lifted));
        return found;
    };
    EXPECT_EQ(moving("2").behind, QStringList("3"));
    EXPECT_EQ(moving("2", {"2"}).behind, QStringList()) << "3 has the elevation of the old one";
    EXPECT_EQ(moving("1").behind, QStringList({"3", "2"}));
    EXPECT_EQ(moving("1").toMeasureAgain, QStringList("2"));

    const QStringList lines = QString::fromUtf8(job.written()).split('\n', Qt::SkipEmptyParts);
    QStringList corrected = lines;
    corrected.replaceInStrings("N 2000.0000", "N 2001.0000");
    const Consequences found = findConsequences(job.raw, {.before = lines, .after = corrected}, nullptr);
    EXPECT_EQ(found.held, QStringList("2"));
    EXPECT_EQ(found.behind, QStringList("3"));
}

// The control's elevation was corrected twice: neither time did anything follow.
TEST(Footing, ASecondElevationNamesWhatTheFirstOneLeftBehind)
{
    Job job;
    const Pnt control = makePoint("control", 1000, 2000, 100);
    job.raw.WriteStorePoint(control);
    job.raw.WriteHeights(1.5, 1.5, true);
    job.raw.WriteSetup(control, std::nullopt, 0, {0, 90, 10, 1.5});
    job.raw.WriteSideshot(control, makePoint("shot", 1000, 2010, 100), {0, 90, 10, 1.5});
    job.raw.WriteNote({ReplayNote::Elevation, "control"});
    job.raw.WriteStorePoint(makePoint("control", 1000, 2000, 100.1));
    const auto behind = [&job](std::optional<qint64> since) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, {"control"}, found, since, {"control"}));
        return found.behind;
    };
    EXPECT_EQ(behind({}), QStringList("shot"));
    for (const double elevation : {100.2, 100.0}) {
        const qint64 since = job.written().size();
        job.raw.WriteNote({ReplayNote::Elevation, "control"});
        job.raw.WriteStorePoint(makePoint("control", 1000, 2000, elevation));
        EXPECT_EQ(behind(since), elevation == 100 ? QStringList() : QStringList("shot")) << elevation;
    }
}

// Its new elevation turns no shot. Moved in plan it would, as if it had never been lifted.
// The mark is corrected only in its elevation, or in plan. What was computed from it stays.
TEST(Footing, ATypedElevationHoldsBesideAPointThatIsHeldTooLow)
{
    const QStringList lines{"MO,AD0,UN1,SF1.000000,EC0,EO0.0,AU0", "SP,PNmark,N 100.0000,E 100.0000,EL50.0000,--",
        "--Computed,PNheld,FPmark", "SP,PNheld,N 110.0000,E 100.0000,EL50.0000,--",
        "OB,OPheld,FPcorner,AZ90.00000,ZE90.00000,SD10.0000,--", "--QM:Elevation,PNcorner",
        "AP,PNcorner,N 110.0000,E 110.0000,EL53.0000,--", "OB,OPheld,FPlow,AZ80.00000,ZE90.00000,SD10.0000,--"};
    Job job;
    for (const auto &[wrong, right, behind] : {std::tuple("EL50", "EL51", "low"), {"E 100", "E 101", "corner low"}}) {
        RecordChange change{.before = lines, .after = lines};
        change.after[1].replace(wrong, right);
        const Consequences found = findConsequences(job.raw, change, nullptr);
        EXPECT_EQ(found.held.join(' ').toStdString(), "held");
        EXPECT_EQ(found.behind.join(' ').toStdString(), behind);
    }
}

TEST(Footing, ABacksightThatIsLiftedStaysTheBacksight)
{
    Job job;
    const Pnt station = makePoint("1", 1000, 2000, 100), backsight = makePoint("2", 1000, 2100, 100);
    job.raw.WriteStorePoint(station);
    job.raw.WriteStorePoint(backsight);
    job.raw.WriteHeights(1.5, 1.5, true);
    job.raw.WriteSetup(station, backsight, 0, {0, 90, 100, 1.5});
    job.raw.WriteSideshot(station, makePoint("shot", 1010, 2000, 100), {90, 90, 10, 1.5});
    const auto replace = [&job](const Pnt &point) {
        job.raw.WriteNote({ReplayNote::Replace, point.name});
        job.raw.WriteStorePoint(point);
    };
    const auto behind = [&job](const QStringList &lifted) {
        Consequences found;
        EXPECT_FALSE(findConsequences(job.raw, {"2"}, found, std::nullopt, lifted));
        return found.behind;
    };
    EXPECT_EQ(behind({"2"}), QStringList());
    EXPECT_EQ(behind({}), QStringList("shot"));
    replace(makePoint("2", 1000, 2100, 102));
    EXPECT_EQ(behind({"2"}), QStringList());
    EXPECT_EQ(behind({}), QStringList("shot"));
    replace(makePoint("2", 1005, 2100, 102));
    EXPECT_EQ(behind({}), QStringList("shot")) << "it was left behind before, and will be off by both moves";
}

/// A set-up on point 1, and what becomes of a point that was found from it when a record is another.
struct SightingDay : Job {
    SightingDay()
    {
        state.scale.dcalc_applyScaleFactor(true);
        state.scale.cogoCalc_setScaleFactor(0.9996);
        state.curvature = true;
        state.units.SetAngleUnits(unit::Gon);
        raw.WriteUnits(0, unit::Metre, unit::Gon, 0.9996, true);
        store(station);
    }
    void store(const Pnt &point)
    {
        points.points[point.name] = point;
        raw.WriteStorePoint(point);
    }
    void setUp()
    {
        COrientate &setup = state.orientation;
        setup.SetOccupiedPoint("1");
        setup.backsightAzimuth = 30;
        setup.backsightShot = {10, 90, 50, 1.8};
        setup.instrumentHeight = 1.5;
        setup.azimuthSet = setup.observationSet = setup.heightSet = true;
        raw.WriteSetupCheck();
    }
    Pnt recomputed(const QString &name, const QByteArray &before = {}, const QByteArray &now = {}) const
    {
        RawReplay replay = raw.newReplay(ReplayMode::RecomputeAll);
        replay.beginPass();
        for (const QByteArray &line : written().replace(before, now).split('\n'))
            replay.read(line);
        for (const ReplayedPoint &point : replay.finish().points) {
            if (point.record.name == name)
                return point.record;
        }
        return {};
    }
    const Pnt station = makePoint("1", 1000, 2000, 100);
};

// The corner of a wall, found from four sights, goes with its station and with the pole.
TEST(Footing, APointFoundFromSightsFollowsLikeAShot)
{
    SightingDay day;
    day.setUp();
    const Pnt corner = makePoint("corner", 1080, 2300, 104, "WALL");
    const auto shot = observationOf(corner, 1.8, day.state.orientation, {day.state.units, 0.9996, true});
    ASSERT_TRUE(shot);
    writeSightNote(day.raw, "corner", *shot);
    day.raw.WriteStorePoint(corner);

    EXPECT_TRUE(day.recomputed("corner").IsNear(corner, 0.0003));
    EXPECT_EQ(day.recomputed("corner").code, "WALL");
    EXPECT_NEAR(day.recomputed("corner", "EL100.0000", "EL100.2500").z, 104.25, 0.0003) << "the station is higher";
    EXPECT_NEAR(day.recomputed("corner", "HR1.800", "HR2.000").z, 103.8, 0.0003) << "the pole is longer";
}

TEST(Footing, ADepthIsTapedFromWhereverThePointAboveLies)
{
    SightingDay day;
    day.setUp();
    const Pnt rim = makePoint("rim", 1080, 2300, 104);
    const auto shot = observationOf(rim, 1.8, day.state.orientation, {day.state.units, 0.9996, true});
    ASSERT_TRUE(shot);
    day.raw.WriteSideshot(day.station, rim, *shot);
    day.raw.WriteLine(DepthNote{"rim", "invert", 2.5}.comment());
    day.raw.WriteStorePoint(makePoint("invert", 1080, 2300, 101.5));
    day.raw.WriteStorePoint(makePoint("beside", 1080, 2300, 101.5));
    const struct {
        const char *what;
        QByteArray before, now;
        double invert;
    } rows[] = {{"as stored", {}, {}, 101.5}, {"the pole is longer", "HR1.800", "HR2.000", 101.3},
        {"the rim is not recorded", "FPrim,AR", "FPold,AR", 101.5}};
    for (const auto &row : rows) {
        EXPECT_NEAR(day.recomputed("invert", row.before, row.now).z, row.invert, 0.0003) << row.what;
        EXPECT_EQ(day.recomputed("beside", row.before, row.now).z, 101.5) << row.what;
    }
}

// Nobody measures the distance to a point on a wall: when station or wall are corrected, it is still on that wall.
TEST(Footing, APointOnAWallStaysOnIt)
{
    SightingDay day;
    day.store(makePoint("a", 1000, 2100, 100));
    day.store(makePoint("b", 1200, 2100, 100));
    day.setUp();
    const double east = std::tan(M_PI / 6), up = 0.1 / std::cos(M_PI / 6) / 0.9996; // for each metre to the north
    const Pnt window = makePoint("window", 1000 + 100 * east, 2100, 101.5 + 100 * up);
    const auto shot = observationOf(window, 0, day.state.orientation, {day.state.units, 0.9996, true});
    ASSERT_TRUE(shot);
    TscStat how;
    how.method = TscStat::VerticalPlane;
    how.referenceA = *day.points.pointRecord("a");
    how.referenceB = *day.points.pointRecord("b");
    day.raw.WriteStakeRecords(how);
    day.raw.WriteSideshot(day.station, window, *shot);

    const struct {
        const char *what;
        QByteArray before, now;
        PntXYZ place;
    } rows[] = {
        {"as stored", {}, {}, window},
        {"the station is nearer", "1,N 2000.0000", "1,N 2010.0000", {1000 + 90 * east, 2100, 101.5 + 90 * up}},
        {"the wall is farther", "N 2100.0000", "N 2120.0000", {1000 + 120 * east, 2120, 101.5 + 120 * up}},
        {"the wall is behind", "N 2100.0000", "N 1900.0000", window},
    };
    for (const auto &row : rows)
        EXPECT_TRUE(day.recomputed("window", row.before, row.now).IsNear(row.place, 0.0005)) << row.what;
}

} // namespace
