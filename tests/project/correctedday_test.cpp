// A surveyor types wrong heights and coordinates, works on with them, and corrects them later, in the raw data file or
// by another door. Then every point must be where it truly is, or was named as one that stays behind: live, reopened,
// recomputed, and computed anew into a lost or an older table.
#include "flatearth.h"
#include "job/points/pointstore.h"
#include "randomdays.h"
#include "silentsurveyor.h"

#include "corrections/adjustment.h"
#include "exchange/points/coordinateimport.h"
#include "foundation/files/freename.h"
#include "job/footing/consequences.h"
#include "job/jobstate.h"
#include "job/points/movewatch.h"
#include "job/points/nextpointid.h"
#include "job/points/pointentry.h"
#include "job/replay/rawreplay.h"
#include "project/basischange.h"

#include "corrections/resection.h"
#include "survey/control/multiset.h"
#include "survey/control/rawedit.h"
#include "survey/control/tests/heightedit.h"
#include "survey/methods/offsetshots.h"
#include "survey/setup/checks.h"
#include "survey/setup/setupcommit.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

namespace {

/// A value as the surveyor typed it into the program, and as it truly was.
struct TypedHeight {
    double truth = 0;
    double typed = 0;
    bool isWrong() const { return truth != typed; }
};

struct Day {
    explicit Day(unsigned seed);

    int pick(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    double within(double most) { return std::uniform_real_distribution(-most, most)(random); }
    /// Three decimals, and no other value of the day: a record is found by it.
    double anyHeight() { return 1 + 0.001 * ++heights * 7; }
    TypedHeight typeHeight();
    QString anyStation();
    QString anyBacksight();
    QString anyDetail();
    void end(const QString &name);
    Shot sight(const QString &to, const TypedHeight &pole);
    void noteShot(const QString &name);
    void store(const PointToStore &point, const RawRecords &records, const PntXYZ &truth);
    void correct(RawEdit edit);
    void correct(const QString &wrong, const QString &right);
    QStringList filesWith(const QString &wrong);
    void goOnWith(const QString &rawFile);
    void typeRightly(const QString &wrong);
    void hear(const Consequences &found);
    bool isSetUp() { return project.job().orientation.azimuthSet && project.job().orientation.holds(); }
    std::map<QString, Pnt> places();
    void expectTruth(const char *when);

    std::mt19937 random;
    QTemporaryDir folder;
    QString place = folder.filePath("Site");
    ProgramSettings settings;
    SilentSurveyor surveyor;
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    MoveWatch watch{project.points(), project.job(), surveyor};
    FlatEarth earth;
    double scale = 1;
    int heights = 0, devices = 0, names = 0;

    QStringList corners{QStringLiteral("C0"), QStringLiteral("C1"), QStringLiteral("C2"), QStringLiteral("C3")};
    std::map<QString, PntXYZ> truth;
    std::map<QString, int> legs; // from a known point
    std::set<QString> fitted; // measured by GNSS, or shot from there
    std::map<QString, QString> shotFrom;
    QStringList freeNames; // of points that are gone
    QString station;
    std::set<QString> control; // that it was found from
    QString backsight, typedBacksight;
    double circleZero = 0;
    TypedHeight instrument, pole{2, 2}, antenna{2, 2};
    std::map<QString, QString> corrections; // wrong fields of records, each with what it should say
    std::set<QString> wrongControl; // typed a step aside, or too low
    std::set<QString> named; // as staying behind
    std::set<QString> onPages; // of the corrections: those that no record's edit reaches
    bool staysOpen = false; // else the last step cannot be taken back
    bool hasOrphans = false; // shot from a point that is gone, whose own height nobody can correct any more
};

Day::Day(unsigned seed) : random(seed)
{
    const bool isAwkward = seed % 2;
    scale = settings.defaults.scaleFactor = isAwkward ? 0.99960155 : 1;
    settings.defaults.lengthUnit = isAwkward ? unit::UsFoot : unit::Metre;
    settings.defaults.angleUnit = isAwkward ? unit::Gon : unit::Dms;
    settings.program.timeStamp = isAwkward;
    EXPECT_TRUE(project.CreateProject(place));
    const CSurveyUtility &units = project.job().units;
    earth.perMetre = units.ConvertDistance(1, unit::Metre, unit::Display);
    project.rawFile().WriteUnits(
        units.GetDirectionType(), units.GetDistanceUnits(), units.GetAngleUnits(), scale, false);
    for (int corner = 0; corner < 4; ++corner) {
        Pnt point(1000 + 300 * (corner % 2), 2000 + 300 * (corner / 2), 100 + corner);
        point.name = corners[corner];
        store({.record = point, .origin = PointOrigin::typed()}, project.rawFile().records(), point);
    }
}

TypedHeight Day::typeHeight()
{
    const double height = anyHeight();
    return {height, pick(3) ? height : anyHeight() + 0.5};
}

/// Errors grow from station to station, so none is far from the known corners.
QString Day::anyStation()
{
    for (;;) {
        const QString name = std::next(truth.begin(), pick(int(truth.size())))->first;
        if (legs[name] < 2)
            return name;
    }
}

/// A known corner that is far enough away.
QString Day::anyBacksight()
{
    for (;;) {
        const QString corner = corners[pick(4)];
        if (std::hypot(truth[corner].x - truth[station].x, truth[corner].y - truth[station].y) > 200)
            return corner;
    }
}

/// One whose end disturbs nothing that is under way; empty for none.
QString Day::anyDetail()
{
    QStringList details, stations{station};
    while (shotFrom.contains(stations.back()))
        stations << shotFrom[stations.back()];
    for (const auto &[name, place] : truth) {
        if (name[0].isDigit() && !corners.contains(name) && !stations.contains(name) && name != backsight
            && !control.contains(name) && !named.contains(name))
            details << name;
    }
    return details.isEmpty() ? QString() : details[pick(int(details.size()))];
}

/// Another point has its name from now on, or none. What was shot from there follows what it was shot from itself; from
/// a receiver's point that is gone it stays at the next site fit.
void Day::end(const QString &name)
{
    const auto from = shotFrom.extract(name);
    const QString origin = from ? from.mapped() : QString();
    for (QStringList ended{name}; !ended.isEmpty();) {
        const QString gone = ended.takeLast();
        fitted.erase(gone);
        for (const auto &[shot, itsStation] : shotFrom) {
            if (origin.isEmpty() && itsStation == gone && fitted.contains(shot))
                ended << shot;
        }
    }
    for (auto &[shot, itsStation] : shotFrom) {
        hasOrphans |= itsStation == name;
        itsStation = itsStation == name ? origin : itsStation;
    }
    legs.erase(name);
}

/// As the instrument sees it: the heights are the true ones, but for the pole's, which it was told.
Shot Day::sight(const QString &to, const TypedHeight &aimed)
{
    const PntXYZ from = truth[station], target = truth[to];
    const double across = std::hypot(target.x - from.x, target.y - from.y) / scale;
    const double up = target.z + aimed.truth - from.z - instrument.truth;
    constexpr double second = 1.0 / 3600;
    const Shot shot{normang(azm(from, target) - circleZero + within(second)),
        cogo_radToDeg(std::atan2(across, up)) + within(second), std::hypot(across, up) + within(0.001), aimed.typed};
    return pick(2) ? shot : ToOtherFace(shot);
}

void Day::noteShot(const QString &name)
{
    legs[name] = legs[station] + 1;
    shotFrom[name] = station;
    if (fitted.contains(station))
        fitted.insert(name);
}

void Day::store(const PointToStore &point, const RawRecords &records, const PntXYZ &at)
{
    const auto failure = project.points().AddOrReplacePoint(point, records);
    ASSERT_FALSE(failure) << qPrintable(failure->text);
    truth[point.record.name] = at;
}

QString field(const char *key, double height) { return key + QString::number(height, 'f', 3); }

// ---- What the surveyor does

void orient(Day &day, bool hasStayed)
{
    if (day.station.isEmpty())
        return;
    if (day.pick(3) == 0)
        day.typedBacksight = day.backsight = day.anyBacksight();
    SetupRecord setup{.orientation = COrientate(&day.project.points())};
    setup.orientation.SetOccupiedPoint(day.station);
    setup.orientation.SetBacksightPoint(day.typedBacksight);
    setup.orientation.instrumentHeight = day.instrument.typed;
    TypedHeight prism = day.pole;
    if (day.pick(3) == 0) {
        prism = day.typeHeight();
        if (prism.isWrong())
            day.corrections[field("HR", prism.typed)] = field("HR", prism.truth);
    }
    setup.orientation.backsightShot = day.sight(day.backsight, prism);
    if (day.pick(4) == 0)
        setup.orientation.backsightShot.slope = 0;
    setup.hasStayed = hasStayed;
    const auto failure = putSetupInForce(setup, {}, day.project.points(), day.project.job());
    ASSERT_FALSE(failure) << qPrintable(failure->text);
}

/// A name that stands for another point. Each such point is mistaken only once, so that the records tell.
void typeOtherBacksight(Day &day)
{
    Pnt other(1000 + day.pick(300), 2400 + day.pick(100), 100);
    other.name = 'D' + QString::number(++day.names);
    day.store({.record = other, .origin = PointOrigin::typed()}, day.project.rawFile().records(), other);
    day.legs[other.name] = 2; // nobody stands there
    day.typedBacksight = other.name;
    day.corrections[",BP" + other.name + ','] = ",BP" + day.backsight + ',';
}

void orientAgain(Day &day) { orient(day, true); }

void moveInstrument(Day &day)
{
    if (!day.station.isEmpty())
        endSetup(day.project.points(), day.project.job());
    day.station = day.anyStation();
    day.control.clear();
    day.typedBacksight = day.backsight = day.anyBacksight();
    if (day.pick(4) == 0)
        typeOtherBacksight(day);
    day.circleZero = day.pick(360);
    day.instrument = day.typeHeight();
    if (day.instrument.isWrong())
        day.corrections[field("LS,HI", day.instrument.typed)] = field("LS,HI", day.instrument.truth);
    orient(day, false);
}

Pnt anyPlace(Day &day)
{
    return {1000 + day.pick(300000) / 1e3, 2000 + day.pick(300000) / 1e3, 100 + day.pick(5000) / 1e3};
}

/// Its name may be that of a point that is gone, or that it replaces.
Pnt newPoint(Day &day, bool hasNewName = false)
{
    Pnt point = anyPlace(day);
    const int way = hasNewName ? 5 : day.pick(6);
    if (way == 0 && !day.freeNames.isEmpty())
        point.name = day.freeNames.takeLast();
    else if (way == 1)
        day.end(point.name = day.anyDetail());
    if (point.name.isEmpty())
        point.name = QString::number(++day.names);
    return point;
}

/// Perhaps from control that is still wrong.
void findStation(Day &day)
{
    if (!day.station.isEmpty())
        endSetup(day.project.points(), day.project.job());
    Pnt station = newPoint(day);
    day.station = station.name;
    const PntXYZ truth = day.truth[station.name] = station;
    day.backsight = day.typedBacksight = day.anyBacksight();
    day.circleZero = day.pick(360);
    day.instrument = day.hasOrphans ? TypedHeight{1.5, 1.5} : day.typeHeight();
    if (day.instrument.isWrong()) {
        day.corrections[field("LS,HI", day.instrument.typed)] = field("LS,HI", day.instrument.truth);
        day.onPages.insert(field("LS,HI", day.instrument.typed));
    }
    day.control = {day.backsight, day.corners[0], day.corners[3]};
    if (!day.wrongControl.empty())
        day.control.insert(*day.wrongControl.begin());
    CResection resection;
    resection.instrumentHeight = day.instrument.typed;
    CSvPnts &points = day.project.points();
    for (const QString &name : day.control)
        resection.AddObservation(*points.pointRecord(name), day.sight(name, {2, 2}));
    JobState &job = day.project.job();
    ASSERT_TRUE(resection.Compute(reductionRules(job))) << qPrintable(resection.message);
    static_cast<PntXYZ &>(station) = resection.GetStationPoint();
    RawRecords records = day.project.rawFile().records();
    resection.writeRecords(records, job.units);
    records.WriteStorePoint(station);
    day.store({.record = station, .origin = PointOrigin::station(resection.instrumentHeight), .replace = true}, records,
        truth);
    day.legs[station.name] = 1;
    SetupRecord setup{.orientation = COrientate(&points)};
    setup.orientation.SetOccupiedPoint(day.station);
    setup.orientation.restOn(resection.control());
    setup.orientation.SetBacksightPoint(day.backsight);
    setup.orientation.instrumentHeight = day.instrument.typed;
    setup.orientation.backsightShot = day.sight(day.backsight, {2, 2});
    ASSERT_FALSE(putSetupInForce(setup, {}, points, job));
}

void takeOtherPole(Day &day)
{
    day.pole = day.typeHeight();
    if (day.pole.isWrong())
        day.corrections[field("HR", day.pole.typed)] = field("HR", day.pole.truth);
}

void deletePoint(Day &day)
{
    const QString name = day.anyDetail();
    if (name.isEmpty())
        return;
    ASSERT_TRUE(day.project.points().DeletePoint(name, false));
    day.end(name);
    day.truth.erase(name);
    day.freeNames << name;
}

void rename(Day &day, const QString &name, const QString &now)
{
    ASSERT_FALSE(day.project.points().RenamePoint(name, now));
    const auto follow = [&](auto &values) {
        if (auto value = values.extract(name)) {
            if constexpr (requires { value.key(); })
                value.key() = now;
            else
                value.value() = now;
            values.insert(std::move(value));
        }
    };
    follow(day.truth);
    follow(day.legs);
    follow(day.fitted);
    follow(day.shotFrom);
    follow(day.control);
    follow(day.named);
    for (auto &[shot, from] : day.shotFrom)
        from = from == name ? now : from;
    day.corners.replaceInStrings(QRegularExpression('^' + name + '$'), now);
    for (QString *used : {&day.station, &day.backsight, &day.typedBacksight})
        *used = *used == name ? now : *used;
}

void renamePoint(Day &day)
{
    const QString name = day.anyDetail(),
                  now = day.freeNames.isEmpty() ? QString::number(++day.names) : day.freeNames.takeLast();
    if (name.isEmpty())
        return;
    rename(day, name, now);
    day.freeNames << name;
}

/// The names of two points that are in use change places by a third one.
void swapNames(Day &day)
{
    const auto isKnown = [&](const QString &name) { // its records are found by the name
        return std::ranges::none_of(day.corrections, [&](const auto &each) { return each.second.contains(",BP"); })
            && !day.wrongControl.contains(name) && !name.startsWith('D');
    };
    const QString a = day.station.isEmpty() ? day.corners[0] : day.station,
                  b = day.backsight.isEmpty() ? day.corners[1] : day.backsight;
    if (a == b || !isKnown(a) || !isKnown(b))
        return;
    rename(day, a, "Z");
    if (day.pick(2)) {
        rename(day, b, a);
        rename(day, "Z", b);
    } else {
        rename(day, "Z", a);
    }
}

/// As staking does it.
void turnCircle(Day &day)
{
    if (day.station.isEmpty())
        return;
    day.circleZero += 10;
    Shot &shot = day.project.job().orientation.backsightShot;
    shot.horizontal = normang(shot.horizontal - 10);
    day.project.rawFile().WriteSetupCheck();
}

void shoot(Day &day)
{
    if (day.station.isEmpty())
        return;
    Pnt point = newPoint(day);
    const PntXYZ truth = point;
    day.truth[point.name] = truth;
    day.noteShot(point.name);
    const Shot shot = day.sight(point.name, day.pole);
    JobState &job = day.project.job();
    const auto observed = reduceObservation(shot, job.orientation, reductionRules(job));
    ASSERT_TRUE(observed);
    static_cast<PntXYZ &>(point) = *observed;
    RawRecords records = day.project.rawFile().records();
    const Pnt from = *job.orientation.GetOccupiedPoint();
    const int way = day.pick(5);
    if (way == 0)
        records.WriteTraverse(from, point, shot, true);
    else if (way == 1)
        records.WriteStakeShot(from, point, shot);
    else
        records.WriteSideshot(from, point, shot);
    const int role = way == 1 ? EnumSurveyRoleType::storedDuringStakeOut : EnumSurveyRoleType::measured;
    day.store({.record = point, .origin = PointOrigin::designed(role), .replace = true}, records, truth);
}

/// Angles to a point on a wall between two known points, one of which may lie elsewhere.
void sightWall(Day &day)
{
    if (day.station.isEmpty())
        return;
    const CSvPnts &points = day.project.points();
    const QString a = day.wrongControl.empty() ? day.anyBacksight() : *day.wrongControl.begin(), b = day.anyBacksight();
    const PntXYZ from = day.truth[day.station], one = day.truth[a], other = day.truth[b];
    const double share = 0.2 + 0.1 * day.pick(7);
    const PntXYZ window{one.x + share * (other.x - one.x), one.y + share * (other.y - one.y), 103};
    const double along = degToRad(azm(one, other)), slant = std::sin(degToRad(azm(from, window)) - along);
    const double aside = (1 - share) * std::cos(along); // when its end is typed a step too far east
    constexpr double shortest = 50, flattest = 0.4, seen = 0.1;
    if (dist(one, other) < shortest || dist(from, window) < shortest || std::abs(slant) < flattest
        || std::abs(aside) < seen)
        return;
    Pnt point = newPoint(day, true);
    day.truth[point.name] = window;
    JobState &job = day.project.job();
    const ReductionRules rules = reductionRules(job);
    const Shot sight = onFaceOne(day.sight(point.name, {}));
    const Pnt station = *job.orientation.GetOccupiedPoint();
    const auto ahead = reduceObservation(sight, job.orientation, rules);
    TscStat how;
    how.method = TscStat::VerticalPlane;
    how.referenceA = *points.pointRecord(a);
    how.referenceB = *points.pointRecord(b);
    const auto shot = shotOntoPlane(sight, station, azm(station, *ahead), how.referenceA, how.referenceB, rules);
    constexpr double furthest = 1000;
    if (!shot || shot->slope > furthest) { // turned by a wrong backsight, the sight passes the wall
        day.truth.erase(point.name);
        return;
    }
    day.noteShot(point.name);
    static_cast<PntXYZ &>(point) = *reduceObservation(*shot, job.orientation, rules);
    RawRecords records = day.project.rawFile().records();
    records.WriteStakeRecords(how);
    records.WriteSideshot(station, point, *shot);
    day.store(
        {.record = point, .origin = PointOrigin::measured(PointOrigin::OfOther), .replace = true}, records, window);
}

/// By direction and distance. It has the start's elevation until that of a design is typed.
void drawCorner(Day &day)
{
    CSvPnts &points = day.project.points();
    const QString from = day.anyStation();
    const Pnt start = *points.pointRecord(from);
    Pnt corner = newPoint(day, true);
    if (corner.z == day.truth[from].z) // typed as it stands, it stays that of the station
        corner.z += 0.5;
    const PntXYZ truth = corner;
    const Shot drawn{azm(day.truth[from], truth), 90, dist(day.truth[from], truth, day.scale)};
    static_cast<PntXYZ &>(corner) = traversed(start, drawn.horizontal, drawn.slope, day.scale);
    RawRecords records = day.project.rawFile().records();
    records.WriteAzimuthShot(start, corner, drawn);
    day.store({.record = corner, .origin = PointOrigin::computed({}, PointOrigin::OfOther)}, records, truth);
    day.legs[corner.name] = day.legs[from] + 1;
    day.shotFrom[corner.name] = from;
    PointEntry entry(points, day.project.nextPointId());
    entry.begin(*points.pointRecord(corner.name), PointOrigin::asBefore());
    ASSERT_FALSE(entry.isElevationFixed());
    entry.point.z = truth.z;
    ASSERT_FALSE(entry.replace());
}

/// Both ways to each target, and each stored with a set-up of its own.
void measureInSets(Day &day)
{
    if (day.station.isEmpty())
        return;
    JobState &job = day.project.job();
    MultiSet sets;
    sets.NewList(job.orientation);
    const auto observe = [&](structMultiSetListRec &target, const QString &name) {
        for (int i = 0; i < 4; ++i)
            target.AddObservation(day.sight(name, day.pole));
    };
    observe(sets.targets.front(), day.backsight);
    for (int i = 0; i <= day.pick(3); ++i) {
        Pnt point = newPoint(day, true);
        const PntXYZ truth = point;
        day.truth[point.name] = truth;
        day.noteShot(point.name);
        structMultiSetListRec &target = *sets.AddTarget(point.name);
        observe(target, point.name);
        const Shot mean = target.ReduceTarget().mean;
        job.orientation = sets.meanOrientation();
        const auto observed = reduceObservation(mean, job.orientation, reductionRules(job));
        ASSERT_TRUE(observed);
        static_cast<PntXYZ &>(point) = *observed;
        RawRecords records = day.project.rawFile().records();
        sets.WriteRawRecords(records, target, point, mean.targetHeight);
        records.WriteSideshot(*job.orientation.GetOccupiedPoint(), point, mean);
        day.store(
            {.record = point, .origin = PointOrigin::measured(PointOrigin::OfGround), .replace = true}, records, truth);
    }
}

void measureByGnss(Day &day)
{
    if (day.pick(4) == 0) {
        day.antenna = day.typeHeight();
        if (day.antenna.isWrong())
            day.corrections[field("ME2,RA", day.antenna.typed)] = field("ME2,RA", day.antenna.truth);
    }
    Pnt point = newPoint(day);
    const PntXYZ truth = point;
    point.z += day.antenna.truth - day.antenna.typed;
    // Two records tell of a slip that concerns this point alone.
    const double slip = day.pick(4) ? 0 : 0.3;
    const int which = day.pick(3);
    double *const coordinates[] = {&point.y, &point.x, &point.z};
    *coordinates[which] += slip;
    GnssPointRecord record;
    record.latitude = FlatEarth::latitude(point);
    record.longitude = FlatEarth::longitude(point);
    record.height = (point.z + FlatEarth::geoid - day.earth.rise) / day.earth.perMetre;
    record.measuredAntennaHeight = day.antenna.typed / day.earth.perMetre;
    RawRecords records = day.project.rawFile().records();
    records.WriteGnssStatistics(point, day.antenna.typed, record);
    const GnssPosition position{record.latitude, record.longitude, point.z + FlatEarth::geoid - day.earth.rise};
    day.store({.record = point,
                  .origin = PointOrigin::measured(PointOrigin::OfGround),
                  .replace = true,
                  .position = position},
        records, truth);
    day.fitted.insert(point.name);
    if (slip == 0)
        return;
    QStringList lines;
    ASSERT_FALSE(readRawLines(day.project.rawFile(), lines));
    const bool isPosition = day.pick(2);
    const QString kind = isPosition ? "EP," : "GS,";
    qsizetype line = lines.size() - 1;
    while (!lines[line].startsWith(kind))
        --line;
    QStringList fields = lines[line].split(u',');
    QString &field = fields[2 + which];
    const bool isAngle = isPosition && which < 2;
    field = field.left(2)
        + QString::number(field.mid(2).toDouble() - (isAngle ? slip / 1e5 : slip), 'f', isAngle ? 11 : 4);
    day.correct({RawEdit::Replace, line, fields.join(u',')});
}

void applySiteFit(Day &day) { ASSERT_FALSE(day.project.Replay(ReplayMode::ReprocessPositions, &day.earth)); }

/// All that rests on GNSS moves along, and nothing else.
void raiseSite(Day &day)
{
    const double by = 0.1 * (1 + day.pick(9));
    day.earth.rise += by;
    applySiteFit(day);
    for (const QString &name : day.fitted)
        day.truth[name].z += by;
}

RawFiles filesOf(Day &day)
{
    RawFiles files;
    EXPECT_FALSE(files.read(day.project.rawFile()));
    return files;
}

/// And takes it back.
void adjust(Day &day)
{
    RawRecords records = day.project.rawFile().records();
    records.WriteComment("An adjustment");
    for (const auto &[name, place] : day.truth) {
        Pnt point(place.x + 1, place.y, place.z);
        point.name = name;
        if (day.pick(2) || name == day.corners[1])
            records.WriteAddPoint(point);
    }
    ASSERT_FALSE(day.project.Adjust(records));
    const RawFiles files = filesOf(day);
    Correction whole;
    for (qsizetype line = files.lines.size() - 1; !files.lines[line].startsWith("--An adjustment"); --line)
        if (isRecord(files.lines[line], "AP"))
            whole.given.emplace(line, QString());
    CTDSRaw &raw = day.project.rawFile();
    QString backup;
    ASSERT_FALSE(files.write(raw, ::correct(raw, files.lines, whole, &day.earth), {}, false, backup));
    ASSERT_FALSE(day.project.Replay(ReplayMode::RestoreState));
    ASSERT_FALSE(day.project.Replay(ReplayMode::RecomputeAll));
}

void typeWrongControl(Day &day)
{
    Pnt point = anyPlace(day);
    point.name = 'E' + QString::number(++day.names);
    const PntXYZ truth = point;
    point.x += day.pick(2);
    point.z -= 0.4; // which no wrong height can make up for
    day.wrongControl.insert(point.name);
    day.store({.record = point, .origin = PointOrigin::typed()}, day.project.rawFile().records(), truth);
}

void importOver(Day &day, const Pnt &point)
{
    QFile file(day.folder.filePath("right.csv"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(QString::asprintf("%s,%.4f,%.4f,%.4f,\n", qPrintable(point.name), point.y, point.x, point.z).toUtf8());
    file.close();
    CoordinateImport import(day.project.points(), day.project.job());
    ASSERT_FALSE(import.open(file.fileName()));
    ImportOptions options;
    options.layout.isNorthingFirst = options.replaces = true;
    CoordinateImport::Result result;
    ASSERT_FALSE(import.run(options, result));
}

/// The surveyor leaves those alone that were named.
void Day::hear(const Consequences &found)
{
    for (const QString &name : found.held + found.behind) {
        const Pnt wrong = project.points().pointRecord(name).value_or(Pnt());
        const PntXYZ &place = truth[name];
        const bool isWrong = std::hypot(wrong.x - place.x, wrong.y - place.y, wrong.z - place.z) > 0.02;
        EXPECT_TRUE(isWrong || !corrections.empty()) // a wrong height may make up for it
            << "a false alarm about " << qPrintable(name);
        named.insert(name);
        legs[name] = 2; // nobody stands there
    }
}

void correctRecord(Day &day, const Pnt &right)
{
    QStringList lines;
    ASSERT_FALSE(readRawLines(day.project.rawFile(), lines));
    const auto typed
        = std::ranges::find_if(lines, [&](const QString &line) { return line.startsWith("SP,PN" + right.name + ','); });
    ASSERT_NE(typed, lines.end());
    RawRecords record = day.project.rawFile().records();
    record.WriteStorePoint(right);
    RawEdit edit{RawEdit::Replace, typed - lines.begin(), QString::fromUtf8(record.lines()).section('\n', -2, -2)};
    const CTDSRaw &raw = day.project.rawFile();
    RawFiles files;
    ASSERT_FALSE(files.read(raw));
    const Consequences found = findConsequences(raw, correctedBy(raw, files, edit).change(), &day.earth);
    day.hear(found);
    const bool wasSetUp = day.isSetUp();
    day.correct(edit);
    EXPECT_EQ(found.ofSetup, wasSetUp && !day.isSetUp());
}

/// On the point's page.
void correctEntry(Day &day, const Pnt &right)
{
    CSvPnts &points = day.project.points();
    PointEntry entry(points, day.project.nextPointId());
    entry.begin(*points.pointRecord(right.name), PointOrigin::asBefore());
    static_cast<PntXYZ &>(entry.point) = right;
    const Consequences found = entry.consequencesOfMove(day.project.job());
    day.hear(found);
    entry.isMoveSettled = true;
    const bool wasSetUp = day.isSetUp();
    ASSERT_FALSE(points.AddOrReplacePoint(entry.toStore()));
    QCoreApplication::processEvents();
    EXPECT_EQ(found.ofSetup, wasSetUp && !day.isSetUp());
}

/// Of a station that is only too low.
void correctByBenchmark(Day &day)
{
    JobState &job = day.project.job();
    const QString mark = day.anyBacksight();
    RawRecords records = day.project.rawFile().records();
    writeBenchmark(records, {onFaceOne(day.sight(mark, day.pole)), day.instrument.typed, day.truth[mark].z, mark}, job);
    Consequences found;
    ASSERT_FALSE(findConsequences(day.project.rawFile(), records, nullptr, found));
    day.hear(found);
    ASSERT_FALSE(day.project.Adjust(records));
    EXPECT_TRUE(job.orientation.holds());
}

/// By the raw data file and a benchmark all follow, but for free stations. By other doors nothing does.
void correctControl(Day &day)
{
    if (day.wrongControl.empty())
        return;
    const QString name = day.wrongControl.extract(day.wrongControl.begin()).value();
    Pnt right(day.truth[name]);
    right.name = name;
    CSvPnts &points = day.project.points();
    const bool isLow = std::abs(points.pointRecord(name)->x - right.x) < 0.5;
    const bool hasHeights = !day.instrument.isWrong() && !day.pole.isWrong();
    if (name == day.station && isLow && hasHeights && day.pick(2))
        return correctByBenchmark(day);
    const int door = day.pick(4);
    if (door == 0) {
        correctRecord(day, right);
    } else if (door == 1) {
        correctEntry(day, right);
    } else {
        Consequences found;
        const QStringList lifted = isLow ? QStringList(name) : QStringList();
        ASSERT_FALSE(findConsequences(day.project.rawFile(), {name}, found, std::nullopt, lifted));
        day.hear(found);
        if (door == 2)
            ASSERT_FALSE(
                points.AddOrReplacePoint({.record = right, .origin = PointOrigin::asBefore(), .replace = true}));
        else
            importOver(day, right);
    }
    QCoreApplication::processEvents();
    const bool ends
        = (door > 0 && (day.control.contains(name) || day.station == name)) || day.named.contains(day.station);
    EXPECT_EQ(day.isSetUp(), !day.station.isEmpty() && !ends) << "door " << door;
    if (ends) {
        endSetup(points, day.project.job());
        day.station.clear();
        day.control.clear();
    }
}

/// The first thing that was measured with it; without lines when there is none.
HeightChange findHeight(const QStringList &lines, MeasuredHeight::Of of, double height)
{
    const bool isRover = of == MeasuredHeight::Antenna;
    const int field = isRover || of == MeasuredHeight::Target ? 2 : 1;
    QString heights;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (lines[line].startsWith(isRover ? "AH,DC2" : "LS,"))
            heights = lines[line];
        else if (isRecord(lines[line], {"EP", "BR", "SS", "TR", "SK", "RS", "RE"})
            && isRecord(lines[line], "EP") == isRover && !heights.isEmpty()
            && std::abs(numberIn(heights, field) - height) < 1e-6)
            return {of, height, {line}};
    }
    return {};
}

/// One after the other, as on the pages of their points.
void correctOnPages(Day &day, const QString &wrong, const QString &right)
{
    const auto of = wrong.startsWith("LS") ? MeasuredHeight::Instrument
        : wrong.startsWith("HR")           ? MeasuredHeight::Target
                                           : MeasuredHeight::Antenna;
    const auto valueOf = [](const QString &field) { return field.right(5).toDouble(); };
    day.typeRightly(wrong);
    while (!testing::Test::HasFatalFailure()) {
        HeightChange change = findHeight(filesOf(day).lines, of, valueOf(wrong));
        if (change.lines.empty())
            return;
        change.height = valueOf(right);
        changeHeight(day.project.rawFile(), change, &day.earth);
        ASSERT_FALSE(day.project.Replay(ReplayMode::RestoreState));
        ASSERT_FALSE(day.project.Replay(ReplayMode::RecomputeAll));
    }
}

void correctOne(Day &day)
{
    if (day.corrections.empty())
        return;
    const auto correction = std::next(day.corrections.begin(), day.pick(int(day.corrections.size())));
    const auto [wrong, right] = *correction;
    const QString last = day.project.rawFile().fileName();
    const QStringList files = day.filesWith(wrong);
    if (day.staysOpen && files != QStringList(last))
        return;
    day.corrections.erase(correction);
    for (const QString &file : files) {
        if (file != files.front() && !day.filesWith(wrong).contains(file))
            continue; // it was told again there
        if (file != day.project.rawFile().fileName())
            day.goOnWith(file);
        if (!wrong.startsWith(",BP") && (day.onPages.contains(wrong) || (!day.hasOrphans && day.pick(3))))
            correctOnPages(day, wrong, right);
        else
            day.correct(wrong, right);
    }
    if (last == day.project.rawFile().fileName())
        return;
    const std::map<QString, Pnt> places = day.places();
    day.goOnWith(last);
    ASSERT_FALSE(day.project.Replay(ReplayMode::RecomputeAll));
    for (const auto &[name, place] : day.places())
        EXPECT_TRUE(place.IsNear(places.at(name), 0.005)) << qPrintable(name) << " had not followed in the former file";
}

/// Something else is stored under the name of a point, and taken back.
void takeBack(Day &day)
{
    Pnt other(5, 6, 7);
    other.name = day.pick(3) == 0 && !day.freeNames.isEmpty()
        ? day.freeNames.back()
        : std::next(day.truth.begin(), day.pick(int(day.truth.size())))->first;
    ASSERT_FALSE(
        day.project.points().AddOrReplacePoint({.record = other, .origin = PointOrigin::asBefore(), .replace = true}));
    const bool hadOrphans = std::exchange(day.hasOrphans, true); // nobody sees the point's height meanwhile
    day.staysOpen = true;
    if (day.pick(2))
        correctOne(day);
    day.staysOpen = false;
    day.hasOrphans = hadOrphans;
    day.project.points().UndoLastPoint();
}

void correctAll(Day &day)
{
    while (!day.corrections.empty())
        correctOne(day);
    while (!day.wrongControl.empty() && !testing::Test::HasFatalFailure())
        correctControl(day);
}

void beginNewRawFile(Day &day)
{
    day.surveyor.review = [](ProjectFiles &files) {
        files.rawFile = freeName(files.place.folder, "Site.raw");
        files.startsNewRawFile = true;
    };
    ASSERT_TRUE(day.project.OnOpenDocument(day.place));
    day.surveyor.review = {};
}

/// A copy from before the last points.
void putBackOlderTable(Day &day)
{
    const QString table = day.place + "/Site.dbf", copy = day.folder.filePath("copy.dbf");
    QFile::remove(copy);
    ASSERT_TRUE(QFile::copy(table, copy));
    measureByGnss(day);
    shoot(day);
    day.project.OnCloseDocument();
    ASSERT_TRUE(QFile::remove(table) && QFile::copy(copy, table));
    ASSERT_TRUE(day.project.OnOpenDocument(day.place));
}

void changeScaleAndDirections(Day &day)
{
    UnitChoice units = day.project.units();
    units.directionType = day.pick(3);
    if (day.pick(2))
        units.scaleFactor = day.scale = 1 - day.pick(10) / 1e4;
    ASSERT_FALSE(day.project.changeBasis({.units = units}));
}

/// On another device, where new projects begin with other units. Perhaps only the records came along.
void goOnInACopy(Day &day)
{
    const std::map<QString, Pnt> before = day.places();
    const QString raw = QFileInfo(day.project.rawFile().fileName()).fileName();
    const bool isKilled = day.pick(2), hasRecordsOnly = day.pick(3) == 0 && raw == u"Site.raw";
    if (!isKilled)
        day.project.OnCloseDocument();
    const QString copy = day.folder.filePath("Device " + QString::number(++day.devices)) + "/Site";
    ASSERT_TRUE(QDir().mkpath(copy));
    for (const QFileInfo &file : QDir(day.place).entryInfoList(QDir::Files)) {
        if (!hasRecordsOnly || file.fileName() == raw)
            ASSERT_TRUE(QFile::copy(file.filePath(), copy + '/' + file.fileName()));
    }
    ASSERT_TRUE(!hasRecordsOnly || QFile(copy + "/Site.ini").open(QIODevice::WriteOnly));
    day.project.OnCloseDocument();
    day.place = copy;
    auto &defaults = day.settings.defaults;
    defaults.lengthUnit = day.pick(2) ? unit::Foot : unit::Metre;
    defaults.angleUnit = day.pick(2) ? unit::Gon : unit::Dms;
    defaults.directionType = day.pick(3);
    defaults.scaleFactor = 1.01;
    ASSERT_TRUE(day.project.OnOpenDocument(day.place));
    SCOPED_TRACE(hasRecordsOnly ? "records alone" : isKilled ? "copied while open" : "copied");
    EXPECT_EQ(day.project.points().GetCount(), int(before.size()));
    for (const auto &[name, point] : before)
        EXPECT_TRUE(point.IsNear(day.project.points().pointRecord(name).value_or(Pnt()), 0.005)) << qPrintable(name);
}

// ---- What must come of it

void Day::correct(RawEdit edit)
{
    edit.positions = std::make_shared<FlatEarth>(earth);
    QStringList lines;
    ASSERT_FALSE(applyRawEdit(project.rawFile(), edit, lines, true));
    ASSERT_FALSE(project.Replay(ReplayMode::RestoreState)); // the next shots rest on it
    ASSERT_FALSE(project.Replay(ReplayMode::RecomputeAll));
}

/// Raw data files of the project, in any order.
QStringList Day::filesWith(const QString &wrong)
{
    QStringList found;
    for (const QFileInfo &file : QDir(place).entryInfoList({"*.raw"}, QDir::Files)) {
        QStringList lines;
        EXPECT_FALSE(project.rawFile().readOther(file.filePath(), lines));
        const auto has = [&](const QString &record) { return !record.startsWith(u"--") && record.contains(wrong); };
        if (!file.fileName().contains("_bak") && std::ranges::any_of(lines, has))
            found.insert(pick(int(found.size()) + 1), file.filePath());
    }
    return found.isEmpty() ? QStringList(project.rawFile().fileName()) : found;
}

void Day::goOnWith(const QString &rawFile)
{
    surveyor.review = [&](ProjectFiles &files) { files.rawFile = rawFile; };
    ASSERT_TRUE(project.OnOpenDocument(place));
    surveyor.review = {};
}

/// From now on.
void Day::typeRightly(const QString &wrong)
{
    for (TypedHeight *height : {&instrument, &pole, &antenna})
        if (wrong.endsWith(field("", height->typed)))
            height->typed = height->truth;
}

void Day::correct(const QString &wrong, const QString &right)
{
    typeRightly(wrong);
    if (wrong == ",BP" + typedBacksight + ',')
        typedBacksight = backsight;
    // Where the pole went on to other stations, each has to be corrected for itself.
    int edits = 0;
    for (QStringList lines; !testing::Test::HasFatalFailure(); ++edits) {
        ASSERT_FALSE(readRawLines(project.rawFile(), lines));
        const auto line = std::ranges::find_if(
            lines, [&](const QString &record) { return !record.startsWith(u"--") && record.contains(wrong); });
        if (line == lines.end())
            return;
        ASSERT_FALSE(!wrong.contains("HR") && !wrong.contains("RA") && edits > 0)
            << "one edit reaches all that was measured from there";
        const bool isAntenna = line->startsWith(u"AH"); // which has its height twice
        const qsizetype letters = isAntenna ? wrong.lastIndexOf("RA") + 2 : 0;
        correct({RawEdit::Replace, line - lines.begin(),
            QString(*line).replace(wrong.sliced(letters), right.sliced(letters))});
    }
}

std::map<QString, Pnt> Day::places()
{
    std::map<QString, Pnt> places;
    for (const auto &[name, place] : truth)
        places[name] = project.points().pointRecord(name).value_or(Pnt());
    return places;
}

void Day::expectTruth(const char *when)
{
    SCOPED_TRACE(when);
    EXPECT_EQ(project.points().GetCount(), int(truth.size()));
    for (const auto &[name, expected] : truth) {
        if (named.contains(name))
            continue;
        const Pnt point = project.points().pointRecord(name).value_or(Pnt());
        EXPECT_NEAR(point.x, expected.x, 0.05) << qPrintable(name);
        EXPECT_NEAR(point.y, expected.y, 0.05) << qPrintable(name);
        EXPECT_NEAR(point.z, expected.z, 0.05) << qPrintable(name);
    }
}

const struct {
    void (*run)(Day &);
    int weight;
} actions[] = {{moveInstrument, 3}, {findStation, 1}, {orientAgain, 3}, {turnCircle, 1}, {takeOtherPole, 2},
    {shoot, 10}, {drawCorner, 3}, {sightWall, 2}, {measureInSets, 2}, {measureByGnss, 4}, {applySiteFit, 1},
    {raiseSite, 1}, {adjust, 1}, {correctOne, 3}, {typeWrongControl, 2}, {correctControl, 2}, {takeBack, 2},
    {deletePoint, 1}, {renamePoint, 1}, {swapNames, 2}, {beginNewRawFile, 1}, {putBackOlderTable, 1},
    {changeScaleAndDirections, 2}, {goOnInACopy, 1}};

TEST(CorrectedDay, EndsWithEveryPointInItsTruePlace)
{
    std::vector<int> weights;
    for (const auto &action : actions)
        weights.push_back(action.weight);
    std::discrete_distribution<std::size_t> anyAction(weights.begin(), weights.end());
    const RandomDays days(12, 40);
    for (int seed = days.first; seed < days.end && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        Day day(static_cast<unsigned>(seed));
        for (int step = 0; step < days.steps && !HasFailure(); ++step) {
            actions[anyAction(day.random)].run(day);
            QCoreApplication::processEvents();
        }
        correctAll(day);
        day.expectTruth("corrected");
        shoot(day);
        day.expectTruth("the next shot");
        ASSERT_TRUE(day.project.OnOpenDocument(day.place));
        day.expectTruth("reopened");
        applySiteFit(day);
        day.expectTruth("after the site fit");
        day.project.OnCloseDocument();
        ASSERT_TRUE(QFile::remove(day.place + "/Site.dbf"));
        ASSERT_TRUE(day.project.OnOpenDocument(day.place));
        day.expectTruth("rebuilt");
        if (HasFailure())
            ADD_FAILURE() << "day " << seed << ":\n" << qPrintable(filesOf(day).lines.join('\n'));
    }
}

/// The same point told again is still a record that can be corrected.
TEST(CorrectedDay, TheLastRecordOfAPointCanBeCorrected)
{
    const auto typeAgain = [](CSvPnts &points) {
        Pnt other(5, 6, 7);
        other.name = "5";
        ASSERT_FALSE(points.AddOrReplacePoint({.record = other, .origin = PointOrigin::asBefore(), .replace = true}));
    };
    const struct {
        const char *what;
        std::function<void(CSvPnts &)> change;
        QString name = "5";
    } cases[] = {
        {"typed", [](CSvPnts &) {}},
        {"taken back",
            [&](CSvPnts &points) {
                typeAgain(points);
                points.UndoLastPoint();
            }},
        {"another code",
            [](CSvPnts &points) {
                ASSERT_FALSE(points.EditPoints({"5"}, [](CgPointQM &point) { point.setCode("KERB"); }));
            }},
        {"renamed", [](CSvPnts &points) { ASSERT_FALSE(points.RenamePoint("5", "A")); }, "A"},
        {"another elevation, and back",
            [](CSvPnts &points) {
                for (const double elevation : {60, 50}) {
                    Pnt point = *points.pointRecord("5");
                    point.z = elevation;
                    ASSERT_FALSE(points.AddOrReplacePoint(
                        {.record = point, .origin = PointOrigin::asBefore(), .replace = true}));
                }
            }},
    };
    for (const bool isMeasured : {false, true}) {
        for (const auto &[what, change, name] : cases) {
            SCOPED_TRACE(std::string(what) + (isMeasured ? ", by GNSS" : ""));
            Day day(0);
            CSvPnts &points = day.project.points();
            Pnt point(1000, 2000, 50);
            point.name = "5";
            PointToStore stored{.record = point, .origin = PointOrigin::typed()};
            if (isMeasured)
                stored.position
                    = GnssPosition{FlatEarth::latitude(point), FlatEarth::longitude(point), point.z + FlatEarth::geoid};
            ASSERT_FALSE(points.AddOrReplacePoint(stored));
            change(points);
            const auto correctLast = [&](const QString &wrong, const QString &right) {
                QStringList lines;
                ASSERT_FALSE(readRawLines(day.project.rawFile(), lines));
                const auto last = std::find_if(lines.rbegin(), lines.rend(),
                    [&](const QString &line) { return line.contains(",PN" + name + ",N "); });
                ASSERT_NE(last, lines.rend());
                day.correct({RawEdit::Replace, lines.rend() - last - 1, QString(*last).replace(wrong, right)});
            };
            correctLast(",--", ",--OLD ");
            EXPECT_TRUE(points.pointRecord(name).value_or(Pnt()).code.startsWith("OLD"));
            correctLast("EL50.", "EL51.");
            EXPECT_NEAR(points.pointRecord(name).value_or(Pnt()).z, 51, 1e-6);
            correctLast("E 1000.", "E 1001.");
            EXPECT_NEAR(points.pointRecord(name).value_or(Pnt()).x, 1001, 1e-6);
        }
    }
}

} // namespace
