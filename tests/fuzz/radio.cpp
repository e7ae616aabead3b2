// Fuzzes the replies of radios, their controllers and the GPRS modem. The first two bytes choose the radio and the
// command.
#include "gnss/drivers/modem/modemreplies.h"
#include "gnss/drivers/radio/devicepackets.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *input, size_t size)
{
    if (size < 2)
        return 0;
    constexpr int types[] = {RadioSoh, RadioAdl, RadioSatel, RadioSatelBehindReceiver, RadioHopping, RadioPacificCrest,
        RadioPacificCrestDirect, RadioEightChannels};
    static const QByteArrayList texts{"SL%D?", "SL&F?", "SL@P?", "SL&W?", "SL@S?", "SL**>", "map", "link map",
        "link /?", "link chan", "link prot", "link space", "link pwrw", "state freq", "state temp", "\x55\xAA\x03\x24",
        "SOUTH,CSQ", "SOUTH,READALL", "SOUTH,OPEN", "$4....", "$5.....", "$>...."};
    const int command = input[1];
    G2DataRadioConfig radio;
    G2DataHardware hardware;
    RadioReplies replies(types[input[0] % std::size(types)], radio);
    DevicePacketReader controller{hardware};
    ModemReplies modem{hardware};
    modem.ModemSourceTablePending = input[0] & 0x80;
    for (const QByteArray &message :
        QByteArray(reinterpret_cast<const char *>(input) + 2, qsizetype(size - 2)).split('\n')) {
        replies.ParseRadioReply(texts[command % texts.size()], message);
        replies.ParseRadioReply(sohCommand(SohCommand(command & 0x7F), {1}), message);
        modem.ParseModemReply(texts[command % texts.size()], message);
        controller.ParseDevicePacket(command, message);
        if (const auto packet = complementPacket('^', command + (input[0] & 1), MarkedBytes(message))) {
            controller.ParseDevicePacket(command, packet->bytes);
            readPacketRadio(packet->bytes, radio);
        }
    }
    return 0;
}
