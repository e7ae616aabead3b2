#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/reportedposition.h"
#include "gnss/drivers/g2verdict.h"

/// The logs of OEM4 boards and their successors, which several families contain. Heights come out ellipsoidal, whatever
/// undulation the board uses.
namespace oem {

struct BinaryLog {
    int id = 0;
    GpsTime time;
    QByteArrayView data; // looks into the message
};

struct TextLog {
    QByteArray name; // without "#"
    int sequence = 0; // 0 on the last log of a series
    std::optional<GpsTime> time;
    QByteArray text; // without the header, so that the name is field 1 and the check value the last
};

inline bool isBinaryLog(QByteArrayView message) { return message.size() > 4 && message.startsWith("\xAA\x44\x12"); }
/// A line without its end and without the prompt that may stand before it: the port's name in brackets.
QByteArray withoutPrompt(const QByteArray &message);
/// That name; empty when there is no prompt.
QByteArray promptingPort(const QByteArray &message);
/// These two return nothing when the length or the check value is wrong.
std::optional<BinaryLog> binaryLog(QByteArrayView message);
std::optional<TextLog> textLog(const QByteArray &line);

/// Reads dilutions, the baseline and the reference station into the data, and returns the position of a BESTPOS log.
std::optional<ReportedPosition> readSolution(const BinaryLog &log, G2Data &data);
std::optional<ReportedPosition> readSolution(const TextLog &log, G2Data &data);

// Each of these returns false for a log that is not its own, or has the wrong number of fields.
bool readHardware(const TextLog &log, G2DataHardware &hardware, int &supportedConstellations);
bool readPortStatistics(const TextLog &log, QByteArrayView port, G2DataCorrection &correction);
bool readLBand(const TextLog &log, const QString &serviceName, G2DataLBand &band, G2DataLBandConfig &config);
bool readFiles(const TextLog &log, G2DataFileList &files, QString &logFileName);
/// The position of a FIX log; nothing when the receiver has none.
std::optional<G2DataPosGeod> fixedPosition(const TextLog &log);

/// Follows what a device behind a port answers, as PASS logs bring it in pieces.
class PassThroughReplies {
public:
    /// The device's verdict comes with the log that ends its answer.
    Reply read(const TextLog &log, G2DataNTRIPSourcetable &table);

private:
    Reply readSourceTable(const QByteArray &piece, G2DataNTRIPSourcetable &table);

    QByteArray m_lastPiece;
    QByteArray m_sourceTableLine;
    bool m_isInSourceTable = false;
};

} // namespace oem
