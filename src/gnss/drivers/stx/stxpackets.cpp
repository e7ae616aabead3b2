#include "gnss/drivers/stx/stxpackets.h"

#include "foundation/geometry/angles.h"
#include "gnss/drivers/common/g2commanded.h"

namespace stx {
namespace {

constexpr char start = 0x02, end = 0x03, acknowledged = 0x06;
constexpr int headerSize = 4, frameSize = 6;

} // namespace

std::optional<QByteArray> BuildPacket(int type, const QByteArray &data)
{
    const QByteArray all = type == Application ? QByteArray(bytesOf({0, 0, 0, 3, 0, 1, 0}) + data) : data;
    if (all.size() > 255)
        return std::nullopt;
    const QByteArray summed = bytesOf({0, type, int(all.size())}) + all;
    return QByteArray(start + summed + char(ByteSum(summed)) + end);
}

std::optional<Packet> readPacket(QByteArrayView message)
{
    if (message.size() < frameSize || message.front() != start || message.back() != end
        || message.size() != quint8(message[3]) + frameSize || !ValidateMessageChecksum(message))
        return std::nullopt;
    return Packet{quint8(message[1]), quint8(message[2]), message.sliced(headerSize, message.size() - frameSize)};
}

int replyTo(int request)
{
    constexpr std::pair<int, int> replies[] = {{AskIdentity, Identity}, {AskStatus, Status}, {AskOptions, Options},
        {AskPort, PortSettings}, {AskFiles, FilePage}, {RadioCommand, RadioCommand}};
    const auto *found = std::ranges::find(replies, request, &std::pair<int, int>::first);
    return found == std::end(replies) ? 0 : found->second;
}

Reply readAcknowledgement(QByteArrayView message, int request)
{
    const bool isAccepted = message.startsWith(acknowledged);
    if (isAccepted && replyTo(request) && request != RadioCommand)
        return Reply::None;
    return replyOf(isAccepted);
}

QByteArray record(RecordType type, const QByteArray &bytes) { return bytesOf({type, int(bytes.size())}) + bytes; }

QByteArray BuildOutputRecord(Message message, int port, Rate rate, int flags, bool isLong)
{
    return record(Output, bytesOf({message, port, rate, 0, flags, 0}) + QByteArray(isLong ? 2 : 0, 0));
}

QByteArray reportRecords(int port, Rate rate)
{
    QByteArray records;
    for (const int type : {1, 6, 8, 9, 11, 12, 34, 35, 2})
        records += BuildOutputRecord(Report, port, rate, type, false);
    return records;
}

QByteArray antennaRecord() { return record(Antenna, bigEndian(0.0) + bytesOf({0, 0, 0, 0xFF})); }

QByteArray stationRecord(double latitude, double longitude, double antennaHeight, int stationId)
{
    return record(Station,
        bytesOf({0, 0}) + QByteArray::number(stationId).leftJustified(8, 0, true) + bigEndian(degToRad(latitude))
            + bigEndian(degToRad(longitude)) + bigEndian(antennaHeight) + bigEndian(quint16(stationId))
            + char(stationId));
}

std::optional<QByteArray> correctionRecord(int port, int format, int rtcm2Contents, int rtcm2Flags)
{
    switch (format) {
    case FormatRtcm2:
        return BuildOutputRecord(Rtcm, port, OneHertz, rtcm2Flags + std::clamp(rtcm2Contents, 1, 3), true);
    case FormatRtcm3:
        return BuildOutputRecord(Rtcm, port, OneHertz, 0x21, true);
    case FormatCmr:
    case FormatCmrPlus:
        return BuildOutputRecord(Cmr, port, OneHertz, format == FormatCmr ? 2 : 0, true);
    }
    return std::nullopt;
}

bool readFilePage(QByteArrayView page, std::vector<G2DataFile> &files)
{
    constexpr int entrySize = 31, morePages = 0x80;
    for (qsizetype at = 1; at + entrySize <= page.size(); at += entrySize) {
        MessageBytes entry(page.sliced(at, entrySize), true);
        if (entry.GetUInt8(10) != 'D' && entry.GetUInt8(12) != 'D')
            files.push_back({entry.GetString(1, 12), GpsTimeToDateTime(0, entry.GetUInt32(19)),
                int(entry.GetUInt32(15) / 1000), entry.GetUInt8(0) == 1});
    }
    return !page.isEmpty() && page[0] & morePages;
}

} // namespace stx
