#pragma once

#include "gnss/drivers/common/reportedposition.h"

/// The binary messages: "[NAMEB]", a length, the time, the data, "*" and a check value in hexadecimal.
namespace navcom {

struct Block {
    QByteArrayView name; // without its brackets; like the data it looks into the frame
    GpsTime time;
    int timeStatus = 0;
    QByteArrayView data;
};

struct Solution {
    ReportedPosition position;
    bool isStarFire = false; // then it is in the service's own datum
    std::vector<int> usedSatellites;
};

enum class PacketContents { Unknown = 0, Own = 1, Rtcm2 = 2, Rtcm3 = 3, Cmr = 4 };

bool isBlock(QByteArrayView frame);
/// Returns nothing when the length or the check value is wrong.
std::optional<Block> blockOf(QByteArrayView frame);
/// Corrections for the command port, in as many "[PACKB]" packets as they need.
QByteArray correctionPackets(QByteArrayView corrections, PacketContents contents);

/// PVT1B. Dilutions, velocity and the texts of the solution go into the data at once.
std::optional<Solution> readSolution(const Block &block, G2Data &data);
void readChannels(const Block &block, const std::vector<int> &used, G2DataSatelliteList &satellites);
void readBaseline(const Block &block, G2DataPosition &position);
void readCorrectionEcho(const Block &block, G2DataCorrection &correction);

/// Returns whether the demodulator is locked.
bool readServiceStatus(const Block &block, G2DataLBand &band);
void readServiceSatellites(const Block &block, G2DataLBand &band);
void readSubscription(const Block &block, QDate today, G2DataLBand &band);

} // namespace navcom
