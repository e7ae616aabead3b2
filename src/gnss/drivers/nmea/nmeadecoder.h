#pragma once

#include "gnss/data/g2data.h"
#include "gnss/drivers/nmea/nmeadeviations.h"
#include <QByteArray>
#include <QByteArrayView>
#include <vector>

/// Reads NMEA sentences of all talkers into a receiver's state, one after the other. Where GST follows GGA, a position
/// waits for the deviations of its own epoch, and it is that GST which makes it new.
class NmeaDecoder {
public:
    enum ParseResult {
        Nothing, // not for us
        Damaged, // its check value is wrong or cut off; nothing was taken
        Information, // something changed
        NewPosition,
    };

    struct PositionContext {
        double antennaHeight = 0; // metres, taken off the height
        QDate todayUtc; // until the receiver tells the date
    };

    /// Waiting for a first GST costs a receiver that sends none its first position. Its deviations are then estimated,
    /// or with NeverEstimates left empty.
    enum Start { TakesFirstPosition, AwaitsFirstGst, NeverEstimates };
    explicit NmeaDecoder(Start start = TakesFirstPosition) : m_start(start), m_deviations(start != TakesFirstPosition)
    {
    }

    ParseResult Decode(QByteArrayView sentence, const PositionContext &circumstances, G2Data &data);
    /// GSA and GSV alone, for drivers that read their positions otherwise.
    ParseResult ParseGsaGsv(QByteArrayView sentence, G2Data &data);
    /// For those drivers: the next GSA is the first of its epoch.
    void ExpectFirstGsa() { m_beginsGsa = true; }
    static int SolutionOf(int ggaQuality);
    /// The last position had an altitude but no geoid separation, which was taken as 0.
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
    struct Cycle { // GSV sentences that belong together
        char talker[2];
        int signal;
        int sentences = 0;
        int inView = 0;
        bool isArriving = false;
        int nextSentence = 1;
        std::vector<G2DataSatellite> arriving;
        std::vector<G2DataSatellite> complete;
        int missed = 0; // epochs without a new one
    };
    static SatelliteId identify(int nmeaNumber, int system);
    Cycle *cycleOf(QByteArrayView talker, int signal, int sentence);
    Cycle *continuedCycle(int sentences, int sentence, int inView);

    bool m_hasCheckValues = false; // then a sentence without one is a cut one
    Start m_start;
    NmeaDeviations m_deviations;
    QByteArray m_waitingGga; // for its GST
    bool m_lacksSeparation = false;
    bool m_hasGgaCount = false;
    bool m_beginsGsa = true; // the next GSA is the first of its epoch
    QByteArray m_date; // ddmmyy
    int m_dateSeconds = 0; // of the day, when the receiver told that date
    QByteArray m_epochTime;
    QByteArray m_ggaTime;
    std::vector<SatelliteId> m_used;
    std::vector<Cycle> m_cycles;
};
