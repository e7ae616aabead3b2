#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/common/reportedposition.h"

/// The binary blocks of the receiver's engine. A block that is too short for its fields changes nothing.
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
/// CRC-16 with the polynomial 0x1021, beginning with 0.
quint16 crc16(QByteArrayView bytes);
/// Returns nothing when the length or the check value is wrong.
std::optional<int> numberOf(QByteArrayView block);

/// Collects the blocks of one epoch. Its position counts only with its own deviations.
class Epoch {
public:
    /// Returns the position at the block that ends the epoch; its motion, vector and dilutions are in the data then.
    std::optional<ReportedPosition> read(int number, QByteArrayView block, G2Data &data);

private:
    std::optional<quint32> m_time;
    QByteArray m_position;
    QByteArray m_covariance;
    QByteArray m_vector;
};

/// Reads the blocks about satellites in view, the receiver, its base station and the L-band service.
void readStatus(int number, QByteArrayView block, G2Data &data);
std::vector<int> usedSatellites(QByteArrayView block); // as NMEA numbers them
std::optional<quint32> uptimeSeconds(QByteArrayView block);

} // namespace sbf
