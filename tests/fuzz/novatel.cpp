// Fuzzes the parsers of the logs of OEM4 and OEM3 boards, and of the '#' packets.
#include "driverfuzzer.h"
#include "gnss/drivers/novatel/g2novatel3.h"
#include "gnss/drivers/novatel/g2pentax.h"

namespace {

QByteArray withChecksum(QByteArray message)
{
    if (oem::isBinaryLog(message)) {
        qToLittleEndian(messageCrc32(QByteArrayView(message).chopped(4)), message.end() - 4);
        return message;
    }
    message = message.left(message.lastIndexOf('*'));
    if (message.startsWith('#'))
        return message + '*' + QByteArray::number(messageCrc32(message.mid(1)), 16).rightJustified(8, '0');
    if (message.startsWith('$'))
        AppendNmeaChecksum(message);
    return message.trimmed();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *input, size_t size)
{
    const QByteArrayView bytes(input, qsizetype(size));
    DriverFuzzer<G2Novatel5>().run(
        bytes, FRAMING_OEM_BINARY_TEXT, {"", "send com2", "log direnta once\r\n"}, withChecksum);
    DriverFuzzer<G2Novatel3>().run(bytes, FRAMING_TEXT_LINE, {"", "log prtka,once"}, withChecksum);
    QByteArrayList packets;
    for (const int command : {1, 5, 26, 50, 66, 67, 68, 115})
        packets << G2Pentax::packetOf(command, {})->bytes;
    DriverFuzzer<G2Pentax>().run(bytes, FRAMING_HASH_BINARY, packets, withChecksum);
    return 0;
}
