#pragma once

#include "foundation/failure.h"
#include "foundation/undefined.h"
#include "kit/geodesy/dictionary.h"

#include <QString>
#include <optional>
#include <vector>

/// How a parameter of a coordinate system is shown and typed.
enum class ValueKind { Azimuth, Length, Number, Longitude, Latitude, Integer, Flattening, ArcSeconds };

/// The parameters by the numbers that the editor and the checks share.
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

/// One row of a parameter set. Angles are degrees, datum rotations arc seconds, lengths metres.
struct ParameterRow {
    int id = 0;
    QString label;
    ValueKind kind = ValueKind::Number;
    double value = undefined; // undefined without a system to take it from
};

struct ParameterValue {
    int id = 0;
    double value = 0;
};

/// What is wrong with a definition, and the field that shows it.
struct FieldProblem {
    int field = 0;
    QString message;
};

struct NamedCode {
    int code = 0;
    QString name;
};

/// One coordinate system by its key name, and the records of a user-defined system while it is made.
class CGeoCoordSys {
public:
    explicit CGeoCoordSys(geodesy::Dictionary &dictionary, const QString &key = {});

    void SetKeyName(const QString &key) { m_key = key; }
    QString GetKeyName() const { return m_records ? m_records->key() : m_key; }

    bool Exists() const;
    /// Also true for a system that is not known: it can only have been the surveyor's own.
    bool IsUserDefined() const;
    bool IsSouthOriented() const;
    QString GetDescription() const;
    /// The system, its datum and its ellipsoid; false when it is not known.
    bool GetDescriptions(QString &system, QString &datum, QString &ellipsoid) const;
    QString GetDescriptionLines() const;
    /// -1 for a system that is not known.
    int GetProjectionCode() const;
    int GetDatumMethod() const;

    // Making a user-defined system: create, apply the three parameter sets, validate, save.
    std::optional<FieldProblem> CreateUserDefinition(const QString &key, const QString &description);
    bool ApplyProjectionParameters(int projection, const std::vector<ParameterValue> &values);
    bool ApplyDatumParameters(int method, const std::vector<ParameterValue> &values);
    bool ApplyEllipsoidParameters(const std::vector<ParameterValue> &values);
    /// Everything that is wrong with the records; empty when they can be saved.
    std::vector<FieldProblem> Validate() const;
    [[nodiscard]] std::optional<Failure> SaveToDictionaries();
    [[nodiscard]] std::optional<Failure> DeleteFromDictionaries();

    const std::optional<geodesy::UserDefinition> &records() const { return m_records; }
    /// Takes records from a file. They are checked like typed ones before they are saved.
    void ReadDefinition(const geodesy::UserDefinition &records) { m_records = records; }
    /// The stored records of a user-defined system.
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
    /// The records of a known system, predefined or not.
    std::optional<geodesy::UserDefinition> describingRecords() const;

    geodesy::Dictionary &m_dictionary; // borrowed: the program outlives this object
    QString m_key;
    std::optional<geodesy::UserDefinition> m_records;
};
