#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/reportedposition.h"
#include "gnss/drivers/g2verdict.h"

/// Reads the logs of OEM4 boards and later ones, which several receiver families contain. Returned heights are
/// ellipsoidal, whatever undulation the board uses.
namespace oem {

struct BinaryLog {
    int id = 0;
    GpsTime time;
    QByteArrayView data; // part of the message, not a copy
};

struct TextLog {
    QByteArray name; // without "#"
    int sequence = 0; // 0 on the last log of a series
    std::optional<GpsTime> time;
    QByteArray text; // without the header, so that field 1 is the name and the last field the checksum
};

inline bool isBinaryLog(QByteArrayView message) { return message.size() > 4 && message.startsWith("\xAA\x44\x12"); }
/// Returns the line without its line end and without prompts (the names of ports in brackets).
QByteArray withoutPrompt(const QByteArray &message);
/// Returns the name of the port in the prompt; empty if there is no prompt.
QByteArray promptingPort(const QByteArray &message);
/// These two return nullopt if the length or the checksum is wrong.
std::optional<BinaryLog> binaryLog(QByteArrayView message);
std::optional<TextLog> textLog(const QByteArray &line);

/// Stores the values of logs about the solution in `data`, except for a position, which is returned.
std::optional<ReportedPosition> readSolution(const BinaryLog &log, G2Data &data);
std::optional<ReportedPosition> readSolution(const TextLog &log, G2Data &data);

// Each of these returns whether it has read the log.
bool readHardware(const TextLog &log, G2DataHardware &hardware, int &supportedConstellations);
bool readPortStatistics(const TextLog &log, QByteArrayView port, G2DataCorrection &correction);
bool readLBand(const TextLog &log, const QString &serviceName, G2DataLBand &band, G2DataLBandConfig &config);
bool readFiles(const TextLog &log, G2DataFileList &files, QString &logFileName);
/// Returns the position in a FIX log; nullopt if the receiver has none.
std::optional<G2DataPosGeod> fixedPosition(const TextLog &log);

/// Reads the answers of a device at one of the board's ports. They arrive in pieces, in PASS logs.
class PassThroughReplies {
public:
    /// Returns whether the device accepted or refused the command, once its answer is complete.
    Reply read(const TextLog &log, G2DataNTRIPSourcetable &table);

private:
    Reply readSourceTable(const QByteArray &piece, G2DataNTRIPSourcetable &table);

    QByteArray m_lastPiece;
    QByteArray m_sourceTableLine;
    bool m_isInSourceTable = false;
};

} // namespace oem
