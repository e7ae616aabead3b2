// The output report.
#include "gnss/drivers/stx/stxpackets.h"

#include "foundation/geometry/angles.h"
#include <cmath>

namespace stx {
namespace {

constexpr int pageHeaderSize = 3;
constexpr int longestReport = 2000;

enum ReportRecord {
    PositionTime = 1,
    Geodetic = 2,
    Vector = 6,
    Velocity = 8,
    Dilutions = 9,
    Covariance = 11,
    Deviations = 12,
    GpsSatellites = 14,
    AllSatellites = 34,
    ReferenceStation = 35,
};

int minSize(int type)
{
    constexpr std::pair<int, int> sizes[] = {{PositionTime, 9}, {Geodetic, 24}, {Vector, 24}, {Velocity, 9},
        {Dilutions, 12}, {Covariance, 28}, {Deviations, 20}, {ReferenceStation, 35}};
    const auto *found = std::ranges::find(sizes, type, &std::pair<int, int>::first);
    return found == std::end(sizes) ? 0 : found->second;
}

/// Returns whether the records fill the report exactly, and each is long enough for the values read from it.
bool isWellFormed(QByteArrayView records)
{
    while (records.size() >= 2) {
        const int size = quint8(records[1]);
        if (size + 2 > records.size() || size < minSize(quint8(records[0])))
            return false;
        records = records.sliced(size + 2);
    }
    return records.isEmpty();
}

double zeroIfUndefined(double number) { return std::isfinite(number) ? number : 0; }

void readSatellites(QByteArrayView record, bool namesSystems, G2DataSatelliteList &satellites)
{
    constexpr int systems[] = {SYSTEM_GPS, SYSTEM_SBAS, SYSTEM_GLONASS, SYSTEM_GALILEO};
    constexpr int isUsed = 0x40;
    const int size = namesSystems ? 10 : 8, flags = namesSystems ? 2 : 1;
    MessageBytes bytes(record, true);
    satellites.RemoveAll();
    for (int i = 0, at = 1; i < bytes.GetUInt8(0) && at + size <= record.size(); ++i, at += size) {
        const int system = namesSystems ? bytes.GetUInt8(at + 1) : 0;
        satellites.AddSatellite({.Number = bytes.GetUInt8(at),
            .Azimuth = qint16(bytes.GetUInt16(at + flags + 3)),
            .Elevation = qint8(bytes.GetUInt8(at + flags + 2)),
            .SNR = {bytes.GetUInt8(at + flags + 5) / 4.0},
            .Used = (bytes.GetUInt8(at + flags) & isUsed) != 0,
            .System = system < std::ssize(systems) ? systems[system] : SYSTEM_UNKNOWN});
    }
}

G2DataPosGeod placeAt(MessageBytes &bytes, int at)
{
    return {cogo_radToDeg(bytes.GetFloat64(at)), cogo_radToDeg(bytes.GetFloat64(at + 8)), bytes.GetFloat64(at + 16)};
}

void readReferenceStation(MessageBytes bytes, G2DataCorrection &correction)
{
    constexpr int isKnown = 0x08;
    if (!(bytes.GetUInt8(0) & isKnown)) {
        correction = {};
        return;
    }
    correction.ReferenceId = QString::number(bytes.GetUInt16(9));
    const G2DataPosGeod place = placeAt(bytes, 11);
    correction.ReferencePosition
        = {zeroIfUndefined(place.Latitude), zeroIfUndefined(place.Longitude), zeroIfUndefined(place.Height)};
}

} // namespace

/// Returns true if this page completes the report. A page out of order discards the report.
bool ReportReader::join(QByteArrayView page)
{
    if (page.size() < pageHeaderSize)
        return false;
    const int counter = quint8(page[0]), index = quint8(page[1]), last = quint8(page[2]);
    if (index == 0) {
        ReportBuffer.resize(0);
        m_counter = counter;
        m_lastPage = last;
    } else if (index != m_nextPage || counter != m_counter || last != m_lastPage
        || ReportBuffer.size() + page.size() - pageHeaderSize > longestReport) {
        m_nextPage = 0;
        return false;
    }
    ReportBuffer += page.sliced(pageHeaderSize);
    m_nextPage = index == last ? 0 : index + 1;
    return index == last;
}

std::optional<ReportedPosition> ReportReader::read(QByteArrayView page, G2Data &data)
{
    if (!join(page) || !isWellFormed(ReportBuffer))
        return std::nullopt;
    for (QByteArrayView rest = ReportBuffer; !rest.isEmpty(); rest = rest.sliced(quint8(rest[1]) + 2))
        readRecord(quint8(rest[0]), rest.sliced(2, quint8(rest[1])), data);
    if (!std::exchange(m_isComplete, false))
        return std::nullopt;
    const ReportedPosition position = m_position;
    m_position.solution = SOLUTION_NONE; // the next report must contain its own solution type
    m_position.geodetic.Latitude = std::nan("");
    return position;
}

void ReportReader::readTime(MessageBytes bytes, G2Data &data)
{
    m_position.time = GpsTime{bytes.GetUInt16(4), bytes.GetUInt32(0) / 1000};
    data.Satellites.SatellitesUsed = bytes.GetUInt8(6);
    const int kind = bytes.GetUInt8(8) & 7;
    m_position.solution = kind == 7         ? SOLUTION_FIXED
        : kind == 3                         ? SOLUTION_FLOAT
        : kind == 1                         ? SOLUTION_DGPS
        : kind == 4 && m_kind == AllSystems ? SOLUTION_SBAS
                                            : SOLUTION_AUTONOMOUS;
    if (bytes.GetUInt8(7) & 1)
        return;
    m_position.solution = SOLUTION_NONE;
    m_position.geodetic.Latitude = std::nan("");
    m_isComplete = true;
    data.Satellites.SatellitesUsed = 0;
    if (m_kind == AllSystems)
        data.ResetSolution();
}

void ReportReader::readRecord(int type, QByteArrayView record, G2Data &data)
{
    MessageBytes bytes(record, true);
    const auto single = [&](int at) { return zeroIfUndefined(bytes.GetFloat32(at)); };
    G2DataPosGeod &place = m_position.geodetic;
    switch (type) {
    case PositionTime:
        return readTime(bytes, data);
    case Geodetic: {
        const G2DataPosGeod reported = placeAt(bytes, 0);
        std::tie(place.Latitude, place.Longitude, place.Height)
            = std::tie(reported.Latitude, reported.Longitude, reported.Height);
        m_isComplete = true;
        return;
    }
    case Vector:
        data.Position.Vector = {zeroIfUndefined(bytes.GetFloat64(0)), zeroIfUndefined(bytes.GetFloat64(8)),
            zeroIfUndefined(bytes.GetFloat64(16))};
        return;
    case Velocity:
        data.Position.Speed = single(1);
        data.Position.Course = cogo_radToDeg(single(5));
        return;
    case Dilutions:
        if (m_kind == GpsOnly || m_position.solution != SOLUTION_NONE) {
            data.Satellites.PDOP = single(0);
            data.Satellites.HDOP = single(4);
            data.Satellites.VDOP = single(8);
        }
        return;
    case Covariance:
        data.Position.VectorCovariance
            = {single(4), single(8), single(12), single(8), single(16), single(20), single(12), single(20), single(24)};
        return;
    case Deviations: // east comes before north
        place.SigmaLongitude = bytes.GetFloat32(4);
        place.SigmaLatitude = bytes.GetFloat32(8);
        place.SigmaHeight = bytes.GetFloat32(16);
        return;
    case GpsSatellites:
    case AllSatellites:
        if ((type == AllSatellites) == (m_kind == AllSystems))
            readSatellites(record, type == AllSatellites, data.Satellites);
        return;
    case ReferenceStation:
        if (m_kind == AllSystems)
            readReferenceStation(bytes, data.Correction);
    }
}

} // namespace stx
