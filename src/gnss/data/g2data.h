#pragma once

#include <QDateTime>
#include <QList>
#include <QString>
#include <QTimeZone>
#include <array>
#include <vector>

/// How good a position is. One value at a time; bits, so that a tolerance or a receiver's abilities can combine them.
enum SolutionType {
    SOLUTION_UNAVAILABLE = 1, // no receiver or no data
    SOLUTION_NONE = 2,
    SOLUTION_MANUAL = 4, // entered or held fixed
    SOLUTION_AUTONOMOUS = 8,
    SOLUTION_AGED = 16, // differential, but its corrections are too old
    SOLUTION_DGPS = 32,
    SOLUTION_SBAS = 64,
    SOLUTION_CDGPS = 128,
    SOLUTION_SERVICE1 = 256, // differential services; the receiver model names them
    SOLUTION_SERVICE2 = 512,
    SOLUTION_SERVICE3 = 1024,
    SOLUTION_FLOAT = 2048,
    SOLUTION_PRECISE1 = 4096, // precise services; the receiver model names them
    SOLUTION_PRECISE2 = 8192,
    SOLUTION_PRECISE3 = 16384,
    SOLUTION_FIXED = 32768,
};

enum SatelliteSystem {
    SYSTEM_UNKNOWN = 1,
    SYSTEM_GPS = 2,
    SYSTEM_GLONASS = 4,
    SYSTEM_GALILEO = 8,
    SYSTEM_BDS = 16,
    SYSTEM_SBAS = 32,
};

inline constexpr double unknownSpeed = -99.0; // also for the course
inline constexpr double noCorrections = -1.0; // as their age
inline const QDateTime gpsTimeOrigin{QDate(1980, 1, 6), QTime(0, 0), Qt::UTC}; // also: no time known

/// Degrees and metres; the sigmas are standard deviations in metres towards north, east and up.
struct G2DataPosGeod {
    double Latitude = 0;
    double Longitude = 0;
    double Height = 0; // ellipsoidal
    double SigmaLatitude = 0;
    double SigmaLongitude = 0;
    double SigmaHeight = 0;

    bool operator==(const G2DataPosGeod &) const = default;
};

struct G2DataPosCart {
    double X = 0;
    double Y = 0;
    double Z = 0;
    double SigmaX = 0;
    double SigmaY = 0;
    double SigmaZ = 0;
};

struct G2DataPosition {
    QDateTime Time = gpsTimeOrigin;
    qint64 MeasuredAtMs = 0; // the same by EpochClock::nowMs(), for comparing with what the surveyor did; 0 not known
    G2DataPosGeod Geodetic; // WGS84, of the ground mark: the antenna height is taken off
    double AntennaHeight = 0; // metres taken off
    int AntennaHeightType = 1; // 1 up to the L1 phase centre, 2 up to the antenna reference point
    double Speed = unknownSpeed; // metres a second
    double Course = unknownSpeed; // degrees from true north
    int SolutionType = SOLUTION_NONE;
    bool IsMeasured = false; // false: it may be the position that a base was given
    int ReceiverSolutionCode = -1; // the receiver's own; -1 none
    std::array<double, 3> Vector{}; // from the reference station, earth-centred metres
    std::array<double, 9> VectorCovariance{}; // row by row

    /// Not on the way since before that moment, when the antenna may have been elsewhere.
    bool IsMeasuredSince(qint64 ms) const { return MeasuredAtMs == 0 || MeasuredAtMs >= ms; }
};

struct G2DataCorrection {
    QString ReferenceId;
    G2DataPosGeod ReferencePosition;
    QString CorrectionType;
    double CorrectionAge = noCorrections; // seconds
    int ReceivedCount = 0;
    int ErrorCount = 0;
    int LinkQuality = 0; // per cent; 0 not reported
    QString StatusText;
    QString ReferenceAntenna;
};

/// Texts of the receiver about itself; the receiver model's 28 labels name them in this order.
struct G2DataHardware {
    int ActivePowerSource = 0; // 1 first battery, 2 second battery
    std::array<QString, 3> PowerTexts;
    std::array<QString, 10> IdentTexts;
    std::array<QString, 15> ExtraTexts;
};

struct G2DataSatellite {
    int Number = 0; // GPS 1 to 32, SBAS 120 to 151, GLONASS slot 1 to 32
    int Azimuth = 0;
    int Elevation = 0;
    std::array<double, 6> SNR{}; // dB-Hz, one a signal; 0 none
    int Used = 0;
    int System = SYSTEM_UNKNOWN;

    static QString GetSystemName(int system);
    bool operator==(const G2DataSatellite &) const = default;
};

struct G2DataSatelliteList {
    double PDOP = 0;
    double HDOP = 0;
    double VDOP = 0;
    int SatellitesUsed = 0;
    int FigureOfMerit = 0;
    int SignalMask = 1; // bit n: the receiver reports SNR n, of L1, L2, L2C, L5, and GLONASS G1 and G2
    std::vector<G2DataSatellite> List; // in view

    /// The PDOP, or the HDOP of a receiver that tells none.
    double PositionDilution() const { return PDOP > 0 ? PDOP : HDOP; }
    /// Takes the other's satellites, and unless only these are wanted its dilutions and counts too.
    void Copy(const G2DataSatelliteList &source, bool entriesOnly);
    void RemoveAll() { List.clear(); }
    int GetCount() const { return int(List.size()); }
    const G2DataSatellite *GetSatelliteAt(int index) const; // null: there is none
    void AddSatellite(const G2DataSatellite &satellite) { List.push_back(satellite); }
    void ClearUsedFlags();
    void SetUsedFlag(int number, int used);
    /// Reads the numbers as NMEA counts them: 33 to 64 are SBAS, 65 to 96 GLONASS.
    void AssignSystemsByNumber();
    void SortBySystemAndPrn();
};

/// State of a correction service that comes by satellite. What a receiver does not report stays as it is here.
struct G2DataLBand {
    double Frequency = 0; // asked for; 0 when the receiver chooses
    double TunedFrequency = 0;
    int BitRate = 0;
    double SignalLevel = 0;
    double LockTime = 0; // seconds; -1 not reported
    double DiffValue = 0;
    int DiffCode = 0;
    QString LockText;
    QString ServiceName;
    QString ServiceId;
    QString SubscriberSerial;
    QString Subscription1Text;
    QDateTime Subscription1End = gpsTimeOrigin;
    QString Subscription1Remaining;
    QDateTime Subscription2End = gpsTimeOrigin;
    QString Subscription2Status;
    QString Subscription2Text;
    int ServiceState = 0;
    std::array<std::array<int, 12>, 3> BeamTable{}; // the first: identifiers of the reference stations in use
    QString Subscription1Status;
    std::array<int, 3> Counters{};
    std::array<std::array<int, 12>, 4> SatelliteTable{};
    int SatelliteCount = 0;
    int SatelliteState = 0;
    QString LicenseText;
    QString LicenseText2;
    int LicenseCode = 0;
    QString LicenseStatus;
    QDateTime LicenseStart = gpsTimeOrigin;
    QDateTime LicenseEnd = gpsTimeOrigin;
    QString NetworkText;
    QString AreaText;
    std::array<double, 2> LockValues{}; // per cent of good and of idle packets
    QString NumberText;
    std::array<double, 2> FailureValues{}; // seconds of a quick start: done and needed
};

/// State of the receiver's correction radio.
struct G2DataRadio {
    QString Label1;
    QString Value1;
    QString Label2;
    QString Value2;
    std::array<double, 5> Readings{}; // frequency and channel spacing in hertz, two levels in dBm, power in mW
    int ReadingCode = 0;
    QString StatusText;
};

/// The quality that is stored with a GNSS point: of one epoch, or of an averaged occupation.
struct G2DataStatistics {
    int Obs = 0; // epochs summarised
    G2DataPosGeod Geodetic;
    G2DataPosCart Grid; // X easting, Y northing, Z elevation in metres
    G2DataPosCart Cartesian;
    double AntennaHeight = 0;
    int AntennaHeightType = 1;
    int VectorValid = 0; // epochs averaged into the vector
    std::array<double, 3> Vector{};
    std::array<double, 9> VectorCovariance{};
    double PDOP = 0; // the largest
    double HDOP = 0;
    double VDOP = 0;
    int SatellitesUsed = 0; // the fewest
    int SolutionType = SOLUTION_NONE; // the poorest
    int ReceiverSolutionCode = -1;
    G2DataCorrection Correction;
    int AverageState = 0; // 1 while the receiver's raw data are being timed
    int AverageCount = 0; // epochs refused
    qint64 LogStartTick = 0; // milliseconds of the clock that times it; 0 not started
    qint64 LogMilliseconds = 0;
    QDateTime StartTime = gpsTimeOrigin;
    QDateTime StopTime = gpsTimeOrigin;
    int LogSatellitesMin = 0;
    QString LogFile;
    QString Message;
    QString Message2;
    int RealTimeActive = 0; // 1: the real-time statistics are valid
    int LogActive = 0; // 1: the raw data cover the time they must

    /// Makes the record new, but keeps its positions and its correction.
    void Clear();
};

/// Everything known of the connected receiver at one moment. A value: whoever needs it has a copy of his own.
struct G2Data {
    int UpdateKind = 1; // 1: an ordinary update
    G2DataPosition Position;
    G2DataCorrection Correction;
    G2DataHardware Hardware;
    G2DataSatelliteList Satellites;
    G2DataLBand LBand;
    G2DataRadio Radio;

    void Clear() { *this = {}; }
    /// The receiver has no position: solution, dilutions and count of satellites go, the rest stays as it was.
    void ResetSolution();
    /// Makes a differential solution SOLUTION_AGED when its corrections are older than allowed and the required
    /// solution needs them. 0: young enough, 16: made aged, else: too old, but left alone. The flags exempt the
    /// services of 256 to 1024 and of 4096 to 16384.
    int ApplyCorrectionAgeLimit(int requiredSolution, double largestAge, bool exemptServices, bool exemptPrecise);
    G2DataStatistics ToStatistics() const;
};
