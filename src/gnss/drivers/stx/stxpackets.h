#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/packetbytes.h"
#include "gnss/drivers/common/reportedposition.h"
#include "gnss/drivers/g2verdict.h"

/// STX packets, the records that configure a board, and the reports that it sends.
namespace stx {

enum PacketType {
    EventMark = 0x01,
    EventText = 0x03,
    AskIdentity = 0x06,
    Identity = 0x07,
    AskStatus = 0x08,
    Status = 0x09,
    Time = 0x15,
    Position = 0x31,
    ReportPage = 0x40,
    AskOptions = 0x4A,
    Options = 0x4B,
    BeginLog = 0x4C,
    EndLog = 0x4D,
    PowerOff = 0x5A,
    Application = 0x64,
    PortSettings = 0x6E,
    AskPort = 0x6F,
    RadioCommand = 0x77,
    JoinPorts = 0x84,
    AskFiles = 0x9C,
    FilePage = 0x9D,
    DeleteFile = 0xA0,
};

/// Returns nullopt if the data are too long. Adds the sub-header of an Application packet.
std::optional<QByteArray> BuildPacket(int type, const QByteArray &data = {});

struct Packet {
    int status = 0;
    int type = 0;
    QByteArrayView data; // part of the message, not a copy
};
/// Returns nullopt if the frame, the length or the checksum is wrong.
std::optional<Packet> readPacket(QByteArrayView message);
/// Returns the type of the packet that answers a request; 0 if the request is only acknowledged.
int replyTo(int request);
/// Parses an acknowledgement, which is a single byte. Returns Reply::None if the request's answer must still be
/// awaited.
Reply readAcknowledgement(QByteArrayView message, int request);

// The records of an Application packet
enum RecordType {
    General = 1,
    SerialPort = 2,
    Station = 3,
    Output = 7,
    Antenna = 8,
    Motion = 10,
    Input = 16,
    Base = 25
};
enum Message { Cmr = 2, Rtcm = 3, Gga = 6, Report = 10, AllMessages = 0xFF };
enum Rate { Off = 0, FiveHertz = 2, OneHertz = 3, TenSeconds = 5, TwoHertz = 11 };

QByteArray record(RecordType type, const QByteArray &bytes);
/// The record has eight bytes if `isLong`, otherwise six.
QByteArray BuildOutputRecord(Message message, int port, Rate rate, int flags, bool isLong);
/// Returns records that request every report the drivers read.
QByteArray reportRecords(int port, Rate rate);
QByteArray antennaRecord(); // with height 0, because the program subtracts the antenna height itself
QByteArray stationRecord(double latitude, double longitude, double antennaHeight, int stationId);
/// Returns the record that switches on a base's corrections; nullopt if the board does not support the format.
std::optional<QByteArray> correctionRecord(int port, int format, int rtcm2Contents, int rtcm2Flags = 0x08);

/// Joins the pages of a report and parses it.
class ReportReader {
public:
    enum Kind { GpsOnly, AllSystems };
    explicit ReportReader(Kind kind) : m_kind(kind) { }

    /// Returns a position if this page completes a report that contains one or says that there is none. The caller must
    /// set the age of corrections.
    std::optional<ReportedPosition> read(QByteArrayView page, G2Data &data);

private:
    bool join(QByteArrayView page);
    void readRecord(int type, QByteArrayView bytes, G2Data &data);
    void readTime(MessageBytes bytes, G2Data &data);

    Kind m_kind;
    QByteArray ReportBuffer;
    int m_nextPage = 0;
    int m_counter = 0; // the same on all pages of a report
    int m_lastPage = 0;
    ReportedPosition m_position;
    bool m_isComplete = false;
};

/// Adds the files of one page; returns whether more pages follow.
bool readFilePage(QByteArrayView page, std::vector<G2DataFile> &files);

} // namespace stx
