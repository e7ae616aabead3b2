// Tests changes of system, geoid, datum shift, units, scale and local transformation: on a disk that fails at any
// moment, and in any order after the first measurement.
#include "coordsys/gpsposition.h"
#include "coordsys/localtransformation.h"
#include "faultydisk.h"
#include "job/jobstate.h"
#include "kit/geodesy/definitiontext.h"
#include "kit/geodesy/dictionary.h"
#include "project/basischange.h"
#include "project/projectcoordsys.h"
#include "silentsurveyor.h"

#include <QDataStream>
#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <algorithm>

namespace {

const QString noGeoid = QStringLiteral("Ellipsoidal"), geoid = QStringLiteral("egm96.gtx");
constexpr GnssPosition mark{.latitude = 52.1, .longitude = 5.2, .height = 60};

struct Asked : SilentSurveyor {
    QStringList questions;
    bool says = true;
    QString refused = "nothing"; // questions with this text are answered with no in any case
    bool confirmAction(const QString &, const QString &question, Answers) override
    {
        questions << question;
        return says && !question.contains(refused);
    }
};

struct Site {
    explicit Site(const QTemporaryDir &home) : home(home)
    {
        EXPECT_FALSE(positions.SetMappingFolder(home.path()));
        project.setDictionary(&dictionary);
    }

    bool open() { return project.OnOpenDocument(home.filePath("Site")) && coordSys.apply(CGPSPosition::Silently); }
    PntXYZ place() { return coordSys.positions().toProject(mark.latitude, mark.longitude, mark.height).point; }
    Pnt measure(const QString &name)
    {
        Pnt point(place());
        point.name = name;
        GnssPointRecord epoch;
        epoch.latitude = mark.latitude, epoch.longitude = mark.longitude, epoch.height = mark.height;
        RawRecords records = project.rawFile().records();
        records.WriteGnssStatistics(point, 2, epoch);
        EXPECT_FALSE(project.points().AddOrReplacePoint({.record = point,
                                                            .origin = PointOrigin::measured(PointOrigin::OnGround),
                                                            .replace = true,
                                                            .position = mark},
            records));
        return point;
    }
    /// Returns all settings on which coordinates depend, and the coordinates that the mark gets from them.
    std::string state()
    {
        const UnitChoice units = project.units();
        const PntXYZ at = place();
        const auto grid = coordSys.positionsOnGrid().toProject(mark.latitude, mark.longitude, mark.height).point;
        for (const structPntPairs &pair : project.job().localizationPoints)
            EXPECT_TRUE(Pnt(grid).IsNear({pair.sourceEast, pair.sourceNorth, pair.sourceElevation}, 1e-3))
                << "a fit would be computed in another grid";
        return QStringLiteral("%1 %2 %3 scale %4 directions %5, mark at %6 %7 %8")
            .arg(project.system().systemKey, project.system().geoidName, project.system().datumShift)
            .arg(units.scaleFactor)
            .arg(units.directionType)
            .arg(at.x, 0, 'f', 4)
            .arg(at.y, 0, 'f', 4)
            .arg(at.z, 0, 'f', 4)
            .toStdString();
    }

    const QTemporaryDir &home;
    ProgramSettings settings;
    Asked surveyor;
    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    CQuillmarkDoc project{settings, home.filePath("settings.ini"), surveyor};
    ProjectCoordSys coordSys{project, positions, surveyor, [] {}};
};

struct Change {
    const char *name;
    std::function<std::optional<Failure>(Site &)> make;
};

const std::vector<Change> changes{
    {"system",
        [](Site &s) {
            return s.coordSys.ChangeProjectSystem({"AMERSFOORT.RD-NEW", s.project.system().geoidName, {}});
        }},
    {"geoid",
        [](Site &s) {
            return s.coordSys.ChangeProjectSystem({s.project.system().systemKey, geoid, s.project.system().datumShift});
        }},
    {"scale and directions",
        [](Site &s) {
            UnitChoice units = s.project.units();
            units.scaleFactor = 0.9996;
            units.directionType = SouthAzimuth;
            return s.project.changeBasis({.units = units});
        }},
    {"fit",
        [](Site &s) { return s.project.changeBasis({.fit = LocalTransformation{.shiftEast = 3, .heightShift = 1}}); }}};

struct Basis : testing::Test {
    QTemporaryDir home;

    Basis()
    {
        EXPECT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", home.filePath(geoid)));
        begin();
    }
    /// Creates a project on an old datum, with one measured point.
    void begin()
    {
        QDir(home.filePath("Site")).removeRecursively();
        Site site(home);
        ASSERT_TRUE(site.project.CreateProject(home.filePath("Site"))) << qPrintable(site.surveyor.messages.join('\n'));
        ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"ED50.UTM-31N", noGeoid, {}}));
        ASSERT_TRUE(site.coordSys.ensureDatumShift({mark.latitude, mark.longitude}));
        site.measure("1");
        const PntXYZ source = site.place();
        structPntPairs pair;
        pair.point.name = "1";
        pair.sourceEast = source.x, pair.sourceNorth = source.y, pair.sourceElevation = source.z;
        site.project.job().localizationPoints = {pair};
        RawRecords records = site.project.rawFile().records();
        records.WriteControlPoint(pair);
        records.WriteReferencePoint(pair);
        ASSERT_FALSE(site.project.rawFile().Append(records));
    }
};

TEST_F(Basis, IsInForceOnlyWhenItIsRecorded)
{
    for (const Change &change : changes) {
        for (const bool fillsForGood : {false, true}) {
            bool hasFailed = true;
            for (int failing = 0; hasFailed; ++failing) {
                SCOPED_TRACE(std::string(change.name) + ", call " + std::to_string(failing));
                begin();
                Site site(home);
                ASSERT_TRUE(site.open());
                const std::string before = site.state();
                hasFailed = false;
                std::optional<Failure> failure;
                {
                    int call = 0;
                    const FaultyDisk disk([&] {
                        const bool fails = fillsForGood ? call >= failing : call == failing;
                        ++call;
                        hasFailed |= fails;
                        return !fails;
                    });
                    failure = change.make(site);
                }
                const std::string live = site.state();
                EXPECT_EQ(live == before, failure.has_value());
                ASSERT_FALSE(site.project.Replay(ReplayMode::RestoreState));
                EXPECT_EQ(site.state(), live) << "read again";
                const Pnt again = site.measure("2");
                site.project.OnCloseDocument();
                ASSERT_TRUE(site.open()) << qPrintable(site.surveyor.messages.join('\n'));
                EXPECT_EQ(site.state(), live) << "reopened";
                ASSERT_FALSE(site.project.Replay(ReplayMode::RecomputeAll));
                EXPECT_EQ(site.state(), live) << "recomputed";
                EXPECT_TRUE(again.IsNear(*site.project.points().pointRecord("2"), 1e-4));
                if (HasFailure())
                    return;
            }
        }
    }
}

TEST_F(Basis, GivesAMarkOneCoordinateOrTheSurveyorIsTold)
{
    std::vector<int> order{0, 1, 2};
    do {
        begin();
        Site site(home);
        ASSERT_TRUE(site.open());
        Pnt stored = *site.project.points().pointRecord("1");
        for (const int each : order) {
            SCOPED_TRACE(changes[each].name);
            site.surveyor.messages.clear();
            ASSERT_FALSE(changes[each].make(site));
            const bool isSame = stored.IsNear(site.place(), 1e-4);
            EXPECT_TRUE(isSame || site.surveyor.messages.size() == 1);
            if (!isSame)
                stored = site.measure("1");
        }
    } while (std::ranges::next_permutation(order).found);
}

/// Defines a coordinate system of the surveyor's own, with this false easting.
void define(Site &site, int east)
{
    const QString text = QString("SITE:1 TM datum=0 p1=5 scale=1 a=6378137 b=6356752.3 east=%1 end").arg(east);
    ASSERT_TRUE(site.dictionary.store(geodesy::definitionFromText(text, "SITE:1").value()));
}

// The system may be edited for another project, replaced by an import, deleted, or be a different one on another
// device.
TEST_F(Basis, AUserDefinedSystemIsTheOneThatTheProjectBeganWith)
{
    std::string before;
    {
        Site site(home);
        define(site, 500000);
        ASSERT_TRUE(site.open());
        ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"SITE:1", noGeoid, {}}));
        site.measure("2");
        before = site.state();
    }
    for (const bool isDeleted : {false, true}) {
        for (const bool hasSettings : {true, false}) {
            SCOPED_TRACE(std::string(isDeleted ? "deleted" : "changed") + (hasSettings ? "" : ", settings lost"));
            Site site(home);
            define(site, 600000);
            ASSERT_TRUE(!isDeleted || site.dictionary.remove("SITE:1"));
            ASSERT_TRUE(hasSettings || QFile::resize(home.filePath("Site/Site.ini"), 0));
            ASSERT_TRUE(site.open()) << qPrintable(site.surveyor.messages.join('\n'));
            EXPECT_EQ(site.surveyor.messages.join('\n').contains("SITE:1 on this device differs"), !isDeleted);
            EXPECT_EQ(site.state(), before);
            ASSERT_FALSE(site.project.Replay(ReplayMode::RecomputeAll));
            EXPECT_EQ(site.state(), before) << "recomputed";
        }
    }
    Site site(home);
    define(site, 600000);
    ASSERT_TRUE(site.open());
    site.surveyor.messages.clear();
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"SITE:1", noGeoid, {}}));
    EXPECT_EQ(site.surveyor.messages.size(), 1) << "there are measured points";
    EXPECT_NE(site.state(), before);
}

// Older records name only the system, without its datum shift.
TEST_F(Basis, ADatumShiftThatOnlyTheSettingsHoldIsRecorded)
{
    for (const char *system : {"ED50.UTM-31N", "SITE:1"}) {
        SCOPED_TRACE(system);
        begin();
        {
            Site site(home);
            define(site, 500000);
            ASSERT_TRUE(site.open());
            ASSERT_FALSE(site.coordSys.ChangeProjectSystem({system, noGeoid, {}}));
        }
        QFile raw(home.filePath("Site/Site.raw"));
        ASSERT_TRUE(raw.open(QIODevice::ReadWrite));
        QByteArrayList lines = raw.readAll().split('\n');
        ASSERT_GT(lines.removeIf([](const QByteArray &line) { return line.contains("DatumShift"); }), 0);
        ASSERT_TRUE(raw.resize(0) && raw.seek(0) && raw.write(lines.join('\n')));
        raw.close();
        std::string before;
        for (const bool hasSettings : {true, false}) {
            ASSERT_TRUE(hasSettings || QFile::resize(home.filePath("Site/Site.ini"), 0));
            Site site(home);
            define(site, 600000);
            ASSERT_TRUE(site.open());
            if (hasSettings)
                before = site.state();
            EXPECT_EQ(site.state(), before);
            EXPECT_EQ(site.surveyor.messages.join('\n').contains("on this device differs"), system[0] == 'S');
        }
    }
}

// If only the geoid changes, only the heights of the fit end.
TEST_F(Basis, AFitEndsWithItsSystemAndThePairsStay)
{
    const LocalTransformation fit{.shiftEast = 3, .scale = 1.0004, .heightShift = 1, .northSlope = 1e-4};
    const LocalTransformation plan{.shiftEast = 3, .scale = 1.0004};
    const struct {
        ProjectSystem next;
        LocalTransformation rest;
        const char *messages;
    } rows[] = {
        {{"ED50.UTM-31N", geoid, {}}, plan, "no longer applies to heights"},
        {{"UTM84-31N", noGeoid, {}}, {}, "fit to control no longer applies."},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.messages);
        begin();
        Site site(home);
        ASSERT_TRUE(site.open());
        ASSERT_FALSE(site.project.changeBasis({.fit = fit}));
        ProjectSystem next = row.next;
        if (next.systemKey == site.project.system().systemKey)
            next.datumShift = site.project.system().datumShift;
        site.surveyor.messages.clear();
        ASSERT_FALSE(site.coordSys.ChangeProjectSystem(next));
        EXPECT_TRUE(site.surveyor.messages.join(' ').contains(row.messages));
        EXPECT_EQ(site.project.job().station.localization, row.rest);
        EXPECT_EQ(site.project.job().localizationPoints.size(), 1u);
        const std::string before = site.state();
        site.project.OnCloseDocument();
        ASSERT_TRUE(site.open());
        EXPECT_EQ(site.state(), before);
        EXPECT_EQ(site.project.job().station.localization, row.rest) << "reopened";
    }
}

// The expected factor comes from the series of the transverse Mercator projection, and from the height of 60 m.
TEST_F(Basis, TellsTheScaleThatTheProjectLacks)
{
    Site site(home);
    ASSERT_TRUE(site.open());
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM84-31N", noGeoid, {}}));
    EXPECT_NEAR(site.coordSys.scaleAt(site.place()), 0.99986935, 1e-8);
    const PntXYZ boundaryMark{site.place().x, site.place().y};
    EXPECT_FALSE(isDefined(boundaryMark.z));
    site.measure("1");
    EXPECT_NEAR(site.coordSys.scaleAt(boundaryMark), 0.99986935, 1e-7) << "the height is that of a point nearby";
    EXPECT_TRUE(site.coordSys.GetScaleRemark(site.project.system()).contains("0.013"));
    EXPECT_TRUE(site.coordSys.scaleExample().contains("999.869")) << qPrintable(site.coordSys.scaleExample());
    ASSERT_FALSE(site.project.changeBasis({.fit = LocalTransformation{.scale = 1 / 0.99986935}}));
    EXPECT_NEAR(site.coordSys.scaleAt(site.place()), 1, 1e-8);
    EXPECT_EQ(site.coordSys.GetScaleRemark(site.project.system()), "") << "the fit gives ground lengths";
    EXPECT_NE(site.coordSys.GetScaleRemark({"AMERSFOORT.RD-NEW", noGeoid, {}}), "") << "and ends with its system";
}

// The Swiss grid lies on the ellipsoid of Bessel. By the parameters of CH1903+ to WGS 84 (1), the height above it is 50
// m less than above that of WGS 84.
TEST_F(Basis, TheScaleInAnOldDatumIsThatOfItsOwnEllipsoid)
{
    Site site(home);
    ASSERT_TRUE(site.project.CreateProject(home.filePath("Berne")));
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"CH1903P.LV95", geoid, {}}));
    EXPECT_NEAR(site.coordSys.scaleAt({2600000, 1200000, 2380.616}), 0.99962706, 2e-8);
}

// Azimuths that count from south still do so after a system has turned the axes, so their type changes. The direction
// of the set-up stays.
TEST_F(Basis, DirectionsKeepTheirNameWhereTheAxesTurn)
{
    Site site(home);
    ASSERT_TRUE(site.project.CreateProject(home.filePath("Cape")));
    const auto type = [&] { return site.project.units().directionType; };
    UnitChoice units = site.project.units();
    units.directionType = SouthAzimuth;
    ASSERT_FALSE(site.project.changeBasis({.units = units}));
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"CAPE.LO29", noGeoid, {}}));
    EXPECT_EQ(type(), NorthAzimuth) << "the coordinates give it";
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"HART94.LO29", noGeoid, {}}));
    EXPECT_EQ(type(), NorthAzimuth);
    site.project.OnCloseDocument();
    ASSERT_TRUE(site.project.OnOpenDocument(home.filePath("Cape")) && site.coordSys.apply(CGPSPosition::Silently));
    EXPECT_EQ(type(), NorthAzimuth);
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM84-31N", noGeoid, {}}));
    EXPECT_EQ(type(), SouthAzimuth);
    // Without a system, the surveyor turns the map himself. A system with such axes then changes nothing more.
    ASSERT_TRUE(site.project.CreateProject(home.filePath("Plan")));
    site.coordSys.SetMapRotation(180);
    const int turned = type();
    EXPECT_EQ(turned, SouthAzimuth) << "from north";
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"CAPE.LO29", noGeoid, {}}));
    EXPECT_EQ(type(), turned);
}

/// Writes a geoid grid of a region in America, with negative heights.
void writeGeoidOfElsewhere(const QString &path)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    QDataStream out(&file);
    out << 50.0 << -120.0 << 1.0 << 1.0 << qint32(5) << qint32(5); // south, west, steps, rows and columns
    out.setFloatingPointPrecision(QDataStream::SinglePrecision);
    for (int i = 0; i < 25; ++i)
        out << -20.0f;
}

TEST_F(Basis, PointPairsAreLostOnlyByTheSurveyorsWord)
{
    writeGeoidOfElsewhere(home.filePath("elsewhere.gtx"));
    for (const bool isGeoidGone : {false, true}) {
        SCOPED_TRACE(isGeoidGone ? "the geoid's file is gone" : "the new geoid does not reach the site");
        Site site(home);
        EXPECT_EQ(site.open(), !isGeoidGone);
        const ProjectSystem before = site.project.system();
        const ProjectSystem next{before.systemKey, isGeoidGone ? noGeoid : "elsewhere.gtx", before.datumShift};
        const auto &pair = site.project.job().localizationPoints.front();
        const double elevation = pair.sourceElevation;
        site.surveyor.refused = "would lose";
        EXPECT_TRUE(site.coordSys.ChangeProjectSystem(next));
        EXPECT_EQ(site.surveyor.questions.size(), isGeoidGone ? 1 : 0) << "or it is refused";
        EXPECT_EQ(site.project.system(), before);
        EXPECT_EQ(pair.sourceElevation, elevation);
        if (isGeoidGone) {
            site.surveyor.refused = "nothing";
            EXPECT_FALSE(site.coordSys.ChangeProjectSystem(next));
            EXPECT_FALSE(isDefined(pair.sourceElevation)) << "it would be wrong by the geoid's height";
        } else {
            ASSERT_FALSE(site.coordSys.ChangeProjectSystem({before.systemKey, geoid, before.datumShift}));
            ASSERT_TRUE(QFile::remove(home.filePath(geoid)));
        }
    }
}

// The pairs are typed in the office, before any position could settle the datum shift.
TEST_F(Basis, PairsThatWereTypedOnAnOldDatumFollow)
{
    Site site(home);
    ASSERT_TRUE(site.project.CreateProject(home.filePath("Typed")));
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"ED50.UTM-31N", noGeoid, {}}));
    structPntPairs pair;
    pair.sourceEast = 650000, pair.sourceNorth = 5774000, pair.sourceElevation = 10;
    site.project.job().localizationPoints = {pair};
    const auto expectPair = [&](double east, double north, double elevation) {
        const auto &now = site.project.job().localizationPoints.front();
        EXPECT_TRUE(Pnt(now.sourceEast, now.sourceNorth, now.sourceElevation).IsNear({east, north, elevation}, 2e-3))
            << now.sourceEast << ' ' << now.sourceNorth << ' ' << now.sourceElevation;
    };
    // Choosing a country for the same grid does not move the pairs.
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"ED50.UTM-31N", noGeoid, {}}));
    expectPair(650000, 5774000, 10);
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM84-31N", noGeoid, {}}));
    expectPair(649907.1643, 5773789.8358, 10); // cct with the parameters of ED50 to WGS 84 (18)
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"ED50.UTM-31N", noGeoid, {}}));
    expectPair(650000, 5774000, 10);
}

TEST_F(Basis, ATypedPairTellsWhereTheSiteIs)
{
    Site site(home);
    auto &pairs = site.project.job().localizationPoints;
    const auto typePair = [&] {
        const PntXYZ at = site.coordSys.positionsOnGrid().toProject(mark.latitude, mark.longitude, mark.height).point;
        structPntPairs pair;
        pair.sourceEast = at.x, pair.sourceNorth = at.y, pair.sourceElevation = at.z;
        pairs = {newPair("2"), pair}; // nothing was measured for the first one yet
    };
    ASSERT_TRUE(site.project.CreateProject(home.filePath("Typed")));
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"UTM84-31N", noGeoid, {}}));
    typePair();
    ASSERT_FALSE(site.coordSys.ChangeProjectSystem({"ED50.UTM-31N", noGeoid, {}}));
    EXPECT_FALSE(site.project.system().datumShift.isEmpty());
    const double east = pairs[1].sourceEast;
    typePair();
    EXPECT_NEAR(pairs[1].sourceEast, east, 1e-3);
}

TEST_F(Basis, ASystemThatDoesNotReachThePairsIsRefused)
{
    Site site(home);
    ASSERT_TRUE(site.open());
    const std::string before = site.state();
    const auto failure = site.coordSys.ChangeProjectSystem({"DHDN.GK3-3", noGeoid, {}});
    ASSERT_TRUE(failure);
    EXPECT_TRUE(failure->text.contains("does not cover these point pairs: 1.")) << qPrintable(failure->text);
    EXPECT_EQ(site.state(), before);
    site.project.job().localizationPoints[0].sourceEast = undefined; // a pair without coordinates has nothing to lose
    EXPECT_FALSE(site.coordSys.ChangeProjectSystem({"DHDN.GK3-3", noGeoid, {}}));
}

} // namespace
