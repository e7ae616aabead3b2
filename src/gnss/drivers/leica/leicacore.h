#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/sentences.h"
#include "gnss/drivers/leica/leicacodes.h"
#include <QSet>

/// Base class for both generations of Leica receivers. "$PLEIQ" is a query and "$PLEIS" a setting. "$PLEIR" is the
/// answer: an acknowledgement, or a sentence of the kind that was queried.
class LeicaCore : public G2Commanded {
public:
    G2Verdict Identify() override;
    Reply ParseMessage(const QByteArray &message) override;

protected:
    /// `own` are the commands of one generation. Those that both share are added.
    LeicaCore(G2Setup setup, leica::Generation generation, CommandSet own);

    G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy) override;
    /// Parses "$PLEIR" sentences that only one generation sends, or that each generation uses in its own way.
    virtual Reply readOwnReply(const QByteArray &line, const MessageFields &fields) = 0;
    virtual Reply readSentence(const MessageFields &) { return Reply::None; } // standard NMEA sentences

    /// Sends the antenna, and reports a failure if the receiver does not accept it, because every height would then be
    /// wrong.
    G2Verdict requireAntenna();
    /// Queries a directory block by block. `request` has a placeholder for 0 (the first block) or 1 (the next one).
    G2Verdict listDirectory(const char *request);
    G2Verdict readSourceTable(const CommandText &request, bool withDetails);
    G2Verdict askMountpoint(const QString &name);
    G2Verdict deleteFile(const char *request, const QString &name);
    void takeBatteries(const MessageFields &fields, std::initializer_list<int> charges);
    /// Returns "latitude,longitude,height" as commands take it.
    static QByteArray placeText(double latitude, double longitude, double height);

    const leica::Generation m_generation;
    double m_subtractedAntennaHeight = 0; // metres that the receiver subtracts, see ReportedPosition
    std::optional<qint64> m_lastPositionMs;
    std::optional<G2DataPosGeod> m_referencePosition; // from the last "RTK" reply

private:
    G2Verdict SetElevationMask(int degrees) override { return Send("$PLEIS,CUT,%d", degrees); }
    G2Verdict sendConstellations(int systems) override;
    Reply readReply(const QByteArray &line, const MessageFields &fields);
    Reply readAcknowledgement(const MessageFields &fields, const QByteArray &asked);
    void readPosition(const MessageFields &fields);

    QSet<QByteArray> m_unacknowledged; // keywords of commands whose acknowledgement may still arrive
    bool m_wasPositionLate = false;
    bool m_hasMoreFiles = false;
};
