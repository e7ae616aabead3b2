#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/reportedposition.h"

/// Parses what both generations of Hemisphere receivers send. Fields count from 1.
namespace hemisphere {

/// The binary position block, "$BIN" type 1.
struct PositionBlock {
    ReportedPosition position; // without solution type and deviations, which arrive in NMEA sentences
    int satellitesUsed = 0;
    double speed = 0;
    double course = 0; // from -90 to 270
};
bool isPositionBlock(QByteArrayView message);
std::optional<PositionBlock> readPositionBlock(QByteArrayView message); // nullopt if it is damaged

void readIdentification(const MessageFields &fields, G2Data &data); // "$>JI"
void readTracking(const MessageFields &fields, G2DataLBand &band); // "$RD1"
void readTuning(QByteArray line, G2DataLBand &band); // "$>JLBEAM,Sent"
void readBeam(QByteArray line, G2DataLBand &band); // any other "$>JLBEAM"
void readSubscription(const MessageFields &fields, G2DataLBand &band); // "$>JOMS" of the second generation
void readDate(QByteArrayView monthDayYear, QDateTime &date);
void readRtkStatus(QByteArray line, G2DataCorrection &correction); // "$PSAT,RTKSTAT"
void readRadio(const MessageFields &fields, G2DataRadioConfig &radio); // "$>JRADIO"

} // namespace hemisphere
