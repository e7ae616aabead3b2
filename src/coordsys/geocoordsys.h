#pragma once

#include "foundation/failure.h"
#include "foundation/undefined.h"
#include "kit/geodesy/dictionary.h"

#include <QString>
#include <optional>
#include <vector>

/// The kind of a parameter's value, which decides how it is shown and typed.
enum class ValueKind { Azimuth, Length, Number, Longitude, Latitude, Integer, Flattening, ArcSeconds };

/// The numbers by which the editor and the checks refer to the parameters.
enum FieldId : int {
    FieldKeyName = 11,
    FieldDescription = 13,
    FieldProjectionChoice = 17,
    FieldLongitude = 20,
    FieldLatitude = 21,
    FieldScaleReduction = 22,
    FieldFirstParallel = 23,
    FieldSecondParallel = 24,
    FieldAzimuth = 25,
    FieldPoleLatitude = 26,
    FieldPoleLongitude = 27,
    FieldConeParallel = 28,
    FieldFalseEasting = 29,
    FieldFalseNorthing = 30,
    FieldUtmZone = 39,
    FieldProjection = 53,
    FieldHemisphere = 54,
    FieldDatumName = 101,
    FieldShiftX = 106,
    FieldShiftY = 107,
    FieldShiftZ = 108,
    FieldRotationX = 109,
    FieldRotationY = 110,
    FieldRotationZ = 111,
    FieldDatumScale = 112,
    FieldDatum = 113,
    FieldDatumChoice = 114,
    FieldOriginX = 115,
    FieldOriginY = 116,
    FieldOriginZ = 117,
    FieldEllipsoidName = 201,
    FieldSemiMajorAxis = 204,
    FieldSemiMinorAxis = 205,
    FieldFlattening = 206,
    FieldEllipsoid = 207
};

/// A row of a parameter set. Angles are in degrees, datum rotations in seconds of arc, lengths in metres.
struct ParameterRow {
    int id = 0;
    QString label;
    ValueKind kind = ValueKind::Number;
    double value = undefined; // undefined unless taken from a system
};

struct ParameterValue {
    int id = 0;
    double value = 0;
};

/// A problem of a definition, and the number of the field to correct.
struct FieldProblem {
    int field = 0;
    QString message;
};

struct NamedCode {
    int code = 0;
    QString name;
};

/// A coordinate system, identified by its key name. Also holds the records of a user-defined system while that is
/// created.
class CGeoCoordSys {
public:
    explicit CGeoCoordSys(geodesy::Dictionary &dictionary, const QString &key = {});

    void SetKeyName(const QString &key) { m_key = key; }
    QString GetKeyName() const { return m_records ? m_records->key() : m_key; }

    bool Exists() const;
    /// Returns whether this is one of the surveyor's own systems. Also true for an unknown system, because only these
    /// can be missing.
    bool IsUserDefined() const;
    bool IsSouthOriented() const;
    QString GetDescription() const;
    /// Gets the descriptions of the system, its datum and its ellipsoid. Returns false if the system is unknown.
    bool GetDescriptions(QString &system, QString &datum, QString &ellipsoid) const;
    QString GetDescriptionLines() const;
    /// Returns -1 if the system is unknown.
    int GetProjectionCode() const;
    int GetDatumMethod() const;

    // Creating a user-defined system: create, apply the three parameter sets, validate, save.
    std::optional<FieldProblem> CreateUserDefinition(const QString &key, const QString &description);
    bool ApplyProjectionParameters(int projection, const std::vector<ParameterValue> &values);
    bool ApplyDatumParameters(int method, const std::vector<ParameterValue> &values);
    bool ApplyEllipsoidParameters(const std::vector<ParameterValue> &values);
    /// Returns all problems of the records; empty if they can be saved.
    std::vector<FieldProblem> Validate() const;
    [[nodiscard]] std::optional<Failure> SaveToDictionaries();
    [[nodiscard]] std::optional<Failure> DeleteFromDictionaries();

    const std::optional<geodesy::UserDefinition> &records() const { return m_records; }
    /// Takes over records from a file. Like typed ones, they are checked before they are saved.
    void ReadDefinition(const geodesy::UserDefinition &records) { m_records = records; }
    /// Returns the stored records of a user-defined system; nullopt if there are none.
    std::optional<geodesy::UserDefinition> WriteDefinition() const;

    // Parameter sets, with the values of a system when one is given.
    static std::vector<NamedCode> ListProjections();
    static std::vector<NamedCode> ListDatumMethods();
    static std::vector<ParameterRow> GetProjectionParameters(const CGeoCoordSys *system, int projection);
    static std::vector<ParameterRow> GetDatumParameters(const CGeoCoordSys *system, int method);
    static std::vector<ParameterRow> GetEllipsoidParameters(const CGeoCoordSys *system);
    std::vector<int> CheckDatumParameters() const;
    std::optional<int> CheckEllipsoid() const;
    static std::optional<int> MapCheckCodeToField(int checkCode);
    static QString GetProjectionDescription(int projection);
    static QString GetProjectionKey(int projection);
    static QString GetDatumMethodName(int method);
    static bool IsSupportedProjection(int projection);
    static bool IsSupportedDatumMethod(int method);

private:
    /// Returns the records of a system, predefined or not; nullopt if it is unknown.
    std::optional<geodesy::UserDefinition> describingRecords() const;

    geodesy::Dictionary &m_dictionary; // borrowed: the program outlives this object
    QString m_key;
    std::optional<geodesy::UserDefinition> m_records;
};
