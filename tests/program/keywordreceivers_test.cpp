#include "receiverfield.h"

#include <QCryptographicHash>

namespace {

constexpr FieldModel zenith{0x80010001, "GeoMax", "Zenith10/20", true}, s9{0x2000002, "Stonex", "S9"},
    sf3040{0x20000001, "NavCom", "SF-3040"}, sf3050{0x20000002, "NavCom", "SF-3050"},
    proMark{0x200001, "Ashtech", "ProMark 500/800"}, altus{0x10002, "Altus", "APS-3 Rev 2", true, true};

} // namespace

TEST(Geomax, MeasuresOverTheHandheldsInternet)
{
    ReceiverField field(zenith);
    field.chooseSource("Handheld's internet", "Network server");
    field.enterServer("127.0.0.1", field.server.port());
    field.hand.tap("Done");
    field.expectTheMarkStored(true);
    field.expectVectorTo(field.receiver.world().mark);
}

TEST(Geomax, DialsItsBase)
{
    ReceiverField field(zenith);
    field.chooseSource("GSM modem", "Dial-up");
    typeInTree(field.program, "Phone number", "5550117");
    selectInTree(field.program, "Protocol", "ISDN v.110");
    selectInTree(field.program, "Data rate", "14400").picture("dial-up").tap("Done");
    field.expectTheMarkStored();
    EXPECT_TRUE(field.wasSent("SET,NETWORK.CSD_PROTOCOL,ISDN110") && field.wasSent("SET,NETWORK.CSD_SPEED,14400"));
}

TEST(Geomax, ReachesItsBaseByAddress)
{
    ReceiverField field(s9);
    field.chooseSource("GSM modem", "PPP source");
    field.enterServer("10.9.8.7", 5017);
    field.hand.tap("Done");
    field.expectTheMarkStored(true);
    field.expectVectorTo(field.receiver.world().mark);
}

TEST(Geomax, ABaseIsTunedAndTellsWhereItsAntennaIs)
{
    ReceiverField field(zenith, "GNSS base");
    field.placeBaseOnTheMark();
    field.chooseLink("Built-in UHF radio").tap("Settings").at("Radio");
    selectInTree(field.program, "Channel", "7").picture("geomax-radio").tap("Send");
    field.expectItsAntennaBroadcast();
    EXPECT_TRUE(field.wasSent("SET,RADIO.CHANNEL,7"));
}

TEST(KeywordReceivers, TheOtherBasesTellWhereTheirAntennaIs)
{
    for (const auto &[model, link] :
        {std::pair(zenith, "GSM modem"), std::pair(s9, "External device"), std::pair(sf3040, "Built-in UHF radio"),
            std::pair(proMark, "UHF radio"), std::pair(altus, "External device")}) {
        SCOPED_TRACE(model.name);
        ReceiverField field(model, "GNSS base");
        field.placeBaseOnTheMark();
        field.chooseLink(link); // the settings of the link stay unchanged
        field.expectItsAntennaBroadcast();
    }
}

TEST(Geomax, ItsLogPageFollowsTheReceiver)
{
    ReceiverField field(zenith);
    SurveyorHand &hand = field.hand;
    field.withoutLink();
    field.task("Raw data logging").enter("Name", "day1").tap("Start");
    hand.until("a log", [&] { return field.receiver.world().loggingFile == "day1"; });
    field.hand.picture("geomax-log").tap("Format storage").see("logs will be lost").then([&] {
        field.receiver.failNext("RECORD.STATUS", SimulatedReceiver::Refuse);
    });
    hand.tap("Format").at("Receiver memory").see("Nothing was deleted");
    hand.press(Qt::Key_Return).at("Raw data logging").tap("Done").at({});
    // As with a full card.
    hand.then([&] { field.receiver.with([](ReceiverWorld &world) { world.loggingFile.clear(); }); });
    field.task("Raw data logging").enter("Name", "day2").tap("Start");
    hand.until("the next log", [&] { return field.receiver.world().loggingFile == "day2"; });
    field.hand.tap("Stop").until("its end", [&] { return field.receiver.world().loggingFile.isEmpty(); });
    field.hand.then([&] { EXPECT_FALSE(field.wasSent("SET,DEVICE.FORMAT")); });
    hand.tap("Format storage").see("logs will be lost").tap("Format").see("was formatted");
    hand.tap("Done").at({});
    ASSERT_TRUE(field.program.run());
}

TEST(Altus, MeasuresWithADeviceOnItsPort)
{
    ReceiverField field(altus);
    field.chooseLink("External device");
    field.putBaseOnAir();
    field.expectTheMarkStored(true);
}

TEST(Navcom, MeasuresOverTheHandheldsInternet)
{
    ReceiverField field(sf3050);
    field.chooseSource("Handheld's internet", "Network server");
    field.enterServer("127.0.0.1", field.server.port());
    field.hand.tap("Done");
    field.expectTheMarkStored(true);
    field.expectVectorTo(field.receiver.world().mark.raised(2.0804));
}

TEST(Navcom, HearsItsBaseOnceItsRadioIsTuned)
{
    ReceiverField field(sf3040);
    SurveyorHand &hand = field.hand;
    field.chooseLink("Built-in UHF radio").tap("Settings").at("Radio");
    typeInTree(field.program, "Frequency", "461.025");
    selectInTree(field.program, "Network ID", "4090");
    selectInTree(field.program, "Channel Spacing", "25kHz");
    selectInTree(field.program, "Protocol", "TRIMTALK GMSK");
    selectInTree(field.program, "Transmit Power", "1 W").picture("navcom-radio").tap("Send");
    hand.at("Correction link");
    field.putBaseOnAir();
    field.expectTheMarkStored();
    EXPECT_TRUE(field.wasSent("[RADIO],461.02500,1000,-118,4090,25.0,3"));
    field.task("Link information").until("the radio", [&] { return field.gnss.GetDataCopy()->Radio.Value2 == "1234"; });
    hand.picture("navcom-link").tap("Done").at({});
    // The link closes before its settings are changed, and the surveyor connects it again.
    field.task("Correction link").tap("Settings").at("Radio").tap("Cancel").at("Correction link");
    hand.then([&] { EXPECT_EQ(field.gnss.DriverState().LinkState, LinkIsClosed); }).tap("Connect").at({}).then([&] {
        EXPECT_NE(field.gnss.DriverState().LinkState, LinkIsClosed);
    });
    ASSERT_TRUE(field.program.run());
}

TEST(Navcom, StarFireComesOverIpAndIsStartedOnAKnownPlace)
{
    const ScriptedCaster caster([](ScriptedCaster::Caller &caller) {
        const QByteArray request = caller.readUntil();
        const auto md5
            = [](const QByteArray &text) { return QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex(); };
        const QByteArray login = "SF-3050.10280:sf:SF-305010280" + QByteArray::number(ReceiverWorld().gpsWeek());
        if (request.startsWith("GET / "))
            caller.send(ReceiverWorld().sourceTable());
        else if (!request.contains(md5(md5(login) + ":N1:" + md5("GET:/SFGNSS.15"))))
            caller.send("HTTP/1.1 401 No\r\nWWW-Authenticate: Digest realm=\"sf\", nonce=\"N1\"\r\n\r\n");
        else
            for (caller.send("ICY 200 OK\r\n"); caller.send("STARFIRE") && caller.stay(50);) {
            }
    });
    ReceiverField field(sf3050);
    SurveyorHand &hand = field.hand;
    field.gnss.Config.Services.StarFirePrimaryCaster = QString::asprintf("127.0.0.1:%d", caster.port());
    field.withoutLink();
    field.task("StarFire service").at("StarFire");
    selectInTree(field.program, "Use the service", "Yes");
    selectInTree(field.program, "Source", "StarFire Over IP");
    selectInTree(field.program, "RTK-X", "Yes");
    selectInTree(field.program, "Satellite", "Satellite 402").picture("starfire");
    selectInTree(field.program, "Mountpoint", "SFGNSS.15");
    selectInTree(field.program, "Datum", "User defined");
    typeInTree(field.program, "Shift Z (mm)", "1000").picture("starfire-datum").tap("Send");
    field.await(SOLUTION_PRECISE1);
    field.store("1");
    field.task("Seed position").tap("Point").at("Points").row("1").tap("Use");
    hand.at("Seed position").picture("quick-start").tap("Send");
    field.task("StarFire status").until("the licence", [&] {
        return field.gnss.GetDataCopy()->LBand.AreaText == "Land Only";
    });
    hand.picture("starfire-status").tap("Done").at({}).tap("Tasks");
    hand.at("GNSS tasks").picture("starfire-tasks").tap("Cancel quick start");
    field.task("Seed position").tap("Cancel").at({});
    ASSERT_TRUE(field.program.run());
    EXPECT_NEAR(field.bench.points.pointRecord("1")->z / feet, 1310 + std::sin(51.089 * M_PI / 180), 0.002);
    // The seed is the position of the antenna, without the shift of the datum.
    EXPECT_TRUE(field.wasSent("[RTGQUICKSTART]START,51,5,20.4000,-115,21,32.4000,1312.08"))
        << field.receiver.commands().join('\n').right(1500).constData();
    EXPECT_TRUE(field.wasSent("[STARFIREALTSAT]ON,402"));
    EXPECT_TRUE(field.receiver.commands().join().contains("X_ON"));
}

TEST(Navcom, ItsLogIsStartedStoppedAndDeleted)
{
    ReceiverField field(sf3040);
    SurveyorHand &hand = field.hand;
    const auto fileCount = [&] { return field.receiver.world().files.size(); };
    field.withoutLink();
    field.task("Raw data logging").tap("Start when switched on");
    field.hand.tap("Start").until("a log", [&] { return fileCount() == 1; });
    field.hand.until("the memory", [&] { return field.wasSent("[FSDRIVE]"); }).picture("navcom-log").tap("Files");
    hand.at("Logged files").row("LOG1.NAV").picture("navcom-files").tap("Delete").tap("Delete");
    hand.at("Raw data logging").see("Stop logging first").press(Qt::Key_Return).at("Logged files");
    field.hand.tap("Done").at("Raw data logging").tap("Stop");
    hand.until("its end", [&] { return field.receiver.world().loggingFile.isEmpty(); });
    field.hand.tap("Files").at("Logged files").row("LOG1.NAV").tap("Delete").tap("Delete");
    hand.until("no log", [&] { return fileCount() == 0; });
    field.hand.tap("Done").at("Raw data logging").tap("Format storage").tap("Format");
    hand.see("was formatted").tap("Done");
    field.await(SOLUTION_AUTONOMOUS);
    ASSERT_TRUE(field.program.run());
    EXPECT_TRUE(field.wasSent("[LOGFILEAUTOSTART]ON"));
    EXPECT_TRUE(field.records().contains("Logging Started: File=LOG1.NAV"));
}

TEST(Navcom, TheGlonassBiasIsReadAndWritten)
{
    ReceiverField field(sf3050);
    SurveyorHand &hand = field.hand;
    field.withoutLink();
    field.task("GLONASS bias").select("Reference receiver", "Manual").enter("Bias", "-0.025").picture("bias");
    hand.tap("Done");
    field.task("GLONASS bias").enter("Bias", "-").tap("Done").see("not a valid number").press(Qt::Key_Return);
    hand.enter("Bias", "").tap("Done");
    hand.at({}).then([&] { field.receiver.failNext("[3RDPARTYRTKGLONASS]", SimulatedReceiver::Refuse); });
    field.task("GLONASS bias").see("did not report its GLONASS bias").press(Qt::Key_Return).at({});
    ASSERT_TRUE(field.program.run());
    QByteArrayList sent = field.receiver.commands();
    sent.removeIf([](const QByteArray &command) { return !command.contains("MANUAL"); });
    EXPECT_EQ(sent.join(' '), "[3RDPARTYRTKGLONASS]ON,MANUAL,-0.0250 [3RDPARTYRTKGLONASS]ON,MANUAL,0.0000");
}

TEST(Thales, ReachesAServerThroughItsModem)
{
    ReceiverField field(proMark);
    field.chooseSource("GSM modem", "Network server");
    field.enterServer("10.9.8.7", 5017);
    field.hand.tap("Done").at("Correction link").then([&] {
        // Set here, because the modem has rows with the same names.
        structNetworkG2 &server = field.gnss.Config.Profile.Network;
        server.NetworkUsername = "crew";
        server.NetworkPassword = "s3cretword";
    });
    field.expectTheMarkStored();
}

TEST(Thales, EachOfItsRadiosIsTuned)
{
    ReceiverField field(proMark);
    for (const auto &[link, page] : {std::pair("Pacific Crest PDL", "Pacific Crest"),
             std::pair("UHF radio", "Pacific Crest"), std::pair("Radio module", "Radio Setup")}) {
        field.chooseLink(link).select("Receiver's port", "Internal Device").tap("Settings").at(page);
        selectInTree(field.program, "Channel", "12").picture("thales-radio").tap("Send");
    }
    field.hand.at("Correction link");
    field.putBaseOnAir();
    field.expectTheMarkStored();
    for (const QByteArray kind : {"PDL", "ADL", "MGL"})
        EXPECT_TRUE(field.wasSent("$PASHS,RDP,PAR,D," + kind + ",12")) << kind.constData();
}

TEST(Thales, ItsLogIsStartedStoppedAndDeleted)
{
    ReceiverField field(proMark);
    SurveyorHand &hand = field.hand;
    field.receiver.with([](ReceiverWorld &world) { world.files["GA.150"] = 1; });
    field.chooseLink("External device").tap("Connect");
    field.task("Raw data logging").enter("Name", "X1").tap("Start");
    hand.until("a log", [&] { return field.receiver.world().loggingFile == "GX1.152"; });
    field.hand.picture("thales-log").tap("Files");
    hand.at("Logged files").row("GA.150").picture("thales-files").tap("Delete").tap("Delete");
    hand.until("one file", [&] { return field.receiver.world().files.size() == 1; });
    field.hand.tap("Done").at("Raw data logging").tap("Stop");
    hand.until("its end", [&] { return field.receiver.world().loggingFile.isEmpty(); });
    field.hand.tap("Done").at({});
    ASSERT_TRUE(field.program.run());
    EXPECT_TRUE(field.receiver.world().files.contains("GX1.152"));
}
