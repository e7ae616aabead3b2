#include "link/epochreader.h"
#include "link/gpsserial.h"
#include "simulatedport.h"
#include <QList>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(PortTrace, WritesBytesReadablyAndSecretsNot)
{
    EXPECT_EQ(PortTrace::readable("$A\r\n"), "$A[0x0D][0x0A]");

    QTemporaryDir folder;
    QFile file(folder.filePath("Trace.txt"));
    bool isWanted = true;
    PortTrace trace;
    trace.setUp(file.fileName(), [&isWanted] { return isWanted; });
    trace.setSecrets({"1234", "1234567", ""});
    trace.connected("COM1-9600-8-N-1");
    trace.write(PortTrace::Sent, "PIN=1234567\r");
    isWanted = false;
    trace.write(PortTrace::Received, "unseen");
    isWanted = true;
    trace.write(PortTrace::Received, "OK");
    trace.disconnected();

    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QList<QByteArray> lines = file.readAll().split('\n');
    ASSERT_EQ(lines.size(), 5);
    EXPECT_TRUE(lines[0].startsWith("** TRACE STARTED 20"));
    EXPECT_TRUE(lines[0].contains("** COM1-9600-8-N-1 **"));
    EXPECT_EQ(lines[1].left(3) + lines[1].mid(18), "TX:PIN=***[0x0D]");
    EXPECT_TRUE(lines[2].startsWith("** TRACE STARTED"));
    EXPECT_EQ(lines[3], "RX:00000.00:00.00:OK");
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
        EXPECT_FALSE(port.TakeMessage(50)); // reported once
        EXPECT_FALSE(port.Write("too late"));
        port.Interrupt();
        EXPECT_FALSE(port.TakeMessage(-1)); // would wait for ever
    }
    CGPSSerial port;
    port.SetPortNames([](int) { return QString(); });
    EXPECT_TRUE(port.OpenSerial({}));
    EXPECT_TRUE(port.OpenPlayback("/no/such/recording"));
}
