// Fuzzes the parsers of Altus receivers: SBF blocks, and the replies of the GNSS engine, the power board and the modem.
#include "driverfuzzer.h"
#include "gnss/drivers/altus/g2altus.h"

namespace {

QByteArray withChecksum(QByteArray message)
{
    G2DataHardware hardware;
    readPowerBoard(message, hardware);
    AtDialogue().read("at+csq", message);
    if (message.startsWith("$G"))
        return message.left(message.indexOf('*'));
    if (sbf::isBlock(message) && message.size() >= 8)
        qToLittleEndian(sbf::crc16(QByteArrayView(message).sliced(4)), message.data() + 2);
    return message;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const unsigned char *input, size_t size)
{
    DriverFuzzer<G2Altus>().run({input, qsizetype(size)}, FRAMING_TEXT_AT_BLOCK,
        {"", "getDataInOut", "getPVTMode", "getStaticPosGeodetic", "getFileNaming", "getLBandBeams", "lstLBandBeams",
            "getLBandSelectMode", "getPPPDatumOffset", "lstAntennaInfo", "lstInternalFile, Identification",
            "lstInternalFile, LBAS1Access"},
        withChecksum);
    return 0;
}
