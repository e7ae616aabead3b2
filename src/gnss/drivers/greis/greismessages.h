#pragma once

#include "gnss/data/g2lists.h"
#include "gnss/drivers/common/reportedposition.h"

/// Parses the texts of the GREIS language: angles, times, data messages and replies.
namespace greis {

/// Converts an angle such as S33d52m10.123456s to degrees; nullopt unless it has all three numbers.
std::optional<double> ParseGreisAngle(QByteArrayView text);
QByteArray angleText(double degrees, char positive, char negative);
/// Returns the UTC time of day hhmmss, on the day that brings it nearest to `now`.
std::optional<QDateTime> ParseGreisTime(QByteArrayView time, const QDateTime &now);

/// These functions take the fields of a message without double quotes. readPosition() returns nullopt if NAVPOS has no
/// solution.
std::optional<ReportedPosition> readPosition(const MessageFields &navpos, const QDateTime &now, G2Data &data);
void readBaseline(const MessageFields &baslin, G2DataPosition &position);
void readCovariance(const MessageFields &poscov, G2DataPosition &position);
/// Returns false if the receiver has no correction link.
bool readLink(const MessageFields &dlink, G2DataCorrection &correction);

struct Reply {
    bool isError = false;
    QByteArray tag; // with its percent signs
    QByteArray path;
    QByteArray value; // without the braces around it
};

/// Joins the lines of a reply, between which data messages may arrive.
class ReplyLines {
public:
    static bool isReply(QByteArrayView line) { return line.startsWith("RE") || line.startsWith("ER"); }
    /// Returns the reply if this line completes it.
    std::optional<Reply> add(const QByteArray &line);
    void clear() { PendingReply.clear(); }

private:
    QByteArray PendingReply;
};

// Values of replies
void readPower(const QByteArray &value, G2DataHardware &hardware);
void readIdentity(const QByteArray &value, G2DataHardware &hardware);
bool hasGlonass(const QByteArray &options);
G2DataPosGeod readPlace(const QByteArray &value); // zeros if it is not given in WGS84
void readMemory(const QByteArray &value, G2DataFileList &files);
void readFiles(const QByteArray &value, G2DataFileList &files);

struct UhfProtocol {
    int id;
    const char *name;
    const char *group; // group of its settings in the parameter tree
    bool isSettable; // it can be selected, and has scrambling
};
const UhfProtocol *findUhfProtocol(int id);
void readUhfSetting(const Reply &reply, G2DataRadioConfig &radio);
int uhfDbm(int milliwatts);

} // namespace greis
