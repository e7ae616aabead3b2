#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/reportedposition.h"

/// The texts of the GREIS language: angles, times, data messages and replies.
namespace greis {

/// Degrees of a text such as S33d52m10.123456s; nothing unless all three numbers are there.
std::optional<double> ParseGreisAngle(QByteArrayView text);
QByteArray angleText(double degrees, char positive, char negative);
/// The time of day hhmmss on the day that brings it nearest to the present, in UTC.
std::optional<QDateTime> ParseGreisTime(QByteArrayView time, const QDateTime &now);

/// These take the fields of a line without its double quotes. A NAVPOS without a solution returns nothing.
std::optional<ReportedPosition> readPosition(const MessageFields &navpos, const QDateTime &now, G2Data &data);
void readBaseline(const MessageFields &baslin, G2DataPosition &position);
void readCovariance(const MessageFields &poscov, G2DataPosition &position);
/// Returns false when the receiver has no link.
bool readLink(const MessageFields &dlink, G2DataCorrection &correction);

struct Reply {
    bool isError = false;
    QByteArray tag; // with its percent signs
    QByteArray path;
    QByteArray value; // without the braces around it
};

/// Joins the lines of a reply. Data messages may come between them.
class ReplyLines {
public:
    static bool isReply(QByteArrayView line) { return line.startsWith("RE") || line.startsWith("ER"); }
    /// Returns the reply that ends with this line.
    std::optional<Reply> add(const QByteArray &line);
    void clear() { PendingReply.clear(); }

private:
    QByteArray PendingReply;
};

// The values of replies
void readPower(const QByteArray &value, G2DataHardware &hardware);
void readIdentity(const QByteArray &value, G2DataHardware &hardware);
bool hasGlonass(const QByteArray &options);
G2DataPosGeod readPlace(const QByteArray &value); // zeros unless it is given in WGS84
void readMemory(const QByteArray &value, G2DataFileList &files);
void readFiles(const QByteArray &value, G2DataFileList &files);

struct UhfProtocol {
    int id;
    const char *name;
    const char *group; // of its settings
    bool isSettable; // with scrambling
};
const UhfProtocol *findUhfProtocol(int id);
void readUhfSetting(const Reply &reply, G2DataRadioConfig &radio);
int uhfDbm(int milliwatts);

} // namespace greis
