#pragma once

#include "foundation/undefined.h"

#include <QString>
#include <QStringList>

#include <array>
#include <optional>

/// A GNSS antenna as the raw data file describes it. Offsets are in millimetres.
struct AntennaNote {
    QString description;
    QString ngsName;
    double referenceVertical = 0;
    double referenceHorizontal = 0;
    double phaseCentreL1 = 0;
    double phaseCentreL2 = 0;
};

/// The measurement of a GNSS point. Lengths are in metres and angles in degrees, unless noted otherwise.
struct GnssPointRecord {
    struct RealTime {
        int epochs = 0;
        QString solution;
        int receiverSolution = -1; // the receiver's own solution code, -1 without one
        double pdopMax = 0;
        int minSatellites = 0;
    };
    struct Reference {
        QString station;
        double latitude = undefined;
        double longitude = undefined;
        double height = undefined;
        QString format;
    };
    struct Logging {
        QString file;
        double milliseconds = 0;
        int minSatellites = 0;
    };
    struct LoggingTime {
        int startWeek = 0;
        double startSecond = 0;
        int stopWeek = 0;
        double stopSecond = 0;
    };
    /// A shot from the measured position to the point itself.
    struct Offset {
        double azimuth = 0;
        double zenith = 90;
        double slope = 0;
        double instrumentHeight = 0;
        double targetHeight = 0;
    };

    QStringList toleranceNotes; // comments written before the statistics, unless the last point had the same ones
    std::optional<RealTime> realTime;
    std::optional<Reference> reference;
    std::optional<Logging> logging;
    std::optional<LoggingTime> loggingTime;
    std::optional<AntennaNote> antenna;
    double measuredAntennaHeight = 0;
    double antennaHeight = 0; // from the ground mark to the phase centre

    double time = 0; // hhmmss.ssss as one number
    double latitude = undefined;
    double longitude = undefined;
    double height = undefined; // above the ellipsoid
    double northDeviation = 0;
    double eastDeviation = 0;
    double verticalDeviation = 0;
    double hdop = 0;
    double vdop = 0;
    int quality = 0; // the receiver's solution, as records number it
    int satellites = 0;
    std::array<double, 3> baseline{};
    std::array<double, 6> covariance{}; // upper triangle XX XY XZ YY YZ ZZ, square metres
    std::optional<Offset> offset; // lengths in the project's unit
    bool staked = false;
};
