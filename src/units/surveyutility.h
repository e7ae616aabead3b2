#pragma once

#include "foundation/geometry/cogorecords.h"
#include "units/surveycontext.h"
#include "units/unitcodes.h"

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <optional>
#include <utility>

/// Converts numbers to text and typed text to numbers, in the project's units.
///
/// There are two sets of units, direction types and decimals: selector 0 means the display set, any other value the
/// second one. The unit 0 (unit::Display) means the display unit. Instrument threads may convert between named units
/// and use the static functions; everything else belongs to the thread that changes the settings.
class CSurveyUtility {
public:
    explicit CSurveyUtility(SurveyContext *context = nullptr);
    /// Resets all settings to those at the start of the program.
    void SetDefaults();
    /// Connects this object to the project. The current set-up of the project then follows its angle formats.
    void SetContext(SurveyContext *context);
    SurveyContext *GetContext() const { return m_context; }

    // Settings. The display distance unit also chooses the area and volume units.
    void SetDistanceUnits(int unit, int selector = 0);
    int GetDistanceUnits(int selector = 0) const { return of(selector).distanceUnit; }
    void SetAngleUnits(int unit, int selector = 0) { of(selector).angleUnit = unit; }
    int GetAngleUnits(int selector = 0) const { return of(selector).angleUnit; }
    bool AxesPointSouth() const { return m_context && m_context->AxesPointSouth(); }
    /// `type` is a DirectionType.
    void SetDirectionType(int type, int selector = 0);
    int GetDirectionType(int selector = 0) const { return of(selector).directionType; }
    /// A negative number sets the default of the display unit.
    void SetDistanceDecimals(int decimals, int selector = 0);
    int GetDistanceDecimals(int selector = 0) const { return of(selector).distanceDecimals; }
    /// Returns the decimals for a length that is written as a plain number. Inches are shown with fractions, so the
    /// setting for them is no number of decimals.
    int GetPlainDecimals() const;
    void SetAngleDecimals(int decimals, int selector = 0);
    int GetAngleDecimals(int selector = 0) const { return of(selector).angleDecimals; }
    void SetAreaUnit(int unit) { m_areaUnit = unit; }
    int GetAreaUnit() const { return m_areaUnit; }
    int GetVolumeUnit() const { return m_volumeUnit; }

    int DefaultDistanceDecimals(int unit = 0) const;
    int DefaultAngleDecimals(int unit = 0) const;
    /// Returns the number of decimals that a unit can show. Units with inches always give 16, the smallest fraction.
    static int LimitDecimals(int decimals, int unit);
    /// Returns unit::Metre, unit::Foot or unit::UsFoot for one of these or its form with inches, and 0 for any other
    /// unit.
    static int GetUnitCode(int unit);
    static int GetAngleFamily(int unit);
    /// Returns the area unit that belongs to the display distance unit.
    int GetAreaUnitFor() const;

    // Conversions.
    double ConvertDistance(double value, int from, int to) const;
    /// Converts a length from metres to the project's display unit.
    double fromMetres(double metres) const { return ConvertDistance(metres, unit::Metre, unit::Display); }
    /// Converts a length from the project's display unit to metres.
    double toMetres(double length) const { return ConvertDistance(length, unit::Display, unit::Metre); }
    double ConvertAngle(double value, int from, int to) const;
    double ConvertArea(double value, int from, int to) const;
    double ConvertVolume(double value, int from, int to) const;
    enum TemperatureUnit { Celsius, Fahrenheit, Kelvin };
    static double ConvertTemperature(double value, int from, int to);
    enum PressureUnit { Hectopascals, MillimetresOfMercury, InchesOfMercury, Atmospheres };
    static double ConvertPressure(double value, int from, int to);

    /// Returns the angle in the given unit, brought into the range from 0 to below a full turn.
    double NormalizeAngle(double value, int unit = 0) const;
    /// Returns the angle in the given unit, brought into the range above minus half a turn, up to half a turn.
    double NormalizeAngleSigned(double value, int unit = 0) const;
    /// Returns an azimuth in degrees as the project counts it: half a turn more with SouthAzimuth, otherwise unchanged.
    double ApplyDirectionType(double azimuth) const;
    static double RoundToDecimals(double value, int decimals);
    static bool IsValidNumber(double value) { return isDefined(value); }

    struct AngleParts {
        int sign = 1;
        double degrees = 0;
        double minutes = 0; // with decimals when there are no seconds
        double seconds = 0;
    };
    /// Splits decimal degrees, rounded to `decimals` of the last part. Negative `decimals` do not round.
    static AngleParts SplitAngle(double degrees, int decimals, bool withSeconds = true);

    struct FeetInches {
        int sign = 1;
        long long feet = 0;
        int inches = 0;
        int numerator = 0;
        int denominator = 16;
    };
    /// Splits feet into feet, inches and a reduced fraction, rounded to the nearest sixteenth of an inch.
    static FeetInches SplitFeetInches(double feet);

    // Formatting. A missing value gives an empty text.
    QString FormatDistance(double value, bool stationForm = false, int from = 0, int to = 0, int decimals = -1) const;
    /// Here, `from` 0 means decimal degrees. With `asDirection`, the value is shown in the project's direction type.
    QString FormatAngle(double value, bool asDirection = false, int from = 0, int to = 0, int decimals = -1) const;
    QString FormatArea(double value, int from = 0, int to = 0) const;
    QString FormatVolume(double value, int from = 0, int to = 0) const;

    // Typed values. The functions return nullopt if the text cannot be read; the reason goes into `error` and, with
    // `prompt`, to the surveyor. `input` is the unit of a number typed without one. `output` 0 means the display
    // distance unit, or decimal degrees. Without arithmetic, a distance may be a station: 12+34.5 is 1234.5.
    std::optional<double> RecallDistance(const QString &text, int input = 0, int output = 0, bool prompt = true,
        QString *error = nullptr, bool pointsAllowed = true, bool arithmeticAllowed = true) const;
    /// Reads a length that no scale factor applies to, such as one of a road. A distance between points is then also
    /// that on the grid.
    std::optional<double> RecallGridLength(
        const QString &text, QString *error = nullptr, bool arithmeticAllowed = true) const;
    double toGrid(double groundLength) const;
    std::optional<double> RecallDirection(const QString &text, int input = 0, int output = 0, bool prompt = true,
        QString *error = nullptr, bool pointsAllowed = true, bool arithmeticAllowed = true,
        bool azimuthOnly = false) const;

    // Points by name, looked up at each call. With `prompt`, the surveyor is told if there is no such point.
    std::optional<Pnt> FindPoint(const QString &name, bool prompt = true) const;
    /// Fills `record` from the point. Without such a point, returns false and leaves `record` unchanged.
    bool GetPointCoords(const QString &name, Pnt &record, bool prompt = true) const;
    bool PointExists(const QString &name, bool prompt = true) const { return FindPoint(name, prompt).has_value(); }

    // Coordinates in the project's order. `which` is 0 first, 1 second, 2 elevation.
    QString FormatCoordinate(const PntXYZ &point, int which, int from = 0, int to = 0, int decimals = -1) const;
    enum LabelKind { LongLabel, ShortLabel, OneLetter };
    /// Returns the label of a coordinate. Blanks fill it up to `width`.
    QString GetCoordinateLabel(int which, int kind = LongLabel, bool colon = false, int width = -1) const;

    // Store a value that was typed as the first or second coordinate in the northing or easting, depending on the
    // project's order.
    void SetFirstCoordinate(double value, double &northing, double &easting) const;
    void SetFirstCoordinate(double value, PntXYZ &record) const { SetFirstCoordinate(value, record.y, record.x); }
    void SetSecondCoordinate(double value, double &northing, double &easting) const;
    void SetSecondCoordinate(double value, PntXYZ &record) const { SetSecondCoordinate(value, record.y, record.x); }
    void SetElevationCoordinate(double value, double &elevation) const;
    void SetElevationCoordinate(double value, PntXYZ &record) const { SetElevationCoordinate(value, record.z); }

    // Formatting the position that was set last.
    void SetCurrentCoords(double northing, double easting, double elevation);
    void SetCurrentCoordsFromPnt(const PntXYZ &point) { m_currentPosition = point; }
    QString FormatCoordinate(int which, int from = 0, int to = 0, int decimals = -1) const;

    /// Returns the number at the start of a text, after any blanks; undefined if there is none.
    static double TextToDouble(const QString &text);
    /// Returns 8-bit text for devices and records. A `size` other than 0 includes the terminator. Characters without an
    /// 8-bit form become question marks.
    static QByteArray StringToChars(const QString &text, qsizetype size = 0);
    static QString CharsToString(QByteArrayView chars, qsizetype length = 0);
    static QString FormatDate(const QDateTime &time);
    bool IsDeviceModel() const;
    static void LogMessage(const QString &) { }

    // Plane geometry, passed on to foundation/geometry.
    static std::optional<PntXYZ> CircleCentre(const PntXYZ &a, const PntXYZ &b, const PntXYZ &c);
    static std::optional<PntXYZ> IntersectTwoLines(
        const PntXYZ &a1, const PntXYZ &a2, const PntXYZ &b1, const PntXYZ &b2);
    static std::optional<std::pair<PntXYZ, PntXYZ>> IntersectLineCircle(
        const PntXYZ &a, const PntXYZ &b, const PntXYZ &centre, double radius);

    // Program settings that others read and write directly.
    int stationFormat = StationsByThousand;
    int coordinateOrder = NorthingFirst;

private:
    struct Settings {
        int distanceUnit = unit::Metre;
        int angleUnit = unit::Dms;
        int directionType = NorthAzimuth;
        int distanceDecimals = 3;
        int angleDecimals = 0;
    };
    Settings &of(int selector) { return selector == 0 ? m_display : m_second; }
    const Settings &of(int selector) const { return selector == 0 ? m_display : m_second; }
    void updateStationFormats();
    void notify(const SurveyNotice &notice) const;

    SurveyContext *m_context; // borrowed: the program outlives this object
    Settings m_display;
    Settings m_second;
    AngleFormats m_angleFormats;
    int m_areaUnit = unit::SquareMetre;
    int m_volumeUnit = unit::CubicMetre;
    PntXYZ m_currentPosition;
};
