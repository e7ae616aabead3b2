// Reads NMEA sentences from the standard input, and prints the receiver's state after each epoch: time, latitude,
// longitude, height, solution, standard deviations, satellites in use. Used by compare_gpsdecode.py.
#include "gnss/drivers/nmea/nmeadecoder.h"
#include "link/framing.h"

#include <cstdio>
#include <vector>

namespace {

void print(const G2Data &data)
{
    const G2DataPosition &position = data.Position;
    const G2DataPosGeod &geodetic = position.Geodetic;
    std::printf("%s %.9f %.9f %.4f %d %.4f %.4f %.4f %d", qPrintable(position.Time.toString(Qt::ISODate)),
        geodetic.Latitude, geodetic.Longitude, geodetic.Height, position.SolutionType, geodetic.SigmaLatitude,
        geodetic.SigmaLongitude, geodetic.SigmaHeight, data.Satellites.SatellitesUsed);
    for (const G2DataSatellite &satellite : data.Satellites.List)
        std::printf(" %d:%d:%d", satellite.System, satellite.Number, satellite.Used);
    std::printf("\n");
}

} // namespace

int main(int argc, char **)
{
    const bool prints = argc == 1; // with any argument, prints only the counts, to measure the time
    Framer framer;
    framer.setTerminators("\r\n");
    NmeaDecoder decoder(NmeaDecoder::AwaitsFirstGst);
    G2Data data;
    int positions = 0, printed = 0, damaged = 0;
    std::vector<char> block(1999);
    while (const size_t got = std::fread(block.data(), 1, block.size(), stdin)) {
        for (const Framer::Message &message : framer.feed(QByteArrayView(block.data(), qsizetype(got)))) {
            // An epoch is printed when the next one begins, because further sentences follow its position.
            if (prints && printed < positions && message.bytes.contains("GGA,")) {
                print(data);
                printed = positions;
            }
            const auto news = decoder.Decode(message.bytes, {0, QDate(2026, 1, 1)}, data);
            damaged += news == NmeaDecoder::Damaged;
            positions += news == NmeaDecoder::NewPosition;
        }
    }
    if (prints && printed < positions)
        print(data);
    std::fprintf(stderr, "%d positions, %d damaged sentences\n", positions, damaged);
}
