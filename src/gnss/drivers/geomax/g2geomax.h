#pragma once

#include "gnss/data/modelids.h"
#include "gnss/drivers/common/g2commanded.h"
#include "gnss/drivers/nmea/nmeadecoder.h"

/// The driver for receivers that take "SET", "GET" and "LOG" commands and answer with "@GNSS". The S9 sends positions
/// as NMEA sentences, the Zenith models as OEM logs.
class G2Geomax : public G2Commanded {
public:
    explicit G2Geomax(G2Setup setup);

    G2Verdict Identify() override;
    G2Verdict Initialise() override;
    G2Verdict SetAntenna() override;
    G2Verdict QueryLinkStatus() override;
    G2Verdict StartOutput() override;
    G2Verdict QueryConstellations(int &systems) override;

    G2Verdict QueryMemory() override { return G2Verdict::Accepted; } // the receiver reports it unasked
    G2Verdict GetCurrentLogFile(QString &name) override;
    G2Verdict FormatStorage() override;
    G2Verdict StartLogging(const QString &name, int rate, int option) override;
    G2Verdict StopLogging() override;
    G2Verdict MarkEvent(G2Event event, const QString &pointName, const QString &description) override;

    G2Verdict ResetRtkEngine() override;
    G2Verdict StartRover(int correctionFormat) override;
    G2Verdict StartBase(double latitude, double longitude, double height, int stationId) override;
    G2Verdict QueryBasePosition(G2DataPosGeod &position) override;
    G2Verdict ForwardCorrections(QByteArrayView corrections) override;
    Reply ParseMessage(const QByteArray &message) override;

protected:
    void DoDeferredWork() override;

private:
    static bool isZenith(const G2Setup &setup) { return !setup.is(receiver::StonexS9); }
    bool isZenith() const { return isZenith(Setup()); }
    bool isCorrectedRover() const;
    bool isOnline() const { return m_networkStatus == 418 || m_networkStatus == 437; }
    /// Returns the height of the point to which the receiver's positions refer: a Zenith has the antenna's calibration
    /// and uses the reference point, other models use the phase centre.
    double antennaHeight() const;
    void SendWithoutWaiting(std::initializer_list<CommandText> commands);
    void warnIfBaseStopped();
    G2Verdict SetElevationMask(int degrees) override;
    G2Verdict sendConstellations(int systems) override;
    G2Verdict awaitRecording();

    // geomaxlinks.cpp
    G2Verdict setUpLink(const G2LinkRequest &request) override;
    G2Verdict closeLink() override;
    G2Verdict readTableByModem(bool withDetails) override;
    G2Verdict connectByModem(const QString &mountpoint, int format, bool sendPosition) override;
    G2Verdict setUpDataLink(const G2LinkRequest &request);
    G2Verdict useExternalPort();
    G2Verdict setUpRadio(const G2LinkRequest &request);
    G2Verdict setUpModem();
    G2Verdict setUpDialling();
    G2Verdict restartModem(const char *mode);
    G2Verdict setUpInternet();
    G2Verdict readModemSourceTable();
    G2Verdict connectModem(const QString &mountpoint, bool sendPosition);

    void readLog(const QByteArray &message);
    Reply readSentence(const QByteArray &line);
    void publishEpoch(double previousAge);
    Reply readOtherLine(const QByteArray &line);
    Reply readReply(const MessageFields &reply);
    void readValue(QByteArrayView key, const QByteArray &value);
    void readRadioValue(QByteArrayView key, const QByteArray &value);
    void readNetworkValue(QByteArrayView key, const QByteArray &value);

    NmeaDecoder m_decoder{NmeaDecoder::AwaitsFirstGst};
    bool m_isManualFix = false; // this and the next: from the last GGA, whose position waits for its GST
    double m_ggaAge = noCorrections;
    bool m_hasSecondSystem = false; // the list of satellites continues after those of GPS

    QString m_currentLogName;
    int m_recordStatus = -1;
    int m_networkStatus = -1;
    int m_mountpointListError = -1;
    int m_constellationFlags = 0;
    int m_linkQueryCount = 0;
    G2DataPosGeod m_basePosition;
    bool m_isInBaseMode = false;
    bool m_isNetworkReady = false;
    std::optional<Deadline> m_nextStationQuery; // of a Zenith rover with corrections
};
