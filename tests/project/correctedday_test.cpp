// Days whose true result is known, on which some heights, places and backsights are entered wrongly. Once these are
// corrected, in any order, every point must be at its true place.
#include "coordsys/earthcentred.h"
#include "coordsys/gpsposition.h"
#include "foundation/geometry/cogocalc.h"
#include "instrument/readingrecords.h"
#include "job/jobstate.h"
#include "job/points/ellipsoidalheight.h"
#include "job/points/pointstore.h"
#include "job/raw/measuredheight.h"
#include "job/raw/recordline.h"
#include "job/resection.h"
#include "kit/geodesy/dictionary.h"
#include "project/baserecords.h"
#include "project/basischange.h"
#include "project/projectcoordsys.h"
#include "randomdays.h"
#include "silentsurveyor.h"
#include "survey/control/heightcorrection.h"
#include "survey/control/rawedit.h"
#include "survey/setup/setupcommit.h"

#include <QFile>
#include <QRegularExpression>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr double wrongBy = 0.5, farAway = 80;

GeodeticPosition raised(GeodeticPosition position, double by)
{
    position.height += by;
    return position;
}

/// A project, where its points really are, and the corrections that are still to be made.
struct CorrectedDay {
    explicit CorrectedDay(unsigned seed) : random(seed)
    {
        scale = settings.defaults.scaleFactor = seed % 2 ? 0.9996 : 1;
        settings.defaults.correction = seed % 3 == 0;
        project.setDictionary(&dictionary);
        EXPECT_TRUE(project.CreateProject(place));
        EXPECT_FALSE(coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        EXPECT_FALSE(project.changeBasis({.units = project.units()}));
    }

    int pick(int count) { return int(random() % unsigned(count)); }
    double between(double low, double high) { return low + (high - low) * pick(100001) / 1e5; }
    PntXYZ anywhere() { return {536387 + between(0, 400), 5455367 + between(0, 400), 500 + between(0, 15)}; }
    /// Returns the name of a point that lies far enough from `from`, or an empty text if there is none.
    QString anyPoint(const PntXYZ &from = {0, 0, 0})
    {
        QStringList names;
        for (const auto &[name, there] : truth)
            if (dist(from, there) > farAway)
                names << name;
        return names.isEmpty() ? QString() : names[pick(int(names.size()))];
    }
    GeodeticPosition ground(const PntXYZ &there) const { return coordSys.positions().toWgs84(there); }
    PntXYZ onGrid(const GeodeticPosition &position) const
    {
        return coordSys.positions().toProject(position.latitude, position.longitude, position.height).point;
    }
    /// Stores a new point that is really `there`, and returns its name.
    QString store(const Reading &reading, const PntXYZ &there, const PointOrigin &origin,
        const std::function<void(RawRecords &records, const Pnt &point)> &write)
    {
        Pnt point(reading.place);
        point.name = QString::number(truth.size() + 1);
        RawRecords records = project.rawFile().records();
        write(records, point);
        EXPECT_FALSE(points.AddOrReplacePoint(
            {.record = point, .origin = origin, .position = positionOf(reading, job.units)}, records));
        truth[point.name] = there;
        return point.name;
    }
    QStringList lines()
    {
        QStringList lines;
        EXPECT_FALSE(readRawLines(project.rawFile(), lines));
        return lines;
    }
    /// Corrects the height of a point's target or antenna, as the page for it does.
    void correctHeight(const QString &name, double height)
    {
        const MeasuredHeight known = findMeasuredHeights(project.rawFile(), {name}).value(name);
        ASSERT_GT(known.line, 0);
        const QStringList all = lines();
        ASSERT_FALSE(project.correct(withHeight(all, measuredIn(all, known.line - 1, known), height)));
    }

    // ---- The total station

    void standOn(const PntXYZ &place)
    {
        station = place;
        height = between(1.3, 1.7);
        circle = between(0, 360);
    }
    /// Returns the shot to a target 1.5 m above `mark`.
    Shot sight(const PntXYZ &mark) const
    {
        return shotReducedTo({dist(station, mark, scale), mark.z + 1.5 - station.z - height},
            {.horizontal = normang(azm(station, mark) - circle), .targetHeight = 1.5}, reductionRules(job));
    }
    /// Returns the line of the set-up with this shot to its backsight.
    qsizetype lineOfSetup(const QStringList &lines, const Shot &backsight)
    {
        const QString reading = project.rawFile().FormatAngle(backsight.horizontal);
        return lines.indexOf(QRegularExpression("^BK,.*,BC" + reading + '$'));
    }
    /// Returns the instrument height as it is entered in the set-up with this shot to its backsight.
    double enteredHeight(const Shot &backsight)
    {
        if (pick(4))
            return height;
        mistakes.push_back([this, backsight, right = height] {
            const QStringList all = lines();
            ASSERT_FALSE(project.correct(withHeight(all, measuredIn(all, lineOfSetup(all, backsight)), right)));
        });
        return height + wrongBy;
    }
    void setUp(const QString &on, const QString &backsight, const Shot &shot, double entered, bool isMean = false)
    {
        SetupRecord setup{.orientation = COrientate(&points)};
        setup.orientation.SetOccupiedPoint(on);
        setup.orientation.SetBacksightPoint(backsight);
        setup.orientation.instrumentHeight = entered;
        setup.orientation.backsightShot = shot;
        ComputeOrientationResult(setup, job);
        setup.storesTraversePoint = isMean && setup.isTraverseStation;
        const auto failure = activateSetup(setup, {}, points, job);
        ASSERT_FALSE(failure) << qPrintable(failure->text);
    }
    void setUpOnPoint()
    {
        const QString on = anyPoint();
        standOn(truth[on]);
        const QString backsight = anyPoint(station), other = anyPoint(station);
        const Shot shot = sight(truth[backsight]);
        setUp(on, pick(5) ? backsight : other, shot, enteredHeight(shot));
        if (job.orientation.GetBacksightPoint()->name == backsight)
            return;
        mistakes.push_back([this, shot, backsight] {
            const QStringList all = lines();
            const qsizetype setup = lineOfSetup(all, shot);
            QStringList fields = all[setup].split(u',');
            fields[2] = "BP" + backsight;
            ASSERT_FALSE(project.correct(editsOf(all, {.line = setup, .text = fields.join(u',')})));
        });
    }
    QString shootTo(const PntXYZ &there, bool isLeg)
    {
        const bool isWrong = pick(5) == 0;
        Shot shot = sight(there);
        shot.targetHeight += isWrong ? wrongBy : 0;
        const Reading reading{*reduceObservation(shot, job.orientation, reductionRules(job)), shot};
        const QString name = store(reading, there, PointOrigin::measuredAuxiliary(),
            [&](RawRecords &records, const Pnt &point) { writeReading(records, job, point, reading, isLeg); });
        if (isWrong)
            mistakes.push_back([this, name] { correctHeight(name, 1.5); });
        return name;
    }
    void shoot() { shootTo(anywhere(), false); }
    void measureLeg()
    {
        PntXYZ there = anywhere();
        while (dist(there, station) < farAway)
            there = anywhere();
        const QString start = job.orientation.GetOccupiedPoint()->name, name = shootTo(there, true);
        updateTraverseAfterLeg(points, job, name);
        standOn(there);
        const Shot back = sight(truth[start]);
        setUp(name, start, back, enteredHeight(back), pick(2));
    }
    void findStation()
    {
        const PntXYZ there = anywhere();
        const QString a = anyPoint(there), b = anyPoint(there);
        const double angle
            = a.isEmpty() || b.isEmpty() ? 0 : std::abs(difazm(azm(there, truth[a]), azm(there, truth[b])));
        if (angle < 30 || angle > 150)
            return;
        standOn(there);
        CResection resection;
        for (const QString &known : {a, b})
            resection.AddObservation(*points.pointRecord(known), sight(truth[known]));
        if (!resection.Compute(reductionRules(job))) // the places of the known points are too wrong
            return setUpOnPoint();
        const Shot back = resection.observations[0].shot;
        resection.instrumentHeight = enteredHeight(back);
        resection.Compute(reductionRules(job));
        const QString name = store({resection.GetStationPoint()}, there, PointOrigin::measuredAuxiliary(),
            [&](RawRecords &records, const Pnt &point) {
                resection.writeRecords(records, job.units);
                records.WriteStorePoint(point);
            });
        setUp(name, a, back, resection.instrumentHeight);
    }

    // ---- The receivers

    /// Starts a base on a point of the project, or on a new one that its receiver has averaged.
    void startBase()
    {
        const bool isAverage = pick(2);
        const QString on = isAverage ? QString() : anyPoint();
        const PntXYZ there = isAverage ? anywhere() : truth[on];
        const double right = between(1.3, 1.7), entered = pick(4) ? right : right + wrongBy;
        antenna = raised(ground(there), right);
        RecordedBase base{.antennaHeight = entered, .measuredHeight = entered, .point = on, .isAverage = isAverage};
        if (isAverage) {
            base.mark = raised(shifted(antenna, {between(-2, 2), between(-2, 2), between(-2, 2)}), -entered);
            base.point = QString::number(truth.size() + 1);
            const GnssReading mark{base.mark.latitude, base.mark.longitude, base.mark.height};
            store({.place = onGrid(base.mark), .gnss = mark}, there, PointOrigin::measuredAuxiliary(),
                [&](RawRecords &records, const Pnt &point) {
                    base.write(records);
                    records.WriteGnssPoint(point);
                });
        } else {
            const CgPointQM &point = *points.FindPoint(on);
            base.isOnGrid = !point.hasGeodetic();
            base.mark
                = base.isOnGrid ? ground(*points.pointRecord(on)) : geodeticOf(*points.positionOf(point), job.units);
            ASSERT_FALSE(BaseRecords(project).record(base));
        }
        sent = raised(base.mark, entered);
        const auto correct = [this, number = bases++](const std::function<void(RecordedBase & base)> &change) {
            std::vector<RecordedBase> all;
            ASSERT_FALSE(BaseRecords(project).bases(all));
            change(all[number]);
            ASSERT_FALSE(BaseRecords(project).record(all[number]));
        };
        if (entered != right)
            mistakes.push_back([=] { correct([=](RecordedBase &wrong) { wrong.correctHeight(right, right); }); });
        if (isAverage)
            mistakes.push_back([=, this] {
                correct([&](RecordedBase &wrong) {
                    std::tie(wrong.mark, wrong.isAverage) = std::pair(ground(there), false);
                });
            });
    }
    void receive()
    {
        const PntXYZ there = anywhere();
        const double entered = pick(5) ? 2 : 2 + wrongBy;
        const PntXYZ vector = difference(earthCentred(raised(ground(there), 2)), earthCentred(antenna));
        GeodeticPosition found = raised(shifted(sent, vector), -entered);
        GnssReading gnss;
        std::tie(gnss.record.latitude, gnss.record.longitude, gnss.record.height)
            = std::tie(found.latitude, found.longitude, found.height);
        gnss.record.antennaHeight = gnss.record.measuredAntennaHeight = entered;
        gnss.record.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK Fixed"};
        gnss.record.reference = GnssPointRecord::Reference{"1", sent.latitude, sent.longitude, sent.height, "RTCM3"};
        GnssBases known = points.ellipsoidal().bases(); // the rover shows its position from the corrected base
        found = shifted(found, known.shiftOf({known.findBase(sent)}));
        std::tie(gnss.latitude, gnss.longitude, gnss.height) = std::tie(found.latitude, found.longitude, found.height);
        const Reading reading{.place = onGrid(found), .gnss = gnss};
        const QString name = store(reading, there, PointOrigin::measuredAuxiliary(),
            [&](RawRecords &records, const Pnt &point) { writeReading(records, job, point, reading); });
        if (entered != 2)
            mistakes.push_back([this, name] { correctHeight(name, 2); });
    }

    void typeControl()
    {
        const PntXYZ there = anywhere();
        const bool isWrong = pick(3) == 0;
        PntXYZ typed = there;
        (pick(2) ? typed.x : typed.z) += isWrong ? wrongBy : 0;
        const QString name = store({typed}, there, PointOrigin::typed(),
            [](RawRecords &records, const Pnt &point) { records.WriteStorePoint(point); });
        if (isWrong)
            mistakes.push_back([this, name, there] {
                Pnt right(there);
                right.name = name;
                ASSERT_FALSE(project.correctPlaces({right}));
            });
    }
    void correctOne()
    {
        if (mistakes.empty())
            return;
        std::swap(mistakes[std::size_t(pick(int(mistakes.size())))], mistakes.back());
        const auto correct = std::move(mistakes.back());
        mistakes.pop_back();
        correct();
    }
    void reopen()
    {
        ASSERT_TRUE(project.OnOpenDocument(place));
        ASSERT_TRUE(coordSys.apply(CGPSPosition::Silently));
    }
    void expectTruth(const char *when)
    {
        for (const auto &[name, there] : truth) {
            const Pnt point = points.pointRecord(name).value_or(Pnt());
            EXPECT_TRUE(point.IsNear(there, 0.02))
                << when << ", point " << qPrintable(name) << " is off by " << point.x - there.x << ' '
                << point.y - there.y << ' ' << point.z - there.z;
        }
    }

    std::mt19937 random;
    QTemporaryDir folder;
    QString place = folder.filePath("Site");
    ProgramSettings settings;
    SilentSurveyor surveyor;
    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    CQuillmarkDoc project{settings, folder.filePath("settings.ini"), surveyor};
    ProjectCoordSys coordSys{project, positions, surveyor, [] {}};
    CSvPnts &points = project.points();
    JobState &job = project.job();

    std::map<QString, PntXYZ> truth;
    std::vector<std::function<void()>> mistakes;
    double scale = 1;
    PntXYZ station; // true place of the instrument's mark
    double height = 0, circle = 0; // of the instrument, and the azimuth in which its circle reads 0
    std::size_t bases = 0;
    GeodeticPosition antenna, sent; // the true position of the base's antenna, and the one that the base sends
};

TEST(CorrectedDay, IsRightOnceAllMistakesAreCorrected)
{
    const RandomDays days(40, 40);
    for (int seed = days.first; seed < days.end && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        CorrectedDay day{unsigned(seed)};
        for (int i = 0; i < 8; ++i)
            day.typeControl();
        day.setUpOnPoint();
        day.startBase();
        for (int step = 0; step < days.steps && !testing::Test::HasFailure(); ++step) {
            using Day = CorrectedDay;
            constexpr void (Day::*actions[])()
                = {&Day::typeControl, &Day::setUpOnPoint, &Day::findStation, &Day::measureLeg, &Day::shoot, &Day::shoot,
                    &Day::startBase, &Day::receive, &Day::receive, &Day::correctOne, &Day::reopen};
            (day.*actions[day.pick(std::size(actions))])();
        }
        while (!day.mistakes.empty())
            day.correctOne();
        day.expectTruth("corrected");
        day.project.OnCloseDocument();
        ASSERT_TRUE(QFile::remove(day.folder.filePath("Site/Site.dbf")));
        day.reopen();
        day.expectTruth("rebuilt");
    }
}

} // namespace
