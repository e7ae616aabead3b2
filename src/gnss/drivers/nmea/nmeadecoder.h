#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/nmea/nmeadeviations.h"
#include <QByteArray>
#include <QByteArrayView>
#include <vector>

/// Decodes NMEA sentences of all talkers, one after the other. If a receiver sends GST after GGA, a position is
/// published only once the GST with the standard deviations of its epoch has arrived.
class NmeaDecoder {
public:
    enum ParseResult {
        Nothing, // nothing was used
        Damaged, // wrong or incomplete checksum; nothing was used
        Information, // something changed
        NewPosition,
    };

    struct PositionContext {
        double antennaHeight = 0; // metres to be subtracted from the height
        QDate todayUtc; // used until the receiver reports the date
    };

    /// How to treat the first position, before it is known whether the receiver sends GST. If it sends none, waiting
    /// for one loses the first position. Standard deviations are then estimated, or left at 0 with NeverEstimates.
    enum Start { TakesFirstPosition, AwaitsFirstGst, NeverEstimates };
    explicit NmeaDecoder(Start start = TakesFirstPosition) : m_start(start), m_deviations(start != TakesFirstPosition)
    {
    }

    ParseResult Decode(QByteArrayView sentence, const PositionContext &circumstances, G2Data &data);
    /// Decodes only GSA and GSV, for drivers that read positions from messages of another kind.
    ParseResult ParseGsaGsv(QByteArrayView sentence, G2Data &data);
    /// For the same drivers: the next GSA is the first of its epoch.
    void ExpectFirstGsa() { m_beginsGsa = true; }
    static int SolutionOf(int ggaQuality);
    /// Returns whether the last position had an altitude but no geoid separation, which was taken as 0.
    bool LacksSeparation() const { return m_lacksSeparation; }

private:
    using Fields = class MessageFields;

    ParseResult receiveGga(
        QByteArrayView sentence, const Fields &fields, const PositionContext &circumstances, G2Data &data);
    void assignDeviations(std::optional<int> time, double sigmaFactor, G2Data &data);
    ParseResult decodeGga(const Fields &fields, const PositionContext &circumstances, G2Data &data);
    ParseResult decodeRmc(const Fields &fields, G2Data &data);
    ParseResult decodeZda(const Fields &fields);
    ParseResult decodeVtg(const Fields &fields, G2Data &data);
    ParseResult decodeGst(const Fields &fields, const PositionContext &circumstances, G2Data &data);
    ParseResult decodeVector(const Fields &fields, G2Data &data);
    ParseResult decodeGsa(const Fields &fields, QByteArrayView talker, G2Data &data);
    ParseResult decodeGsv(const Fields &fields, QByteArrayView talker, G2Data &data);
    ParseResult decodeSatellites(QByteArrayView name, const Fields &fields, G2Data &data);
    bool isUsed(const G2DataSatellite &satellite) const;
    void showSatellites(G2Data &data) const;
    QDateTime timeOf(QByteArrayView time, QDate todayUtc) const;
    void noteTime(QByteArrayView time);

    struct SatelliteId {
        int system;
        int number;
        bool operator==(const SatelliteId &) const = default;
    };
    struct Cycle { // a series of GSV sentences that belong together
        char talker[2];
        int signal;
        int sentences = 0;
        int inView = 0;
        bool isArriving = false;
        int nextSentence = 1;
        std::vector<G2DataSatellite> arriving;
        std::vector<G2DataSatellite> complete;
        int missed = 0; // series of other systems and signals since the last complete one
    };
    static SatelliteId identify(int nmeaNumber, int system);
    Cycle *cycleOf(QByteArrayView talker, int signal, int sentence);
    Cycle *continuedCycle(int sentences, int sentence, int inView);

    bool m_hasCheckValues = false; // the receiver sends checksums, so a sentence without one is incomplete
    Start m_start;
    NmeaDeviations m_deviations;
    QByteArray m_waitingGga; // until its GST arrives
    bool m_lacksSeparation = false;
    bool m_hasGgaCount = false;
    bool m_beginsGsa = true; // the next GSA is the first of its epoch
    QByteArray m_date; // ddmmyy
    int m_dateSeconds = 0; // seconds of the day when the receiver reported the date
    QByteArray m_epochTime;
    QByteArray m_ggaTime;
    std::vector<SatelliteId> m_used;
    std::vector<Cycle> m_cycles;
};
