// Fuzzes the parsers of Hemisphere, South and Leica receivers. The first byte chooses the driver.
#include "driverfuzzer.h"
#include "gnss/drivers/hemisphere/g2hemisphere.h"
#include "gnss/drivers/hemisphere/g2hemisphere2.h"
#include "gnss/drivers/leica/g2leica.h"
#include "gnss/drivers/leica/g2leica2.h"
#include "gnss/drivers/south/g2south.h"

namespace {

QByteArray withChecksum(QByteArray message)
{
    if (message.startsWith("$BIN") && message.size() >= 62) {
        quint16 sum = 0;
        for (const char byte : message.mid(8, 52))
            sum += quint8(byte);
        qToLittleEndian(sum, message.data() + 60);
    } else if (message.startsWith('$') && !message.startsWith("$>")) {
        message = message.split('*').first();
        AppendNmeaChecksum(message);
        message.chop(2);
    }
    return message;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *input, size_t size)
{
    static const QByteArrayList hemisphere{"", "$JAPP", "$JLBEAM", "$JSHOW,THISPORT", "$JRTK,17", "$JSD,FREESPACE",
        "$JFLASH,FILE,NAME,a", "$GSM,STATUS", "$GSMCFG,NTRIP,a,1,b", "$JRADIO,POWER", "$JRADIO,FREQUENCY",
        "$JRADIO,MODES", "$JASC,GLGSV,1"};
    static const QByteArrayList south{"", "#sic,,log,gpxxx", "#sic,,get,device.sys_mode", "#sic,,get,radio.frequency",
        "#sic,,get,radio.cur_channel", "#sic,,get,network.sourcetable", "#sic,,set,network.allpara,"};
    if (size == 0)
        return 0;
    const QByteArrayView bytes(input + 1, qsizetype(size - 1));
    switch (input[0] % 5) {
    case 0:
        DriverFuzzer<G2Hemisphere>().run(bytes, FRAMING_TEXT_LINE, hemisphere, withChecksum);
        break;
    case 1:
        DriverFuzzer<G2Hemisphere2>().run(bytes, FRAMING_BIN_TEXT, hemisphere, withChecksum);
        break;
    case 2:
        DriverFuzzer<G2South>().run(bytes, FRAMING_TEXT_LINE, south, withChecksum);
        break;
    case 3:
        DriverFuzzer<G2Leica>().run(bytes, FRAMING_TEXT_LINE, {"$PLEIQ,TPV"}, withChecksum);
        break;
    default:
        DriverFuzzer<G2Leica2>().run(bytes, FRAMING_TEXT_LINE, {"$PLEIQ,DPM"}, withChecksum);
    }
    return 0;
}
