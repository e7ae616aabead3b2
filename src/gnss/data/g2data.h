#pragma once

#include <QDateTime>
#include <QList>
#include <QString>
#include <QTimeZone>
#include <array>
#include <vector>

/// The kind of a position solution; a greater value is better. The values are bits, so that a mask can hold several.
enum SolutionType {
    SOLUTION_UNAVAILABLE = 1, // no receiver or no data
    SOLUTION_NONE = 2,
    SOLUTION_MANUAL = 4, // entered by hand or held fixed
    SOLUTION_AUTONOMOUS = 8,
    SOLUTION_AGED = 16, // the solution needs corrections, and these are too old
    SOLUTION_DGPS = 32,
    SOLUTION_SBAS = 64,
    SOLUTION_CDGPS = 128,
    SOLUTION_SERVICE1 = 256, // differential services, named by the receiver model
    SOLUTION_SERVICE2 = 512,
    SOLUTION_SERVICE3 = 1024,
    SOLUTION_FLOAT = 2048,
    SOLUTION_PRECISE1 = 4096, // precise services, named by the receiver model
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

inline constexpr double unknownSpeed = -99.0; // speed or course not known
inline constexpr double noCorrections = -1.0; // CorrectionAge while there are no corrections
/// Start of GPS time; also stands for an unknown time.
inline const QDateTime gpsTimeOrigin{QDate(1980, 1, 6), QTime(0, 0), Qt::UTC};

/// A geodetic position in degrees and metres. The sigmas are standard deviations in metres to the north, east and up.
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

/// Up to where an antenna height is measured or computed.
enum AntennaHeightType { HeightAsMeasured = 0, HeightToPhaseCentre = 1, HeightToReferencePoint = 2 };

struct G2DataPosition {
    QDateTime Time = gpsTimeOrigin;
    qint64 MeasuredAtMs = 0; // by EpochClock::nowMs(), to compare with the surveyor's actions; 0 if unknown
    G2DataPosGeod Geodetic; // WGS84 position of the ground mark: the antenna height is subtracted
    double AntennaHeight = 0; // metres subtracted
    int AntennaHeightType = HeightToPhaseCentre;
    double Speed = unknownSpeed; // metres a second
    double Course = unknownSpeed; // degrees from true north
    int SolutionType = SOLUTION_NONE;
    bool IsMeasured = false; // false if it may be the position that a base was given
    int ReceiverSolutionCode = -1; // the receiver's own code; -1 if it has none
    std::array<double, 3> Vector{}; // baseline from the reference station in earth-centred metres
    std::array<double, 9> VectorCovariance{}; // 3 x 3 matrix, row by row

    /// Returns whether the vector belongs to this position. Without a real-time kinematic solution, it is that of an
    /// earlier one.
    bool HasVector() const { return SolutionType >= SOLUTION_FLOAT; }
    /// Returns whether the position was measured at `ms` (EpochClock::nowMs()) or later, or at an unknown time.
    bool IsMeasuredSince(qint64 ms) const { return MeasuredAtMs == 0 || MeasuredAtMs >= ms; }
};

struct G2DataCorrection {
    QString ReferenceId;
    G2DataPosGeod ReferencePosition;
    QString CorrectionType;
    double CorrectionAge = noCorrections; // seconds
    int ReceivedCount = 0;
    int ErrorCount = 0;
    int LinkQuality = 0; // per cent; 0 if not reported
    QString StatusText;
    QString ReferenceAntenna;
};

/// Texts that the receiver reports about itself. The receiver model has 28 labels for them, in this order.
struct G2DataHardware {
    int ActivePowerSource = 0; // 1 first battery, 2 second battery
    std::array<QString, 3> PowerTexts;
    std::array<QString, 10> IdentTexts;
    std::array<QString, 15> ExtraTexts;
};

struct G2DataSatellite {
    int Number = 0; // GPS 1 to 32, SBAS 120 to 151, GLONASS 1 to 32 or, from NMEA, 65 to 96
    int Azimuth = 0;
    int Elevation = 0;
    std::array<double, 6> SNR{}; // signal-to-noise ratio of each signal in dB-Hz; 0 if none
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
    int SignalMask = 1; // bit n is set if SNR[n] is reported: L1, L2, L2C, L5, GLONASS G1, GLONASS G2
    std::vector<G2DataSatellite> List; // satellites in view

    /// Returns the PDOP, or the HDOP if the receiver reports no PDOP.
    double PositionDilution() const { return PDOP > 0 ? PDOP : HDOP; }
    /// Copies the satellites of `source`; unless `entriesOnly`, its dilutions, counts and signals too.
    void Copy(const G2DataSatelliteList &source, bool entriesOnly);
    void RemoveAll() { List.clear(); }
    int GetCount() const { return int(List.size()); }
    const G2DataSatellite *GetSatelliteAt(int index) const; // nullptr if out of range
    void AddSatellite(const G2DataSatellite &satellite) { List.push_back(satellite); }
    void ClearUsedFlags();
    void SetUsedFlag(int number, int used);
    /// Sets the system of each satellite from its number in NMEA sentences: 1 to 32 GPS, 33 to 64 SBAS, 65 to 96
    /// GLONASS. SBAS and GLONASS numbers are converted to those of G2DataSatellite.
    void AssignSystemsByNumber();
    void SortBySystemAndPrn();
};

/// State of a correction service received by satellite (L-band). What the receiver does not report keeps its default.
struct G2DataLBand {
    double Frequency = 0; // requested, in hertz; 0 if the receiver selects the beam
    double TunedFrequency = 0;
    int BitRate = 0;
    double SignalLevel = 0;
    double LockTime = 0; // seconds; -1 if not reported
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
    /// The first row holds the ids of the reference stations in use. Hemisphere receivers store the frequencies, data
    /// rates and longitudes of the beams in the three rows.
    std::array<std::array<int, 12>, 3> BeamTable{};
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
    std::array<double, 2> LockValues{}; // percentage of good and of idle packets
    QString NumberText;
    std::array<double, 2> FailureValues{}; // quick start: seconds elapsed and seconds needed
};

/// State of the radio in the receiver that carries the corrections.
struct G2DataRadio {
    QString Label1;
    QString Value1;
    QString Label2;
    QString Value2;
    std::array<double, 5> Readings{}; // frequency and channel spacing in hertz, two levels in dBm, power in mW
    int ReadingCode = 0;
    QString StatusText;
};

/// The quality data stored with a GNSS point, from a single epoch or an averaged occupation.
struct G2DataStatistics {
    int Obs = 0; // number of epochs averaged
    G2DataPosGeod Geodetic;
    G2DataPosCart Grid; // X easting, Y northing, Z elevation in metres
    G2DataPosCart Cartesian;
    double AntennaHeight = 0;
    int AntennaHeightType = HeightToPhaseCentre;
    int VectorValid = 0; // number of epochs averaged into the vector
    std::array<double, 3> Vector{};
    std::array<double, 9> VectorCovariance{};
    double PDOP = 0; // largest of any epoch, like HDOP and VDOP
    double HDOP = 0;
    double VDOP = 0;
    int SatellitesUsed = 0; // fewest satellites in any epoch
    int SolutionType = SOLUTION_NONE; // poorest solution of any epoch
    int ReceiverSolutionCode = -1;
    G2DataCorrection Correction;
    int AverageState = 0; // 1 while the occupation times raw data logging
    int AverageCount = 0; // epochs rejected; below 5, the next accepted epoch resets it
    qint64 LogStartTick = 0; // start of the timing by EpochConditions::nowMs; 0 if not started
    qint64 LogMilliseconds = 0;
    QDateTime StartTime = gpsTimeOrigin;
    QDateTime StopTime = gpsTimeOrigin;
    int LogSatellitesMin = 0;
    QString LogFile;
    QString Message;
    QString Message2;
    int RealTimeActive = 0; // 1: the real-time position is complete
    int LogActive = 0; // 1: enough raw data were logged for post-processing

    /// Resets everything except the positions and the correction data.
    void Clear();
};

/// Everything known about the connected receiver at one moment.
struct G2Data {
    int UpdateKind = 1; // 1: an ordinary update; others are ignored
    G2DataPosition Position;
    G2DataCorrection Correction;
    G2DataHardware Hardware;
    G2DataSatelliteList Satellites;
    G2DataLBand LBand;
    G2DataRadio Radio;

    void Clear() { *this = {}; }
    /// Resets the solution type, dilutions and satellite count after the position was lost. All other values stay.
    void ResetSolution();
    /// Sets the solution to SOLUTION_AGED if the corrections are older than `largestAge` seconds and `requiredSolution`
    /// depends on them. The flags exempt solutions of types SOLUTION_SERVICE1 to 3 and SOLUTION_PRECISE1 to 3. Returns
    /// 0 if the corrections are recent enough, SOLUTION_AGED if the solution was changed, and 1 if it was left alone
    /// despite old corrections.
    int ApplyCorrectionAgeLimit(int requiredSolution, double largestAge, bool exemptServices, bool exemptPrecise);
    G2DataStatistics ToStatistics() const;
};
