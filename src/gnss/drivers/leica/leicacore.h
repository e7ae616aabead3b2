#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/common/sentences.h"
#include "gnss/drivers/leica/leicacodes.h"
#include <QSet>

/// What both generations of Leica receivers share: "$PLEIQ" asks, "$PLEIS" sets, and "$PLEIR" answers, with an
/// acknowledgement or with a sentence of the kind that was asked for.
class LeicaCore : public G2Commanded {
public:
    G2Verdict Identify() override;
    Reply ParseMessage(const QByteArray &message) override;

protected:
    /// The generation's own words are added to those that both speak.
    LeicaCore(G2Setup setup, leica::Generation generation, CommandSet own);

    G2Verdict Transmit(const MarkedBytes &line, const RetryPolicy &retryPolicy) override;
    /// The "$PLEIR" sentences that only one generation sends, or that the two read differently.
    virtual Reply readOwnReply(const QByteArray &line, const MessageFields &fields) = 0;
    virtual Reply readSentence(const MessageFields &) { return Reply::None; } // of the NMEA standard

    /// Without the antenna's settings in the receiver every height would be wrong.
    G2Verdict requireAntenna();
    /// Asks for one block after the other; the request has a place for 0 (the first) or 1 (the next).
    G2Verdict listDirectory(const char *request);
    G2Verdict readSourceTable(const CommandText &request, bool withDetails);
    G2Verdict askMountpoint(const QString &name);
    G2Verdict deleteFile(const char *request, const QString &name);
    void takeBatteries(const MessageFields &fields, std::initializer_list<int> charges);
    /// "latitude,longitude,height"
    static QByteArray placeText(double latitude, double longitude, double height);

    const leica::Generation m_generation;
    double m_subtractedAntennaHeight = 0; // by the receiver, see ReportedPosition
    std::optional<qint64> m_lastPositionMs;
    std::optional<G2DataPosGeod> m_referencePosition; // of the last "RTK" reply

private:
    G2Verdict SetElevationMask(int degrees) override { return Send("$PLEIS,CUT,%d", degrees); }
    G2Verdict sendConstellations(int systems) override;
    Reply readReply(const QByteArray &line, const MessageFields &fields);
    Reply readAcknowledgement(const MessageFields &fields, const QByteArray &asked);
    void readPosition(const MessageFields &fields);

    QSet<QByteArray> m_unacknowledged; // keywords of commands that may yet be acknowledged
    bool m_wasPositionLate = false;
    bool m_hasMoreFiles = false;
};
