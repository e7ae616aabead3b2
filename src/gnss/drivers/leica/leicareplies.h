#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/reportedposition.h"
#include <functional>

/// Readers of the "$PLEIR" sentences. Fields count from 1, and the check value is one of them.
namespace leica {

enum class Generation { First, Second };

/// Of "ddmmyy" and "hhmmss"; invalid when they are no date or no time.
QDateTime ParseDateTime(QByteArrayView date, QByteArrayView time);
/// The signed whole degrees and the minutes behind them: -122.25 is "-12215.0000000000".
QByteArray FormatDegreesMinutes(double degrees);
QString FormatPowerText(int charge);
/// Latitude and longitude in that form, and the height, from this field on.
std::optional<G2DataPosGeod> readPlace(const MessageFields &fields, int first);
/// Hands over the entries of a list of any length, each as fields that count from 1.
void forEachEntry(
    QByteArrayView line, int first, int size, int count, const std::function<void(const MessageFields &)> &take);

/// "TPV". The dilutions, speed and course go into the data.
ReportedPosition readPosition(const MessageFields &fields, Generation generation, G2Data &data);
void readSatellites(QByteArrayView line, int count, Generation generation, G2DataSatelliteList &satellites); // "SVP"
void readLinkData(const MessageFields &fields, Generation generation, G2DataCorrection &correction); // "RTD"
/// "INF"; returns the satellite systems that it tells the receiver to have.
int readInformation(QByteArrayView line, G2DataHardware &hardware);
void readMountpoints(QByteArrayView line, G2DataNTRIPSourcetable &table); // "NET"
bool readMemory(const MessageFields &fields, Generation generation, G2DataFileList &files); // "MST"
void takeMemory(const MessageFields &fields, int totalField, int usedField, G2DataFileList &files);
void readDirectory(QByteArrayView line, Generation generation, G2DataFileList &files); // "DIR"
bool readChannels(const MessageFields &fields, G2DataRadioConfig &radio); // "DCT"; false for an unknown radio

} // namespace leica
