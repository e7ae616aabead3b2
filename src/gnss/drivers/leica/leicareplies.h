#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/reportedposition.h"
#include <functional>

/// Parses the "$PLEIR" sentences. Fields count from 1 and include the checksum.
namespace leica {

enum class Generation { First, Second };

/// Parses "ddmmyy" and "hhmmss". The result is invalid if they are not a date and a time.
QDateTime ParseDateTime(QByteArrayView date, QByteArrayView time);
/// Returns the signed whole degrees followed by the minutes: -122.25 becomes "-12215.0000000000".
QByteArray FormatDegreesMinutes(double degrees);
QString FormatPowerText(int charge);
/// Parses latitude and longitude, in degrees and minutes, and the height. `first` is the field of the latitude.
std::optional<G2DataPosGeod> readPlace(const MessageFields &fields, int first);
/// Calls `take` for each entry of a list of any length. The fields of an entry count from 1.
void forEachEntry(
    QByteArrayView line, int first, int size, int count, const std::function<void(const MessageFields &)> &take);

/// Parses "TPV". The dilutions, speed and course are stored in `data`.
ReportedPosition readPosition(const MessageFields &fields, Generation generation, G2Data &data);
void readSatellites(QByteArrayView line, int count, Generation generation, G2DataSatelliteList &satellites); // "SVP"
void readLinkData(const MessageFields &fields, Generation generation, G2DataCorrection &correction); // "RTD"
/// Parses "INF". Returns the satellite systems that the receiver reports as available.
int readInformation(QByteArrayView line, G2DataHardware &hardware);
void readMountpoints(QByteArrayView line, G2DataNTRIPSourcetable &table); // "NET"
bool readMemory(const MessageFields &fields, Generation generation, G2DataFileList &files); // "MST"
void takeMemory(const MessageFields &fields, int totalField, int usedField, G2DataFileList &files);
void readDirectory(QByteArrayView line, Generation generation, G2DataFileList &files); // "DIR"
bool readChannels(const MessageFields &fields, G2DataRadioConfig &radio); // "DCT"; false for an unknown radio

} // namespace leica
