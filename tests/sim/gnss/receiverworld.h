#pragma once

#include <QDateTime>
#include <QElapsedTimer>
#include <QMap>
#include <array>
#include <functional>
#include <optional>

/// A position in degrees, with the height in metres above the WGS84 ellipsoid.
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

/// The format of a base's corrections, and what they say about the base.
struct Broadcast {
    WorldFormat format = WorldFormat::None;
    WorldPlace antenna;
    int station = 0;
};

/// The true surroundings of one GNSS receiver, and what it does. The fronts of all protocols read them, and record here
/// what the receiver was told.
struct ReceiverWorld {
    WorldPlace mark{51.089, -115.359, 1310};
    double poleHeight = 2; // from the mark to the antenna reference point
    double phaseCentre = 0.1135; // of the antenna, above the antenna reference point
    bool knowsAntenna = false; // the firmware has the antenna's calibration, and measures the reference point
    bool hasOtherAntennaSetting = false; // another antenna was set, so the calibration is not used
    double geoid = -16.4; // above the ellipsoid
    QDateTime utc{QDate(2026, 6, 1), QTime(16, 0), Qt::UTC}; // advances by a second with each epoch
    int leapSeconds = 18;
    int uptimeSeconds = 600;
    struct Satellite {
        int number; // as in NMEA: GLONASS starts at 65
        int elevation;
        int azimuth;
        bool isUsed;
    };
    QList<Satellite> sky{{2, 62, 40, true}, {5, 35, 110, true}, {12, 48, 200, true}, {17, 25, 290, true},
        {24, 71, 330, true}, {29, 6, 80, false}, {66, 55, 150, true}, {75, 30, 20, true}, {81, 4, 250, false}};

    // Corrections for a rover.
    WorldFormat onAir = WorldFormat::None; // corrections that a radio or a cable always brings to the correction port
    std::optional<Broadcast> receivedBasePosition; // from the last RTCM 1005 or 1006
    std::optional<WorldPlace> trueBaseAntenna; // if set, a fixed rover has the error of its base's position
    int correctionsLastMs = 3000; // how long corrections can be used, in real time

    // What the receiver does.
    std::optional<Broadcast> broadcast; // while it works as a base and its messages are switched on
    QMap<QByteArray, int> files; // sizes in bytes by name
    QByteArray loggingFile;
    QByteArray ownPort = "/dev/ser/a"; // name that a GREIS receiver gives the port on which it is asked
    QByteArrayList logComments;

    // What is behind the receiver's ports.
    std::function<QByteArray(const QByteArray &)> radio; // returns the radio's answer
    QByteArray simPin; // empty: the card is unlocked
    int wrongPins = 0;
    int signalQuality = 17; // 99: no signal
    QByteArray casterLogin = "crew:s3cretword"; // for the caster that the modem reaches, which offers "HILL" and "VALE"

    bool isCalibrated() const { return knowsAntenna && !hasOtherAntennaSetting; }
    /// Returns the point that the receiver measures: its phase centre, or its reference point if it knows its antenna.
    WorldPlace antenna() const { return mark.raised(poleHeight + (isCalibrated() ? 0 : phaseCentre)); }
    /// Returns the position of the antenna as a rover computes it.
    WorldPlace solution(bool isFixed) const;
    void takeCorrections(const QByteArray &bytes);
    void forgetCorrections() { m_sinceCorrections.invalidate(); }
    WorldFormat arriving() const;
    int usedSatellites() const;
    int gpsWeek() const;
    int gpsSeconds() const;
    /// Returns the GSA sentences, with or without GLONASS; skySentences() returns the GSV sentences.
    QByteArrayList usedSentences(bool withGlonass) const;
    QByteArrayList skySentences(bool withGlonass) const;
    QByteArray sourceTable() const;

private:
    QByteArray m_corrections; // the start of an incomplete RTCM 3 frame
    QElapsedTimer m_sinceCorrections;
};

/// Returns the RTCM 3 message 1005 of a base.
QByteArray stationMessage(const Broadcast &base);

/// Writes a number into a binary message, low byte first. The message grows if necessary.
template <class Number> void putAt(QByteArray &message, int at, Number number)
{
    message = message.leftJustified(at + qsizetype(sizeof number), '\0');
    memcpy(message.data() + at, &number, sizeof number);
}
