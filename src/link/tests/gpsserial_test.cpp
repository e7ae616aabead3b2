#include "link/epochreader.h"
#include "link/gpsserial.h"
#include "link/hostlookup.h"
#include "link/secretkey.h"
#include "link/waker.h"
#include "simulatedport.h"
#include <QList>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <fcntl.h>
#include <future>
#include <gtest/gtest.h>
#include <termios.h>
#include <unistd.h>

TEST(PortTrace, WritesBytesReadablyAndSecretsNot)
{
    EXPECT_EQ(PortTrace::readable("$A\r\n"), "$A[0x0D][0x0A]");

    QTemporaryDir folder;
    QFile file(folder.filePath("Trace.txt"));
    bool isWanted = true;
    PortTrace trace;
    trace.setUp(file.fileName(), [&isWanted] { return isWanted; });
    trace.connected("COM1-9600-8-N-1");
    const MarkedBytes command = MarkedBytes("PIN=").secret("0000").plain("\r");
    trace.write(PortTrace::Sent, command.bytes, command.secrets);
    isWanted = false;
    trace.write(PortTrace::Received, "unseen");
    isWanted = true;
    trace.write(PortTrace::Received, "OK");
    trace.write(PortTrace::Received, "> PIN=0000");
    trace.write(PortTrace::Received, "$GPGGA,120000.00,4807.00001,N");
    trace.disconnected();

    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QList<QByteArray> lines = file.readAll().split('\n');
    ASSERT_EQ(lines.size(), 7);
    EXPECT_TRUE(lines[0].startsWith("** TRACE STARTED 20"));
    EXPECT_TRUE(lines[0].contains("** COM1-9600-8-N-1 **"));
    EXPECT_EQ(lines[1].left(3) + lines[1].mid(18), "TX:PIN=***[0x0D]");
    EXPECT_TRUE(lines[2].startsWith("** TRACE STARTED"));
    EXPECT_EQ(lines[3], "RX:00000.00:00.00:OK");
    EXPECT_TRUE(lines[4].endsWith(":> PIN=***"));
    EXPECT_TRUE(lines[5].endsWith(":$GPGGA,120000.00,4807.00001,N"));
}

TEST(EpochReader, PacesByTheZdaSentences)
{
    const auto zda = [](const char *time) { return QByteArray("$GPZDA,") + time + ",04,07,2014,00,00*00\r\n"; };
    EpochReader reader;
    EXPECT_FALSE(reader.addLine("$GPGGA,before the first\r\n"));
    EXPECT_FALSE(reader.addLine(zda("120000.00")));
    for (int i = 0; i < 20; ++i)
        EXPECT_FALSE(reader.addLine("$GPGSV\r\n"));
    const auto first = reader.addLine(zda("120001.00"));
    ASSERT_TRUE(first);
    EXPECT_EQ(first->dueSeconds, 0);
    EXPECT_EQ(first->lines.size(), 17u);
    const auto second = reader.addLine(zda("120005.00"));
    ASSERT_TRUE(second);
    EXPECT_EQ(second->dueSeconds, 1);
    EXPECT_EQ(second->lines.size(), 1u);
}

TEST(Port, ReportsSilenceAndLoss)
{
    for (const auto kind : {SimulatedPort::Pty, SimulatedPort::Tcp}) {
        SCOPED_TRACE(kind);
        SimulatedPort device(
            kind, [] { return QByteArray("hello\r"); }, 50);
        CGPSSerial port;
        port.SetPortNames([&device](int) { return device.name(); });
        port.SetInactivityInterval(1);
        EXPECT_FALSE(port.Write("too early"));
        ASSERT_FALSE(port.OpenSerial({}));
        const auto next = [&port] { return port.TakeMessage(5000).value_or(PortMessage{}); };
        EXPECT_EQ(next().bytes, "hello");
        device.setSilent(true);
        PortMessage message;
        while ((message = next()).kind == PortMessage::Data)
            ASSERT_EQ(message.bytes, "hello");
        EXPECT_EQ(message.kind, PortMessage::Silent);
        EXPECT_GE(message.silentSeconds, 1);
        EXPECT_GT(next().silentSeconds, message.silentSeconds);
        device.setSilent(false);
        EXPECT_EQ(next().bytes, "hello");

        EXPECT_TRUE(port.Write("ask\r"));
        QByteArray received;
        for (int i = 0; i < 100 && received.isEmpty(); ++i) {
            next();
            received = device.received();
        }
        EXPECT_EQ(received, "ask\r");

        device.vanish();
        while ((message = next()).kind == PortMessage::Data)
            ASSERT_EQ(message.bytes, "hello");
        EXPECT_EQ(message.kind, PortMessage::Lost);
        EXPECT_FALSE(port.TakeMessage(50)); // the loss is reported only once
        EXPECT_FALSE(port.Write("too late"));
        port.Interrupt();
        EXPECT_FALSE(port.TakeMessage(-1)); // without the interruption it would wait forever
    }
    CGPSSerial port;
    port.SetPortNames([](int) { return QString(); });
    EXPECT_TRUE(port.OpenSerial({}));
    EXPECT_TRUE(port.OpenPlayback("/no/such/recording"));
}

// Older settings contain a handshake that no page can switch off.
TEST(Port, NeedsNoHandshake)
{
    SimulatedPort device(
        SimulatedPort::Pty, [] { return QByteArray(); }, 1);
    CGPSSerial port;
    port.SetPortNames([&device](int) { return device.name(); });
    ASSERT_FALSE(port.OpenSerial({.Flow = 1}));
    const int sameDevice = ::open(qPrintable(device.name()), O_RDWR | O_NOCTTY);
    termios line{};
    EXPECT_EQ(tcgetattr(sameDevice, &line), 0);
    EXPECT_EQ(line.c_cflag & CRTSCTS, 0u);
    ::close(sameDevice);
}

TEST(Port, AChangeOfFramingHoldsForTheRestOfTheSameRead)
{
    const QByteArray packet = QByteArray::fromHex("020040024142c503");
    QTcpServer device;
    ASSERT_TRUE(device.listen(QHostAddress::LocalHost));
    CGPSSerial port;
    ASSERT_FALSE(port.OpenTcp(device.serverPort(), "localhost"));
    ASSERT_TRUE(device.waitForNewConnection(10000));
    QTcpSocket *socket = device.nextPendingConnection();
    socket->write("BINARY NOW\r" + packet + "text again\r");
    socket->flush();
    const auto next = [&port] { return port.TakeMessage(10000).value_or(PortMessage{}).bytes; };
    EXPECT_EQ(next(), "BINARY NOW");
    port.SetFramingMode(FRAMING_STX);
    EXPECT_EQ(next(), packet);
    port.SetFramingMode(FRAMING_TEXT_LINE);
    EXPECT_EQ(next(), "text again");
}

TEST(Port, SendsOverItsDataSocket)
{
    QTcpServer receiver;
    ASSERT_TRUE(receiver.listen(QHostAddress::LocalHost));
    const quint16 number = receiver.serverPort();
    CGPSSerial port;
    port.SetCancelQuestion([] { return false; });
    port.Interrupt(); // an interruption by another request must not cancel the connection
    ASSERT_TRUE(port.ConnectDataSocket("127.0.0.1", number));
    EXPECT_TRUE(port.SendDataSocket("corrections"));
    ASSERT_TRUE(receiver.waitForNewConnection(10000));
    QTcpSocket *socket = receiver.nextPendingConnection();
    ASSERT_TRUE(socket->waitForReadyRead(10000));
    EXPECT_EQ(socket->readAll(), "corrections");
    EXPECT_TRUE(port.OpenDataSocket("127.0.0.1", number));
    EXPECT_FALSE(port.SendDataSocket("the test leaves it closed"));
    receiver.close();
    EXPECT_FALSE(port.OpenDataSocket("127.0.0.1", number));
}

TEST(HostLookUp, KnowsAddressesAndCanBeCancelled)
{
    EXPECT_TRUE(IsIPv4Address("192.168.1.10"));
    for (const char *name : {"300.1.1.1", "1.2.x.4", "1.2.3", "1..3.4", ""})
        EXPECT_FALSE(IsIPv4Address(name)) << name;
    EXPECT_EQ(GetIpAddressByte("10.20.30.40", 2), 30);
    EXPECT_EQ(GetIpAddressByte("10.20.30.40.50", 4), 0);

    Waker waker;
    CancellableWait wait(waker);
    EXPECT_EQ(ResolveHost("caster", wait, [](const QByteArray &) { return 0x0A000102u; }), "10.0.1.2");
    std::promise<void> answer;
    waker.wake();
    EXPECT_FALSE(ResolveHost("caster", wait, [late = answer.get_future().share()](const QByteArray &) {
        late.wait();
        return 1u;
    }));
    answer.set_value();
}

TEST(SecretKey, ProtectsAndNoticesChangesAndLoss)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("new/secret.key");
    const SecretKey key(path);
    EXPECT_EQ(key.protect({}), "");
    EXPECT_EQ(key.reveal("typed by hand"), "typed by hand");
    const QString stored = key.protect("s3cr=t ä");
    EXPECT_FALSE(stored.contains("s3cr"));
    EXPECT_NE(stored, key.protect("s3cr=t ä"));
    EXPECT_EQ(SecretKey(path).reveal(stored), "s3cr=t ä");
    EXPECT_FALSE(QFile::permissions(path) & (QFile::ReadGroup | QFile::ReadOther));

    QString changed = stored;
    changed[20] = changed[20] == u'A' ? u'B' : u'A';
    EXPECT_EQ(key.reveal(changed), "");
    EXPECT_EQ(key.reveal(stored.left(20)), "");
    QFile::remove(path);
    EXPECT_EQ(key.reveal(stored), "");
    EXPECT_EQ(SecretKey("/dev/null/secret.key").protect("never in the clear"), "");
}
