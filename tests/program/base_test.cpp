#include "gnss/base/baseposition.h"
#include "gnss/ui/base/basedialogs.h"
#include "gnsscrew.h"
#include "project/basischange.h"
#include "radios/simulatedradios.h"
#include "scriptedcaster.h"
#include "uikit/ui/bars/readout.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/tapguard.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/lists/gridview.h"
#include "units/shownunits.h"

#include <QPlainTextEdit>

namespace {

/// Returns what a base on point 1 sends to its caster.
QByteArray streamOfKnownBase()
{
    std::mutex mutex;
    QByteArray stream;
    const ScriptedCaster caster([&](ScriptedCaster::Caller &caller) {
        if (!caller.readUntil().startsWith("SOURCE sesame ") || !caller.send("ICY 200 OK\r\n"))
            return;
        for (QByteArray more; !(more = caller.readUntil("\xD3")).isEmpty();) {
            const std::lock_guard lock(mutex);
            stream += more;
        }
    });
    GnssCrew base(InstrumentKind::GnssReference);
    base.localise();
    base.useCaster(SourceNtripServer, caster.port());
    base.connect();
    base.awaitPosition().picture("base-bar").tap("Measure");
    base.hand.at("Base on a known position").tap("Point");
    base.hand.at({}).type("1").press(Qt::Key_Return);
    base.hand.at("Base on a known position").picture("base-known").tap("Use");
    base.startBase();
    base.hand.until("the stream", [&] { return std::lock_guard(mutex), stream.size() > 100; });
    base.hand.then([&] { EXPECT_EQ(base.gnss.GetSolutionStatusText(), "Base"); });
    EXPECT_TRUE(base.program.run());
    EXPECT_TRUE(base.records().contains("BP,PN1,LA51.0"));

    EXPECT_FALSE(base.bench.project.Replay(ReplayMode::RecomputeAll));
    base.expectPoint("1", baseOnSite);
    EXPECT_FALSE(base.bench.points.FindPoint("1")->hasGeodetic()); // the base has not made it a measured point
    const std::lock_guard lock(mutex);
    return stream;
}

} // namespace

TEST(Base, OnAKnownPointItLetsASecondProgramMeasureOnTheSite)
{
    const QByteArray stream = streamOfKnownBase();
    ASSERT_FALSE(HasFailure());
    const ScriptedCaster caster([&stream](ScriptedCaster::Caller &caller) {
        if (caller.readUntil().startsWith("GET / "))
            caller.send("SOURCETABLE 200 OK\r\n\r\nSTR;HILL;Hill;MSM;1005\r\nENDSOURCETABLE\r\n");
        else
            for (caller.send("ICY 200 OK\r\n");
                 caller.send(stream.left(stream.lastIndexOf('\xD3'))) && caller.stay(100);) {
            }
    });
    GnssCrew rover(InstrumentKind::GnssRover);
    rover.receiver.with([](ReceiverWorld &world) {
        world.trueBaseAntenna = world.antenna();
        world.mark = roverMark;
    });
    rover.localise();
    rover.useCaster(SourceNtripClient, caster.port());
    rover.profile.Tolerance = 2; // the tolerances for RTK fixed
    rover.connect().at("Correction link");
    rover.hand.until("a position", [&] { return rover.gnss.GetSolutionStatus() > SOLUTION_NONE; }).tap("Connect");
    rover.hand.at("Mountpoint")
        .tap("Choose from the caster's list")
        .at("Mountpoints")
        .row("HILL")
        .tap("Use")
        .tap("Connect");
    rover.awaitPosition(SOLUTION_FIXED).tap("Measure").at("Measure").tap("Accept");
    rover.hand.at("New point").enter("Name", "7").tap("Store").at({});
    rover.hand.then([&] { rover.profile.Reference.ReferenceID = 999; });
    rover.hand.at("Reference station").see("station 999").tap("Correction link").at("Correction link");
    rover.hand.select("Reference station", "Any").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
    EXPECT_EQ(rover.profile.Reference.ReferenceID, -1);
    rover.expectPoint("7",
        {baseOnSite.x + (roverGrid.y - baseGrid.y) * feet, baseOnSite.y - (roverGrid.x - baseGrid.x) * feet,
            baseOnSite.z + 2 * feet});
}

TEST(Base, TypedCoordinatesAreCheckedAgainstTheReceiverAndStored)
{
    GnssCrew base(InstrumentKind::GnssReference);
    const QString page = "Base on a known position";
    base.localise();
    base.connect();
    base.awaitPosition().tap("Measure").at(page).select("Entry", "Grid");
    base.hand.enter("Northing", "13000").enter("Easting", "5000").enter("Elevation", "100").tap("Use");
    base.hand.see("0.915 km").press(Qt::Key_Return);
    base.hand.at(page).enter("Northing", "10000").tap("Use").see("Store the base position").tap("Store");
    base.hand.at("Base point").picture("base-point").enter("Name", "7").tap("Store");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    ASSERT_FALSE(base.bench.project.Replay(ReplayMode::RecomputeAll));
    base.expectPoint("7", baseOnSite);

    // A point that was moved keeps its measured position, which a base must not use.
    const GnssHost &host = base.bench.subjects.get<GnssTools>();
    const auto measured = base.bench.points.positionOf(*base.bench.points.FindPoint("7"));
    ASSERT_TRUE(measured);
    EXPECT_NEAR(measured->latitude, baseMark.latitude, 1e-8);
    const PntXYZ moved{baseOnSite.x, baseOnSite.y, baseOnSite.z + feet};
    const KnownPosition known = KnownPosition::ofPoint(host, moved, measured);
    EXPECT_NEAR(known.geodetic.height, baseMark.height + 1, 0.001);
    EXPECT_TRUE(known.isOnGrid) << "it must follow the next fit";
}

TEST(Base, ALatitudeIsNoBearing)
{
    GnssCrew base(InstrumentKind::GnssReference);
    base.program.newProject("Mill Lane 2", ProjectKind::Bearings);
    EXPECT_FALSE(base.bench.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    base.connect();
    base.awaitPosition().tap("Measure").at("Base on a known position").select("Entry", "Geodetic");
    double latitude = 0, longitude = 0;
    base.hand.enter("Latitude", "18.3030").enter("Longitude", "115.2130W").then([&] {
        for (const TypedField *field : base.bench.frame.pages().top()->findChildren<TypedField *>()) {
            if (field->accessibleName() == "Latitude")
                latitude = field->value().value_or(0);
            else if (field->accessibleName() == "Longitude")
                longitude = field->value().value_or(0);
        }
    });
    base.hand.tap("Cancel");
    ASSERT_TRUE(base.program.run());
    EXPECT_NEAR(latitude, 18 + 30.5 / 60, 1e-9);
    EXPECT_NEAR(longitude, -(115 + 21.5 / 60), 1e-9);
}

/// Checks that the rover's mark lies at this position of the site, 2 m above the base.
static void expectRover(const GnssCrew &base, double east, double north)
{
    const GnssHost &host = base.bench.subjects.get<GnssTools>();
    const PntXYZ there
        = KnownPosition::ofGeodetic(host, roverMark.latitude, roverMark.longitude, roverMark.height).place;
    EXPECT_NEAR(there.x, east, 0.003);
    EXPECT_NEAR(there.y, north, 0.003);
    EXPECT_NEAR(there.z, 90 + 2 * feet, 0.003);
}

// PROJ gives a grid scale of 0.99976217 there. The ground lies 1310 m above a sphere with a radius of 6383 km.
static constexpr double groundFactor = (1 + 1310 / 6383e3) / 0.99976217;

TEST(Base, ItsAverageIsStoredOrTiedToAKnownPoint)
{
    GnssCrew base(InstrumentKind::GnssReference);
    const QString page = "Base on an averaged position";
    base.localise();
    base.program.addPoint("3", {700, 800, 90});
    base.connect();
    base.awaitPosition().tap("Known base").at("Base position").tap("Averaged position");
    base.hand.at({}).tap("Measure").at(page).see("will not match").tap("Continue");
    base.hand.see("Epochs: ").tap("Use").see("Store the averaged").tap("Store");
    base.hand.at("Base point").enter("Name", "7").tap("Store");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    base.expectPoint("7", baseOnSite);

    base.hand.at({}).tap("Average").at("Base position").tap("Averaged, on a known point");
    base.hand.at({}).tap("Measure").at(page).see("Epochs: ").enter("Known point", "3").picture("base-average");
    base.hand.tap("Use")
        .see("is shifted")
        .tap("Continue")
        .at("Base point")
        .see("tied to")
        .enter("Name", "8")
        .tap("Store");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    base.program.reopenProject();
    base.expectPoint("8", {700, 800, 90});
    // East on the site is still north on the grid.
    const double toSite = feet * groundFactor;
    expectRover(base, 700 + (roverGrid.y - baseGrid.y) * toSite, 800 - (roverGrid.x - baseGrid.x) * toSite);
}

TEST(Base, TiedToAKnownPointItHasTheLengthsOfTheGround)
{
    for (const double scale : {1., 0.9996}) {
        GnssCrew base(InstrumentKind::GnssReference);
        UnitChoice units = base.bench.project.units();
        units.scaleFactor = scale;
        ASSERT_FALSE(base.bench.project.changeBasis({.units = units}));
        base.describeAntenna();
        base.program.addPoint("3", {700, 800, 90});
        base.connect();
        base.awaitPosition().tap("Known base").at("Base position").tap("Averaged, on a known point");
        base.hand.at({}).tap("Measure").at("Base on an averaged position").see("Epochs: ").enter("Known point", "3");
        base.hand.tap("Use").at("Base point").see("tied to").enter("Name", "8").tap("Store");
        base.startBase();
        ASSERT_TRUE(base.program.run());
        base.program.reopenProject();
        const double toSite = feet * groundFactor;
        expectRover(base, 700 + (roverGrid.x - baseGrid.x) * toSite, 800 + (roverGrid.y - baseGrid.y) * toSite);
    }
}

TEST(Base, CarriedOnItAveragesItsNewPlaceAndNotThePositionItWasGiven)
{
    for (const quint32 model : {aps3, oem4}) {
        GnssCrew base(InstrumentKind::GnssReference, model);
        const QString page = "Base on an averaged position";
        base.describeAntenna();
        base.program.addPoint("1", {baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet});
        base.connect();
        base.awaitPosition().tap("Measure").at("Base on a known position").tap("Point");
        base.hand.at({}).type("1").press(Qt::Key_Return).at("Base on a known position").tap("Use");
        base.startBase();
        base.hand.then([&] { base.receiver.with([](ReceiverWorld &world) { world.mark = roverMark; }); });
        base.hand.tap("Known base").at("Base position").tap("Averaged position").at({}).tap("Measure");
        base.hand.at(page).see("Epochs: ").tap("Use").see("Store the averaged").tap("Store");
        base.hand.at("Base point").enter("Name", "7").tap("Store");
        base.startBase();
        ASSERT_TRUE(base.program.run()) << model;
        base.program.reopenProject();
        base.expectPoint("7", {roverGrid.x * feet, roverGrid.y * feet, roverGrid.z * feet});
    }
}

namespace {

/// A base on its mark, which is point 1. Point 2 is the rover's mark, 89 m away.
struct KnownBase : GnssCrew {
    explicit KnownBase(quint32 model = aps3) : KnownBase(std::make_shared<Site>(model)) { }
    explicit KnownBase(const std::shared_ptr<Site> &site) : GnssCrew(InstrumentKind::GnssReference, site)
    {
        describeAntenna();
        if (bench.points.FindPoint("1"))
            return;
        program.addPoint("1", {baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet});
        program.addPoint("2", {roverGrid.x * feet, roverGrid.y * feet, roverGrid.z * feet});
    }
    SurveyorHand &usePoint(const QString &name)
    {
        hand.at("Base on a known position").tap("Point").at({}).type(name).press(Qt::Key_Return);
        return hand.at("Base on a known position").tap("Use");
    }
    void start()
    {
        connect();
        awaitPosition().tap("Measure");
        usePoint("1");
        startBase();
    }
    SurveyorHand &seeBar(const QString &word, Tone ground)
    {
        return hand.at({}).until("the bar to show " + word, [=, this] {
            for (StatusCell *cell : bench.frame.findChildren<StatusCell *>())
                if (cell->isVisible() && cell->accessibleName().startsWith("Position"))
                    return gnss.GetSolutionStatusText() == word && cell->cutText().isEmpty()
                        && cell->grab().toImage().pixelColor(cell->width() / 2, 2) == Theme::current().colour(ground);
            return false;
        });
    }
    SurveyorHand &seeSending() { return seeBar("Base", Tone::GoodSoft); }
    SurveyorHand &seeSilent() { return seeBar("Not sending", Tone::WarnSoft); }
    void raisePoint(double height)
    {
        Pnt corrected = *bench.points.pointRecord("1");
        corrected.z += height;
        ASSERT_FALSE(bench.points.AddOrReplacePoint(
            {.record = corrected, .origin = PointOrigin::correction(), .replace = true}));
    }
    /// Waits until the base reports a mark that is higher by `metres`.
    SurveyorHand &seeMarkRaised(double metres)
    {
        return hand.at({}).until("the mark " + QString::number(metres), [this, metres] {
            const ReceiverWorld world = receiver.world();
            return world.broadcast
                && std::abs(world.broadcast->antenna.height - world.antenna().height - metres) < 0.001;
        });
    }
    void expectTrueAntenna()
    {
        const ReceiverWorld world = receiver.world();
        ASSERT_TRUE(world.broadcast);
        EXPECT_LT(world.broadcast->antenna.metresTo(world.antenna()), 0.001);
    }
};

} // namespace

namespace {

/// Two mornings on two known points, KP3 at the base's mark and KP1 at the rover's. The averages are metres off.
struct Mornings : KnownBase {
    explicit Mornings(bool hasOwnCoordinates)
    {
        const double toSite = feet * groundFactor;
        if (hasOwnCoordinates)
            known = {PntXYZ{700, 800, 90},
                PntXYZ{700 + (roverGrid.x - baseGrid.x) * toSite, 800 + (roverGrid.y - baseGrid.y) * toSite,
                    90 + 2 * feet}};
        program.addPoint("KP3", known[0]);
        program.addPoint("KP1", known[1]);
    }
    /// Averages a wrong position on a known point, and starts the base there.
    void setUpOn(const char *point, const WorldPlace &mark, double metresNorth, double metresUp, bool isTied = false)
    {
        antenna = mark.raised(receiver.world().antenna().height - receiver.world().mark.height);
        receiver.with([&](ReceiverWorld &world) {
            world.mark = {mark.latitude + metresNorth / 111250, mark.longitude, mark.height + metresUp};
        });
        awaitPosition().tap("Measure").at("Base on an averaged position").see("Epochs: ").enter("Known point", point);
        hand.tap("Use");
        if (isTied)
            hand.at("Base point").see("tied to").enter("Name", "8").tap("Store");
        hand.at("Correction link").tap("Connect").at({});
        hand.until("a broadcast", [this] { return receiver.world().broadcast.has_value(); });
        ASSERT_TRUE(program.run());
    }
    /// Stores what a rover measures on this mark: it has the error of the position that the base sends.
    void measure(const QString &name, const WorldPlace &mark)
    {
        const WorldPlace sent = receiver.world().broadcast->antenna;
        std::array<double, 3> place = mark.earthCentred();
        for (std::size_t i = 0; i < 3; ++i)
            place[i] += sent.earthCentred()[i] - antenna.earthCentred()[i];
        const WorldPlace found = WorldPlace::of(place);
        GnssPointRecord epoch;
        std::tie(epoch.latitude, epoch.longitude, epoch.height)
            = std::tuple(found.latitude, found.longitude, found.height);
        epoch.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK fixed"};
        epoch.reference = GnssPointRecord::Reference{"1", sent.latitude, sent.longitude, sent.height, "RTCM3"};
        Pnt point(bench.coordSys.positions().toProject(found.latitude, found.longitude, found.height).point);
        point.name = name;
        RawRecords records = bench.project.rawFile().records();
        records.WriteGnssStatistics(point, 2 * feet, epoch);
        ASSERT_FALSE(bench.points.AddOrReplacePoint(
            {.record = point,
                .origin = PointOrigin::measured(PointOrigin::OnGround),
                .position = GnssPosition{found.latitude, found.longitude, found.height * feet}},
            records));
    }
    void expectUnmoved(const char *when)
    {
        SCOPED_TRACE(when);
        expectPoint("A20", known[1]);
        expectPoint("B20", known[0]);
    }
    /// Applies the fit, computed again if there are pairs.
    void applyFit()
    {
        hand.menu("Survey", "Fit to control").at("Fit to control");
        if (!bench.job.localizationPoints.empty()) {
            hand.tap("Point pairs").at("Point pairs").tap("Compute").at("*").press(Qt::Key_Return);
            hand.at("Point pairs").tap("Done").at("Fit to control");
        }
        hand.tap("Apply").see("stored GNSS points").tap("Convert").at("Fit to control").tap("Done").at("Menu");
        hand.tap("Map");
        ASSERT_TRUE(program.run());
    }

    std::array<PntXYZ, 2> known{PntXYZ{baseGrid.x * feet, baseGrid.y *feet, baseGrid.z *feet},
        PntXYZ{roverGrid.x * feet, roverGrid.y *feet, roverGrid.z *feet}};
    WorldPlace antenna; // the true position of the base's antenna
};

} // namespace

TEST(Base, StandsOnItsKnownPointWhateverItAverages)
{
    for (const bool hasOwnCoordinates : {false, true}) {
        SCOPED_TRACE(hasOwnCoordinates);
        Mornings base(hasOwnCoordinates);
        base.connect();
        base.awaitPosition().tap("Known base").at("Base position").tap("Averaged, on a known point").at({});
        base.setUpOn("KP3", baseMark, 1, 2, hasOwnCoordinates);
        base.measure("A20", roverMark);
        base.setUpOn("KP1", roverMark, -2, -1);
        base.measure("B20", baseMark);
        base.expectUnmoved("measured");
        base.applyFit();
        base.expectUnmoved("applied");
        EXPECT_FALSE(base.bench.project.recompute());
        base.expectUnmoved("recomputed");
    }
}

TEST(Base, FollowsItsCorrectedPointWithoutAnotherFit)
{
    Mornings base(true);
    base.connect();
    base.awaitPosition().tap("Known base").at("Base position").tap("Averaged, on a known point").at({});
    base.setUpOn("KP3", baseMark, 1, 2, true);
    base.measure("A20", roverMark);
    Pnt corrected = base.bench.points.pointRecord("KP3").value();
    corrected.z += 0.5;
    ASSERT_FALSE(base.bench.project.correctPlaces({corrected}));
    EXPECT_FALSE(base.bench.project.recomputed().isTransformationOutdated);
    const PntXYZ raised{base.known[1].x, base.known[1].y, base.known[1].z + 0.5};
    base.expectPoint("A20", raised);
    base.applyFit();
    base.expectPoint("A20", raised);
}

TEST(Base, StandsOnItsKnownPointUnderACorrectedFitToo)
{
    constexpr double error = 0.12;
    Mornings base(false);
    base.program.addPoint("BM", {base.known[0].x, base.known[0].y, base.known[0].z + error});
    SiteFit fit(base.bench.project);
    ASSERT_FALSE(fit.storePair("BM", base.known[0], PairVertical));
    ASSERT_FALSE(fit.solve({}));
    ASSERT_FALSE(fit.recordParameters());
    base.connect();
    base.awaitPosition().tap("Known base").at("Base position").tap("Averaged, on a known point").at({});
    base.setUpOn("KP3", baseMark, 1, 2);
    base.measure("A20", roverMark);
    base.expectPoint("A20", base.known[1]);
    Pnt benchmark = base.bench.points.pointRecord("BM").value();
    benchmark.z -= error;
    ASSERT_FALSE(base.bench.project.correctPlaces({benchmark}));
    EXPECT_TRUE(base.bench.project.recomputed().isTransformationOutdated);
    base.applyFit();
    base.expectPoint("A20", base.known[1]);
    base.seeBar("Base", Tone::WarnSoft); // it still sends the position that it had under the old fit
    EXPECT_TRUE(base.program.run());
}

TEST(Base, OfAnotherProjectIsSetUpAgainInThisOne)
{
    KnownBase base;
    base.start();
    base.seeSending();
    ASSERT_TRUE(base.program.run());
    base.program.newProject("Next", ProjectKind::Awkward);
    ASSERT_FALSE(base.bench.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    base.program.addPoint("1", {baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet});
    base.seeBar("Base", Tone::WarnSoft).tap("Measure");
    base.usePoint("1");
    base.startBase();
    base.seeSending();
    ASSERT_TRUE(base.program.run());
    EXPECT_TRUE(base.records().contains("BP,PN1,"));
}

TEST(Base, IsCorrectedInTheRawData)
{
    KnownBase base;
    SurveyorHand &hand = base.hand;
    double height = 0;
    base.start();
    base.seeSending().menu("Survey", "Raw data file").at("Raw data file").then([&] {
        auto *grid = base.bench.frame.pages().top()->findChild<GridView *>();
        grid->selectRow(grid->model()->match(grid->model()->index(0, 0), Qt::DisplayRole, "BP,PN1,").value(0).row());
    });
    hand.tap("Edit").then([&] {
        auto *record = qobject_cast<QLineEdit *>(QApplication::focusWidget());
        QStringList fields = record->text().split(',');
        height = fields[4].mid(2).toDouble() + 1;
        fields[4] = "HT" + QString::number(height, 'f', 4);
        record->setText(fields.join(','));
    });
    hand.tap("Apply").see("backup").picture("base-raw").tap("Change").tap("Done").at("Menu").tap("Map").at({});
    base.hand.tap("Measure").at("Base on a known position").then([&] {
        const auto fields = base.bench.frame.pages().top()->findChildren<QLineEdit *>();
        EXPECT_TRUE(std::ranges::any_of(fields, [&](const QLineEdit *field) {
            return std::abs(
                       base.bench.units.RecallDistance(field->text(), 0, unit::Display, false).value_or(0) - height)
                < 0.001;
        })) << height;
    });
    base.hand.tap("Cancel");
    ASSERT_TRUE(base.program.run());
    EXPECT_EQ(base.records().count("BP,PN1,"), 2) << base.records().constData();
}

TEST(Base, ItsAntennaHeightIsCorrectedAtItsPoint)
{
    KnownBase base;
    base.start();
    ASSERT_TRUE(base.program.run());
    const auto baseOnPoint = [&base] {
        std::optional<RecordedBase> found;
        EXPECT_FALSE(BaseRecords(base.bench.project).findOn("1", found));
        return found.value_or(RecordedBase());
    };
    const RecordedBase before = baseOnPoint();
    const auto shown = [&base](double metres) {
        return withSpacedUnits(base.bench.units.FormatDistance(metres, false, unit::Metre));
    };
    const double raised = before.measuredHeight + base.bench.units.toMetres(1);
    base.seeSending().menu("Data", "Points").at("Points").row("1").tap("Edit").at("Edit point");
    base.hand.tap("Antenna height " + shown(before.measuredHeight)).at("Antenna height").picture("base-height");
    base.hand.enter("Antenna height", shown(raised)).tap("Correct");
    base.hand.at("Edit point").tap("Antenna height " + shown(raised)).at("Antenna height");
    base.hand.tap("Cancel").at("Edit point").tap("Cancel").at("Points").tap("Done").backToMap();
    ASSERT_TRUE(base.program.run());
    const RecordedBase now = baseOnPoint();
    EXPECT_NEAR(now.measuredHeight, raised, 1e-4);
    EXPECT_NEAR(now.antennaHeight - before.antennaHeight, raised - before.measuredHeight, 1e-4);
    EXPECT_EQ(base.records().count("BP,PN1,"), 2) << base.records().constData();
}

TEST(Base, AsksForItsAntennaWhereThatHasNoHeight)
{
    KnownBase base;
    base.profile.Antenna.AntHeight = 0;
    base.connect();
    base.awaitPosition().tap("Measure").at("Antenna").enter("Antenna height", "2 m").tap("Done");
    base.usePoint("1");
    base.startBase();
    ASSERT_TRUE(base.program.run());
}

// The receiver may have been left sending, or may have lost all its settings.
TEST(Base, ClaimsNothingUntilItWasStartedSinceItWasConnectedOrSwitchedOn)
{
    constexpr quint32 gps1200 = 0x100002;
    tapguard::setDelay(tapguard::defaultDelayMs);
    const auto site = std::make_shared<Site>(gps1200, SimulatedLine::Pty);
    site->receiver.with([](ReceiverWorld &world) { world.phaseCentre = 0.0855; }); // that of the AX1202
    KnownBase base(site);
    const auto startAgain = [&base] {
        base.seeBar("Base", Tone::WarnSoft).picture("base-uncertain").tap("Measure");
        base.usePoint("1");
        base.startBase();
        base.seeSending();
    };
    base.connect();
    startAgain();
    base.hand.then([&] { base.receiver.setBaud(300); });
    base.hand.until("silence", [&] { return !base.gnss.IsReceiverResponding(); }).then([&] {
        base.receiver.restart();
        base.receiver.setBaud(0);
    });
    startAgain();
    EXPECT_TRUE(base.program.run());
    tapguard::setDelay(20);
}

TEST(Base, SaysThatItIsSilentAfterAnAverageThatWasGivenUp)
{
    KnownBase base;
    base.start();
    base.hand.at({}).tap("Known base").at("Base position").tap("Averaged position").at({}).tap("Measure");
    base.hand.at("Base on an averaged position").see("Epochs: ").tap("Cancel");
    base.seeSilent().picture("base-silent").then([&] { EXPECT_FALSE(base.receiver.world().broadcast); });
    base.hand.tap("Tasks").at("GNSS tasks").tap("Correction link");
    base.startBase();
    base.seeSending();
    ASSERT_TRUE(base.program.run());
}

TEST(Base, SaysThatItIsSilentWhenAChangeHasClosedItsLink)
{
    KnownBase base;
    base.profile.CorrectionMsg = 2; // RTCM 3
    base.start();
    base.hand.tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").select("Format", "CMR");
    base.hand.tap("Done");
    base.seeSilent().tap("Tasks").at("GNSS tasks").tap("Correction link");
    base.startBase();
    base.seeSending().then([&] { base.expectTrueAntenna(); });
    ASSERT_TRUE(base.program.run());
}

TEST(Base, ItsRadioLimitsAndTerminalAreReachedFromTheMenus)
{
    SimulatedRadio radio(SimulatedRadio::PacificCrest);
    GnssCrew base(InstrumentKind::GnssReference);
    SurveyorHand &hand = base.hand;
    base.receiver.with([&](ReceiverWorld &world) { world.radio = std::bind_front(&SimulatedRadio::take, &radio); });
    base.profile.CorrectionMode = LinkRadio;
    base.profile.Radio.RadioModel = 0x800;
    base.profile.Tolerance = 2; // left by the rover from which the profile was copied
    base.connect();
    base.awaitPosition().tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").tap("Settings");
    hand.at("Digital UHF");
    base.chooseInRow("Channel", "5");
    hand.picture("radio").tap("Send").at("Correction link").then([&] {
        base.receiver.with([&](ReceiverWorld &) { EXPECT_EQ(radio.stored["chan"], 5); });
        EXPECT_EQ(base.gnss.DriverState().LinkState, LinkIsClosed);
    });
    hand.tap("Done");

    hand.at({}).tap("Tasks").at("GNSS tasks").tap("Receiver terminal");
    hand.at("Receiver terminal").type("getDataInOut, COM2").press(Qt::Key_Return).until("the answer", [&] {
        return base.program.app.frame().pages().top()->findChild<QPlainTextEdit *>()->toPlainText().contains("$R");
    });
    hand.picture("terminal").tap("Done").at({}).then([&] {
        base.receiver.with([](ReceiverWorld &w) { w.mark = roverMark; });
    });
    hand.until("positions again", [&] { return base.gnss.GetDataCopy()->Position.Geodetic.Latitude > 51.0894; });

    hand.tap("Tasks").at("GNSS tasks").tap("GNSS profile").at("GNSS profile").tap("Reference station");
    hand.at("Reference station").enter("Elevation mask", "90").press(Qt::Key_Return);
    hand.then([&] { base.program.app.frame().pages().top()->okButton()->click(); })
        .see("0 and 89")
        .press(Qt::Key_Return);
    hand.enter("Elevation mask", "13").then([&] { base.program.app.frame().pages().top()->okButton()->click(); });
    hand.at("GNSS profile").tap("Back").at({});
    hand.until("the new mask", [&] { return base.gnss.DriverState().ElevationMask == 13; });
    ASSERT_TRUE(base.program.run());
    EXPECT_EQ(base.profile.Tolerances[0].SVMask, 13);
}
