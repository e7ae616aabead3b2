// Tests receivers that are controlled by sentences, from the choice of the model to a stored point.
#include "receiverfield.h"

namespace {

constexpr FieldModel crescent{0x40001, "Hemisphere", "Crescent"}, s82{0x30004, "South", "S82-2013"},
    s86{0x30008, "South", "S86-2013"}, gps1200{0x100002, "Leica", "GPS1200"}, sr530{0x100008, "Leica", "SR530"},
    gs10{0x100080, "Leica", "GS10"}, gs15{0x100040, "Leica", "GS15", false, true},
    gs14{0x100100, "Leica", "GS14", false, true}, zenith25{0x80010002, "GeoMax", "Zenith25", false, true};

void serveMountpoint(ScriptedCaster::Caller &caller)
{
    if (caller.readUntil().startsWith("GET / "))
        return void(caller.send(ReceiverWorld().sourceTable()));
    for (caller.send("ICY 200 OK\r\n");
         caller.send(stationMessage({WorldFormat::Rtcm3, baseAntenna, 17})) && caller.stay(50);) {
    }
}

/// Chooses corrections by the handheld's internet, with a cable from its second port to the receiver.
void chooseCable(ReceiverField &field, const QString &source, int port)
{
    field.hand.at("Correction link").then([&field] {
        EXPECT_TRUE(field.gnss.Config.Profile.Devices.setAddress(2, field.receiver.dataPortName()));
    });
    field.chooseSource("Handheld's internet", source);
    selectInTree(field.program, "Data Port", "Cable or network 2");
    field.enterServer("127.0.0.1", port);
    field.hand.picture("cable").tap("Done");
}

SurveyorHand &chooseMountpoint(ReceiverField &field, bool asksForDetails)
{
    SurveyorHand &hand = field.hand;
    hand.at("Correction link").picture("link").tap("Connect").at("Mountpoint").tap("Choose from the caster's list");
    if (asksForDetails)
        hand.at("Mountpoints").see("details of each").tap("Read them");
    return hand.at("Mountpoints").row("HILL").picture("mountpoints").tap("Use").see("(HILL)").tap("Connect");
}

void expectAFixOnTheMark(
    ReceiverField &field, int solution = SOLUTION_FIXED, const QString &statusPage = "Link information")
{
    field.await(solution).then([&] { field.gnss.Config.Profile.activeTolerance().Solution = solution; });
    field.store("1");
    field.hand.tap("Tasks")
        .at("GNSS tasks")
        .tap("Link information")
        .at(statusPage)
        .picture(statusPage)
        .tap("Done")
        .at({});
    ASSERT_TRUE(field.program.run());
    field.expectMark("1");
}

} // namespace

TEST(Crescent, MeasuresBySbasOrATunedLBand)
{
    for (const QString link : {"SBAS", "L-band service"}) {
        ReceiverField field(crescent);
        field.hand.at("Correction link").select("Link", link);
        if (link != "SBAS") {
            field.hand.tap("Settings").at("OmniSTAR service");
            selectInTree(field.program, "Frequency", "1539.9125 MHz (ESAT)").picture("l-band").tap("Send");
        }
        field.hand.at("Correction link");
        field.putBaseOnAir().tap("Connect");
        expectAFixOnTheMark(field, SOLUTION_DGPS, link == "SBAS" ? "Link information" : "OmniSTAR Status");
        EXPECT_EQ(field.receiver.commands().join().contains("$JFREQ,153991"), link != "SBAS");
    }
}

TEST(SentenceReceivers, HearTheirBaseOnceTheirRadioIsTuned)
{
    const struct {
        FieldModel model;
        const char *link, *page, *channel, *leave, *command;
    } radios[] = {{s82, "Built-in UHF radio", "South", "5 - 463.625 MHz", "Send", "radio.cur_channel,5"},
        {gps1200, "Pacific Crest PDL", "Radio", "5", "Done", "PacificCrest PDL,1,5*"},
        {gs15, "Satelline radio", "SATEL", "5", "Send", "|Satel TR1(SLR5),1,5*"},
        {zenith25, "Microhard nL400", "Microhard", "5", "Send", "DCT,2,Satel OEM22,1,5*"}};
    for (const auto &radio : radios) {
        SCOPED_TRACE(radio.model.name);
        ReceiverField field(radio.model);
        field.chooseLink(radio.link).tap("Settings").at(radio.page);
        selectInTree(field.program, "Channel", radio.channel).picture(radio.model.name).tap(radio.leave);
        field.hand.at("Correction link");
        field.putBaseOnAir();
        field.expectTheMarkStored();
        EXPECT_TRUE(field.receiver.commands().join().contains(radio.command));
    }
}

TEST(SentenceReceivers, TakeANetworkServersCorrectionsByCable)
{
    for (const FieldModel &model : {s86, gs15}) {
        SCOPED_TRACE(model.name);
        ReceiverField field(model);
        chooseCable(field, "Network server", field.server.port());
        field.expectTheMarkStored();

        field.beginProject("Mill Lane", ProjectKind::Plain); // the correction link stays open
        field.await(SOLUTION_FIXED);
        field.store("1");
        ASSERT_TRUE(field.program.run());
        const Pnt point = *field.bench.points.pointRecord("1"); // from cs2cs EPSG:4979 EPSG:26911
        EXPECT_LT(std::hypot(point.x - 614924.579, point.y - 5661002.867, point.z - 1310), 0.002);
    }
}

TEST(SentenceReceivers, TakeACastersCorrectionsByCable)
{
    const ScriptedCaster caster(serveMountpoint);
    for (const FieldModel &model : {s82, gs14}) {
        SCOPED_TRACE(model.name);
        ReceiverField field(model);
        chooseCable(field, "NTRIP caster", caster.port());
        chooseMountpoint(field, false);
        expectAFixOnTheMark(field);
    }
}

TEST(SentenceReceivers, ReachACasterThroughTheirModem)
{
    for (const auto &[model, link] : {std::pair(s82, "GSM modem"), {gps1200, "Mobile"}, {gs10, "GSM modem"}}) {
        SCOPED_TRACE(model.name);
        ReceiverField field(model);
        field.gnss.Config.Services.SouthModemCode = "00000000";
        field.chooseSource(link, "NTRIP caster");
        field.enterServer("10.9.8.7", 2101);
        field.hand.picture("modem").tap("Done").at("Correction link").then([&] {
            // Set here, because the modem has rows with the same names.
            structNtripG2 &login = field.gnss.Config.Profile.Ntrip;
            login.NTRIPUsername = "crew";
            login.NTRIPPassword = "s3cretword";
        });
        chooseMountpoint(field, model.code != s82.code);
        expectAFixOnTheMark(field);
    }
}

TEST(SentenceReceivers, BasesTellWhereTheirAntennaIs)
{
    for (const auto &[model, link] : {std::pair(s86, "Built-in UHF radio"), {gps1200, "Intuicom radio"},
             {gs10, "External device"}, {zenith25, "GSM modem"}}) {
        SCOPED_TRACE(model.name);
        ReceiverField field(model, "GNSS base");
        field.placeBaseOnTheMark();
        field.chooseLink(link);
        field.expectItsAntennaBroadcast();
    }
}

TEST(Leica, TheHookOfATripodCountsOnce)
{
    for (const FieldModel &model : {gs14, gs15}) {
        SCOPED_TRACE(model.name);
        ReceiverField field(model);
        field.chooseLink("External device");
        field.putBaseOnAir().tap("Connect");
        field.task("Antenna height").at("Antenna").enter("Antenna height", "1.64 m"); // the hook is 0.36 m long
        field.hand.select("Measured to", "Tripod height hook").at("Antenna").picture("hook").tap("Done");
        field.hand.at({}).then([&] { field.raised = field.receiver.world().utc; });
        field.hand.until("a later position", [&] { return field.gnss.GetDataCopy()->Position.Time > field.raised; });
        expectAFixOnTheMark(field);
        ASSERT_FALSE(field.bench.project.Replay(ReplayMode::RecomputeAll));
        field.expectMark("1");
    }
}

TEST(Leica, TheHookIsNotLostToAChangeThatWaitedBehindIt)
{
    ReceiverField field(gs15);
    field.chooseLink("External device");
    field.putBaseOnAir().tap("Connect");
    field.await(SOLUTION_FIXED);
    std::atomic<bool> areTaken = false;
    field.hand.then([&] {
        field.gnss.Config.Profile.Antenna.AntHeight = 1.64;
        field.gnss.Config.Profile.Antenna.AntModelOffset = 1;
        field.gnss.ProfileChanged();
        field.gnss.ProfileChanged();
        field.gnss.Request([&](G2Base &) {
            areTaken = true;
            return G2Verdict::Accepted;
        });
    });
    field.hand.until("both changes", [&] { return bool(areTaken); });
    field.hand.then([&] { field.raised = field.receiver.world().utc; });
    field.hand.until("a later position", [&] { return field.gnss.GetDataCopy()->Position.Time > field.raised; });
    expectAFixOnTheMark(field);
}

TEST(Leica, ItsLogIsStartedStoppedAndDeleted)
{
    for (const FieldModel &model : {gps1200, sr530, gs15}) {
        SCOPED_TRACE(model.name);
        ReceiverField field(model);
        SurveyorHand &hand = field.hand;
        hand.at("Correction link").tap("Done");
        field.task("Raw data logging").enter("Name", "day1").tap("Start");
        hand.until("a log", [&] { return field.receiver.world().loggingFile == "day1"; });
        field.hand.until("the memory", [&] { return field.gnss.DriverState().Files.MemoryFree == 7000; })
            .picture("leica-log")
            .tap("Stop");
        hand.until("its end", [&] { return field.receiver.world().loggingFile.isEmpty(); });
        if (model.code != sr530.code) { // the SR530 lists no files
            field.hand.tap("Files").at("Logged files").row(model.code == gs15.code ? "day1.m00" : "day1");
            hand.picture("leica-files").tap("Delete").tap("Delete");
            hand.until("no file", [&] { return field.receiver.world().files.isEmpty(); });
            field.hand.tap("Done").at("Raw data logging");
        }
        field.hand.tap("Done");
        field.await(SOLUTION_AUTONOMOUS);
        ASSERT_TRUE(field.program.run());
    }
}

TEST(Leica, AZenithKeepsItsRunningRinexFileAndGetsItsPortBack)
{
    ReceiverField field(zenith25);
    SurveyorHand &hand = field.hand;
    const auto wasSent = [&](const char *text) { return field.receiver.commands().join().contains(text); };
    hand.at("Correction link").tap("Done");
    field.task("Raw data logging").select("Format", "RINEX3").tap("Start");
    hand.until("a log", [&] { return wasSent("ROL,1,4,1,1"); });
    field.hand.picture("rinex").tap("Files").at("Logged files").row("site1520.26o").tap("Delete").tap("Delete");
    hand.at("Raw data logging").see("Stop logging first").press(Qt::Key_Return).at("Logged files");
    field.hand.tap("Done").at("Raw data logging").tap("Stop");
    hand.until("its end", [&] { return wasSent("ROL,1,0,"); });
    field.hand.tap("Done").at({}).tap("Tasks").at("GNSS tasks").tap("Set up the receiver's data port");
    hand.at({}).see("set up for an external device");
    ASSERT_TRUE(field.program.run());
    EXPECT_FALSE(wasSent("$PLEIS,DEL"));
    EXPECT_TRUE(wasSent("$PLEIS,PRT,1,10,0,8,1,0"));
}

// Points follow their base when it is corrected, so each one must name the base from which it was measured.
TEST(SentenceReceivers, NameTheBaseOfEachPointWhereItStandsNow)
{
    ReceiverField field(gps1200);
    field.chooseLink("Pacific Crest PDL");
    field.putBaseOnAir().tap("Connect");
    for (const char *name : {"1", "2"}) {
        field.await(SOLUTION_FIXED);
        field.store(name);
        field.hand.then([&field] {
            field.receiver.with([](ReceiverWorld &world) { world.receivedBasePosition->antenna.height += 12; });
        });
    }
    ASSERT_TRUE(field.program.run());
    QFile raw(field.bench.project.place().file(".raw"));
    ASSERT_TRUE(raw.open(QIODevice::ReadOnly));
    const QByteArray records = raw.readAll();
    EXPECT_EQ(records.count("RefHgt=4265.08"), 1) << records.constData(); // 1300 m
    EXPECT_EQ(records.count("RefHgt=4304.45"), 1);
}
