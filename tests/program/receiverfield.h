#pragma once

#include "gnss/simulatedreceiver.h"
#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "project/projectcoordsys.h"
#include "scriptedcaster.h"
#include "treesteps.h"

#include <QRegularExpression>

struct FieldModel {
    quint32 code;
    const char *maker, *name;
    bool knowsAntenna = false; // see ReceiverWorld::knowsAntenna
    bool tellsAntenna = false; // reports its antenna, so the surveyor enters no dimensions
};
inline constexpr double feet = 3937.0 / 1200;
inline constexpr WorldPlace baseAntenna{51.1, -115.3, 1300};

/// A simulated receiver on a pole of 2 m, in a project in feet. Its model is chosen and connected by taps.
struct ReceiverField {
    explicit ReceiverField(const FieldModel &model, const QString &kind = "GNSS rover") : receiver(model.code)
    {
        beginProject("Quarry", ProjectKind::Awkward);
        gnss.Clock.speedUpPauses(20);
        const G2Antenna &antenna = *gnss.Config.Antennas.FindById(findReceiverModel(model.code)->AntennaIds[0]);
        const bool isInCatalogue = !model.tellsAntenna && !antenna.TakesUserValues();
        receiver.with([&](ReceiverWorld &world) {
            world.knowsAntenna = model.knowsAntenna;
            world.phaseCentre = isInCatalogue ? antenna.PhaseCentreL1 / 1000 : 0.0804;
            world.receivedBasePosition = {WorldFormat::Rtcm3, baseAntenna, 17};
        });
        hand.at({}).then([this] { bench.subjects.get<InstrumentTools>().ChooseInstrument(); });
        hand.at("Instrument").tap(kind).tap("Edit").at("GNSS profile").tap("Receiver and port");
        hand.at("Receiver and port").select("Manufacturer", model.maker).select("Model", model.name);
        hand.enter("Device", receiver.portName()).tap("Done").at("GNSS profile").tap("Antenna");
        hand.at("Antenna").enter("Antenna height", "2 m");
        if (!model.tellsAntenna && !isInCatalogue)
            hand.enter("Phase centre height", "80.4");
        hand.picture("antenna").tap("Done");
        hand.at("GNSS profile").tap("Receiver and port").at("Receiver and port").tap("Connect");
        if (findReceiverModel(model.code)->RawFormats)
            hand.at("GNSS receiver").see("Start logging").tap("Later");
    }

    void beginProject(const QString &name, ProjectKind trial)
    {
        program.newProject(name, trial);
        EXPECT_FALSE(bench.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    }

    SurveyorHand &chooseLink(const QString &link)
    {
        return hand.at("Correction link").select("Link", link).select("Format", "RTCM 3");
    }

    SurveyorHand &chooseSource(const QString &link, const QString &source)
    {
        chooseLink(link).tap("Settings").at("Correction source");
        return selectInTree(program, "Source Type", source);
    }

    void enterServer(const QString &address, int port)
    {
        typeInTree(program, "Address", address);
        typeInTree(program, "Port", QString::number(port));
    }

    SurveyorHand &putBaseOnAir()
    {
        return hand.then([this] { receiver.with([](ReceiverWorld &world) { world.onAir = WorldFormat::Rtcm3; }); });
    }

    SurveyorHand &await(int solution)
    {
        return hand.at({}).until("the solution", [this, solution] { return gnss.GetSolutionStatus() == solution; });
    }

    SurveyorHand &withoutLink()
    {
        hand.at("Correction link").select("Link", "None").tap("Continue");
        return await(SOLUTION_AUTONOMOUS);
    }

    SurveyorHand &task(const QString &name)
    {
        hand.at({});
        return hand.tap("Tasks").at("GNSS tasks").tap(name).at(name);
    }

    void store(const QString &name)
    {
        hand.at({}).tap("Measure").at("Measure").tap("Accept").at("New point").enter("Name", name).tap("Store");
        hand.at({}).until("the point", [this, name] { return bool(bench.points.FindPoint(name)); });
    }

    void expectMark(const QString &name)
    {
        ASSERT_TRUE(bench.points.FindPoint(name));
        EXPECT_NEAR(bench.points.FindPoint(name)->getLongitude(), -115.359, 1e-8);
        EXPECT_NEAR(bench.points.pointRecord(name)->z / feet, 1310, 0.001);
    }

    /// Connects the chosen link, and checks the mark when it is measured with two heights of the pole.
    void expectTheMarkStored(bool hasVector = false)
    {
        hand.at("Correction link").tap("Connect");
        await(SOLUTION_FIXED).until("the vector", [=, this] {
            gnss.Clock.skip(hasVector ? 10 : 0); // the driver asks a Zenith for its base only now and then
            return !hasVector || gnss.GetDataCopy()->Position.Vector[0] != 0;
        });
        store("1");
        task("Antenna height").at("Antenna").enter("Antenna height", "1.5 m");
        hand.then([this] { receiver.with([](ReceiverWorld &world) { world.poleHeight = 1.5; }); }).tap("Done");
        hand.at({}).then([this] { raised = receiver.world().utc; });
        hand.until("a later position", [this] { return gnss.GetDataCopy()->Position.Time.time() > raised.time(); });
        store("2");
        ASSERT_TRUE(program.run());
        for (int round = 0; round < 2; ++round) {
            expectMark("1");
            expectMark("2");
            ASSERT_FALSE(bench.project.Replay(ReplayMode::RecomputeAll));
        }
    }

    QString records() const
    {
        QFile file(bench.project.place().file(".raw"));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    /// Checks the vector of the first point in the raw data file.
    void expectVectorTo(const WorldPlace &end) const
    {
        const auto match = QRegularExpression("BL,DCROVER,PN1,DX(.*),DY(.*),DZ(.*),--").match(records());
        for (size_t i = 0; i < 3; ++i)
            EXPECT_NEAR(match.captured(int(i) + 1).toDouble() / feet,
                end.earthCentred()[i] - baseAntenna.earthCentred()[i], 0.002);
    }

    /// Starts a base on the mark, up to the page of the correction link. The mark's coordinates come from cs2cs
    /// EPSG:4979 EPSG:26911.
    void placeBaseOnTheMark()
    {
        program.addPoint("1", {614924.57935 * feet, 5661002.86741 * feet, 1310 * feet});
        hand.at("GNSS receiver").see("set its position").press(Qt::Key_Return);
        await(SOLUTION_AUTONOMOUS).tap("Measure").at("Base on a known position").tap("Point");
        hand.at({}).type("1").press(Qt::Key_Return).at("Base on a known position").tap("Use");
    }

    void expectItsAntennaBroadcast()
    {
        hand.at("Correction link").tap("Connect");
        hand.at({}).until("a broadcast", [this] { return receiver.world().broadcast.has_value(); });
        ASSERT_TRUE(program.run());
        const ReceiverWorld world = receiver.world();
        EXPECT_LT(world.broadcast->antenna.metresTo(world.antenna()), 0.002);
    }

    bool wasSent(const QByteArray &command) const { return receiver.commands().contains(command); }

    SimulatedReceiver receiver;
    ScriptedCaster server{[](ScriptedCaster::Caller &caller) {
        while (caller.send(stationMessage({WorldFormat::Rtcm3, baseAntenna, 17})) && caller.stay(50)) {
        }
    }};
    Program program;
    Workbench &bench = program.bench();
    SurveyorHand &hand = program.hand;
    G2 &gnss = bench.subjects.get<GnssTools>().gnss();
    QDateTime raised;
};
