#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "mockbluez.h"
#include "program.h"
#include "project/projectcoordsys.h"
#include "scriptedcaster.h"
#include "simulatedport.h"
#include "treesteps.h"
#include "uikit/ui/controls/passingnotice.h"

#include <QDirIterator>
#include <QElapsedTimer>
#include <QTest>

namespace {

/// A receiver with an autonomous solution until corrections arrive, and then a fixed one, with the age of the last
/// corrections. That age grows ten times as fast as the time.
struct CorrectedReceiver {
    QByteArray epoch()
    {
        if (isReady && port.received().contains("RTCM"))
            sinceCorrections.start();
        source.setQuality(sinceCorrections.isValid() ? 4 : 1);
        source.setCorrectionAge(sinceCorrections.isValid() ? double(sinceCorrections.elapsed()) / 100 : 0);
        return source.next().sentences;
    }

    std::atomic<bool> isReady = false;
    QElapsedTimer sinceCorrections;
    NmeaSource source{{.rate = 20}};
    SimulatedPort port{SimulatedPort::Tcp, [this] { return epoch(); }, 20};
};

class Corrections : public testing::Test {
protected:
    Corrections()
    {
        receiver.isReady = true;
        program.newProject("Mill Lane", ProjectKind::Awkward);
        EXPECT_FALSE(program.bench().coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        gnss.Clock.speedUpPauses(30);
        gnss.Config.FillProfileCombo(InstrumentKind::GnssRover);
        gnss.Config.Profile.Tolerance = 2; // the tolerances for RTK fixed
    }

    void serve(ScriptedCaster::Caller &caller)
    {
        const QByteArray request = caller.readUntil();
        if (!isCasterUp)
            return;
        if (request.startsWith("GET / ")) {
            QByteArray table = "SOURCETABLE 200 OK\r\n\r\n";
            for (int i = 0; i < 3000; ++i)
                table += "STR;BASE" + QByteArray::number(i)
                    + ";Canmore;RTCM 3.2;1004(1);2;GPS;AB;CAN;51.1;-115.4;1;0;;;B;N\r\n";
            caller.send(table + "ENDSOURCETABLE\r\n");
        } else if (request.startsWith("GET /BASE2017 ") && request.contains(QByteArray("anna:sesame").toBase64())) {
            ++streams;
            while (isCasterSlow && caller.stay(20)) {
            }
            caller.send("ICY 200 OK\r\n");
            for (caller.readUntil("$GPGGA"); isCasterUp && caller.send("RTCM") && caller.stay(20);) {
            }
        } else {
            caller.send("HTTP/1.0 401 Unauthorized\r\n\r\n");
        }
    }

    SurveyorHand &openReceiverPage()
    {
        hand.at({}).then([this] { program.bench().subjects.get<InstrumentTools>().ChooseInstrument(); });
        hand.at("Instrument").tap("GNSS rover").tap("Edit");
        return hand.at("GNSS profile").tap("Receiver and port").at("Receiver and port");
    }

    /// Connects the receiver and chooses a mountpoint, up to the answer of the caster.
    SurveyorHand &chooseMountpoint(const QString &password)
    {
        openReceiverPage().enter("Device", receiver.port.name()).tap("Connect");
        hand.at({});
        untilSolution(SOLUTION_AUTONOMOUS).tap("Tasks");
        hand.at("GNSS tasks").picture("tasks").tap("Correction link");
        hand.at("Correction link").picture("link").tap("Settings").at("Correction source");
        typeInTree(program, "Address", "localhost");
        typeInTree(program, "Port", QString::number(caster.port()));
        typeInTree(program, "User name", "anna");
        typeInTree(program, "Password", password);
        hand.picture("source").tap("Done");
        hand.at("Correction link").tap("Connect");
        hand.at("Mountpoint").tap("Choose from the caster's list");
        hand.at("Mountpoints").picture("mountpoints").enter("Search", "2017").row("BASE2017").tap("Use");
        return hand.see("(BASE2017)").picture("confirm").tap("Connect");
    }

    SurveyorHand &untilSolution(int solution)
    {
        return hand.until("the solution", [this, solution] { return gnss.GetSolutionStatus() == solution; });
    }

    bool anyFileHolds(const QByteArray &text) const
    {
        for (QDirIterator files(program.bench().folders.data, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            QFile file(files.next());
            if (file.open(QIODevice::ReadOnly) && file.readAll().replace('\0', "").contains(text))
                return true;
        }
        return false;
    }

    CorrectedReceiver receiver;
    std::atomic<bool> isCasterUp = true;
    std::atomic<bool> isCasterSlow = false;
    std::atomic<int> streams = 0; // number of streams that the caster has started
    ScriptedCaster caster{[this](ScriptedCaster::Caller &caller) { serve(caller); }};
    Program program;
    SurveyorHand &hand = program.hand;
    G2 &gnss = program.bench().subjects.get<GnssTools>().gnss();
};

} // namespace

TEST_F(Corrections, MakeTheRoverFixedAndComeBackByThemselves)
{
    chooseMountpoint("sesame").at({});
    untilSolution(SOLUTION_FIXED).tap("Tasks");
    hand.at("GNSS tasks").tap("Link information");
    hand.at("Link information").picture("information").tap("Done");

    hand.at({}).then([this] { isCasterUp = false; });
    hand.at("Corrections").see("keeps trying").press(Qt::Key_Return).at({});
    untilSolution(SOLUTION_AGED).picture("interrupted").then([this] { isCasterUp = true; });
    untilSolution(SOLUTION_FIXED);
    ASSERT_TRUE(program.run());
    EXPECT_EQ(gnss.Config.Profile.Ntrip.NTRIPCasterMountpoint, "BASE2017");
    EXPECT_TRUE(anyFileHolds("NTRIPPassword=protected"));
    EXPECT_FALSE(anyFileHolds("sesame"));
}

TEST_F(Corrections, ComeAgainByTheirButtonAfterACableWasPulled)
{
    chooseMountpoint("sesame").at({});
    untilSolution(SOLUTION_FIXED).then([this] { receiver.port.vanish(); });
    hand.at("GNSS receiver").see("was lost").press(Qt::Key_Return).at({}).then([this] { receiver.port.reconnect(); });
    hand.then([this] { program.bench().subjects.get<InstrumentTools>().ChooseInstrument(); });
    hand.at("Instrument").tap("GNSS rover").tap("Connect").at({}).tap("Tasks").at("GNSS tasks").tap("Correction link");
    hand.at("Correction link").tap("Connect");
    hand.at("Mountpoint").tap("Connect to 'BASE2017'").at({});
    untilSolution(SOLUTION_FIXED);
    ASSERT_TRUE(program.run());
    EXPECT_EQ(streams, 2);
}

TEST_F(Corrections, GoOnAfterALookAtTheirSettings)
{
    chooseMountpoint("sesame").at({});
    untilSolution(SOLUTION_FIXED).tap("Tasks").at("GNSS tasks").tap("Correction link");
    hand.at("Correction link").tap("Settings").at("Correction source").tap("Done").at("Correction link").tap("Done");
    hand.at({}).then([this] { program.bench().subjects.get<InstrumentTools>().ChooseInstrument(); });
    hand.at("Instrument").tap("Edit").at("GNSS profile").tap("Back");
    hand.at("Instrument").tap("Done").at({});
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(gnss.IsReceiverResponding());
    EXPECT_EQ(streams, 1);
}

TEST_F(Corrections, ARefusedMountpointKeepsThePage)
{
    chooseMountpoint("Sesame");
    hand.at(SurveyorHand::anyPage).see("refused the login").press(Qt::Key_Return);
    hand.at("Mountpoints")
        .see("(BASE2017)")
        .tap("Cancel")
        .at("Correction link")
        .tap("Settings")
        .at("Correction source");
    typeInTree(program, "Password", "sesame");
    hand.tap("Done").at("Correction link").tap("Connect");
    hand.at("Mountpoint").tap("Connect to 'BASE2017'").at({});
    untilSolution(SOLUTION_FIXED);
    ASSERT_TRUE(program.run());
}

TEST_F(Corrections, TheReceiverIsFoundAndConnectedByBluetooth)
{
    const MockBlueZ blueZ(receiver.port.name().section(':', 2).toInt());
    ASSERT_TRUE(blueZ.isRunning());
    openReceiverPage().select("Port", "Bluetooth").picture("bluetooth").tap("Connect");
    hand.at("Bluetooth devices").picture("devices").tap("Rover5017\n(0012F30A0B0C)");
    hand.at("Bluetooth").type("4711").picture("pin").press(Qt::Key_Return).at({});
    untilSolution(SOLUTION_AUTONOMOUS);
    ASSERT_TRUE(program.run());
    EXPECT_TRUE(anyFileHolds("BluetoothAddress=0x0012F30A0B0C"));
    EXPECT_FALSE(anyFileHolds("=4711"));
    gnss.Disconnect();
}
