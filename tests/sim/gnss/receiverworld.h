#pragma once

#include <QDateTime>
#include <QElapsedTimer>
#include <QMap>
#include <array>
#include <functional>
#include <optional>

/// Degrees, and metres above the WGS84 ellipsoid.
struct WorldPlace {
    double latitude = 0;
    double longitude = 0;
    double height = 0;

    WorldPlace raised(double metres) const { return {latitude, longitude, height + metres}; }
    std::array<double, 3> earthCentred() const;
    static WorldPlace of(const std::array<double, 3> &earthCentred);
    double metresTo(const WorldPlace &other) const;
};

enum class WorldFormat { None, Rtcm2, Rtcm3, Cmr };

/// What a base tells of itself.
struct Broadcast {
    WorldFormat format = WorldFormat::None;
    WorldPlace antenna;
    int station = 0;
};

/// The truth around one GNSS receiver. Every protocol's front reads it and writes what the receiver was told.
struct ReceiverWorld {
    WorldPlace mark{51.089, -115.359, 1310};
    double poleHeight = 2; // from the mark to the antenna reference point
    double phaseCentre = 0.1135; // above that point
    bool knowsAntenna = false; // the firmware has the calibration, and works with the reference point
    bool hasOtherAntennaSetting = false; // so the calibration does not count
    double geoid = -16.4; // above the ellipsoid
    QDateTime utc{QDate(2026, 6, 1), QTime(16, 0), Qt::UTC}; // a second passes with each epoch
    int leapSeconds = 18;
    int uptimeSeconds = 600;
    struct Satellite {
        int number; // as NMEA counts: GLONASS from 65
        int elevation;
        int azimuth;
        bool isUsed;
    };
    QList<Satellite> sky{{2, 62, 40, true}, {5, 35, 110, true}, {12, 48, 200, true}, {17, 25, 290, true},
        {24, 71, 330, true}, {29, 6, 80, false}, {66, 55, 150, true}, {75, 30, 20, true}, {81, 4, 250, false}};

    // Corrections for a rover
    WorldFormat onAir = WorldFormat::None; // what a radio or a cable brings to the correction port all the time
    std::optional<Broadcast> receivedBasePosition; // from the last RTCM 1005 or 1006
    std::optional<WorldPlace> trueBaseAntenna; // when it is given, a fixed rover is as wrong as its base
    int correctionsLastMs = 3000; // real time

    // What the receiver does
    std::optional<Broadcast> broadcast; // while it works as a base and its messages are switched on
    QMap<QByteArray, int> files; // bytes by name
    QByteArray loggingFile;
    QByteArray ownPort = "/dev/ser/a"; // as a GREIS receiver names the one that it is asked on
    QByteArrayList logComments;

    // Behind its ports
    std::function<QByteArray(const QByteArray &)> radio; // returns the radio's answer
    QByteArray simPin; // empty: the card is unlocked
    int wrongPins = 0;
    int signalQuality = 17; // 99 is none
    QByteArray casterLogin = "crew:s3cretword"; // the caster that the modem reaches offers "HILL" and "VALE"

    bool isCalibrated() const { return knowsAntenna && !hasOtherAntennaSetting; }
    /// The point that the receiver measures, or its reference point when it knows its antenna.
    WorldPlace antenna() const { return mark.raised(poleHeight + (isCalibrated() ? 0 : phaseCentre)); }
    /// The antenna's place as a rover computes it.
    WorldPlace solution(bool isFixed) const;
    void takeCorrections(const QByteArray &bytes);
    void forgetCorrections() { m_sinceCorrections.invalidate(); }
    WorldFormat arriving() const;
    int usedSatellites() const;
    int gpsWeek() const;
    int gpsSeconds() const;
    /// GSA or GSV sentences, with GLONASS or without.
    QByteArrayList usedSentences(bool withGlonass) const;
    QByteArrayList skySentences(bool withGlonass) const;
    QByteArray sourceTable() const;

private:
    QByteArray m_corrections; // the beginning of an RTCM 3 frame
    QElapsedTimer m_sinceCorrections;
};

/// RTCM 3 message 1005.
QByteArray stationMessage(const Broadcast &base);

/// Writes a number into a binary message, low byte first; the message grows as needed.
template <class Number> void putAt(QByteArray &message, int at, Number number)
{
    message = message.leftJustified(at + qsizetype(sizeof number), '\0');
    memcpy(message.data() + at, &number, sizeof number);
}
