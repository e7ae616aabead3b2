#pragma once

#include "gnss/drivers/common/reportedposition.h"

/// Parses and builds the binary messages: "[NAMEB]", a length, the time, the data, "*" and a hexadecimal checksum.
namespace navcom {

struct Block {
    QByteArrayView name; // without its brackets; `name` and `data` refer to the frame
    GpsTime time;
    int timeStatus = 0;
    QByteArrayView data;
};

struct Solution {
    ReportedPosition position;
    bool isStarFire = false; // the position is in the datum of the service
    std::vector<int> usedSatellites;
};

enum class PacketContents { Unknown = 0, Own = 1, Rtcm2 = 2, Rtcm3 = 3, Cmr = 4 };

bool isBlock(QByteArrayView frame);
/// Returns nullopt if the length or the checksum is wrong.
std::optional<Block> blockOf(QByteArrayView frame);
/// Wraps corrections for the command port, in as many "[PACKB]" packets as they need.
QByteArray correctionPackets(QByteArrayView corrections, PacketContents contents);

/// Parses a PVT1B block. Dilutions, velocity and the texts about the solution are stored in `data`.
std::optional<Solution> readSolution(const Block &block, G2Data &data);
void readChannels(const Block &block, const std::vector<int> &used, G2DataSatelliteList &satellites);
void readBaseline(const Block &block, G2DataPosition &position);
void readCorrectionEcho(const Block &block, G2DataCorrection &correction);

/// Returns whether the demodulator is locked.
bool readServiceStatus(const Block &block, G2DataLBand &band);
void readServiceSatellites(const Block &block, G2DataLBand &band);
void readSubscription(const Block &block, QDate today, G2DataLBand &band);

} // namespace navcom
