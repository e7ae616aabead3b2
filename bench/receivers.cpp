// Measures the time from the bytes of one epoch to the receiver's state, for each family and for plain NMEA.
#include "gnss/driverfactory.h"
#include "gnss/drivers/chc/chcpackets.h"
#include "gnss/drivers/stx/stxpackets.h"
#include "gnss/receiverfront.h"
#include "nmeasource.h"
#include <benchmark/benchmark.h>

namespace {

constexpr int epochCount = 500;

void parse(benchmark::State &state, quint32 model, int framing, const QByteArrayList &epochs)
{
    G2Setup setup;
    setup.Model.ModelCode = setup.Profile.GNSSModel = model;
    const std::unique_ptr<G2Base> driver = G2DriverFactory().CreateDriver(setup);
    Framer framer;
    framer.setMode(framing);
    qsizetype next = 0;
    for (auto _ : state)
        for (const Framer::Message &message : framer.feed(epochs[next++ % epochs.size()]))
            driver->ParseMessage(message.bytes);
    if (epochs[0].isEmpty() || driver->State().DamagedMessages > 0)
        state.SkipWithError("the epochs were not read");
}

void nmea(benchmark::State &state)
{
    NmeaSource source({});
    QByteArrayList epochs;
    while (epochs.size() < epochCount)
        epochs << source.next().sentences;
    parse(state, 0x400001, FRAMING_TEXT_LINE, epochs);
}
BENCHMARK(nmea)->Unit(benchmark::kMicrosecond);

/// Parses the epochs of a simulated receiver, which gets `commands` before each epoch. If it sends nothing unasked, the
/// answers to the commands are parsed.
void family(benchmark::State &state, quint32 model, int framing, const QByteArrayList &commands)
{
    ReceiverWorld world;
    const std::unique_ptr<ReceiverFront> front = receiverFrontOf(model, world);
    QByteArrayList epochs;
    while (epochs.size() < epochCount) {
        world.utc = world.utc.addSecs(1);
        QByteArray answers;
        for (const QByteArray &command : commands)
            answers += front->answer(command).value_or(QByteArray());
        const QByteArray streamed = front->epoch();
        epochs << (streamed.isEmpty() ? answers : streamed);
    }
    parse(state, model, framing, epochs);
}
#define FAMILY(name, model, framing, ...)                                                                              \
    BENCHMARK_CAPTURE(family, name, model, framing, QByteArrayList{__VA_ARGS__})->Unit(benchmark::kMicrosecond)

FAMILY(crescent, 0x40001, FRAMING_TEXT_LINE, "$JASC,D1,1", "$JASC,GPZDA,1", "$JASC,GPGSA,1", "$JASC,GPGSV,1",
    "$JASC,GPGST,1", "$JASC,GPGGA,1");
FAMILY(hemisphere2, 0x40002, FRAMING_BIN_TEXT, "$JASC,PSAT,RTKSTAT,1", "$JBIN,1,1", "$JASC,GPGST,1", "$JASC,GPGGA,1",
    "$JASC,GNGSA,1");
FAMILY(south, 0x30004, FRAMING_TEXT_LINE, "#sic,,log,gga,ontime,1", "#sic,,log,gsa,ontime,1", "#sic,,log,zda,ontime,1",
    "#sic,,log,gst,ontime,1", "#sic,,log,gsv,ontime,5");
FAMILY(leica, 0x100002, FRAMING_TEXT_LINE, nmeaSentence("PLEIQ,RTD,0,200").trimmed(),
    nmeaSentence("PLEIQ,TPV,0,200,0").trimmed());
FAMILY(leica2, 0x100040, FRAMING_TEXT_LINE, nmeaSentence("PLEIQ,TPV,0,201,0").trimmed(),
    nmeaSentence("PLEIQ,ZDA,0,4").trimmed(), nmeaSentence("PLEIQ,RTD,0,4").trimmed());
FAMILY(altus, 0x10002, FRAMING_TEXT_AT_BLOCK,
    "setSBFOutput, Stream5, COM3, PVTGeodetic+PosCovGeodetic+PosCart+EndOfPVT, sec1");
FAMILY(geomaxS9, 0x2000002, FRAMING_OEM_BINARY_TEXT2, "LOG,GGA,ONTIME,1HZ", "LOG,ZDA,ONTIME,1HZ", "LOG,GST,ONTIME,1HZ",
    "LOG,GSA,ONTIME,1HZ", "LOG,VTG,ONTIME,1HZ");
FAMILY(geomaxZenith, 0x80010001, FRAMING_OEM_BINARY_TEXT2, "LOG,BESTPOSB,ONTIME,1HZ", "LOG,GEVCV,ONTIME,1S",
    "LOG,GSA,ONTIME,1HZ", "LOG,VTG,ONTIME,1HZ");
FAMILY(navcom, 0x20000001, FRAMING_BRACKET_BLOCK, "[OUTPUT]SFSTATUS1B,ONTIME,1,", "[OUTPUT]PVT1B,ONTIME,1,");
FAMILY(thales, 0x200001, FRAMING_TEXT_LINE, "$PASHQ,GST", "$PASHQ,GGA", "$PASHQ,VEC", "$PASHQ,POS");
FAMILY(
    oem4, 0x800004, FRAMING_OEM_BINARY_TEXT, "log psrdopa ontime 1", "log bslnxyza ontime 1", "log bestposa ontime 1");
FAMILY(greis, 0x80001, FRAMING_TEXT_LINE, "dm,/cur/term", "em,/cur/term,/msg/jps/DL:1", "em,/cur/term,/msg/jps/AB:1",
    "em,/cur/term,/msg/jps/AP:1", "em,/cur/term,/msg/jps/NP:1");

QByteArray stxReports(int port) { return *stx::BuildPacket(stx::Application, stx::reportRecords(port, stx::OneHertz)); }
QByteArray toController(const char *name, const QByteArray &data)
{
    return chc::controllerPacket(name, chc::BySerialPort, chc::Controller, MarkedBytes(data)).bytes;
}
FAMILY(trimble, 0x8000001, FRAMING_STX, stxReports(2));
FAMILY(tbd900, 0x30001, FRAMING_STX, stxReports(2));
FAMILY(chc, 0x80080001, FRAMING_DOLLAR_LEN5, toController("RZ", stxReports(1).left(55)),
    toController("RZ", stxReports(1).mid(55)), toController("RG", "d"));
FAMILY(oem3, 0x800002, FRAMING_TEXT_LINE, "log gpzda,once", "log gpgsa,once", "log spha,once", "log rtkoa,once",
    "log prtka,once");

} // namespace
