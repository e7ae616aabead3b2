#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <random>
#include <vector>

/// Generates what a GNSS receiver sends, epoch by epoch. The receiver stands or moves, and its positions have noise of
/// the size that the sentences report.
class NmeaSource {
public:
    enum Track { Standing, Walking, Circling };
    struct Settings {
        double latitude = 51.0890;
        double longitude = -115.3590;
        double height = 1310.0; // of the antenna, above the ellipsoid
        double separation = -16.0; // height of the geoid above the ellipsoid
        QDateTime start = QDateTime(QDate(2026, 6, 1), QTime(16, 0), Qt::UTC);
        int rate = 1; // epochs per second
        Track track = Standing;
        int quality = 4; // solution, numbered as in GGA
        double sigmaNorth = 0.008; // metres
        double sigmaEast = 0.006;
        double sigmaUp = 0.015;
        unsigned seed = 1;
        double noiseFactor = 1; // 0: exact positions, whatever standard deviations the sentences report
        double correctionAge = 1; // seconds
    };

    explicit NmeaSource(const Settings &settings);

    struct Epoch {
        QByteArray sentences;
        double latitude; // as sent, including the noise
        double longitude;
        double height;
    };
    Epoch next();
    void setQuality(int quality) { m_settings.quality = quality; }
    void setCorrectionAge(double seconds) { m_settings.correctionAge = seconds; }
    void moveTo(double latitude, double longitude);
    void setHeight(double height) { m_settings.height = height; }

private:
    struct Satellite {
        const char *talker;
        int number;
        double azimuth;
        double elevation;
    };
    QByteArray satellites() const;
    void walk();

    Settings m_settings;
    std::mt19937 m_random;
    std::vector<Satellite> m_sky;
    qint64 m_epoch = 0;
    double m_north = 0; // metres from the start
    double m_east = 0;
    double m_course = 30;
    double m_speed = 0; // metres per second
};

/// Returns `text` as a sentence, with its checksum and line end.
QByteArray nmeaSentence(const QString &text);
