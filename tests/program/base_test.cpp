#include "gnss/base/baseposition.h"
#include "gnsscrew.h"
#include "kit/geodesy/dictionary.h"
#include "radios/simulatedradios.h"
#include "scriptedcaster.h"
#include "shell/mapcommands.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"

#include <QPlainTextEdit>

namespace {

/// What a base on point 1 sends to its caster.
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
    Crew base(InstrumentKind::GnssReference);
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
    EXPECT_FALSE(base.bench.points.FindPoint("1")->hasGeodetic()); // it has not become a measured point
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
    Crew rover(InstrumentKind::GnssRover);
    rover.receiver.with([](ReceiverWorld &world) {
        world.trueBaseAntenna = world.antenna();
        world.mark = roverMark;
    });
    rover.localise();
    rover.useCaster(SourceNtripClient, caster.port());
    rover.profile.Tolerance = 2; // RTK fixed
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
    rover.hand.at("Reference station").see("station 999").tap("Continue").at("Correction link").tap("Done").at({});
    ASSERT_TRUE(rover.program.run());
    rover.expectPoint("7",
        {baseOnSite.x + (roverGrid.y - baseGrid.y) * feet, baseOnSite.y - (roverGrid.x - baseGrid.x) * feet,
            baseOnSite.z + 2 * feet});
}

TEST(Base, TypedCoordinatesAreCheckedAgainstTheReceiverAndStored)
{
    Crew base(InstrumentKind::GnssReference);
    const QString page = "Base on a known position";
    base.localise();
    base.connect();
    base.awaitPosition().tap("Measure").at(page).select("Entry", "Grid");
    base.hand.enter("Northing", "13000").enter("Easting", "5000").enter("Elevation", "100").tap("Use");
    base.hand.see("0.915 km").press(Qt::Key_Return);
    base.hand.at(page).enter("Northing", "10000").enter("Elevation", "200").tap("Use").see("100.0").tap("Check");
    base.hand.at(page).enter("Elevation", "100").tap("Use").see("Store the base position").tap("Store");
    base.hand.at("Base point").picture("base-point").enter("Name", "7").tap("Store");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    ASSERT_FALSE(base.bench.project.Replay(ReplayMode::RecomputeAll));
    base.expectPoint("7", baseOnSite);

    // A point that was moved keeps its measured position, which a base must not believe.
    const GnssHost &host = base.bench.subjects.get<GnssTools>();
    const auto measured = base.bench.points.positionOf(*base.bench.points.FindPoint("7"));
    ASSERT_TRUE(measured);
    EXPECT_NEAR(measured->latitude, baseMark.latitude, 1e-8);
    const PntXYZ moved{baseOnSite.x, baseOnSite.y, baseOnSite.z + feet};
    EXPECT_NEAR(KnownPosition::ofPoint(host, moved, measured).geodetic.height, baseMark.height + 1, 0.001);
}

TEST(Base, ALatitudeIsNoBearing)
{
    Crew base(InstrumentKind::GnssReference);
    base.program.newProject("Mill Lane 2", Trial::Bearings);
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

TEST(Base, ItsAverageIsStoredOrTiedToAKnownPoint)
{
    Crew base(InstrumentKind::GnssReference);
    const QString page = "Base on an averaged position";
    base.localise();
    base.program.addPoint("3", {700, 800, 90});
    base.connect();
    base.awaitPosition().tap("Known").at("Base position").tap("Averaged position");
    base.hand.at({}).tap("Measure").at(page).see("will not fit").tap("Go on");
    base.hand.see("Epochs: ").tap("Use").see("Store the averaged").tap("Store");
    base.hand.at("Base point").enter("Name", "7").tap("Store");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    base.expectPoint("7", baseOnSite);

    base.hand.at({}).tap("Average").at("Base position").tap("Averaged, on a known point");
    base.hand.at({}).tap("Measure").at(page).see("is replaced").tap("Go on").see("is sending").tap("Go on");
    base.hand.see("Epochs: ").enter("Known point", "3").picture("base-average").tap("Use");
    base.hand.see("tied to").press(Qt::Key_Return).at("Base point").enter("Name", "8").tap("Store");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    base.program.reopenProject();
    base.expectPoint("8", {700, 800, 90});
    // PROJ gives the grid's scale there as 0.99976217; the ground lies 1310 m above a radius of 6383 km.
    const GnssHost &host = base.bench.subjects.get<GnssTools>();
    const PntXYZ there
        = KnownPosition::ofGeodetic(host, roverMark.latitude, roverMark.longitude, roverMark.height).place;
    const double toGround = feet / 0.99976217 * (1 + 1310 / 6383e3);
    EXPECT_NEAR(there.x, 700 + (roverGrid.x - baseGrid.x) * toGround, 0.003);
    EXPECT_NEAR(there.y, 800 + (roverGrid.y - baseGrid.y) * toGround, 0.003);
    EXPECT_NEAR(there.z, 90 + 2 * feet, 0.003);
}

TEST(Base, CarriedOnItAveragesItsNewPlaceAndNotThePositionItWasGiven)
{
    for (const quint32 model : {aps3, oem4}) {
        Crew base(InstrumentKind::GnssReference, model);
        const QString page = "Base on an averaged position";
        base.describeAntenna();
        base.program.addPoint("1", {baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet});
        base.connect();
        base.awaitPosition().tap("Measure").at("Base on a known position").tap("Point");
        base.hand.at({}).type("1").press(Qt::Key_Return).at("Base on a known position").tap("Use");
        base.startBase();
        base.hand.then([&] { base.receiver.with([](ReceiverWorld &world) { world.mark = roverMark; }); });
        base.hand.tap("Known").at("Base position").tap("Averaged position").at({}).tap("Measure");
        base.hand.at(page).see("is sending").tap("Go on");
        base.hand.at(page).see("Epochs: ").tap("Use").see("Store the averaged").tap("Store");
        base.hand.at("Base point").enter("Name", "7").tap("Store");
        base.startBase();
        ASSERT_TRUE(base.program.run()) << model;
        base.program.reopenProject();
        base.expectPoint("7", {roverGrid.x * feet, roverGrid.y * feet, roverGrid.z * feet});
    }
}

namespace {

/// A base on its mark, which is point 1. Point 2 is the rover's, 89 m away.
struct KnownBase : Crew {
    explicit KnownBase(quint32 model = aps3) : KnownBase(std::make_shared<Site>(model)) { }
    explicit KnownBase(const std::shared_ptr<Site> &site) : Crew(InstrumentKind::GnssReference, site)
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
    SurveyorHand &seeBar(const QString &word)
    {
        return hand.at({}).until(
            "the bar to show " + word, [this, word] { return gnss.GetSolutionStatusText() == word; });
    }
    void raisePoint(double height)
    {
        Pnt corrected = *bench.points.pointRecord("1");
        corrected.z += height;
        ASSERT_FALSE(
            bench.points.AddOrReplacePoint({.record = corrected, .origin = PointOrigin::asBefore(), .replace = true}));
    }
    /// Once the base tells it.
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

TEST(Base, IsStartedAgainWhenItsHeightIsCorrected)
{
    for (const quint32 model : {aps3, oem4}) {
        KnownBase base(model);
        base.start();
        base.seeBar("Base");
        base.hand.tap("Tasks").at("GNSS tasks").tap("GNSS profile").at("GNSS configuration").tap("Antenna");
        base.hand.at("Antenna").enter("Antenna height", "1.5 m").then([&] {
            base.receiver.with([](ReceiverWorld &world) { world.poleHeight = 1.5; });
        });
        base.hand.tap("Done").at("GNSS configuration").tap("Back").at({}).until("a broadcast", [&] {
            return base.receiver.world().broadcast.has_value();
        });
        base.seeBar("Base");
        ASSERT_TRUE(base.program.run()) << model;
        base.expectTrueAntenna();
        EXPECT_EQ(base.records().count("BP,PN1,"), 2) << base.records().constData();
        ASSERT_FALSE(base.bench.project.Replay(ReplayMode::RecomputeAll));
        base.expectPoint("1", {baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet});
    }
}

TEST(Base, IsStartedAgainWithAnotherAntenna)
{
    KnownBase base(propak);
    const auto carry = [&](double phaseCentre) {
        base.receiver.with([phaseCentre](ReceiverWorld &world) { world.phaseCentre = phaseCentre; });
    };
    carry(0.0905); // the GPS600LB
    base.start();
    base.seeBar("Base").tap("Tasks").at("GNSS tasks").tap("GNSS profile").at("GNSS configuration").tap("Antenna");
    base.hand.at("Antenna").select("Antenna", "User Defined").enter("Phase centre L1", "100").then([&] { carry(0.1); });
    base.hand.tap("Done").at("GNSS configuration").tap("Back");
    base.seeMarkRaised(0);
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
    EXPECT_TRUE(base.records().mid(base.records().lastIndexOf("--Antenna: ")).contains("RA6.890")); // 2.1 m
}

TEST(Base, FollowsItsPointWhenThatIsCorrected)
{
    for (const quint32 model : {aps3, oem4}) {
        KnownBase base(model);
        SurveyorHand &hand = base.hand;
        const PntXYZ place{baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet};
        const auto correct = [&](const QString &name, double metres) {
            hand.at("Points").row(name).tap("Edit").at("Edit point");
            hand.enter("Elevation", QString::number(place.z + metres * feet, 'f', 4)).tap("Store");
            return &hand;
        };
        const auto leavePoints = [&] { hand.at("Points").tap("Done").at("Menu").tap("Map").at({}); };
        const auto seeSent = [&](double metres) {
            hand.at("Points").until("the mark " + QString::number(metres), [&base, metres] {
                const ReceiverWorld world = base.receiver.world();
                const double misfit = world.broadcast ? world.broadcast->antenna.height - world.antenna().height : 99;
                return std::abs(misfit - metres) < 0.001;
            });
        };
        base.program.addPoint("3", {place.x, place.y, place.z - feet}); // a slip of 1 m
        base.connect();
        base.awaitPosition().tap("Measure");
        base.usePoint("3").at("Correction link").tap("Done");
        hand.at({}).menu("Data", "Points");
        correct("3", 0);
        leavePoints();
        hand.tap("Tasks").at("GNSS tasks").tap("Correction link");
        base.startBase();
        base.seeBar("Base");

        // While it runs, also under another name; then with a slip that no correction is.
        hand.at({}).menu("Data", "Points");
        correct("3", 0.5);
        seeSent(0.5);
        hand.then([&] { EXPECT_FALSE(base.bench.points.RenamePoint("3", "30")); });
        correct("30", 0);
        seeSent(0);
        correct("30", 500)->at("GNSS base").see("was moved by").picture("base-moved").tap("Keep");
        correct("30", 0);
        hand.at("Points").row("30").tap("Delete").at("*").tap("Delete");
        hand.at("GNSS base").see("was deleted or has lost").picture("base-without-point").tap("Keep");
        leavePoints();
        base.seeBar("Base");
        ASSERT_TRUE(base.program.run()) << model;
        base.expectTrueAntenna();
        EXPECT_EQ(base.records().count("BP,PN3,"), 3) << base.records().constData();
        EXPECT_EQ(base.records().count("BP,PN30,"), 1);
    }
}

TEST(Base, AsksWhenTheProjectPutsItsPointElsewhere)
{
    KnownBase base(oem4);
    SurveyorHand &hand = base.hand;
    base.start();
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
    const auto fitOffBy = [&](double metres) {
        SiteFit fit(base.bench.project);
        const double shift = metres * feet;
        for (const auto &[name, grid] : {std::pair("1", baseGrid), {"2", roverGrid}})
            EXPECT_FALSE(fit.storePair(name, {grid.x * feet + shift, grid.y * feet, grid.z * feet}, PairBoth));
        EXPECT_FALSE(fit.transformation().SolveFromPairs({}));
        EXPECT_FALSE(fit.recordParameters());
    };
    // What was measured from this base leaves residuals. To follow them would carry them into each new point.
    fitOffBy(0.03);
    hand.until("the change", [&] { return base.gnss.Base().isSending() && !base.gnss.Base().isOutdated(); });
    ASSERT_TRUE(base.program.run());
    base.expectTrueAntenna();
    fitOffBy(0.3);
    hand.at("GNSS base").see("local transformation").picture("base-elsewhere").tap("Keep").at({});
    ASSERT_TRUE(base.program.run());
    base.expectTrueAntenna();
}

TEST(Base, AsksAgainOnceItHasMovedFromWhereItWasKept)
{
    KnownBase base(oem4);
    SurveyorHand &hand = base.hand;
    base.start();
    base.seeBar("Base").then([&] { base.raisePoint(15 * feet); });
    hand.at("GNSS base").see("was moved by").tap("Keep").at({}).then([&] { base.raisePoint(-14 * feet); });
    base.seeMarkRaised(1);
    base.seeBar("Base").then([&] { base.raisePoint(14 * feet); });
    hand.at("GNSS base").see("was moved by").tap("Keep").at({});
    ASSERT_TRUE(base.program.run());
}

// It was stored with a latitude and a longitude, but these follow from what was typed.
TEST(Base, OnTypedCoordinatesFollowsTheTransformation)
{
    KnownBase base(oem4);
    const auto shown = [](double metres) { return QString::number(metres * feet, 'f', 4); };
    base.connect();
    base.hand.at({}).tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").tap("Connect");
    base.hand.see("Set up its position").press(Qt::Key_Return).tap("Done");
    base.awaitPosition().tap("Measure").at("Base on a known position").select("Entry", "Grid");
    base.hand.enter("Northing", shown(baseGrid.y)).enter("Easting", shown(baseGrid.x));
    base.hand.enter("Elevation", shown(baseGrid.z)).tap("Use").see("Store the base position").tap("Store");
    base.hand.at("Base point").enter("Name", "7").tap("Store");
    base.startBase();
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
    SiteFit fit(base.bench.project);
    for (const auto &[name, grid] : {std::pair("1", baseGrid), {"2", roverGrid}})
        EXPECT_FALSE(fit.storePair(name, {(grid.x + 1) * feet, grid.y * feet, grid.z * feet}, PairBoth));
    EXPECT_FALSE(fit.transformation().SolveFromPairs({}));
    EXPECT_FALSE(fit.recordParameters());
    base.hand.at("GNSS base").see("local transformation").tap("New position");
    base.hand.at({}).until("the new mark", [&] {
        const ReceiverWorld world = base.receiver.world();
        return world.broadcast && std::abs(world.broadcast->antenna.metresTo(world.antenna()) - 1) < 0.001;
    });
    ASSERT_TRUE(base.program.run());
}

TEST(Base, IsEndedWhenAnotherCoordinateSystemPutsItOnAnotherSite)
{
    KnownBase base(oem4);
    SurveyorHand &hand = base.hand;
    base.start();
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
    ASSERT_FALSE(base.bench.coordSys.ChangeProjectSystem({"UTM83-12", "Ellipsoidal", {}}));
    hand.at("GNSS base").see("coordinate system").tap("New position").see("km from").press(Qt::Key_Return);
    hand.see("no longer holds").press(Qt::Key_Return);
    base.seeBar("Silent");
    ASSERT_TRUE(base.program.run());
    EXPECT_FALSE(base.receiver.world().broadcast);
}

TEST(Base, StaysOnItsPointWhenItsHeightIsCorrectedInAnotherProject)
{
    KnownBase base(oem4);
    SurveyorHand &hand = base.hand;
    base.start();
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
    base.program.newProject("Next", Trial::Awkward);
    ASSERT_FALSE(base.bench.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    hand.tap("Tasks").at("GNSS tasks").tap("GNSS profile").at("GNSS configuration").tap("Antenna");
    hand.at("Antenna").enter("Antenna height", "1.5 m").then([&] {
        base.receiver.with([](ReceiverWorld &world) { world.poleHeight = 1.5; });
    });
    hand.tap("Done").at("GNSS configuration").tap("Back");
    base.seeMarkRaised(0);
    ASSERT_TRUE(base.program.run());
    EXPECT_FALSE(base.records().contains("BP,PN1,")); // that project has no such point
    base.program.openProject("Mill Lane");
    base.raisePoint(1);
    base.seeMarkRaised(1 / feet);
    ASSERT_TRUE(base.program.run());
    EXPECT_EQ(base.records().count("BP,PN1,"), 2) << base.records().constData();
}

TEST(Base, IsToldOfWhenItWasLeftRunningOnAPointThatIsCorrected)
{
    KnownBase base(oem4);
    base.start();
    base.seeBar("Base").then([&] { base.gnss.Disconnect(); });
    ASSERT_TRUE(base.program.run());
    Pnt corrected = *base.bench.points.pointRecord("1");
    corrected.z += 1;
    ASSERT_FALSE(
        base.bench.points.AddOrReplacePoint({.record = corrected, .origin = PointOrigin::asBefore(), .replace = true}));
    base.hand.at("GNSS base").see("changed by 1.000'").picture("base-left").press(Qt::Key_Return).at({});
    ASSERT_TRUE(base.program.run());
}

TEST(Base, IsToldOfWhenTheHeightIsCorrectedWhileItIsOutOfReach)
{
    KnownBase base(oem4);
    SurveyorHand &hand = base.hand;
    base.start();
    base.seeBar("Base").then([&] { base.receiver.pullCable(); });
    hand.at("GNSS receiver").see("was lost").press(Qt::Key_Return).at({}).then([&] {
        base.bench.subjects.get<InstrumentTools>().ChooseInstrument();
    });
    hand.at("Instrument").tap("GNSS base").tap("Edit").at("GNSS configuration");
    hand.tap("Antenna").at("Antenna").enter("Antenna height", "1.4 m").tap("Done").at("GNSS base");
    hand.see("off by 1.969'").press(Qt::Key_Return).at("GNSS configuration");
    hand.tap("Antenna").at("Antenna").enter("Antenna height", "2 m").tap("Done").at("GNSS configuration");
    hand.tap("Antenna").at("Antenna").enter("Antenna height", "1.5 m").tap("Done").at("GNSS base");
    hand.see("off by 1.640'").press(Qt::Key_Return).at("GNSS configuration");
    hand.tap("Back").at("Instrument").tap("Done").at({}).then([&] {
        base.receiver.with([](ReceiverWorld &world) { world.poleHeight = 1.5; });
    });
    base.connect();
    hand.at("GNSS base").see("on point 1 before").tap("Still there");
    base.seeMarkRaised(0);
    ASSERT_TRUE(base.program.run());
}

// A profile gets another name when its copy takes its place.
TEST(Base, IsKnownUnderTheCopyOfItsProfile)
{
    KnownBase base(oem4);
    SurveyorHand &hand = base.hand;
    base.start();
    base.seeBar("Base").then([&] { base.bench.subjects.get<InstrumentTools>().ChooseInstrument(); });
    hand.at("Instrument").tap("New").at("New profile").type("Hill").press(Qt::Key_Return).at("Instrument");
    hand.select("Profile", "Reference Sample").tap("Delete").at("*").tap("Delete").at("Instrument");
    hand.tap("Edit").at("GNSS configuration").tap("Antenna");
    hand.at("Antenna").enter("Antenna height", "1.5 m").tap("Done").at("GNSS base").see("off by 1.640'");
    hand.press(Qt::Key_Return).at("GNSS configuration").tap("Back").at("Instrument").tap("Done").at({}).then([&] {
        base.receiver.with([](ReceiverWorld &world) { world.poleHeight = 1.5; });
    });
    base.connect();
    hand.at("GNSS base").see("on point 1 before").tap("Still there");
    base.seeMarkRaised(0);
    ASSERT_TRUE(base.program.run());
}

TEST(Base, IsToldOfWhileARoverOfTheSameNameIsConnected)
{
    KnownBase base;
    base.start();
    base.seeBar("Base").then([&] { base.gnss.Disconnect(); });
    ASSERT_TRUE(base.program.run());
    const QString name = base.profile.GNSSProfile;
    base.gnss.Config.AddProfile(name, base.kind = InstrumentKind::GnssRover);
    base.connect().at("Correction link").tap("Done").at({});
    ASSERT_TRUE(base.program.run());
    base.raisePoint(1);
    base.hand.at("GNSS base").see("changed by 1.000'").press(Qt::Key_Return).at({});
    ASSERT_TRUE(base.program.run());
}

TEST(Base, FollowsItsPointOnceItIsConnectedAgain)
{
    for (const auto &[model, isPulled] : {std::pair(aps3, false), {oem4, false}, {aps3, true}, {oem4, true}}) {
        KnownBase base(model);
        base.start();
        base.seeBar("Base").then([&] { isPulled ? base.receiver.pullCable() : base.gnss.Disconnect(); });
        if (isPulled)
            base.hand.at("GNSS receiver").see("was lost").press(Qt::Key_Return).at({});
        ASSERT_TRUE(base.program.run());
        base.raisePoint(1);
        base.hand.at("GNSS base").see("changed by 1.000'").press(Qt::Key_Return).at({});
        base.connect();
        base.hand.at("GNSS base").see("on point 1 before").tap("Still there");
        base.seeMarkRaised(1 / feet);
        base.seeBar("Base");
        ASSERT_TRUE(base.program.run()) << model;
    }
}

// These are polled, so they answer again by themselves, as if nothing had happened. The second cannot be asked whether
// it still is a base.
TEST(Base, IsStartedAgainAfterItsReceiverWasSwitchedOffAndOn)
{
    constexpr quint32 proMark = 0x200001, oem3 = 0x800002;
    for (const quint32 model : {proMark, oem3}) {
        KnownBase base(std::make_shared<Site>(model, SimulatedLine::Pty));
        SurveyorHand &hand = base.hand;
        base.profile.Antenna.LeavesOutPhaseCentre = true;
        base.start();
        base.seeBar("Base").then([&] { base.receiver.setBaud(300); });
        base.seeBar("No receiver").then([&] { base.raisePoint(1); });
        hand.at("GNSS base").see("changed by 1.000'").press(Qt::Key_Return).at({}).then([&] {
            base.receiver.restart();
            base.receiver.with([](ReceiverWorld &world) { world.broadcast.reset(); });
            base.receiver.setBaud(0);
        });
        hand.at("GNSS base").see("did not answer for a while").picture("base-was-silent").then([&] {
            EXPECT_EQ(base.gnss.GetSolutionStatusText(), "Base?");
        });
        hand.press(Qt::Key_Return);
        hand.at("Correction link").tap("Connect").see("on point 1 before").tap("Still there");
        base.seeMarkRaised(1 / feet);
        base.seeBar("Base");
        ASSERT_TRUE(base.program.run()) << model;
    }
}

TEST(Base, TellsItsTrueHeightWhenItsReceiverWasSwitchedOffBeforeItWasSetUp)
{
    constexpr quint32 oem3 = 0x800002;
    KnownBase base(std::make_shared<Site>(oem3, SimulatedLine::Pty));
    base.profile.Antenna.LeavesOutPhaseCentre = true;
    base.connect();
    base.awaitPosition().then([&] { base.receiver.setBaud(300); });
    base.seeBar("No receiver").then([&] {
        base.receiver.restart();
        base.receiver.setBaud(0);
    });
    base.awaitPosition().tap("Measure");
    base.usePoint("1");
    base.startBase();
    ASSERT_TRUE(base.program.run());
}

TEST(Base, IsSetUpAgainWhenItsReceiverLacksTheLinkOfTheOneBefore)
{
    constexpr quint32 gps1200 = 0x100002;
    KnownBase base(gps1200);
    base.receiver.with([](ReceiverWorld &world) { world.phaseCentre = 0.0855; }); // of the AX1202
    base.start();
    base.seeBar("Base").then([&] { base.gnss.Disconnect(); });
    ASSERT_TRUE(base.program.run());
    base.raisePoint(1);
    base.hand.at("GNSS base").see("changed by 1.000'").press(Qt::Key_Return).at({}).then([&] {
        base.profile.CorrectionMode = LinkDevice;
    });
    base.connect();
    base.hand.at("GNSS base").see("Set it up again").press(Qt::Key_Return);
    base.seeBar("Silent");
    ASSERT_TRUE(base.program.run());
}

TEST(Base, ThatWasLeftRunningIsKnownToTheNextRunOfTheProgram)
{
    for (const quint32 model : {aps3, oem4}) {
        const auto site = std::make_shared<Site>(model);
        {
            KnownBase base(site);
            base.start();
            base.seeBar("Base");
            ASSERT_TRUE(base.program.run());
        }
        EXPECT_TRUE(site->receiver.world().broadcast);
        {
            KnownBase base(site);
            base.raisePoint(1);
            base.hand.at("GNSS base").see("changed by 1.000'").press(Qt::Key_Return).at({});
            ASSERT_TRUE(base.program.run()) << model;
        }
        KnownBase base(site);
        base.connect();
        base.hand.at("GNSS base").see("on point 1 before").tap("Still there");
        base.seeMarkRaised(1 / feet);
        base.seeBar("Base");
        ASSERT_TRUE(base.program.run()) << model;
    }
}

TEST(Base, IsAskedAboutUntilThereIsAnAnswer)
{
    const auto site = std::make_shared<Site>(oem4);
    {
        KnownBase base(site);
        base.start();
        base.seeBar("Base").then([&] { base.raisePoint(15 * feet); });
        base.hand.at("GNSS base").see("was moved by").then([&] { base.bench.frame.close(); });
        base.hand.see("was moved by").tap("Keep").at({});
        ASSERT_TRUE(base.program.run());
    }
}

TEST(Base, StartsWhereItsPointWasMovedWhileAQuestionStood)
{
    KnownBase base(oem4);
    SurveyorHand &hand = base.hand;
    base.start();
    base.seeBar("Base").then([&] { base.gnss.Disconnect(); });
    base.connect();
    base.seeBar("Base").then([&] {
        base.receiver.with([](ReceiverWorld &world) { world.mark.latitude += 0.001; }); // 111 m
    });
    hand.tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").tap("Disconnect").tap("Connect");
    hand.tap("Still there").see("another site").then([&] { base.raisePoint(1); }).tap("Use anyway");
    base.seeMarkRaised(1 / feet);
    ASSERT_TRUE(base.program.run());
}

TEST(Base, IsNotStartedUnaskedOnTheMarkOfYesterday)
{
    const auto site = std::make_shared<Site>(oem4);
    {
        KnownBase base(site);
        base.start();
        base.seeBar("Base");
        ASSERT_TRUE(base.program.run());
    }
    site->receiver.restart();
    site->receiver.with([](ReceiverWorld &world) { world.mark.latitude += 0.0002; }); // 22 m, which nothing else tells
    KnownBase base(site);
    base.connect();
    base.awaitPosition().tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").tap("Connect");
    base.hand.see("on point 1 before").picture("base-yesterday").tap("Set up again").tap("Connect");
    base.hand.see("Set up its position").press(Qt::Key_Return).at("Correction link").tap("Done").at({});
    ASSERT_TRUE(base.program.run());
    EXPECT_FALSE(site->receiver.world().broadcast);
}

TEST(Base, AsksAfterASmallChangeOfTheGeoid)
{
    KnownBase base(oem4);
    QFile geoid(base.bench.dictionary.folder() + "/flat.gtx");
    ASSERT_TRUE(geoid.open(QIODevice::WriteOnly));
    QDataStream out(&geoid);
    out << -90.0 << -180.0 << 90.0 << 90.0 << qint32(3) << qint32(4);
    out.setFloatingPointPrecision(QDataStream::SinglePrecision);
    for (int node = 0; node < 12; ++node)
        out << 0.03F;
    geoid.close();
    base.start();
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
    ASSERT_FALSE(base.bench.coordSys.ChangeProjectSystem({"UTM83-11", "flat.gtx", {}}));
    base.hand.at("GNSS base").see("coordinate system").tap("New position");
    base.seeMarkRaised(0.03);
    ASSERT_TRUE(base.program.run());
}

TEST(Base, IsCheckedBeforeItIsStartedAgainAfterItsConnectionEnded)
{
    KnownBase base(oem4);
    base.start();
    base.seeBar("Base").then([&] {
        base.gnss.Disconnect();
        base.receiver.with([](ReceiverWorld &world) { world.mark = roverMark; });
    });
    base.connect();
    base.hand.at({}).tap("Tasks").at("GNSS tasks").tap("GNSS profile").at("GNSS configuration").tap("Antenna");
    base.hand.at("Antenna").enter("Antenna height", "1.5 m").tap("Done");
    base.hand.at("GNSS base")
        .tap("Still there")
        .see("another site")
        .tap("Check")
        .see("Set it up again")
        .press(Qt::Key_Return);
    base.hand.at("GNSS configuration").tap("Back").at({});
    ASSERT_TRUE(base.program.run());
    EXPECT_FALSE(base.receiver.world().broadcast);
}

TEST(Base, IsAskedAboutWhenItsHeightIsZeroOrItsPositionAnotherSites)
{
    KnownBase base;
    base.profile.Antenna.AntHeight = 0;
    base.connect();
    base.awaitPosition().tap("Measure");
    base.usePoint("2").at("Antenna").enter("Antenna height", "2 m").tap("Done");
    base.hand.at("Base on a known position").tap("Use").see("another site").tap("Check");
    base.usePoint("1");
    base.startBase();

    // Carried on, it reports the position that it was given until it is asked to measure.
    base.hand.then([&] { base.receiver.with([](ReceiverWorld &world) { world.mark = roverMark; }); }).tap("Measure");
    base.usePoint("1").see("another site").tap("Check");
    base.usePoint("2");
    base.startBase();
    ASSERT_TRUE(base.program.run());
}

TEST(Base, OnAnAverageIsEndedWhenItsHeightIsCorrected)
{
    KnownBase base;
    base.connect();
    base.awaitPosition().tap("Known").at("Base position").tap("Averaged position").at({}).tap("Measure");
    base.hand.at("Base on an averaged position").see("Epochs: ").tap("Use").see("Store the averaged").tap("Skip");
    base.startBase();
    base.hand.tap("Tasks").at("GNSS tasks").tap("GNSS profile").at("GNSS configuration").tap("Antenna");
    base.hand.at("Antenna").enter("Antenna height", "1.5 m").tap("Done");
    base.hand.at("GNSS base").see("no longer fits the antenna").press(Qt::Key_Return);
    base.hand.at("GNSS configuration").tap("Back");
    base.seeBar("Silent");
    ASSERT_TRUE(base.program.run());
    EXPECT_FALSE(base.receiver.world().broadcast);
}

TEST(Base, StartsOnNothingThatWasReckonedWithAnotherHeight)
{
    KnownBase base;
    base.receiver.with([](ReceiverWorld &world) { world.poleHeight = 1.5; });
    const auto correctHeight = [&](const QString &height) {
        base.hand.at("Correction link").tap("Done").at({}).tap("Tasks").at("GNSS tasks").tap("GNSS profile");
        base.hand.at("GNSS configuration").tap("Antenna").at("Antenna").enter("Antenna height", height).tap("Done");
        base.hand.at("GNSS configuration").tap("Back").at({}).tap("Tasks").at("GNSS tasks").tap("Correction link");
    };
    base.connect();
    base.awaitPosition().tap("Known").at("Base position").tap("Averaged position").at({}).tap("Measure");
    base.hand.at("Base on an averaged position").see("Epochs: ").tap("Use").see("Store the averaged").tap("Skip");
    correctHeight("1.5 m");
    base.hand.at("Correction link").tap("Connect").see("no longer fit").press(Qt::Key_Return);
    base.hand.at("Correction link").tap("Done").at({}).tap("Average").at("Base position").tap("Known position");
    base.hand.at({}).then([&] { EXPECT_FALSE(base.receiver.world().broadcast); }).tap("Measure");
    base.hand.at("Base on a known position").tap("Antenna").at("Antenna").enter("Antenna height", "2 m").tap("Done");
    base.usePoint("1");
    correctHeight("1.5 m");
    base.startBase();
    ASSERT_TRUE(base.program.run());
    const QByteArray records = base.records();
    EXPECT_TRUE(records.mid(records.lastIndexOf("AH,")).startsWith("AH,DC1,MA4.921,")) << records.constData();
}

TEST(Base, SaysThatItIsSilentAfterAnAverageThatWasGivenUp)
{
    KnownBase base;
    base.start();
    base.hand.at({}).tap("Known").at("Base position").tap("Averaged position").at({}).tap("Measure");
    base.hand.at("Base on an averaged position").see("is sending").tap("Go on").see("Epochs: ").tap("Cancel");
    base.hand.at("GNSS base").see("no longer sends").picture("base-ended").tap("Start again");
    base.hand.at("Correction link").tap("Done");
    base.seeBar("Silent").picture("base-silent").then([&] { EXPECT_FALSE(base.receiver.world().broadcast); });
    base.hand.tap("Tasks").at("GNSS tasks").tap("Correction link");
    base.startBase();
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
}

TEST(Base, SaysThatItIsSilentWhenAChangeHasClosedItsLink)
{
    KnownBase base;
    base.profile.CorrectionMsg = 2; // RTCM 3
    base.start();
    base.hand.tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").select("Format", "CMR");
    base.hand.tap("Done").at("GNSS base").see("no longer sends").tap("Start again");
    base.seeBar("Base").then([&] { base.expectTrueAntenna(); });
    base.hand.tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").tap("Disconnect").tap("Done");
    base.seeBar("Silent"); // it was meant, so nothing is asked
    ASSERT_TRUE(base.program.run());
}

TEST(Base, IsNotSilencedUnaskedAfterItsConnectionEnded)
{
    KnownBase base(oem4);
    base.start();
    base.seeBar("Base").then([&] { base.gnss.Disconnect(); });
    base.connect();
    base.seeBar("Base").tap("Known").at("Base position").tap("Averaged position").at({}).tap("Measure");
    base.hand.at("Base on an averaged position").see("is sending").tap("Cancel");
    base.hand.at({}).then([&] { base.expectTrueAntenna(); });
    base.hand.tap("Tasks").at("GNSS tasks").tap("Correction link").at("Correction link").tap("Disconnect");
    base.hand.tap("Connect").tap("Still there").at({});
    base.seeMarkRaised(0);
    base.seeBar("Base");
    ASSERT_TRUE(base.program.run());
}

TEST(Base, ALogIsStartedStoppedAndDeletedButNotWhileItRuns)
{
    Crew base(InstrumentKind::GnssReference);
    SurveyorHand &hand = base.hand;
    const auto fileCount = [&] { return base.receiver.world().files.size(); };
    base.connect();
    base.awaitPosition().tap("Tasks").at("GNSS tasks").picture("base-tasks").tap("Raw data logging");
    hand.at("Raw data logging").enter("Name", "day 1").tap("Start").see("only letters").press(Qt::Key_Return);
    hand.enter("Name", "day1").tap("Start").until("a log", [&] { return fileCount() == 1; });
    base.awaitReceiver().picture("log").tap("Files");
    hand.at("Logged files").picture("log-files").tap("Delete All").see("Delete all logs").tap("Delete");
    hand.at("Raw data logging").see("Stop that first").press(Qt::Key_Return).at("Logged files");
    base.awaitReceiver().tap("Done");
    hand.at("Raw data logging").then([&] { base.receiver.failNext("Stream7, none", SimulatedReceiver::Refuse); });
    hand.tap("Stop").see("did not stop").press(Qt::Key_Return);
    base.awaitReceiver().then([&] { EXPECT_FALSE(base.records().contains("Logging Stopped")); }).tap("Stop");
    base.awaitReceiver().tap("Files");
    hand.at("Logged files").then([&] { EXPECT_EQ(fileCount(), 1); });
    hand.press(Qt::Key_Down).tap("Delete").see("Delete day1").tap("Delete");
    hand.until("no log", [&] { return fileCount() == 0; });
    base.awaitReceiver().tap("Done").at("Raw data logging").tap("Done").at({});
    ASSERT_TRUE(base.program.run());
    EXPECT_TRUE(base.records().contains("Logging Stopped: File=day1"));
}

TEST(Base, ItsRadioLimitsAndTerminalAreReachedFromTheMenus)
{
    SimulatedRadio radio(SimulatedRadio::PacificCrest);
    Crew base(InstrumentKind::GnssReference);
    SurveyorHand &hand = base.hand;
    base.receiver.with([&](ReceiverWorld &world) { world.radio = std::bind_front(&SimulatedRadio::take, &radio); });
    base.profile.CorrectionMode = LinkRadio;
    base.profile.Radio.RadioModel = 0x800;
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

    hand.tap("Tasks").at("GNSS tasks").tap("GNSS profile").at("GNSS configuration").tap("Reference station");
    hand.at("Reference station").enter("Elevation mask", "90").press(Qt::Key_Return);
    hand.then([&] { base.program.app.frame().pages().top()->okButton()->click(); })
        .see("0 and 89")
        .press(Qt::Key_Return);
    hand.enter("Elevation mask", "13").then([&] { base.program.app.frame().pages().top()->okButton()->click(); });
    hand.at("GNSS configuration").tap("Back").at({});
    ASSERT_TRUE(base.program.run());
    EXPECT_EQ(base.profile.Tolerances[0].SVMask, 13);
}

// It forgets from which point of its antenna it is to count heights.
TEST(Rover, MeasuresTheTrueHeightAfterItWasSwitchedOffAndOn)
{
    constexpr quint32 sr520 = 0x100010;
    Crew rover(InstrumentKind::GnssRover, std::make_shared<Site>(sr520, SimulatedLine::Pty));
    rover.receiver.with([](ReceiverWorld &world) { world.phaseCentre = 0.0618; }); // of the AT502
    rover.connect().at("Correction link").tap("Done");
    rover.awaitPosition().then([&] { rover.gnss.StartTask(g2tasks::setConstellations(0)); });
    rover.hand.until("GPS alone", [&] { return rover.gnss.DriverState().SelectedConstellations == 0; });
    rover.awaitPosition().then([&] { rover.receiver.setBaud(300); });
    rover.hand.until("silence", [&] { return !rover.gnss.IsReceiverResponding(); }).then([&] {
        rover.receiver.restart();
        rover.receiver.setBaud(0);
        QObject::connect(&rover.gnss, &G2::newData, &rover.bench.frame, [](const G2Data &data) {
            if (data.Position.SolutionType > SOLUTION_NONE) {
                EXPECT_NEAR(data.Position.Geodetic.Height, 1310, 0.001);
            }
        });
    });
    rover.awaitPosition().until("positions", [epochs = 0]() mutable { return ++epochs > 100; });
    ASSERT_TRUE(rover.program.run());
    const QByteArray commands = rover.receiver.commands().join(' ');
    EXPECT_EQ(commands.mid(commands.lastIndexOf("$PLEIS,CFG,64,"), 15), "$PLEIS,CFG,64,0");
    EXPECT_EQ(rover.gnss.DriverState().SelectedConstellations, 0);
}

TEST(Rover, ItsSatelliteServiceIsSetUpAndSeeded)
{
    Crew rover(InstrumentKind::GnssRover, propak);
    SurveyorHand &hand = rover.hand;
    rover.localise();
    rover.profile.OmniStar.OmniStarMode = 4; // HP
    rover.connect();
    rover.awaitPosition().tap("Tasks").at("GNSS tasks").tap("OmniSTAR service");
    hand.at("OmniSTAR service");
    rover.chooseInRow("Use the service", "Yes");
    hand.picture("lband").tap("Send");
    hand.at({}).tap("Tasks").at("GNSS tasks").tap("Seed position").at("Seed position").select("Entry", "Cartesian");
    hand.enter("Northing", "10000")
        .enter("Easting", "5000")
        .enter("Elevation", "100")
        .picture("seed")
        .tap("Send")
        .at({});
    ASSERT_TRUE(rover.program.run());
    const QByteArrayList seed = rover.receiver.commands().join(' ').split(' ');
    const qsizetype latitude = seed.lastIndexOf("hpseed") + 2;
    EXPECT_NEAR(seed[latitude].toDouble(), baseMark.latitude, 1e-8);
    EXPECT_NEAR(seed[latitude + 1].toDouble(), baseMark.longitude, 1e-8);
}

TEST(Rover, IsSeededWithATappedPoint)
{
    Crew rover(InstrumentKind::GnssRover, propak);
    const PntXYZ place{baseGrid.x * feet, baseGrid.y * feet, baseGrid.z * feet};
    Pnt point(place);
    point.name = "1";
    ASSERT_FALSE(rover.bench.points.AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
    rover.bench.points.takePositions({{"1", {baseMark.latitude, baseMark.longitude, place.z, 0.1, 0.1, 0.1}}});
    rover.profile.CorrectionMode = LinkLBand;
    rover.profile.OmniStar.OmniStarMode = 4; // HP
    rover.connect();
    rover.awaitPosition().then([&] {
        rover.bench.commands.run(
            MapCommand::OpenPoint, {.kind = MapPick::Point, .point = *rover.bench.points.pointRecord("1")});
    });
    rover.hand.tap("Seed").at("The receiver stands on").picture("seed-list").press(Qt::Key_Return).at({});
    ASSERT_TRUE(rover.program.run());
    const QByteArrayList seed = rover.receiver.commands().join(' ').split(' ');
    const qsizetype latitude = seed.lastIndexOf("hpseed") + 2;
    EXPECT_NEAR(seed[latitude].toDouble(), baseMark.latitude, 1e-8);
    EXPECT_NEAR(seed[latitude + 2].toDouble(), baseGrid.z + 2.0905, 1e-3); // of the phase centre, in metres
}

TEST(Rover, IsSentToItsLogOnceWhenPointsAreToBeTagged)
{
    Crew rover(InstrumentKind::GnssRover);
    SurveyorHand &hand = rover.hand;
    rover.bench.settings->program.gpsPositionTagging = true;
    rover.bench.settings.save();
    const auto giveUp = [&] { hand.at("Measure").tap("Cancel").tap("End").at({}); };
    rover.connect().at("Correction link").tap("Done");
    rover.awaitPosition().tap("Measure").at("Measure").see("the receiver does not log").press(Qt::Key_Return);
    hand.at("Raw data logging").enter("Name", "day1").tap("Start");
    hand.until("a log", [&] { return rover.gnss.DriverState().CurrentLogFile == "day1"; });
    rover.awaitReceiver().tap("Done");
    giveUp();

    // The next connection finds the log running.
    hand.then([&] { rover.gnss.Disconnect(); });
    rover.connect().at("Correction link").tap("Done");
    rover.awaitPosition().tap("Measure");
    giveUp();
    ASSERT_TRUE(rover.program.run());
    EXPECT_EQ(rover.gnss.DriverState().CurrentLogFile, "day1.sbf"); // as the receiver calls it
}
