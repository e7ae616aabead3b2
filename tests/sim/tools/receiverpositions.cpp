// Prints the positions that the drivers' parsers read in a recording: receiverpositions sbf|oem FILE
#include "gnss/drivers/altus/sbfblock.h"
#include "gnss/drivers/novatel/oemlogs.h"
#include "link/framing.h"
#include <QFile>

namespace {

std::optional<ReportedPosition> readOem(const QByteArray &message, G2Data &data)
{
    if (oem::isBinaryLog(message)) {
        const auto log = oem::binaryLog(message);
        return log ? oem::readSolution(*log, data) : std::nullopt;
    }
    const auto log = oem::textLog(oem::withoutPrompt(message));
    return log ? oem::readSolution(*log, data) : std::nullopt;
}

} // namespace

int main(int argc, char **argv)
{
    QFile file(argc == 3 ? argv[2] : "");
    if (argc != 3 || !file.open(QIODevice::ReadOnly))
        return fputs("receiverpositions sbf|oem FILE\n", stderr), 2;
    const bool isSbf = QByteArray(argv[1]) == "sbf";
    Framer framer;
    framer.setMode(isSbf ? FRAMING_TEXT_AT_BLOCK : FRAMING_OEM_BINARY_TEXT);
    sbf::Epoch epoch;
    G2Data data;
    for (const Framer::Message &message : framer.feed(file.readAll())) {
        const auto position = isSbf ? epoch.read(sbf::numberOf(message.bytes).value_or(0), message.bytes, data)
                                    : readOem(message.bytes, data);
        if (!position)
            continue;
        takePosition(*position, 0, data);
        const G2DataPosGeod &place = data.Position.Geodetic;
        if (data.Position.SolutionType != SOLUTION_NONE)
            printf("%s %.10f %.10f %.4f\n", qPrintable(data.Position.Time.toString(Qt::ISODate)), place.Latitude,
                place.Longitude, place.Height);
    }
}
