// Parses the blocks about the StarFire service.
#include "gnss/drivers/navcom/navcomblocks.h"

#include <QMap>
#include <cmath>

bool navcom::readServiceStatus(const Block &block, G2DataLBand &band)
{
    constexpr int locked = 9;
    static const QMap<int, QString> beams{{1, "PAC-E, 97.65W"}, {2, "PAC-W, 143.5E"}, {3, "IND-W, 25E"},
        {4, "PAC-C, 142W"}, {5, "IND-E, 109E"}, {6, "AOR-E, 15.5W"}, {9, "Manual Override"}};
    static const QStringList states{"Wait for Power", "Processing Disabled", "Wait on AGC Settle",
        "Start of Processing", "Signal Detection", "Signal Detect Fail", "Frequency Verify", "Acq: AFC&Code-PI",
        "AFC + Costas PI", "Locked"};
    MessageBytes bytes(block.data, false);
    const int flags = bytes.GetUInt8(30), state = bytes.GetUInt8(5);
    if (!bytes.isComplete())
        return false;
    const quint32 satellite = bytes.GetUInt32(0);
    band.SignalLevel = bytes.GetFloat32(6) * 0.25;
    band.SatelliteState = int(satellite > 0x200000 ? satellite >> 22 : satellite);
    band.ServiceState = flags;
    band.LicenseStatus = flags & 1 ? QStringLiteral("Licensed/Enabled") : QStringLiteral("Not Lic./Enabled");
    band.ServiceName = beams.value(bytes.GetUInt8(4), QStringLiteral("Unknown"));
    band.LockText = states.value(state);
    if (state == locked)
        band.LockValues = {bytes.GetFloat32(14), bytes.GetFloat32(18)};
    return state == locked;
}

void navcom::readServiceSatellites(const Block &block, G2DataLBand &band)
{
    MessageBytes bytes(block.data, false);
    auto &[ids, values, frequencies, flags] = band.SatelliteTable;
    band.SatelliteCount = std::min({bytes.GetUInt8(0), int(ids.size()), int(block.data.size() - 1) / 12});
    for (size_t i = 0; i < size_t(band.SatelliteCount); ++i) {
        const int at = 1 + 12 * int(i);
        const double frequency = bytes.GetFloat64(at + 2);
        ids[i] = bytes.GetUInt16(at);
        frequencies[i] = std::abs(frequency) < std::numeric_limits<int>::max() ? int(std::lround(frequency)) : 0;
        values[i] = bytes.GetUInt8(at + 10);
        flags[i] = bytes.GetUInt8(at + 11);
    }
}

void navcom::readSubscription(const Block &block, QDate today, G2DataLBand &band)
{
    enum Flag { Precise = 1, RunTime = 2, Inactive = 4 };
    const QDate origin(1999, 1, 1);
    MessageBytes bytes(block.data, false);
    QDate latest = origin;
    for (int record = 0, at = 6; record < bytes.GetUInt8(0) && at + 16 <= block.data.size(); ++record, at += 16) {
        const int flags = bytes.GetUInt8(at + 1), region = bytes.GetUInt16(at + 10);
        const QDate end
            = flags & RunTime ? today.addDays(bytes.GetUInt16(at + 14)) : origin.addDays(bytes.GetUInt16(at + 8));
        if (flags & Inactive || end <= latest)
            continue;
        latest = end;
        band.LicenseText = flags & Precise ? "Precise" : "Good";
        band.LicenseText2 = flags & RunTime ? "Run-time" : "Calendar";
        band.LicenseCode = 1;
        band.LicenseStart = origin.addDays(bytes.GetUInt16(at + 6)).startOfDay(Qt::UTC);
        band.LicenseEnd = end.startOfDay(Qt::UTC);
        band.AreaText = region == 0x4000 ? "Land Only" : region == 0x8000 ? "Global License" : "Reserved";
        band.NetworkText = QStringList{"All Nets", "Net 1", "Net 2"}.value(bytes.GetUInt8(at), "Undefined");
    }
}
