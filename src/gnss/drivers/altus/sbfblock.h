#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/common/reportedposition.h"

/// Parses the engine's binary blocks (SBF). A block that is too short for its fields changes nothing.
namespace sbf {

enum Number {
    PVTGeodetic = 4007,
    PVTSatCartesian = 4008,
    SatVisibility = 4012,
    ReceiverStatus = 4014,
    PosCart = 4044,
    LBandTrackerStatus = 4201,
    LBAS1DecoderStatus = 4202,
    ReceiverSetup = 5902,
    PosCovGeodetic = 5906,
    DiffCorrIn = 5919,
    EndOfPVT = 5921,
    BaseStation = 5949,
};

inline bool isBlock(QByteArrayView message) { return message.size() > 2 && message.startsWith("$@"); }
/// CRC-16 with the polynomial 0x1021 and the start value 0.
quint16 crc16(QByteArrayView bytes);
/// Returns the number of a block's type; nullopt if its length or checksum is wrong.
std::optional<int> numberOf(QByteArrayView block);

/// Collects the blocks of one epoch. A position is only used with the standard deviations of the same epoch.
class Epoch {
public:
    /// Returns the position with the last block of an epoch; speed, course, vector and dilutions are then in `data`.
    std::optional<ReportedPosition> read(int number, QByteArrayView block, G2Data &data);

private:
    std::optional<quint32> m_time;
    QByteArray m_position;
    QByteArray m_covariance;
    QByteArray m_vector;
};

/// Reads the blocks about satellites in view, the receiver, its base station and the L-band service.
void readStatus(int number, QByteArrayView block, G2Data &data);
std::vector<int> usedSatellites(QByteArrayView block); // in NMEA numbering
std::optional<quint32> uptimeSeconds(QByteArrayView block);

} // namespace sbf
