// Fuzzes the parsers of GREIS lines, of STX packets and their pages, and of the two kinds of "$$" packets.
#include "driverfuzzer.h"
#include "gnss/drivers/chc/g2chc.h"
#include "gnss/drivers/greis/g2javad.h"
#include "gnss/drivers/stx/g2tbd900.h"
#include "gnss/drivers/stx/g2trimble.h"

namespace {

QByteArray lineWithChecksum(QByteArray line) { return line.left(line.lastIndexOf(line.startsWith('$') ? '*' : '@')); }

QByteArray stxWithChecksum(QByteArray packet)
{
    if (packet.size() >= 6)
        packet[packet.size() - 2] = char(ByteSum(packet.mid(1, packet.size() - 3)));
    return packet;
}

template <int lengthAt> QByteArray dollarPacketWithChecksum(QByteArray packet)
{
    const int length = packet.size() > 6 ? quint8(packet[lengthAt]) : 0;
    if (packet.size() <= length + 6)
        return packet;
    const QByteArray data = packet.mid(6, length);
    packet.replace(6, length, data.startsWith('\2') ? stxWithChecksum(data) : data);
    packet[length + 6] = exclusiveOrOf(packet.mid(2, length + 4));
    return packet;
}

struct ControlBoard : G2TBD900 {
    using G2TBD900::G2TBD900;
    Reply ParseMessage(const QByteArray &message) override { return ParseBoardMessage(message); }
};

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *input, size_t size)
{
    const QByteArrayView bytes(input, qsizetype(size));
    DriverFuzzer<G2Javad>().run(bytes, FRAMING_TEXT_LINE,
        {"%ack%", "%req%print,/log:on", "%req%print,/par/rcv:on", "%req%print,/par/pwr:on", "%req%print,/par/opts:on",
            "%req%print,/par/dev/blk/a:on", "%req%print,/par/ref/pos/gps/geo:on", "%req%print,/t/table:on",
            "%req%print,/par/modem/c/uhf/link/pwr:on", "%req-off%print,/par/ppp/state:on"},
        lineWithChecksum);
    DriverFuzzer<G2Trimble>().run(bytes, FRAMING_STX, {""}, stxWithChecksum);
    DriverFuzzer<G2TBD900>().run(bytes, FRAMING_STX, {""}, stxWithChecksum);
    DriverFuzzer<ControlBoard>().run(bytes, FRAMING_DOLLAR_LEN4,
        {"$$VC00000", "$$GB00000", "$$GC00000", "$$GB000000", "$$GQ00\003000"}, dollarPacketWithChecksum<4>);
    DriverFuzzer<G2CHC>().run(bytes, FRAMING_DOLLAR_LEN5,
        {"$$SI00000", "$$SD00000", "$$RG00d00", "$$VS00@c0", "$$VS00@n0", "$$VS00@\x85"}, dollarPacketWithChecksum<5>);
    return 0;
}
